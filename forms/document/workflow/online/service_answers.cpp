#include "forms/document/workflow/online/service_answers.h"

#include "pellumo/api/ascii.h"

#include <expat.h>

#include <algorithm>
#include <charconv>
#include <memory>
#include <utility>

namespace {

// Sees the tags of a document. Names come as they are written, with their prefixes.
class CXMLParser {
public:
    virtual ~CXMLParser() = default;

    bool parse(std::string_view document)
    {
        const std::unique_ptr<XML_ParserStruct, void (*)(XML_Parser)> parser{
            XML_ParserCreate(nullptr), XML_ParserFree};
        parser_ = parser.get();
        XML_SetUserData(parser_, this);
        XML_SetElementHandler(
            parser_,
            [](void* self, const char* name, const char** attributes) {
                static_cast<CXMLParser*>(self)->startElement(name, attributes);
            },
            [](void* self, const char* name) { static_cast<CXMLParser*>(self)->endElement(name); });
        // What is declared could unfold without end.
        XML_SetStartDoctypeDeclHandler(
            parser_, [](void* self, const char*, const char*, const char*, int) {
                XML_StopParser(static_cast<CXMLParser*>(self)->parser_, XML_FALSE);
            });
        return document.size() <= longestServiceAnswer
            && XML_Parse(parser_, document.data(), static_cast<int>(document.size()), true)
            == XML_STATUS_OK;
    }

protected:
    // Names and values in turn, up to a null.
    virtual void startElement(std::string_view name, const char* const* attributes) = 0;
    virtual void endElement(std::string_view) { }

private:
    XML_Parser parser_ = nullptr;
};

class DCGetNodesParser final : public CXMLParser {
public:
    DCNode currentNode;

private:
    void startElement(std::string_view name, const char* const* attributes) override
    {
        if (name == "response")
            currentNode = {};
        else if (name == "children")
            isInChildren_ = true;
        else if (name == "node")
            addNode(attributes);
    }

    void endElement(std::string_view name) override
    {
        if (name == "children")
            isInChildren_ = false;
    }

    void addNode(const char* const* attributes)
    {
        DCNode node;
        bool isLeftOut = false;
        for (; attributes[0]; attributes += 2) {
            const std::string_view name = attributes[0], value = attributes[1];
            const bool isTrue = value == "true";
            if (name == "nodeid")
                node.id = value;
            else if (name == "name")
                node.name = value;
            else if (name == "directory")
                node.isFolder = isTrue;
            else if (name == "recipienturl")
                node.url = value;
            else if (name == "hascontent")
                node.hasContent = isTrue;
            else if (name == "filesize")
                std::from_chars(value.data(), value.data() + value.size(), node.size);
            else if (name == "zorvikdoc")
                isLeftOut = isTrue;
            else if (name == "behavior")
                node.dataFolderId = dataFolderOf(value);
        }
        if (node.isFolder)
            node.url.clear();
        if (!isInChildren_) {
            node.children = std::move(currentNode.children);
            currentNode = std::move(node);
        } else if (!isLeftOut && (node.hasContent || node.isFolder)) {
            node.parentId = currentNode.id;
            currentNode.children.push_back(std::move(node));
        }
    }

    static std::string_view dataFolderOf(std::string_view behavior)
    {
        constexpr std::string_view start = "<datafolderid>", end = "</datafolderid>";
        return behavior.size() >= start.size() + end.size() && behavior.starts_with(start)
                && behavior.ends_with(end)
            ? behavior.substr(start.size(), behavior.size() - start.size() - end.size())
            : std::string_view{};
    }

    bool isInChildren_ = false;
};

class DCGetACLResponseParser final : public CXMLParser {
public:
    std::vector<ParticipantAccess> accessList;

private:
    void startElement(std::string_view name, const char* const* attributes) override
    {
        if (name != "user")
            return;
        ParticipantAccess& entry = accessList.emplace_back();
        for (; attributes[0]; attributes += 2) {
            if (std::string_view{attributes[0]} == "id")
                entry.user = attributes[1];
            else if (std::string_view{attributes[0]} == "rights")
                entry.rights = ParticipantAccess::parseRights(attributes[1]);
        }
    }
};

}

std::optional<DCNode> ReadNodeAnswer(std::string_view answer)
{
    DCGetNodesParser parser;
    return parser.parse(answer) ? std::optional{std::move(parser.currentNode)} : std::nullopt;
}

std::optional<std::vector<ParticipantAccess>> ReadAccessList(std::string_view answer)
{
    DCGetACLResponseParser parser;
    return parser.parse(answer) ? std::optional{std::move(parser.accessList)} : std::nullopt;
}

std::uint32_t ParticipantAccess::parseRights(std::string_view words)
{
    constexpr std::pair<std::string_view, Rights> known[] = {{"full", full}, {"fullcontrol", full},
        {"read", read}, {"contributor", contribute}, {"delete", remove}};
    std::uint32_t rights = none;
    for (std::size_t start = 0; start < words.size();) {
        const std::size_t end = std::min(words.find(',', start), words.size());
        std::string word = toASCIILower(words.substr(start, end - start));
        constexpr const char* blanks = " \t\r\n";
        word.erase(0, std::min(word.find_first_not_of(blanks), word.size()));
        word.erase(word.find_last_not_of(blanks) + 1);
        for (const auto& [name, right] : known)
            rights |= word == name ? right : none;
        start = end + 1;
    }
    return rights;
}

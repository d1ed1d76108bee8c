/*
 * Keeps three of the properties of a package's entries in an XML document inside the package.
 * Loading sends the document through the package's parser to MyEventHandler, which puts the
 * properties into store_; writing turns store_ back into text. The commit of an update calls
 * writeDocument(), which loads first if that hasn't happened yet, so that setting one property
 * doesn't drop those still unread. Without a parser, the document is neither read nor written
 * here.
 */
#include "forms/package/package.h"
#include "forms/package/property_store.h"
#include "forms/package/xml_parser.h"

#include <algorithm>
#include <array>
#include <exception>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace pkg {
namespace {

constexpr const char* documentPath = "/META-INF/pkgproperties.xml";

// Used both ways: characters() finds the id by its key, documentText() writes the keys in this
// order.
constexpr std::array<std::pair<PackageProperty, std::string_view>, 3> keys{{
    {kPkgPropDateTime, "datetime"},
    {kPkgPropMacType, "mac_type"},
    {kPkgPropMacCreator, "mac_creator"},
}};

// For attributes, too, where white space would come back as spaces.
std::string escapeXML(std::string_view text)
{
    std::string escaped;
    for (const char character : text) {
        // Only ASCII characters are replaced, by their decimal codes: < becomes &#60; and a tab
        // &#9;. The bytes of longer UTF-8 sequences pass unchanged, so the cast never sees a
        // negative char.
        if (std::string_view("&<>\"\t\n\r").find(character) == std::string_view::npos)
            escaped += character;
        else
            escaped += "&#" + std::to_string(static_cast<int>(character)) + ";";
    }
    return escaped;
}

std::string valueOf(const char** attributes, std::string_view name)
{
    // Names and values take turns up to a null. A missing attribute gives the same empty string as
    // an empty one, and startElement() refuses both.
    for (; attributes[0] && attributes[1]; attributes += 2)
        if (attributes[0] == name)
            return attributes[1];
    return {};
}

}

// Puts what the document says into the store. Elements that it doesn't know may stand anywhere; the
// others only where they belong, and everything ends at the first that doesn't.
class PkgPropertyMgr::MyEventHandler final : public IXMLParser_EventHandler {
public:
    explicit MyEventHandler(PkgPropertyMgr& manager)
        : manager_(manager)
    {
    }
    bool isOk() const { return isOk_; }
    // What went wrong behind the parser, which may be no place for exceptions.
    void rethrow() const
    {
        if (error_)
            std::rethrow_exception(error_);
    }

    std::int32_t startElement(const char* name, const char** attributes) override
    {
        // Once false, isOk_ stays false, so no later event reaches the store even if the parser
        // ignores the -1 it gets.
        isOk_ = isOk_ && mayStart(name);
        open_.emplace_back(name);
        if (open_.back() == "package") {
            path_ = "/";
        } else if (open_.back() == "entry") {
            path_ = valueOf(attributes, "path");
            isOk_ = isOk_ && !path_.empty();
        } else if (open_.back() == "prop") {
            key_ = valueOf(attributes, "key");
            isOk_ = isOk_ && !key_.empty();
        }
        text_.clear();
        return result();
    }

    std::int32_t endElement(const char* name) override
    {
        isOk_ = isOk_ && !open_.empty() && open_.back() == name;
        if (!isOk_)
            return result();
        // An empty key_ matches none of the keys. Without this, the line break that documentText()
        // writes behind each prop would be added to its value.
        if (open_.back() == "prop")
            key_.clear();
        else if (open_.back() == "entry" || open_.back() == "package")
            path_.clear();
        open_.pop_back();
        return result();
    }

    // A parser may report one text in pieces.
    std::int32_t characters(const char* text, std::uint32_t length) override
    {
        // A prop with an unknown key is passed over and breaks no rule.
        const auto key = std::ranges::find(keys, key_, &decltype(keys)::value_type::second);
        if (!isOk_ || key == keys.end())
            return result();
        // Each piece sets the property again with the text so far: "no" and then "w" set "no" and
        // then "now".
        text_.append(text, length);
        try {
            manager_.setExtendedProperty(path_, key->first, text_, true);
        } catch (...) {
            error_ = std::current_exception();
            isOk_ = false;
        }
        return result();
    }

private:
    std::int32_t result() const { return isOk_ ? 0 : -1; }

    bool mayStart(std::string_view name)
    {
        const std::string_view parent = open_.empty() ? std::string_view() : open_.back();
        if (name == "pkgProperties")
            return open_.empty();
        // The exchange marks the element as seen, so a second one is refused, as with entries
        // below.
        if (name == "package")
            return parent == "pkgProperties" && !std::exchange(hasPackage_, true);
        if (name == "entries")
            return parent == "pkgProperties" && !std::exchange(hasEntries_, true);
        if (name == "entry")
            return parent == "entries";
        // Unknown names pass but count as parents, so a prop directly inside one is refused.
        return name != "prop" || parent == "entry" || parent == "package";
    }

    PkgPropertyMgr& manager_;
    std::vector<std::string> open_;
    bool hasPackage_ = false;
    bool hasEntries_ = false;
    std::string path_;
    std::string key_;
    std::string text_;
    bool isOk_ = true;
    std::exception_ptr error_;
};

void PkgPropertyMgr::loadDocument()
{
    IXMLParser* parser = package_.getXMLParser();
    if (!parser || package_.getEntryType(documentPath) == EntryType::none)
        return;
    const auto stream = package_.getFile(documentPath, true)->getStream(openRead);
    MyEventHandler handler(*this);
    // Properties reach store_ during parsing, so a break late in the document has to take back the
    // earlier ones.
    Store before = store_;
    parser->setEventHandler(handler);
    parser->setInputStream(*stream);
    parser->parse();
    // Asked before isOk(), because an error also clears isOk_ and would otherwise pass for a
    // broken rule.
    handler.rethrow();
    if (handler.isOk())
        store_.isLoaded = true;
    else
        store_ = std::move(before);
}

std::string PkgPropertyMgr::documentText() const
{
    std::string entries;
    for (const auto& [path, properties] : store_.byPath) {
        std::string lines;
        // Properties that aren't in keys are left out, and a path without any of the three gets no
        // entry. If no entry is left, the text is empty, which tells writeDocument() that no
        // document is needed.
        for (const auto& [id, key] : keys)
            if (const auto found = properties.find(id); found != properties.end())
                lines += "<prop key=\"" + std::string(key) + "\">" + escapeXML(found->second.value)
                    + "</prop>\n";
        if (!lines.empty())
            entries += "<entry path=\"" + escapeXML(path) + "\">\n" + lines + "</entry>\n";
    }
    if (entries.empty())
        return {};
    return "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n"
           "<pkgProperties xmlns=\"urn:pellumo:package-properties\">\n"
           "<package/>\n"
           "<entries>\n"
        + entries + "</entries>\n</pkgProperties>\n";
}

void PkgPropertyMgr::writeDocument()
{
    if (!package_.getXMLParser())
        return;
    if (!store_.isLoaded)
        loadDocument();
    const std::string document = documentText();
    if (!document.empty()) {
        const auto stream = package_.getFile(documentPath)->getStream(openWrite | openTruncate);
        stream->write(document.data(), static_cast<std::streamsize>(document.size()));
        // commitUpdate() closes the open writers before it calls this, so this stream has to be
        // closed here.
        stream->close();
        store_.isLoaded = true; // a package that is only written couldn't load it
    } else if (store_.isLoaded && package_.getEntryType(documentPath) != EntryType::none) {
        // A document that broke the rules leaves isLoaded false, so it stays in the package
        // instead of being removed.
        package_.getFile(documentPath, true)->remove();
    }
}

}

#include "pellumo/security/form_texts.h"

#include "pellumo/api/xfa.h"
#include "pellumo/support/support.h"

#include <algorithm>
#include <expat.h>
#include <map>
#include <memory>
#include <string_view>

namespace pellumo::security {
namespace {

class FormTextReader {
public:
    std::vector<FormText> read(std::string_view xml)
    {
        const std::unique_ptr<XML_ParserStruct, decltype(&XML_ParserFree)> parser{
            XML_ParserCreate(nullptr), XML_ParserFree};
        XML_SetUserData(parser.get(), this);
        XML_SetElementHandler(
            parser.get(),
            [](void* self, const char* tag, const char** attributes) {
                static_cast<FormTextReader*>(self)->start(tag, attributes);
            },
            [](void* self, const char*) { static_cast<FormTextReader*>(self)->open_.pop_back(); });
        XML_SetCharacterDataHandler(parser.get(), [](void* self, const char* text, int size) {
            if (auto& reader = *static_cast<FormTextReader*>(self); reader.open_.back().isInValue)
                reader.texts_[reader.open_.back().text].text.append(
                    text, static_cast<std::size_t>(size));
        });
        XML_Parse(parser.get(), xml.data(), static_cast<int>(xml.size()), true);
        return std::move(texts_);
    }

private:
    using Counts = std::map<std::string, int>; // by names, and by tags behind "#"
    struct Element {
        std::string path; // empty outside of the form
        bool isShown = true;
        std::shared_ptr<Counts> counts; // of what stands in it; null where no objects stand
        std::size_t text = none; // that it belongs to
        bool isInValue = false;
    };

    void start(const std::string& tag, const char** attributes)
    {
        std::string name, presence = "visible";
        for (; *attributes; attributes += 2) {
            if (std::string_view{attributes[0]} == "name")
                name = attributes[1];
            else if (std::string_view{attributes[0]} == "presence")
                presence = attributes[1];
        }
        const Element parent = open_.empty() ? Element{} : open_.back();
        Element element{.isShown = parent.isShown && presence == "visible", .text = parent.text};
        if (tag == "form" && open_.size() == 1) {
            element.counts = std::make_shared<Counts>();
        } else if (parent.counts && tag == "caption") {
            element.path = parent.path + ".caption";
            add(element, true);
        } else if (parent.counts && isObject(tag)) {
            const int ofTag = (*parent.counts)['#' + tag]++;
            const int ofName = name.empty() ? ofTag : (*parent.counts)[name]++;
            element.path = parent.path + (parent.path.empty() ? "" : ".")
                + (name.empty() ? '#' + tag : name) + '[' + std::to_string(ofName) + ']';
            // Others count what stands in these with their own.
            const bool isTransparent = name.empty() || tag == "area" || tag == "subformSet";
            element.counts = isTransparent ? parent.counts : std::make_shared<Counts>();
            if (tag == "field" || tag == "draw")
                add(element, tag == "draw");
        } else if (parent.text != none) {
            element.isInValue
                = parent.isInValue || (tag == "value" && parent.path == texts_[parent.text].name);
            if (tag == "passwordEdit" || (tag == "image" && element.isInValue))
                texts_[parent.text].secret = tag == "image" ? "picture" : "password";
        }
        open_.push_back(std::move(element));
    }

    void add(Element& element, bool isFixed)
    {
        element.text = texts_.size();
        texts_.push_back({element.path, {}, element.isShown, isFixed});
    }

    static bool isObject(std::string_view tag)
    {
        constexpr std::string_view objects[] = {
            "subform", "subformSet", "area", "exclGroup", "pageSet", "pageArea", "field", "draw"};
        return std::ranges::count(objects, tag) > 0;
    }

    static constexpr std::size_t none = static_cast<std::size_t>(-1);
    std::vector<Element> open_;
    std::vector<FormText> texts_;
};

}

std::vector<FormText> readFormTexts(PDDoc document)
{
    void* report = nullptr;
    std::int32_t length = 0;
    constexpr std::int32_t withData = 1;
    if (!XFA || !XFA.isXFADocument(document)
        || !XFA.getDocModAnalysis(document, withData, &report, &length) || !report)
        return {};
    const std::unique_ptr<void, decltype(&support::freeMemory)> held{report, support::freeMemory};
    return FormTextReader{}.read(
        {static_cast<const char*>(report), static_cast<std::size_t>(length)});
}

}

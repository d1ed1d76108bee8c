#include "forms/document/xfa_form/packets/known_data.h"

#include "forms/engine/xml/child_elements.h"
#include "forms/xfa/data/model/data_model.h"
#include "pellumo/api/ascii.h"

#include <string>
#include <string_view>
#include <unordered_set>

namespace {

using Words = std::unordered_set<std::string>;

// The parts of names, paths and scripts. Signs part words: a path writes "birth-date" in other ways
// than the element's name.
template <class Visit> void forEachWord(std::string_view text, Visit visit)
{
    const auto isInWord
        = [](char unit) { return isASCIILetterOrDigit(unit) || unit == '_' || (unit & 0x80) != 0; };
    for (std::size_t start = 0, i = 0; i <= text.size(); ++i)
        if (i == text.size() || !isInWord(text[i])) {
            if (i > start)
                visit(text.substr(start, i - start));
            start = i + 1;
        }
}

template <class Visit> void forEachElementBelow(const xqNodeImpl& root, Visit visit)
{
    for (const xqNodeImpl* node = root.getFirstChild(); node; node = node->getNextInTree(&root))
        if (node->isElement())
            visit(static_cast<const xqElementImpl&>(*node));
}

void addWords(Words& words, std::string_view text)
{
    forEachWord(text, [&](std::string_view word) { words.emplace(word); });
}

Words wordsOfTemplate(XFAAppModelImpl& form)
{
    Words words;
    const xqElementImpl* root = FirstChildElementNamed(form.getXMLElement(), "template"_xa);
    if (!root)
        return words;
    forEachElementBelow(*root, [&](const xqElementImpl& element) {
        for (const char* name : {"name", "ref", "labelRef", "valueRef"})
            addWords(words, element.getAttribute(InternAtom(name)).view());
        if (element.getLocalName() == "script"_xa)
            for (const xqNodeImpl* text = element.getFirstChild(); text;
                 text = text->getNextSibling())
                addWords(words, text->getNodeValue().view());
    });
    return words;
}

void addNamesOfData(Words& words, XFAAppModelImpl& form)
{
    const XFADataModelImpl* data = GetXFADataModel(form);
    if (const xqElementImpl* root = data ? data->getXMLElement() : nullptr)
        forEachElementBelow(*root,
            [&](const xqElementImpl& element) { addWords(words, element.getLocalName().view()); });
}

// Whether the configuration has rules for elements of one of these names.
bool isRenamed(XFAAppModelImpl& form, const Words& names)
{
    const XFADataModelImpl* data = GetXFADataModel(form);
    XFADataTransformations* rules = data ? data->settings.transformations.get() : nullptr;
    return rules && rules->getRuleCount() > 0 && std::ranges::any_of(names, [&](const auto& name) {
        const XFADataTransformations::Effect& effect = rules->getEffect(InternAtom(name));
        return effect.rename || effect.nameAttr;
    });
}

}

bool MayBeDataOfForm(XFAAppModelImpl& form, const xqElementImpl& record)
{
    if (toASCIILower(record.getLocalName().view()) == "html")
        return false;
    Words names;
    forEachElementBelow(record,
        [&](const xqElementImpl& element) { names.emplace(element.getLocalName().view()); });
    if (names.empty() || isRenamed(form, names))
        return true;
    Words known = wordsOfTemplate(form);
    const auto isAnyKnown = [&] {
        return std::ranges::any_of(names, [&](const std::string& name) {
            bool isKnown = true;
            forEachWord(
                name, [&](std::string_view word) { isKnown &= known.contains(std::string(word)); });
            return isKnown;
        });
    };
    if (isAnyKnown())
        return true;
    addNamesOfData(known, form);
    return isAnyKnown();
}

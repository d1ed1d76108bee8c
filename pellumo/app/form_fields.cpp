#include "pellumo/app/form_fields.h"

#include "pellumo/api/escaped_name.h"
#include "pellumo/api/form_flags.h"
#include "pellumo/api/forms.h"
#include "pellumo/app/refusal.h"
#include "pellumo/core/atoms.h"
#include "pellumo/cos/objects.h"
#include "pellumo/model/document.h"
#include "pellumo/model/model.h"
#include "pellumo/model/object_text.h"
#include "pellumo/model/page_tree.h"
#include "pellumo/model/reading.h"
#include "pellumo/support/support.h"
#include "pellumo/text/cab_record.h"
#include "pellumo/text/encodings.h"
#include "pellumo/ui/utf8.h"

#include <algorithm>
#include <memory>
#include <unordered_set>

namespace pellumo {

using namespace model;

namespace {

bool hasFlag(CPDField* field, FieldFlag flag)
{
    const CosObj flags = inheritedEntry(Forms.getFieldCosObj(field), "Ff"_atom);
    return isKind(flags, CosKind::integer) && (cos::getInteger(flags) & flag);
}

std::vector<PDAnnot> widgetsBelow(CosObj dictionary)
{
    std::vector<PDAnnot> widgets;
    const auto addWidget = [&](CosObj dictionary) {
        if (toText(entryOf(dictionary, "Subtype"_atom)) == "Widget")
            widgets.push_back(model::annotFromCosObj(dictionary));
    };
    const CosObj kids = entryOf(dictionary, "Kids"_atom);
    if (!isKind(kids, CosKind::array) || cos::getArrayLength(kids) == 0)
        addWidget(dictionary);
    else // whatever the field calls itself
        for (std::int32_t i = 0; i < cos::getArrayLength(kids); ++i)
            if (const CosObj kid = cos::getArrayItem(kids, i);
                isKind(entryOf(kid, "T"_atom), CosKind::null)) // else it is a field of its own
                addWidget(kid);
    return widgets;
}

}

CPDField* findField(PDDoc document, const std::string& fullName)
{
    HostText text = text::newTextFromString(fullName.c_str(), 2);
    std::int32_t length = 0;
    char* bytes = text::copyTextPlainString(text, &length);
    std::string name(bytes, static_cast<std::size_t>(length));
    name.push_back('\0'); // UTF-16 ends with two
    support::freeMemory(bytes);
    text::destroyText(text);
    CPDField* const field = Forms.getFieldByName(document, name.c_str());
    const std::string printed = fromOneLine(fullName);
    return field || printed == fullName ? field : findField(document, printed);
}

std::string fullNameOf(CPDField* field)
{
    HostText text = text::newTextFromPlainString(Forms.getFieldName(field));
    std::string characters = ui::toUTF8(text);
    text::destroyText(text);
    return characters;
}

std::string labelOf(CPDField* field)
{
    const std::string tooltip = toText(entryOf(Forms.getFieldCosObj(field), "TU"_atom));
    return tooltip.empty() ? fullNameOf(field) : tooltip;
}

FieldType typeOf(CPDField* field)
{
    const std::string kind = toText(inheritedEntry(Forms.getFieldCosObj(field), "FT"_atom));
    if (kind == "Tx")
        return FieldType::text;
    if (kind == "Sig")
        return FieldType::signature;
    if (kind == "Ch")
        return hasFlag(field, flagCombo) ? FieldType::dropDown : FieldType::list;
    if (kind == "Btn")
        return hasFlag(field, flagPushbutton) ? FieldType::button
            : hasFlag(field, flagRadio)       ? FieldType::radioButtons
                                              : FieldType::checkBox;
    return FieldType::unknown;
}

const char* nameOf(FieldType type)
{
    static constexpr const char* names[]
        = {"text", "checkbox", "radio", "button", "list", "dropdown", "signature", "unknown"};
    return names[static_cast<int>(type)];
}

bool isReadOnly(CPDField* field)
{
    return hasFlag(field, flagReadOnly);
}

bool takesSeveral(CPDField* field)
{
    return hasFlag(field, flagMultiSelect);
}

bool isPassword(CPDField* field)
{
    return typeOf(field) == FieldType::text && hasFlag(field, flagPassword);
}

std::string valueOf(CPDField* field)
{
    // With its formatting the value is markup, which nobody typed.
    if (typeOf(field) == FieldType::text && hasFlag(field, flagRichText))
        return toText(entryOf(Forms.getFieldCosObj(field), "V"_atom));
    const CosObj value = Forms.getFieldValue(field);
    const std::string text
        = isKind(value, CosKind::name) ? readableState(toText(value)) : toText(value);
    cos::releaseObject(value); // which may have been made for the reader
    return text;
}

std::vector<PDAnnot> widgetsOf(CPDField* field)
{
    return widgetsBelow(Forms.getFieldCosObj(field));
}

std::vector<PDAnnot> allWidgetsOf(CPDField* field)
{
    const CosObj own = Forms.getFieldCosObj(field);
    const std::string name = toText(entryOf(own, "T"_atom));
    const CosObj parent = entryOf(own, "Parent"_atom);
    const CosObj form = entryOf(cos::getDocRoot(cos::getObjectDoc(own)), internAtom("AcroForm"));
    const CosObj siblings = isKind(parent, CosKind::dictionary) ? entryOf(parent, "Kids"_atom)
                                                                : entryOf(form, "Fields"_atom);
    std::vector<PDAnnot> widgets = widgetsOf(field);
    if (isKind(siblings, CosKind::array))
        for (std::int32_t i = 0; i < cos::getArrayLength(siblings); ++i)
            if (const CosObj sibling = cos::getArrayItem(siblings, i); sibling != own
                && toText(entryOf(sibling, "T"_atom)) == name
                && Forms.getFieldFromCosObj(sibling) == field)
                std::ranges::move(widgetsBelow(sibling), std::back_inserter(widgets));
    if (typeOf(field) != FieldType::radioButtons || isKind(parent, CosKind::dictionary))
        return widgets;
    // LaTeX lists the first one alone.
    std::unordered_set<CosObj> known;
    for (const PDAnnot widget : widgets)
        known.insert(model::getAnnotCosObj(widget));
    const CosDoc document = cos::getObjectDoc(own);
    for (const CosObj page : docFromCosDoc(document)->pages.pages(document)) {
        const CosObj annotations = entryOf(page, "Annots"_atom);
        for (std::int32_t i = 0; i < lengthOf(annotations); ++i)
            if (const CosObj each = itemOf(annotations, i); !known.contains(each)
                && toText(entryOf(each, "T"_atom)) == name
                && Forms.getFieldFromCosObj(each) == field)
                widgets.push_back(annotFromCosObj(each));
    }
    return widgets;
}

std::string onState(PDAnnot widget)
{
    std::string on;
    const CosObj looks = entryOf(entryOf(model::getAnnotCosObj(widget), "AP"_atom), "N"_atom);
    if (isKind(looks, CosKind::dictionary))
        cos::enumerateEntries(
            looks,
            [](CosObj key, CosObj, void* found) {
                const std::string name = toText(key);
                if (name == "Off")
                    return true;
                *static_cast<std::string*>(found) = name;
                return false;
            },
            &on);
    return on;
}

std::string state(PDAnnot widget)
{
    return toText(entryOf(model::getAnnotCosObj(widget), "AS"_atom));
}

std::string exportValue(CPDField* field, PDAnnot widget)
{
    const std::vector<PDAnnot> widgets = widgetsOf(field);
    const auto index = std::find(widgets.begin(), widgets.end(), widget) - widgets.begin();
    const CosObj value = itemOf(
        inheritedEntry(Forms.getFieldCosObj(field), "Opt"_atom), static_cast<std::int32_t>(index));
    return isKind(value, CosKind::string) ? toText(value) : onState(widget);
}

std::string readableState(const std::string& name)
{
    const auto bytes = readEscapedName(name);
    return bytes ? textStringToText(*bytes) : name;
}

std::vector<Option> optionsOf(CPDField* field)
{
    std::vector<Option> options;
    const CosObj list = inheritedEntry(Forms.getFieldCosObj(field), "Opt"_atom);
    if (!isKind(list, CosKind::array))
        return options;
    for (std::int32_t i = 0; i < cos::getArrayLength(list); ++i) {
        const CosObj item = cos::getArrayItem(list, i);
        if (isKind(item, CosKind::array))
            options.push_back(
                {toText(cos::getArrayItem(item, 0)), toText(cos::getArrayItem(item, 1))});
        else
            options.push_back({toText(item), toText(item)});
    }
    return options;
}

}

/*
 * Reads one attribute of the selection or of a range given by two offsets. Both public methods end
 * in getAttributeOf, which answers false with an empty value when the range has no answer to give.
 */
#include "forms/ui/textedit/editor/editor.h"
#include "forms/ui/textedit/text/attribute_converters.h"
#include "forms/ui/textedit/text/text_handler.h"

namespace {

using Value = TextAttributeValue;

bool getAttributeFrom(const xqTextRange& range, TextAttributeId id, Value& value)
{
    using enum TextAttributeId;
    // Lists are not among the text attributes and are looked up on the range itself.
    if (id == bulletedList || id == numberedList)
        return GetListAttribute(range, id, value.list);
    xqTextAttr attr;
    range.getTextAttr(attr);
    if (!ReadTextAttribute(attr, id, value))
        return false;
    if (id == runDirection || id == paragraphDirection)
        return attr.hasEnum(
            id == runDirection ? xqTextAttr::RunDirection : xqTextAttr::ParagraphDirection);
    if (id != tabStops)
        return true;
    // Alignments past decimal are given as decimal, the last one the caller is told of.
    for (std::uint32_t i = 0; i < value.tabs.count; ++i)
        value.tabs.stops[i].code = static_cast<std::int8_t>(
            std::min(attr.getTabs().getStops()[i].getAlignment(), TabAlignment::decimal));
    return range.countParagraphs() == 0;
}

}

bool PeluTextEditor::getAttributeOf(
    const xqTextRange& range, TextAttributeId id, Value& value) const
{
    value = {};
    // The digits belong to the handler's whole text, so the range plays no part.
    if (id == TextAttributeId::digits) {
        value.digitZero = handler_.getDigitZero();
        return true;
    }
    const bool isPresent = getAttributeFrom(range, id, value);
    // A failed reading may have filled in part of the value.
    if (!isPresent)
        value = {};
    return isPresent;
}

bool PeluTextEditor::getAttribute(TextAttributeId id, Value& value) const
{
    return getAttributeOf(selection_, id, value);
}

bool PeluTextEditor::getRangeAttribute(
    TextAttributeId id, Value& value, std::uint32_t start, std::uint32_t end) const
{
    return getAttributeOf(checkedRangeOf(start, end), id, value);
}

/*
 * Answers what value a text attribute has, over the selection or over a range given in character
 * indices; both ways end in one lookup, which empties the value when it reports nothing.
 */
#include "forms/fields/textedit/editor/editor.h"
#include "forms/fields/textedit/text/attribute_converters.h"
#include "forms/fields/textedit/text/text_handler.h"

using Value = TextAttributeValue;

bool PeluTextEditor::getAttributeOf(
    const xqTextRange& range, TextAttributeId id, Value& value) const
{
    value = {};
    // The digit zero comes from the handler, so the range plays no part.
    if (id == TextAttributeId::digits) {
        value.digitZero = handler_.getDigitZero();
        return true;
    }
    const bool isPresent = ReadRangeAttribute(range, id, value);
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

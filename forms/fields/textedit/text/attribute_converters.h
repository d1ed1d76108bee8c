#pragma once

#include "forms/engine/text/attr/text_attr.h"
#include "forms/engine/text/model/range.h"
#include "forms/fields/textedit/editor/text_attributes.h"

// Between numbered attributes and the engine's, for whoever has a text and no editor.

// False when the set doesn't have it, and for digits, lists and indents. The value starts as zeros.
bool ReadTextAttribute(const xqTextAttr& attr, TextAttributeId id, TextAttributeValue& value);
// Puts it into `attr`, which is meant for the range: shifts, line spacings and tabs depend on what
// that has now. False, and no change, for what can't be written.
bool WriteTextAttribute(xqTextAttr& attr, TextAttributeId id, const TextAttributeValue& value,
    const xqTextRange& range);
// The attribute of the list around the range, when it is of the kind that the attribute names.
bool GetListAttribute(const xqTextRange& range, TextAttributeId id, TextAttributeValue::List& list);

// Whatever kind the attribute is of, but for digits. False when the range hasn't the same
// throughout.
bool ReadRangeAttribute(const xqTextRange& range, TextAttributeId id, TextAttributeValue& value);

xqMeasurement ComputeBaseLineHeight(const xqTextRange& range);

// Subscripts and superscripts are that much of the size around them, and stand that much of it
// lower.
inline constexpr double shiftedSizeFactor = 0.66;
inline constexpr double subscriptShift = 0.15;
inline constexpr double superscriptShift = -0.31;

// The engine's code for a TextAttributeValue::LineKind, and for a number of lines through the text.
std::uint32_t LineCodeOfKind(int kind);
std::uint32_t LineCodeOfCount(int count);
// 0 is the top and 2 the bottom; anything else is the middle.
inline xqTextAttr::VerticalAlign VerticalAlignOfCode(int code)
{
    using enum xqTextAttr::VerticalAlign;
    return code == 0 ? top : code == 2 ? bottom : middle;
}

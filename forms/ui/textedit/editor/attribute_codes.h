#pragma once

#include "forms/engine/text/attr/text_attr.h"
#include "forms/ui/textedit/editor/text_attributes.h"

// What reading and writing attributes share.

// By TextAttributeValue::LineKind.
inline constexpr std::uint32_t lineCodes[] = {TextLineCode::none, TextLineCode::singleWords,
    TextLineCode::single, TextLineCode::twiceWords, TextLineCode::twice};
inline constexpr std::uint32_t lineThroughCodes[]
    = {TextLineCode::none, TextLineCode::single, TextLineCode::twice};

// Of the attributes from the left margin to the space after.
inline xqTextAttr::MeasureId measureOf(TextAttributeId id)
{
    constexpr xqTextAttr::MeasureId measures[] = {xqTextAttr::MarginLeft, xqTextAttr::MarginRight,
        xqTextAttr::TextIndent, xqTextAttr::SpaceBefore, xqTextAttr::SpaceAfter};
    return measures[static_cast<int>(id) - static_cast<int>(TextAttributeId::leftMargin)];
}

// For one and a half lines and for two; 0 without a size.
inline xqMeasurement lineHeightOf(const xqTextAttr& attr, std::int8_t spacing)
{
    const double lines = spacing == TextAttributeValue::oneAndAHalf ? 1.5 : 2.0;
    return attr.hasSize() ? ScaleMeasurement(ScaleMeasurement(attr.getSize(), 1.2), lines)
                          : xqMeasurement();
}

#pragma once

#include "forms/engine/base/measurement.h"
#include "forms/engine/graphics/colour.h"

// How a run of text looks, apart from its font.
struct XFAFontAppearance {
    // None, or a period and a count together.
    enum Decoration : std::uint32_t { none = 1, all = 2, word = 3, single = 0x10, twofold = 0x20 };

    xqGfxColour colour{255, 255, 255, 255};
    std::uint32_t underline = none, overline = none, lineThrough = none;
    xqMeasurement baselineShift{MeasureUnit::none, 0};
    xqString typeface; // that was asked for, when another font stands in for it
    xqString letterSpacing = "0"_xq;
    xqString horizontalScale = "100%"_xq, verticalScale = "100%"_xq;
    bool kerning = false;
};

#pragma once

#include "pellumo/api/types.h"

#include <algorithm>

// Sizes and places of a file are brought into these ranges where they are read, on both sides of
// the border. A Fixed ends at 32,768: within them, a place and a size or two can be added.

// Pages and annotations have sides of at most 14,400 points.
inline constexpr Fixed maxSide = fixedFromInt(14'400);
inline constexpr Fixed maxCoordinate = fixedFromInt(15'000);
// The largest size of fonts, spacings and borders, in points.
inline constexpr std::int32_t maxSize = 1000;
// The largest measure of a glyph or a font, in thousandths of the font's size.
inline constexpr Fixed maxGlyphMeasure = fixedFromInt(4000);

constexpr std::int32_t limited(std::int32_t value, std::int32_t limit)
{
    return std::clamp(value, -limit, limit);
}

constexpr FixedRect limited(const FixedRect& rect, Fixed limit = maxCoordinate)
{
    return {limited(rect.left, limit), limited(rect.top, limit), limited(rect.right, limit),
        limited(rect.bottom, limit)};
}

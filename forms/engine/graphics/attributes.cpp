/*
 * Converts, limits and compares the colours and attributes that drivers draw with. Amounts are
 * whole numbers on a scale, so a change of scale converts and rounds them. The equality defined
 * here decides which attributes xqGfxAttrPool shares. A dying attribute calls the drivers listed
 * in it, so that they can forget its address.
 */
#include "forms/engine/graphics/attributes.h"

#include "forms/engine/base/exceptions.h"
#include "forms/engine/graphics/driver.h"
#include "forms/engine/graphics/graphics_error_ids.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

// Rounds to the nearest, halves away from zero: 1 of 3 becomes 33 on a scale of 100. `from` must
// not be 0.
std::int64_t scaled(std::int64_t value, std::int64_t from, std::int64_t to)
{
    return std::llround(
        static_cast<double>(value) * static_cast<double>(to) / static_cast<double>(from));
}

}

std::int64_t xqGfxColour::component(double value) const
{
    return std::llround(std::clamp(value, 0.0, 1.0) * static_cast<double>(scale));
}

void xqGfxColour::setScale(std::int64_t newScale)
{
    if (newScale < 1)
        ThrowEngineError(GraphicsError::invalidColourScale);
    for (std::int64_t* part : {&red, &green, &blue})
        *part = scaled(*part, scale, newScale);
    // Stored last, because the parts above are converted from the old scale.
    scale = newScale;
}

bool operator==(const xqGfxColour& a, const xqGfxColour& b)
{
    if (a.scale == b.scale)
        return a.red == b.red && a.green == b.green && a.blue == b.blue;
    // By fractions 1 of 2 equals 50 of 100, while 1 of 3 differs from 33 of 100.
    return a.getRed() == b.getRed() && a.getGreen() == b.getGreen() && a.getBlue() == b.getBlue();
}

const xqGfxColour& GetStockColour(ColourKind kind)
{
    static const std::array<xqGfxColour, 5> colours{{{0, 0, 0, 255}, {255, 255, 255, 255},
        {192, 192, 192, 255}, {128, 128, 128, 255}, {64, 64, 64, 255}}};
    // The table follows the order of ColourKind. `own` lies past its end, where at() throws.
    return colours.at(static_cast<std::size_t>(kind));
}

ColourKind GetColourKind(const xqGfxColour& colour)
{
    using enum ColourKind;
    for (const ColourKind kind : {black, white, darkGrey, lightGrey, grey}) {
        if (colour == GetStockColour(kind))
            return kind;
    }
    return own;
}

xqGfxDevObj::~xqGfxDevObj()
{
    // The loop ends only because forgetDeviceObject is to take its driver off this list.
    while (!drivers_.empty())
        drivers_.back()->forgetDeviceObject(*this);
}

xqGfxAttr::xqGfxAttr(std::int32_t pattern, std::int64_t percent, const xqGfxColour& colour,
    const xqGfxColour& backColour)
    : pattern_(pattern)
    , colour_(colour)
    , backColour_(backColour)
{
    setPercent(percent);
}

void xqGfxAttr::setPercent(std::int64_t percent)
{
    percent_ = std::clamp<std::int64_t>(percent, 0, percentScale_);
}

void xqGfxAttr::setPercentScale(std::int64_t scale)
{
    if (scale < 1)
        return;
    // Needs the old scale, so it comes first: 100 of 100 becomes 200 of 200.
    percent_ = scaled(percent_, percentScale_, scale);
    percentScale_ = scale;
}

bool xqGfxAttr::equals(const xqGfxAttr& other) const
{
    // Unlike colours, 50 of 100 and 100 of 200 differ here. Of the contexts, it only matters
    // whether both or neither are set.
    return pattern_ == other.pattern_ && percentScale_ == other.percentScale_
        && percent_ == other.percent_ && colour_ == other.colour_
        && backColour_ == other.backColour_ && !context_ == !other.context_;
}

bool operator==(const xqGfxLineAttr& a, const xqGfxLineAttr& b)
{
    return a.equals(b) && a.width == b.width && a.lineStyleA == b.lineStyleA
        && a.lineStyleB == b.lineStyleB;
}

bool operator==(const xqGfxTextAttr& a, const xqGfxTextAttr& b)
{
    return a.textOptionA == b.textOptionA && a.textOptionB == b.textOptionB
        && a.textOptionC == b.textOptionC && !a.textContext == !b.textContext && a.equals(b);
}

const xqGfxFillAttr& GetDefaultFillAttr()
{
    // Never destroyed: drivers may have it until the process ends.
    static const xqGfxFillAttr& attribute = *new xqGfxFillAttr(xqGfxAttr::solidPattern, 100,
        GetStockColour(ColourKind::white), GetStockColour(ColourKind::white));
    return attribute;
}

TextLines DecodeTextLineCode(std::uint32_t code)
{
    // 0x22 gives mode 2 with two lines; 0x21 has a count of 1, so nothing is drawn. Bits above the
    // lowest eight are ignored.
    const auto count = static_cast<std::int32_t>(code & 0x0F);
    const std::uint32_t mode = code & 0xF0;
    if (count <= 1 || (mode != 0x10 && mode != 0x20))
        return {};
    return {mode == 0x20 ? 2 : 1, count, true};
}

/*
 * Judges a text from the template alone, by its size and by how far the gray of its letters is
 * from the gray of the ground behind them. The font leads to the letters' color, while the ground
 * is searched from the node outwards through its containers.
 */
#include "forms/xfa/template/queries/readable_letters.h"

#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/containers/container.h"
#include "forms/xfa/template/properties/color.h"

#include <cstdlib>

namespace {

std::int32_t brightnessOf(XFANodeImpl* fill, std::int32_t standard)
{
    auto* const color = castObject<XFAColorImpl>(PeekXFAPath(fill, {XFATag::color}));
    return color ? color->getGrayLevel() : standard;
}

std::int32_t groundOf(XFANodeImpl& node)
{
    constexpr std::int32_t white = 255;
    // The innermost border with a fill decides, and if that fill has no color, the ground is white
    // even where a container further out is colored.
    for (XFANodeImpl* around = &node; around && around->isContainer(); around = around->getParent())
        if (XFANodeImpl* const fill = PeekXFAPath(around, {XFATag::border, XFATag::fill}))
            return brightnessOf(fill, white);
    return white;
}

}

bool AreXFALettersReadable(XFANodeImpl& node, bool areOfCaption)
{
    constexpr double smallestSize = 2;
    constexpr std::int32_t leastContrast = 64;
    XFANodeImpl* font
        = areOfCaption ? PeekXFAPath(&node, {XFATag::caption, XFATag::font}) : nullptr;
    if (!font)
        font = PeekXFAPath(&node, {XFATag::font});
    if (!font)
        return true;
    const double size = font->getMeasurement(XFATag::size).toUnits(MeasureUnit::point);
    // Letters without a color count as black, 0. On white, a gray of 191 differs by 64 and passes,
    // while 200 differs by 55 and fails.
    return (size == 0 || size >= smallestSize) // 0 fits the field
        && std::abs(brightnessOf(PeekXFAPath(font, {XFATag::fill}), 0) - groundOf(node))
        >= leastContrast;
}

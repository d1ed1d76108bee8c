/*
 * Rewrites the pixels of a decoded image in place and keeps the fields that describe them in step.
 */
#include "forms/engine/graphics/image_data.h"

#include <cstddef>

bool xqGfxImageData::separateAlpha()
{
    const bool isGray = colourModel == ColourModel::grayWithAlpha;
    if (!isGray && colourModel != ColourModel::rgbWithAlpha)
        return false;
    const std::size_t colours = isGray ? 1 : 3;
    std::vector<std::uint8_t> opaque;
    alpha.clear();
    // Each component is one byte. A last pixel cut short is dropped: 10 bytes of rgbWithAlpha make
    // two pixels, as 8 + 3 is not below 10.
    for (std::size_t i = 0; i + colours < pixels.size(); i += colours + 1) {
        const auto pixel = pixels.begin() + static_cast<std::ptrdiff_t>(i);
        const auto end = pixel + static_cast<std::ptrdiff_t>(colours);
        opaque.insert(opaque.end(), pixel, end);
        alpha.push_back(*end);
    }
    pixels = std::move(opaque);
    colourModel = isGray ? ColourModel::gray : ColourModel::rgb;
    bytesPerRow = width * static_cast<std::int32_t>(colours);
    return true;
}

bool xqGfxImageData::convertZeroIsBlack(bool wanted)
{
    if (zeroIsBlack == wanted)
        return false;
    // Flipping every bit serves gray bytes and packed bilevel pixels alike.
    for (std::uint8_t& byte : pixels)
        byte = static_cast<std::uint8_t>(~byte);
    zeroIsBlack = wanted;
    return true;
}

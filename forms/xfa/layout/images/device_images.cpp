/*
 * Fits decoded images to the gray settings of the output device. Plain gray images get the
 * device's polarity. On a device without colour, convertToDeviceGray first flattens other images
 * to 8-bit gray, as they would look on white paper, and then sets the polarity too. Both entry
 * points change the image in place and go by outputSettings, which must be set beforehand.
 */
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/layout/images/image_service.h"

#include <cmath>

namespace {

using ColourModel = xqGfxImageData::ColourModel;

constexpr double white = 255;

// The weights add up to 1, so the result keeps the scale of what comes in, 0 to 255 for bytes;
// pure red at 255 gives 76.5.
double luminance(double red, double green, double blue)
{
    return 0.3 * red + 0.59 * green + 0.11 * blue;
}

// From black at 0, as it shows on white paper.
double grayAt(const xqGfxImageData& image, const std::uint8_t* row, std::size_t column)
{
    const std::size_t bit = column * static_cast<std::size_t>(image.bitsPerPixel);
    const std::uint8_t* pixel = row + bit / 8;
    // Alpha 255 keeps the gray and alpha 0 leaves white; black at alpha 51 gives 255 - 255 * 51 /
    // 255 = 204.
    const auto onWhite
        = [](double gray, std::uint8_t alpha) { return white - (white - gray) * alpha / 255; };
    switch (image.colourModel) {
    case ColourModel::grayWithAlpha:
        return onWhite(image.zeroIsBlack ? pixel[0] : white - pixel[0], pixel[1]);
    case ColourModel::rgb:
        return luminance(pixel[0], pixel[1], pixel[2]);
    case ColourModel::rgbWithAlpha:
        return onWhite(luminance(pixel[0], pixel[1], pixel[2]), pixel[3]);
    default:
        // Pixels are packed from a byte's highest bit down. At 4 bits, column 5 starts at bit 20,
        // so it is in byte 2, is shifted by 8 - 4 - 4 = 0 and masked with 15.
        const int index
            = *pixel >> (8 - image.bitsPerPixel - bit % 8) & ((1 << image.bitsPerPixel) - 1);
        if (image.hasTransparency && index == image.transparentIndex)
            return white;
        const xqGfxColour colour = image.getPaletteColour(index);
        return white * luminance(colour.getRed(), colour.getGreen(), colour.getBlue());
    }
}

bool isPlainGray(const xqGfxImageData& image)
{
    // Gray with alpha doesn't count, as it still has to be laid on white.
    return image.colourModel == ColourModel::bilevel || image.colourModel == ColourModel::gray;
}

void flattenToGray(xqGfxImageData& image, const xqString& reference)
{
    // In 64 bits, as the products can exceed 32. A row of 100 pixels at 24 bits needs 300 bytes,
    // and the rows together must not exceed the pixels there are.
    if (image.width <= 0 || image.rows <= 0
        || std::int64_t{image.width} * image.bitsPerPixel > std::int64_t{image.bytesPerRow} * 8
        || std::int64_t{image.rows} * image.bytesPerRow > std::ssize(image.pixels))
        ThrowXFAError(XFAError::cannotCopyPixels, {reference});
    if (std::int64_t{image.rows} * image.width > xqGfxImageData::maxPixelBytes)
        ThrowXFAError(XFAError::noMemoryForImage, {reference});
    // The old pixels, format and palette are read up to the last pixel, so they are replaced after
    // the loop.
    std::vector<std::uint8_t> gray;
    gray.reserve(static_cast<std::size_t>(image.rows) * static_cast<std::size_t>(image.width));
    for (std::int32_t y = 0; y < image.rows; ++y) {
        const std::uint8_t* row = image.rowPointer(y);
        for (std::size_t x = 0; x < static_cast<std::size_t>(image.width); ++x)
            gray.push_back(static_cast<std::uint8_t>(std::lround(grayAt(image, row, x))));
    }
    image.pixels = std::move(gray);
    image.bytesPerRow = image.width;
    image.setFormat(ColourModel::gray, image.width, 1, 8);
    image.zeroIsBlack = true;
    image.hasTransparency = false;
    image.palette.clear();
    image.raw.clear(); // the file has the colours
}

}

void XFAImageService::adaptImageToDevice(xqGfxImageData& image, const xqString& reference) const
{
    if (image.colourModel == ColourModel::none)
        ThrowXFAError(XFAError::imageWithoutColours, {reference});
    if (isPlainGray(image))
        image.convertZeroIsBlack(outputSettings.grayPolarity);
}

bool XFAImageService::convertToDeviceGray(xqGfxImageData& image, const xqString& reference) const
{
    if (image.colourModel == ColourModel::none || image.colourModel == ColourModel::eps)
        return false;
    if (image.colourModel == ColourModel::indexed && !image.hasPalette())
        ThrowXFAError(XFAError::imageWithoutPalette, {reference});
    if (!isPlainGray(image)) {
        if (outputSettings.hasColour()) // greys that something shines through count as colours
            return false;
        flattenToGray(image, reference);
    }
    image.convertZeroIsBlack(outputSettings.grayPolarity);
    return true;
}

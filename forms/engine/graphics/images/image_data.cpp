/*
 * Holds the pixels of an image with the attributes that tell how to read them, and checks what
 * decoders put in. allocate(), reset() and setSize() all end in setSizeAndFill(), the one place
 * that makes the pixel buffer match bytesPerRow and rows; the first two then clear the attributes,
 * so setFormat() and the palette must come after them. The single setters change their field and
 * leave the buffer as it is, which is why access to rows and bytes is checked against the buffer's
 * real size. completePalette(), convertZeroIsBlack() and separateAlpha() work on finished pixels.
 */
#include "forms/engine/graphics/images/image_data.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/graphics/images/image_error_ids.h"

#include <algorithm>

namespace {

std::size_t checkedPixelBytes(std::int32_t bytesPerRow, std::int32_t rows)
{
    // The product is taken in 64 bits: 65535 by 65535 is 4,294,836,225, which would overflow 32.
    const std::int64_t size = std::int64_t{bytesPerRow} * rows;
    if (bytesPerRow <= 0 || rows <= 0 || rows > xqGfxImageData::maxRows
        || size > xqGfxImageData::maxPixelBytes)
        ThrowEngineError(EngineError::internal);
    return static_cast<std::size_t>(size);
}

// A refused value leaves the field as it was.
void setPositive(std::int32_t& field, std::int32_t value, std::uint16_t messageId)
{
    if (value <= 0)
        ThrowEngineError(messageId);
    field = value;
}

// Colours of pixels count up to 256, which none of them reaches.
void appendBytes(std::vector<std::uint8_t>& bytes, const xqGfxColour& colour)
{
    // A part of 1.0 gives 256, which a byte can't hold, so it is capped at 255.
    for (const double part : {colour.getRed(), colour.getGreen(), colour.getBlue()})
        bytes.push_back(static_cast<std::uint8_t>(std::min(255.0, part * 256)));
}

}

// Copy assignment is private, so other code copies by construction and can't bring the sixth
// source text along. A move keeps it.
xqGfxImageData::xqGfxImageData(const xqGfxImageData& other)
{
    *this = other;
    sourceInfo[5] = {};
}

void xqGfxImageData::allocate(std::int32_t newBytesPerRow, std::int32_t newRows, std::uint8_t fill)
{
    // The size is checked before anything changes, so a refused one leaves the old image whole.
    setSizeAndFill(newBytesPerRow, newRows, fill);
    clearAttributes();
}

void xqGfxImageData::reset(std::int32_t newBytesPerRow, std::int32_t newRows)
{
    setSize(newBytesPerRow, newRows);
    clearAttributes();
}

void xqGfxImageData::clearAttributes()
{
    // Starts from a new object and carries over what must stay, so a field added later is reset
    // unless it is named here. The pixels and the raw file are moved, not copied. The format's
    // name stays because it is set before the decoder runs.
    xqGfxImageData fresh;
    fresh.pixels = std::move(pixels);
    fresh.bytesPerRow = bytesPerRow;
    fresh.rows = rows;
    fresh.formatName = formatName;
    fresh.raw = std::move(raw);
    fresh.sourceInfo[5] = sourceInfo[5];
    *this = std::move(fresh);
}

void xqGfxImageData::setSize(std::int32_t newBytesPerRow, std::int32_t newRows)
{
    // Must be worked out before the fields are overwritten. It compares both sides and not the
    // product: going from 100 by 2 to 50 by 4 fills with 0.
    const bool isSame = newBytesPerRow == bytesPerRow && newRows == rows && !pixels.empty();
    setSizeAndFill(newBytesPerRow, newRows, isSame ? 0xFF : 0);
}

void xqGfxImageData::setSizeAndFill(
    std::int32_t newBytesPerRow, std::int32_t newRows, std::uint8_t fill)
{
    const std::size_t size = checkedPixelBytes(newBytesPerRow, newRows);
    if (size != pixels.size())
        pixels = {}; // first, so that both never need their memory at once
    pixels.assign(size, fill);
    bytesPerRow = newBytesPerRow;
    rows = newRows;
}

bool xqGfxImageData::isValidFormat(
    ColourModel model, std::int32_t components, std::int32_t bitsPerComponent)
{
    const auto has = [&](std::int32_t count, std::int32_t bits) {
        return components == count && bitsPerComponent == bits;
    };
    switch (model) {
    case ColourModel::none:
        return false;
    case ColourModel::bilevel:
        return has(1, 1);
    case ColourModel::gray:
        return has(1, 8);
    case ColourModel::rgb:
        return has(3, 8);
    case ColourModel::indexed:
        return has(1, 1) || has(1, 2) || has(1, 4) || has(1, 8);
    case ColourModel::grayWithAlpha:
        return has(2, 8);
    case ColourModel::rgbWithAlpha:
        return has(4, 8);
    case ColourModel::eps:
        return true;
    }
    // Reached only by a value that is none of the enumerators.
    return false;
}

void xqGfxImageData::setFormat(ColourModel model, std::int32_t newWidth, std::int32_t components,
    std::int32_t newBitsPerComponent)
{
    // Checked before any field is set. A width that is refused further down leaves the new colour
    // model in place.
    if (!isValidFormat(model, components, newBitsPerComponent))
        ThrowEngineError(ImageError::wrongBitsForColours);
    colourModel = model;
    setWidth(newWidth);
    bitsPerComponent = newBitsPerComponent;
    // Three components of 8 bits make 24. Only eps gets here with no components, and the 0 is then
    // refused by setBitsPerPixel().
    setBitsPerPixel(components > 0 ? bitsPerComponent * components : 0);
}

// Leaves the pixels alone; decodeEps() relies on this to store a height that has nothing to do
// with the buffer.
void xqGfxImageData::setRows(std::int32_t count)
{
    setPositive(rows, count, ImageError::noSuchRow);
}

void xqGfxImageData::setWidth(std::int32_t count)
{
    setPositive(width, count, ImageError::invalidWidth);
}

void xqGfxImageData::setBytesPerRow(std::int32_t count)
{
    setPositive(bytesPerRow, count, ImageError::invalidRowBytes);
}

void xqGfxImageData::setBitsPerPixel(std::int32_t bits)
{
    constexpr std::array allowed{1, 2, 4, 8, 16, 24, 32};
    if (std::ranges::find(allowed, bits) == allowed.end())
        ThrowEngineError(ImageError::invalidPixelBits);
    bitsPerPixel = bits;
}

void xqGfxImageData::setPixelBytes(std::span<const std::uint8_t> bytes, std::int64_t offset)
{
    if (pixels.empty() || !bytes.data())
        ThrowEngineError(ImageError::nothingToCopy);
    if (bytes.size() > pixels.size())
        ThrowEngineError(ImageError::wrongByteCount);
    // The check above keeps the difference from being negative, and subtracting avoids the
    // overflow that adding to a huge offset could cause. With 10 pixel bytes and 4 to copy,
    // offsets 0 to 6 pass.
    if (offset < 0 || offset > std::ssize(pixels) - std::ssize(bytes))
        ThrowEngineError(ImageError::outsideImage);
    std::ranges::copy(bytes, pixels.begin() + offset);
}

void xqGfxImageData::getPixelBytes(std::span<std::uint8_t> bytes, std::int64_t offset) const
{
    if (pixels.empty() || !bytes.data())
        ThrowEngineError(ImageError::noRoomForCopy);
    // More bytes than there are pixels make the difference negative, so that every offset is
    // refused. A read starts in the first row or, at the latest, where the second begins.
    if (offset < 0 || offset > bytesPerRow || offset > std::ssize(pixels) - std::ssize(bytes))
        ThrowEngineError(ImageError::outsideImage);
    std::copy_n(pixels.begin() + offset, bytes.size(), bytes.begin());
}

std::uint8_t* xqGfxImageData::rowPointer(std::int32_t row)
{
    if (pixels.empty())
        ThrowEngineError(ImageError::noPixels);
    const std::int64_t start = std::int64_t{row} * bytesPerRow;
    // The row count alone isn't enough, as setRows() can raise it without adding pixels. For an
    // EPS image only row 0 passes, since row 1 would start at the end of the text. The pointer
    // holds until the pixels are sized anew.
    if (row < 0 || row >= rows || start + bytesPerRow > std::ssize(pixels))
        ThrowEngineError(ImageError::noSuchRow);
    return pixels.data() + start;
}

std::int32_t xqGfxImageData::addPaletteColour(
    std::int64_t red, std::int64_t green, std::int64_t blue, std::int64_t scale)
{
    if (palette.size() >= maxPaletteSize)
        ThrowEngineError(ImageError::paletteFull);
    palette.emplace_back(red, green, blue, scale);
    return getPaletteSize() - 1;
}

xqGfxColour xqGfxImageData::getPaletteColour(std::int32_t index) const
{
    return index >= 0 && index < getPaletteSize() ? palette[static_cast<std::size_t>(index)]
                                                  : xqGfxColour{};
}

std::vector<std::uint8_t> xqGfxImageData::getPaletteBytes(std::int32_t count) const
{
    std::vector<std::uint8_t> bytes;
    // Colours past the palette's end come out as black, so the result has three bytes for each
    // colour asked for.
    for (std::int32_t i = 0; i < count; ++i)
        appendBytes(bytes, getPaletteColour(i));
    return bytes;
}

std::vector<std::uint8_t> xqGfxImageData::getTransparentSample() const
{
    std::vector<std::uint8_t> sample;
    // An index goes before a colour, and an indexed image that has only a transparent colour gives
    // an empty sample.
    if (colourModel == ColourModel::indexed || transparentIndex >= 0) {
        if (transparentIndex >= 0)
            sample.push_back(static_cast<std::uint8_t>(transparentIndex));
    } else if (hasTransparency) {
        appendBytes(sample, transparentColour);
        // Three bytes were added; models other than rgb keep just the first, the red part.
        sample.resize(colourModel == ColourModel::rgb ? 3 : 1);
    }
    return sample;
}

void xqGfxImageData::completePalette()
{
    // A palette that already names every possible value needs no scan. With bitsPerPixel still 0
    // the limit is 1, so any palette returns here and the loop below never has a step of 0.
    if (colourModel != ColourModel::indexed || palette.empty()
        || palette.size() >= std::size_t{1} << bitsPerPixel)
        return;
    const int mask = (1 << bitsPerPixel) - 1;
    int largest = 0;
    for (const std::uint8_t byte : pixels) {
        // Takes the byte apart into its pixels: with 2 bits, 0xE4 holds 0, 1, 2 and 3, so a
        // palette of two colours grows to four. Unused bits at the end of a row count too, which
        // can only add colours.
        for (int shift = 0; shift < 8; shift += bitsPerPixel)
            largest = std::max(largest, byte >> shift & mask);
    }
    palette.resize(std::max(palette.size(), static_cast<std::size_t>(largest) + 1));
}

void xqGfxImageData::setTransparentColour(const xqGfxColour& colour)
{
    transparentColour = colour;
    hasTransparency = true;
}

void xqGfxImageData::setTransparentIndex(std::int32_t index)
{
    transparentIndex = index;
    hasTransparency = true;
}

void xqGfxImageData::setBackgroundColour(const xqGfxColour& colour)
{
    backgroundColour = colour;
    hasBackground = true;
}

void xqGfxImageData::setBackgroundIndex(std::int32_t index)
{
    backgroundIndex = index;
    hasBackground = true;
}

void xqGfxImageData::setResolution(double x, double y)
{
    // When y is 0, getYResolution() falls back on resolution and so returns x.
    resolution = xResolution = x;
    yResolution = y;
}

bool xqGfxImageData::convertZeroIsBlack(bool wanted)
{
    if (zeroIsBlack == wanted)
        return false;
    // Inverts whole bytes, eight pixels at once in a bilevel image: 0x0F becomes 0xF0. The colour
    // model isn't looked at, so an indexed image would get other indices.
    for (std::uint8_t& byte : pixels)
        byte = static_cast<std::uint8_t>(~byte);
    zeroIsBlack = wanted;
    return true;
}

bool xqGfxImageData::separateAlpha()
{
    if (pixels.empty())
        ThrowEngineError(ImageError::nothingToConvert);
    const bool isGray = colourModel == ColourModel::grayWithAlpha;
    if (!isGray && colourModel != ColourModel::rgbWithAlpha)
        return false;

    const std::int32_t colours = isGray ? 1 : 3;
    const std::int64_t count = std::int64_t{rows} * width;
    // Makes sure that the loop can't read past the pixels. Dividing the size avoids a product that
    // could overflow.
    if (rows <= 0 || width <= 0 || count > std::ssize(pixels) / (colours + 1))
        ThrowEngineError(EngineError::internal);
    std::vector<std::uint8_t> opaque(static_cast<std::size_t>(count * colours));
    alpha.resize(static_cast<std::size_t>(count));
    auto source = pixels.cbegin();
    auto target = opaque.begin();
    // For rgb, the bytes 1 2 3 200 4 5 6 100 become the pixels 1 2 3 4 5 6 and the alpha 200 100.
    // bytesPerRow isn't used, so rows must follow each other without padding.
    for (std::uint8_t& value : alpha) {
        target = std::copy_n(source, colours, target);
        source += colours;
        value = *source++;
    }
    // Only after the loop, which still reads the old pixels. With the model changed as well, a
    // second call returns false and keeps the alpha.
    pixels = std::move(opaque);
    colourModel = isGray ? ColourModel::gray : ColourModel::rgb;
    bytesPerRow = width * colours;
    bitsPerComponent = 8;
    bitsPerPixel = 8 * colours;
    return true;
}

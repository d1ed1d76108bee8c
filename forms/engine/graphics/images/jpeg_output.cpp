// From the blocks of a JPEG file to the pixels of the image.

#include "forms/engine/graphics/images/image_data.h"
#include "forms/engine/graphics/images/jpeg_decoder.h"

#include <algorithm>
#include <cstddef>

namespace {

std::uint8_t toByte(std::int32_t value)
{
    // Negative numbers have high bits set too, so one test finds values on both sides of the
    // range.
    if (value & ~255) [[unlikely]]
        return value < 0 ? 0 : 255;
    return static_cast<std::uint8_t>(value);
}

// From luminance and chrominance, in 12-bit fixed point. Each chrominance sample is for so many
// pixels.
template <std::int32_t pixelsPerSample>
void convertToRGB(const std::uint8_t* luminance, const std::uint8_t* blue, const std::uint8_t* red,
    std::int32_t width, std::uint8_t* pixels)
{
    const auto convert = [&](std::int32_t x, std::int32_t count) {
        const std::int32_t cb = blue[x / pixelsPerSample], cr = red[x / pixelsPerSample];
        // Each constant is 128 times its factors, less 2048. That centres the chrominance and
        // rounds to nearest: for cr = 128 the sum is 2048, which shifts to 0, so gray stays gray.
        const std::int32_t redOffset = (5742 * cr - 732928) >> 12;
        const std::int32_t greenOffset = (1409 * cb + 2925 * cr - 552704) >> 12;
        const std::int32_t blueOffset = (7258 * cb - 926976) >> 12;
        for (std::int32_t i = x; i < x + count; ++i) {
            pixels[3 * i] = toByte(luminance[i] + redOffset);
            pixels[3 * i + 1] = toByte(luminance[i] - greenOffset);
            pixels[3 * i + 2] = toByte(luminance[i] + blueOffset);
        }
    };
    std::int32_t x = 0;
    for (; x <= width - pixelsPerSample; x += pixelsPerSample)
        convert(x, pixelsPerSample);
    // An odd width with two pixels per sample leaves one over: for 37 the loop ends at 36.
    if (x < width)
        convert(x, width - x);
}

// Each sample factor times.
void copySamples(const std::uint8_t* samples, std::int32_t count, std::int32_t factor,
    std::vector<std::uint8_t>& line)
{
    line.resize(static_cast<std::size_t>(count) * factor);
    if (factor == 1) {
        std::copy_n(samples, count, line.begin());
        return;
    }
    for (auto target = line.begin(); target != line.end(); target += factor)
        std::fill_n(target, factor, *samples++);
}

}

JpegBlock& xqGfxJpegDecoder::blockAt(
    Component& component, std::int32_t row, std::int32_t column) const
{
    // Rows are storedColumns wide, not blockColumns, since scans of several components also visit
    // the blocks that only fill up MCUs.
    return component.blocks[static_cast<std::size_t>(row) * component.storedColumns + column];
}

// The pixels have room for all samples until the colours are known.
void xqGfxJpegDecoder::storeBlock(
    const Component& component, std::int32_t row, std::int32_t column, const JpegBlock& block)
{
    // With 37 sample columns, block column 4 keeps 37 - 32 = 5 of them.
    const std::int32_t width = std::min(component.sampleColumns - 8 * column, 8);
    const std::int32_t height = std::min(component.sampleRows - 8 * row, 8);
    // Blocks that only fill up an MCU have to be decoded to get past their bits, but have no
    // samples to keep.
    if (width <= 0 || height <= 0)
        return;
    xqGfxJpegDecoderDataUnit unit;
    unit.transform(block, *component.quantisationTable);
    // Sample row r goes into pixel row r * verticalFactor, so with a factor of 2 every second
    // pixel row receives none. This is the place where writeImage looks for it.
    std::uint8_t* target = data_->rowPointer(8 * row * component.verticalFactor)
        + component.offsetInRow + 8 * column;
    const std::ptrdiff_t step = std::ptrdiff_t{data_->bytesPerRow} * component.verticalFactor;
    for (std::int32_t i = 0; i < height; ++i) {
        if (width == 8) // a fixed size is copied much faster
            std::copy_n(unit.row(i), 8, target + i * step);
        else
            std::copy_n(unit.row(i), width, target + i * step);
    }
}

void xqGfxJpegDecoder::writeImage()
{
    for (Component& component : components_) {
        // Sequential scans have stored their samples already; only progressive files keep blocks
        // until all scans have added their bits.
        if (component.blocks.empty())
            continue;
        for (std::int32_t row = 0; row < component.blockRows; ++row) {
            for (std::int32_t column = 0; column < component.blockColumns; ++column)
                storeBlock(component, row, column, blockAt(component, row, column));
        }
    }
    // The samples of a single component are palette indices as they are.
    if (components_.size() != 3)
        return;

    // Most files have colours for two pixels at once, which then needn't be computed for each.
    const bool sharesColours
        = components_[1].horizontalFactor == 2 && components_[2].horizontalFactor == 2;
    // The RGB pixels overwrite the row in which the samples wait, so these are copied out first.
    // The lines also outlive the row, for components with fewer sample rows: with a factor of 2,
    // row 1 uses what row 0 left here.
    std::array<std::vector<std::uint8_t>, 3> lines;
    for (std::int32_t y = 0; y < height_; ++y) {
        std::uint8_t* pixels = data_->rowPointer(y);
        // When two pixels share a colour, the chrominance is copied without repetition and
        // convertToRGB<2> halves the index instead.
        for (std::size_t i = 0; i < 3; ++i) {
            const Component& component = components_[i];
            if (!component.hasScan)
                lines[i].assign(static_cast<std::size_t>(width_), 128); // no colour
            else if (y % component.verticalFactor == 0) // else as the row before
                copySamples(pixels + component.offsetInRow, component.sampleColumns,
                    sharesColours && i != 0 ? 1 : component.horizontalFactor, lines[i]);
        }
        (sharesColours ? convertToRGB<2> : convertToRGB<1>)(lines[0].data(), lines[1].data(),
            lines[2].data(), width_, pixels);
    }
}

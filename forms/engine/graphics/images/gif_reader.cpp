#include "forms/engine/graphics/images/gif_reader.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/io/stream_file.h"
#include "forms/engine/graphics/images/image_data.h"
#include "forms/engine/graphics/images/image_error_ids.h"
#include "forms/engine/graphics/images/stream_size.h"

namespace {

constexpr std::uint32_t maxCodeWidth = 12;
constexpr std::size_t maxCodes = std::size_t{1} << maxCodeWidth;
constexpr std::int64_t maxPixelsOfByte = maxCodes; // a code stands for no more

// Interlaced images begin with the first pass, others are one pass as the last.
struct Pass {
    std::int32_t firstRow;
    std::int32_t rowStep;
};
constexpr std::array<Pass, 5> passes{{{0, 8}, {4, 8}, {2, 4}, {1, 2}, {0, 1}}};
constexpr std::size_t lastInterlacedPass = 3;
constexpr std::size_t onlyPass = 4;

std::int32_t getNumber(std::span<const std::uint8_t> bytes, std::size_t position)
{
    return bytes[position] | bytes[position + 1] << 8;
}

}

void xqGfxGifReader::read(xqGfxImageData& data, xqStreamFile& stream)
{
    data_ = &data;
    stream_ = &stream;
    parse();
}

void xqGfxGifReader::parse()
{
    std::array<std::uint8_t, 13> header; // signature and screen
    readBytes(header);
    colours_ = readColourTable(header[10]);
    for (;;) {
        switch (readByte()) {
        case 0x21:
            readExtension();
            break;
        case 0x2C:
            return readImage();
        default: // the file's end, or something unknown
            ThrowEngineError(EngineError::internal);
        }
    }
}

void xqGfxGifReader::readExtension()
{
    if (readByte() == 0xF9) {
        std::array<std::uint8_t, 5> control; // its size, packed fields, delay, transparent colour
        readBytes(control);
        if (control[1] & 1)
            transparentIndex_ = control[4];
    }
    while (readSubBlock()) { }
}

void xqGfxGifReader::readImage()
{
    std::array<std::uint8_t, 9> descriptor; // left, top, width, height, packed fields
    readBytes(descriptor);
    const std::int32_t width = getNumber(descriptor, 4);
    const std::int32_t height = getNumber(descriptor, 6);
    if (width == 0 || height == 0)
        ThrowEngineError(ImageError::invalidPartSize);
    // Pixels without data stay 0, but a few bytes shall not make a huge image of them, nor have it
    // made for nothing.
    constexpr std::int64_t maxIncompletePixels = 1 << 24;
    const std::int64_t pixels = std::int64_t{width} * height;
    if (pixels > maxIncompletePixels
        && pixels / maxPixelsOfByte > GetStreamSize(*stream_) - stream_->tell())
        ThrowEngineError(EngineError::internal);
    data_->setSizeAndFill(width, height, 0);
    data_->setFormat(xqGfxImageData::ColourModel::indexed, width, 1, 8);
    if (const ColourTable own = readColourTable(descriptor[8]); own.size != 0)
        colours_ = own;
    if (colours_.size != 0)
        setPalette();
    pass_ = descriptor[8] & 0x40 ? 0 : onlyPass;
    decodeImageData();
    if (!isComplete() && pixels > maxIncompletePixels)
        ThrowEngineError(EngineError::internal);
}

void xqGfxGifReader::setPalette()
{
    for (std::size_t i = 0; i < colours_.size; i += 3)
        data_->addPaletteColour(
            colours_.bytes[i], colours_.bytes[i + 1], colours_.bytes[i + 2], 256);
    if (transparentIndex_ >= 0)
        data_->setTransparentIndex(transparentIndex_);
    data_->setResolution(96, 96);
}

void xqGfxGifReader::decodeImageData()
{
    const std::uint32_t minimumSize = readByte();
    if (minimumSize >= maxCodeWidth)
        ThrowEngineError(ImageError::damagedGIF);
    const std::uint32_t clearCode = 1U << minimumSize;
    const std::uint32_t endCode = clearCode + 1;

    // A code from the clear code on stands for the text of its prefix and one more pixel.
    std::array<std::uint16_t, maxCodes> prefixes;
    std::array<std::uint8_t, maxCodes> suffixes;
    std::array<std::uint8_t, maxCodes + 1> text; // backwards
    std::uint32_t nextFree = 0;
    std::uint32_t width = minimumSize + 1;
    std::uint32_t previous = clearCode;
    std::uint32_t first = 0; // pixel of the previous text

    const auto clear = [&] {
        width = minimumSize + 1;
        nextFree = clearCode + 2;
        previous = clearCode;
    };
    clear();
    // The first code only starts the data, whatever it is.
    if (const auto code = readCode(width); !code || *code > nextFree || *code == endCode)
        return;
    while (!isComplete()) {
        const std::optional<std::uint32_t> incoming = readCode(width);
        if (!incoming || *incoming > nextFree || *incoming == endCode)
            return;
        if (*incoming == clearCode) {
            clear();
            continue;
        }
        if (previous == clearCode) {
            previous = first = *incoming;
            putPixel(first);
            continue;
        }
        std::size_t length = 0;
        std::uint32_t code = *incoming;
        if (code == nextFree) {
            text[length++] = static_cast<std::uint8_t>(first);
            code = previous;
        }
        // Prefixes are smaller than their codes, but for a first code that should not be there: it
        // is its own prefix.
        while (code >= clearCode) {
            if (code >= nextFree)
                ThrowEngineError(ImageError::damagedGIF);
            text[length++] = suffixes[code];
            if (prefixes[code] == code)
                break;
            code = prefixes[code];
        }
        first = code;
        putPixel(first);
        while (length != 0)
            putPixel(text[--length]);

        if (nextFree < maxCodes) {
            prefixes[nextFree] = static_cast<std::uint16_t>(previous);
            suffixes[nextFree] = static_cast<std::uint8_t>(first);
            ++nextFree;
            if (nextFree >> width != 0 && width < maxCodeWidth)
                ++width;
        }
        previous = *incoming;
    }
}

// Pixels beyond the last are dropped.
void xqGfxGifReader::putPixel(std::uint32_t index)
{
    if (isComplete())
        return;
    data_->pixels[static_cast<std::size_t>(row_) * data_->width + column_]
        = static_cast<std::uint8_t>(index);
    if (++column_ < data_->width)
        return;
    column_ = 0;
    row_ += passes[pass_].rowStep;
    while (row_ >= data_->rows && pass_ < lastInterlacedPass)
        row_ = passes[++pass_].firstRow;
}

bool xqGfxGifReader::isComplete() const
{
    return row_ >= data_->rows;
}

std::uint8_t xqGfxGifReader::readByte()
{
    std::uint8_t byte;
    readBytes({&byte, 1});
    return byte;
}

void xqGfxGifReader::readBytes(std::span<std::uint8_t> bytes)
{
    if (stream_->readBytes(bytes.data(), bytes.size()) != bytes.size())
        ThrowEngineError(ImageError::damagedGIF);
}

xqGfxGifReader::ColourTable xqGfxGifReader::readColourTable(std::uint8_t packedFields)
{
    ColourTable table;
    if (packedFields & 0x80) {
        table.size = std::size_t{3} << ((packedFields & 7) + 1);
        readBytes({table.bytes.data(), table.size});
    }
    return table;
}

// False for the empty one that ends a series.
bool xqGfxGifReader::readSubBlock()
{
    subBlockSize_ = readByte();
    subBlockPosition_ = 0;
    readBytes({subBlock_.data(), subBlockSize_});
    return subBlockSize_ != 0;
}

// Nothing at the end of the image data.
std::optional<std::uint32_t> xqGfxGifReader::readCode(std::uint32_t width)
{
    while (bitCount_ < width) {
        if (subBlockPosition_ == subBlockSize_ && !readSubBlock())
            return std::nullopt;
        bits_ |= std::uint32_t{subBlock_[subBlockPosition_++]} << bitCount_;
        bitCount_ += 8;
    }
    const std::uint32_t code = bits_ & ((1U << width) - 1);
    bits_ >>= width;
    bitCount_ -= width;
    return code;
}

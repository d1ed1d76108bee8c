/*
 * Decodes a BMP stream into the image data, with rows from top to bottom and colours as red, green
 * and blue. One reader object holds the header fields, and its steps must run in order: the
 * headers are checked before sizes are computed from them, the image is allocated before the
 * palette and pixels go into it, and the palette is read before a two-colour image can be
 * recognised as bilevel. Pixels then come either as plain rows or as runs. What goes wrong is
 * raised inside the reader and wrapped in the format's own message at the end.
 */
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/io/stream_file.h"
#include "forms/engine/graphics/images/decoder_errors.h"
#include "forms/engine/graphics/images/image.h"
#include "forms/engine/graphics/images/image_data.h"
#include "forms/engine/graphics/images/image_error_ids.h"
#include "forms/engine/graphics/images/stream_size.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <limits>

namespace {

using Model = xqGfxImageData::ColourModel;

// The values are compared with the number in the header, so their order matters.
enum Compression : std::uint32_t { uncompressed, rle8, rle4 };

class BmpReader {
public:
    BmpReader(xqStreamFile& stream, xqGfxImageData& data)
        : stream_(stream)
        , data_(data)
    {
    }

    void read();

private:
    void readHeaders();
    void checkLayout() const;
    void allocate();
    void readPalette();
    void recogniseBilevel();
    void seekPixels();
    void readRows();
    void readRuns();
    void putRun(std::int64_t row, std::int64_t column, std::int64_t count, const std::uint8_t* run);
    void readOrRaise(std::uint8_t* bytes, std::size_t size, std::uint16_t messageId);

    static constexpr std::int64_t fileHeaderSize = 14;

    xqStreamFile& stream_;
    xqGfxImageData& data_;
    // Where the image begins in the stream; the offsets in the file count from here, not from the
    // stream's start.
    std::int64_t start_ = 0;
    std::uint32_t pixelOffset_ = 0;
    std::uint32_t headerSize_ = 0;
    std::int32_t width_ = 0;
    std::int32_t height_ = 0; // negative when the top row comes first
    std::uint32_t planes_ = 0;
    std::int32_t bitCount_ = 0;
    std::uint32_t compression_ = 0;
    std::int32_t xPerMetre_ = 0;
    std::int32_t yPerMetre_ = 0;
    std::uint32_t coloursUsed_ = 0;
};

void BmpReader::read()
{
    readHeaders();
    checkLayout();
    allocate();
    if (bitCount_ <= 8)
        readPalette();
    if (bitCount_ == 1)
        recogniseBilevel();
    const auto toResolution = [](std::int32_t perMetre) {
        // Rounds to whole pixels an inch: 11811 a metre give 300.4994, cut to 300. Files that give
        // 0 or less get 72.
        const auto perInch = static_cast<std::int32_t>(perMetre * 0.0254 + 0.5);
        return perInch > 0 ? perInch : 72;
    };
    data_.setResolution(toResolution(xPerMetre_), toResolution(yPerMetre_));
    seekPixels();
    compression_ == uncompressed ? readRows() : readRuns();
}

void BmpReader::readHeaders()
{
    start_ = stream_.tell();
    // The count read is not looked at: the array starts as zeros, so a file that ends too soon
    // shows 0 planes and fails in checkLayout.
    std::array<std::uint8_t, fileHeaderSize + 40> bytes{};
    stream_.readBytes(bytes.data(), bytes.size());
    const auto number = [&](std::size_t position, std::size_t size) {
        std::uint32_t value = 0;
        // Little-endian, taken from the highest byte down: 2C 01 becomes 1, then 1 * 256 + 44 =
        // 300.
        while (size--)
            value = value << 8 | bytes[position + size];
        return value;
    };
    pixelOffset_ = number(10, 4);
    headerSize_ = number(14, 4);
    width_ = static_cast<std::int32_t>(number(18, 4));
    height_ = static_cast<std::int32_t>(number(22, 4));
    planes_ = number(26, 2);
    bitCount_ = static_cast<std::int32_t>(number(28, 2));
    compression_ = number(30, 4);
    xPerMetre_ = static_cast<std::int32_t>(number(38, 4));
    yPerMetre_ = static_cast<std::int32_t>(number(42, 4));
    coloursUsed_ = number(46, 4);
}

void BmpReader::checkLayout() const
{
    if (planes_ != 1)
        ThrowEngineError(ImageError::damagedBMP);
    const bool isSupported = compression_ == uncompressed
        ? bitCount_ == 1 || bitCount_ == 4 || bitCount_ == 8 || bitCount_ == 24
        : (compression_ == rle8 && bitCount_ == 8) || (compression_ == rle4 && bitCount_ == 4);
    // A header below 40 bytes lacks some of the fields read above.
    if (!isSupported || headerSize_ < 40)
        ThrowEngineError(ImageError::unsupportedBMP);
}

void BmpReader::allocate()
{
    constexpr std::int64_t maximum = std::numeric_limits<std::int32_t>::max();
    // In 64 bits, since a width of 0x0AAAAAAB at 24 bits makes 0x100000008, whose lower 32 bits
    // would pass for a row of 8 bits.
    const std::int64_t bitsPerRow = std::int64_t{bitCount_} * width_;
    // The lowest 32-bit height has no positive counterpart in 32 bits; widened first, it becomes
    // 2147483648 and fails the test below.
    const std::int64_t rows = std::abs(std::int64_t{height_});
    if (bitsPerRow < 1 || bitsPerRow > maximum || rows > maximum)
        ThrowEngineError(EngineError::internal);
    // A few bytes shall not have a huge image made for nothing.
    constexpr std::int64_t maxIncompleteBytes = 1 << 24;
    const std::int64_t bytes = bitsPerRow / 8 * rows;
    // Only plain rows can be held against the bytes left in the stream; runs may rightly be far
    // shorter than their image.
    if (compression_ == uncompressed && bytes > maxIncompleteBytes
        && bytes > GetStreamSize(stream_) - stream_.tell())
        ThrowEngineError(EngineError::internal);
    // Rows are kept without the file's padding, but rounded up to whole bytes: 3 pixels of 4 bits
    // take 2.
    data_.allocate(
        static_cast<std::int32_t>((bitsPerRow + 7) / 8), static_cast<std::int32_t>(rows), 0);
    if (bitCount_ == 24)
        data_.setFormat(Model::rgb, width_, 3, 8);
    else
        data_.setFormat(Model::indexed, width_, 1, bitCount_);
}

void BmpReader::readPalette()
{
    stream_.seek(start_ + fileHeaderSize + headerSize_);
    // A count of 0 stands for the full palette, such as 16 colours at 4 bits.
    const std::uint32_t count = coloursUsed_ ? coloursUsed_ : 1u << bitCount_;
    for (std::uint32_t i = 0; i < count; ++i) {
        std::array<std::uint8_t, 4> colour{}; // blue, green, red and nothing
        stream_.readBytes(colour.data(), colour.size());
        data_.addPaletteColour(colour[2], colour[1], colour[0], 256);
    }
}

void BmpReader::recogniseBilevel()
{
    const auto isGrayOf = [this](std::int32_t index, std::int64_t value) {
        const xqGfxColour colour = data_.getPaletteColour(index);
        return colour.red == value && colour.green == value && colour.blue == value;
    };
    // The first colour settles which way round the pair may be; the second must be its opposite,
    // or the image stays indexed.
    const bool zeroIsBlack = isGrayOf(0, 0);
    if (data_.getPaletteSize() < 2 || !isGrayOf(0, zeroIsBlack ? 0 : 255)
        || !isGrayOf(1, zeroIsBlack ? 255 : 0))
        return;
    data_.setFormat(Model::bilevel, width_, 1, 1);
    data_.zeroIsBlack = zeroIsBlack;
}

// The pixels stand where the file says, or else behind what came before them.
void BmpReader::seekPixels()
{
    // An offset that points into the headers is ignored. After a palette the stream already stands
    // at the pixels, but at 24 bits none was read, and a header longer than 40 bytes has still to
    // be passed.
    if (pixelOffset_ >= fileHeaderSize + headerSize_)
        stream_.seek(start_ + pixelOffset_);
    else if (bitCount_ == 24)
        stream_.seek(start_ + fileHeaderSize + headerSize_);
}

void BmpReader::readOrRaise(std::uint8_t* bytes, std::size_t size, std::uint16_t messageId)
{
    if (stream_.readBytes(bytes, size) < size)
        ThrowEngineError(messageId);
}

void BmpReader::readRows()
{
    const auto size = static_cast<std::size_t>(data_.bytesPerRow);
    // File rows fill up to a multiple of 4 bytes: 3 bytes need 1 more, 6 need 2 and 8 none.
    const std::size_t paddingSize = (4 - size % 4) % 4;
    std::array<std::uint8_t, 3> padding;
    for (std::int32_t i = 0; i < data_.rows; ++i) {
        std::uint8_t* row = data_.rowPointer(height_ > 0 ? data_.rows - 1 - i : i);
        readOrRaise(row, size, ImageError::bmpEndsEarly);
        stream_.readBytes(padding.data(), paddingSize); // the last row may do without
        if (bitCount_ == 24)
            for (std::uint8_t* pixel = row; pixel < row + size; pixel += 3)
                std::swap(pixel[0], pixel[2]);
    }
}

void BmpReader::readRuns()
{
    enum : std::uint8_t { endOfLine, endOfBitmap, delta };
    // Runs start at the bottom row and go up. With a negative height the row is negative from the
    // start, so putRun refuses the first run.
    std::int64_t row = std::int64_t{height_} - 1;
    std::int64_t column = 0;
    for (;;) {
        std::array<std::uint8_t, 2> code;
        readOrRaise(code.data(), code.size(), ImageError::damagedBMP);
        // A copy, so reading the two bytes of a delta into code below leaves these as they were.
        const auto [repeat, value] = code;
        // Large enough for the longest literal run, 255 bytes and one of padding.
        std::array<std::uint8_t, 256> run;
        if (repeat > 0) {
            run.fill(value);
            putRun(row, column, repeat, run.data());
            column += repeat;
        } else if (value == endOfLine) {
            --row;
            column = 0;
        } else if (value == endOfBitmap) {
            return;
        } else if (value == delta) {
            readOrRaise(code.data(), code.size(), ImageError::damagedBMP);
            column += code[0];
            row -= code[1];
        } else {
            // The value is now a count of pixels. At rle4 two share a byte, so 5 pixels take 3
            // bytes, and a fourth is read to keep the length even.
            const std::size_t size = compression_ == rle4 ? (value + 1u) / 2 : value;
            readOrRaise(run.data(), size + size % 2, ImageError::damagedBMP);
            putRun(row, column, value, run.data());
            column += value;
        }
    }
}

void BmpReader::putRun(
    std::int64_t row, std::int64_t column, std::int64_t count, const std::uint8_t* run)
{
    // Some programs encode the padding of their rows as well.
    const std::int64_t paddedWidth = (std::int64_t{width_} + 3) / 4 * 4;
    // Moves are not checked when made, only here, where something is to be written.
    if (row < 0 || row >= height_ || column + count > paddedWidth)
        ThrowEngineError(ImageError::damagedBMP);
    // Cuts off what lies in the padding; a run that starts there has nothing left.
    count = std::min(count, width_ - column);
    if (count <= 0)
        return;
    std::uint8_t* target = data_.rowPointer(static_cast<std::int32_t>(row));
    if (compression_ == rle8) {
        std::copy_n(run, count, target + column);
        return;
    }
    for (std::int64_t i = 0; i < count; ++i, ++column) {
        // The half to read depends on the place in the run, the half to write on the column.
        // Pixels 2, 3, 2 from column 1 on turn 10 00 into 12 32.
        const int pixel = i % 2 ? run[i / 2] & 15 : run[i / 2] >> 4;
        std::uint8_t& both = target[column / 2];
        both = static_cast<std::uint8_t>(column % 2 ? both | pixel : pixel << 4);
    }
}

}

void xqGfxImage::decodeBmp()
{
    try {
        BmpReader(stream_, data_).read();
    } catch (xqExFull& error) {
        // Passed on as it is, without the BMP message around it.
        if (error.hasMessageId(EngineError::internal))
            throw;
        ThrowEngineMessage(xqMessage(ImageError::cannotReadBMP, error.getMessageText()));
    }
}

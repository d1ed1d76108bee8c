/*
 * Decodes a TIFF stream into an image's pixels and properties with libtiff, which reaches the
 * stream through the callbacks below. The reader first turns away layouts and compressions it does
 * not take, then works out the colour model and the row size, and only then allocates and fills
 * the image. That order matters, because the library writes whole rows straight into the image's
 * memory. CMYK goes through a row buffer and becomes RGB, and tiles go through a tile buffer. The
 * library's messages are dropped, so failures are known by return values alone.
 */
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/io/stream_file.h"
#include "forms/engine/graphics/images/decoder_errors.h"
#include "forms/engine/graphics/images/image.h"
#include "forms/engine/graphics/images/image_data.h"
#include "forms/engine/graphics/images/image_error_ids.h"
#include "forms/engine/graphics/images/stream_size.h"

#include <tiffio.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>

namespace {

using Model = xqGfxImageData::ColourModel;

// What the library asks of its file. No exception may pass its frames: a failure reads nothing.

xqStreamFile& streamOf(thandle_t client)
{
    return *static_cast<xqStreamFile*>(client);
}

tmsize_t readStream(thandle_t client, void* bytes, tmsize_t size)
{
    try {
        return static_cast<tmsize_t>(
            streamOf(client).readBytes(bytes, static_cast<std::size_t>(size)));
    } catch (...) {
        return 0;
    }
}

// The file is opened for reading only, but the library wants a full set of callbacks.
tmsize_t writeNothing(thandle_t, void*, tmsize_t)
{
    return 0;
}

toff_t seekStream(thandle_t client, toff_t offset, int origin)
{
    try {
        xqStreamFile& stream = streamOf(client);
        // The library's origins are used as the stream's by their number. An unknown one moves
        // nothing, and the answer is the present position. Offsets are unsigned here, so the cast
        // brings a wrapped negative one back.
        if (origin >= SEEK_SET && origin <= SEEK_END)
            stream.seek({static_cast<std::int64_t>(offset), xqStreamPos::Origin{origin}});
        return static_cast<toff_t>(stream.tell());
    } catch (...) {
        // All bits set is how the library recognises a failed seek.
        return static_cast<toff_t>(-1);
    }
}

// The stream belongs to the caller and outlives the library's handle.
int closeNothing(thandle_t)
{
    return 0;
}

toff_t getStreamSize(thandle_t client)
{
    try {
        return static_cast<toff_t>(GetStreamSize(streamOf(client)));
    } catch (...) {
        return 0;
    }
}

int dropMessage(TIFF*, void*, const char*, const char*, va_list)
{
    return 1; // the library's own handler would print it
}

class TiffReader {
public:
    explicit TiffReader(xqStreamFile& stream);
    ~TiffReader() { TIFFClose(tiff_); }
    TiffReader(const TiffReader&) = delete;
    TiffReader& operator=(const TiffReader&) = delete;

    void read(xqGfxImageData& data, bool allowsTiles);

private:
    // The library writes through a bare pointer without knowing its type, so Value must be exactly
    // what it uses for the tag: 16 bits for most codes, 32 for sizes, float for resolutions.
    template <typename Value> std::optional<Value> getField(std::uint32_t tag) const
    {
        Value value{};
        return TIFFGetField(tiff_, tag, &value) ? std::optional(value) : std::nullopt;
    }
    // For tags with 16-bit values only. Where the library has no default either, the result is 0.
    std::uint16_t getFieldOrDefault(std::uint32_t tag) const
    {
        std::uint16_t value = 0;
        TIFFGetFieldDefaulted(tiff_, tag, &value);
        return value;
    }

    void readLayout();
    void checkExtraSamples() const;
    void checkCompression() const;
    void readResolution(xqGfxImageData& data) const;
    void readPalette(xqGfxImageData& data) const;
    void readRows(xqGfxImageData& data) const;
    void readInks(xqGfxImageData& data) const;
    void readTiles(xqGfxImageData& data) const;
    // Rounds up to whole bytes: 10 pixels of 1 bit take (10 + 7) / 8 = 2 bytes.
    std::int64_t bytesOf(std::int64_t pixels) const { return (pixels * bitsPerPixel_ + 7) / 8; }

    TIFF* tiff_ = nullptr;
    std::uint16_t photometric_ = 0;
    Model model_ = Model::none;
    bool isCMYK_ = false; // which no model has
    std::int32_t samplesPerPixel_ = 1;
    std::int32_t bitsPerSample_ = 1;
    std::int64_t bitsPerPixel_ = 1;
    std::int32_t width_ = 0;
    std::int32_t rows_ = 0;
    std::int32_t bytesPerRow_ = 0;
};

TiffReader::TiffReader(xqStreamFile& stream)
{
    const std::unique_ptr<TIFFOpenOptions, decltype(&TIFFOpenOptionsFree)> options(
        TIFFOpenOptionsAlloc(), &TIFFOpenOptionsFree);
    // Sizes in a damaged file could ask for huge buffers; this limits each single request of the
    // library.
    TIFFOpenOptionsSetMaxSingleMemAlloc(options.get(), xqGfxImageData::maxPixelBytes);
    TIFFOpenOptionsSetErrorHandlerExtR(options.get(), dropMessage, nullptr);
    TIFFOpenOptionsSetWarningHandlerExtR(options.get(), dropMessage, nullptr);
    // "m" keeps it from mapping the file into memory.
    tiff_ = TIFFClientOpenExt("tiff", "rm", &stream, readStream, writeNothing, seekStream,
        closeNothing, getStreamSize, nullptr, nullptr, options.get());
    // The destructor does not run after this, so TIFFClose never gets a null handle.
    if (!tiff_)
        ThrowEngineError(ImageError::damagedTIFF);
}

void TiffReader::read(xqGfxImageData& data, bool allowsTiles)
{
    // A value that the library does not report counts as 0 and is refused like separate planes.
    const auto planes = getField<std::uint16_t>(TIFFTAG_PLANARCONFIG).value_or(0);
    if (planes != PLANARCONFIG_CONTIG)
        ThrowEngineMessage(xqMessage::collecting(ImageError::tiffInPlanes).addIntParam(planes));
    const bool isTiled = TIFFIsTiled(tiff_);
    if (isTiled && !allowsTiles)
        ThrowEngineError(ImageError::tiffInTiles);
    // Compression comes first, so that an unsupported one gets its own message before the codec is
    // asked about row sizes.
    checkCompression();
    readLayout();
    checkExtraSamples();

    if (isCMYK_) {
        // The four ink bytes per pixel were found to fit in 32 bits, so three bytes do as well.
        // Tiled files never get here, since readLayout takes them for CMYK in no case.
        data.allocate(width_ * 3, rows_, 0);
        readResolution(data);
        data.setFormat(Model::rgb, width_, 3, 8);
        return readInks(data);
    }
    data.allocate(bytesPerRow_, rows_, 0);
    readResolution(data);
    data.setFormat(model_, width_, samplesPerPixel_, bitsPerSample_);
    if (model_ == Model::indexed)
        readPalette(data);
    else if (model_ != Model::rgb)
        data.zeroIsBlack = photometric_ == PHOTOMETRIC_MINISBLACK;
    isTiled ? readTiles(data) : readRows(data);
}

void TiffReader::readLayout()
{
    auto photometric = getField<std::uint16_t>(TIFFTAG_PHOTOMETRIC);
    // JPEG data in YCbCr may hold fewer colour samples than pixels. The library is asked to
    // convert it to RGB, which also changes its row size, so this has to come before
    // TIFFScanlineSize below.
    if (photometric == PHOTOMETRIC_YCBCR
        && getFieldOrDefault(TIFFTAG_COMPRESSION) == COMPRESSION_JPEG
        && TIFFSetField(tiff_, TIFFTAG_JPEGCOLORMODE, JPEGCOLORMODE_RGB))
        photometric = PHOTOMETRIC_RGB;
    const auto bitsPerSample = getField<std::uint16_t>(TIFFTAG_BITSPERSAMPLE);
    // Without the tag, RGB is taken to have 8 bits per sample and the rest 1.
    bitsPerSample_ = bitsPerSample.value_or(photometric == PHOTOMETRIC_RGB ? 8 : 1);
    samplesPerPixel_ = getField<std::uint16_t>(TIFFTAG_SAMPLESPERPIXEL).value_or(1);
    photometric_ = photometric.value_or(PHOTOMETRIC_MINISWHITE);
    switch (photometric_) {
    case PHOTOMETRIC_PALETTE:
        model_ = Model::indexed;
        break;
    case PHOTOMETRIC_RGB:
        model_ = Model::rgb;
        break;
    case PHOTOMETRIC_MINISWHITE:
    case PHOTOMETRIC_MINISBLACK:
        model_ = bitsPerSample_ == 1 ? Model::bilevel : Model::gray;
        break;
    case PHOTOMETRIC_SEPARATED:
        // Only this one form of separated inks is converted. For others the model stays none, as
        // for photometric values without a case.
        isCMYK_ = !TIFFIsTiled(tiff_) && samplesPerPixel_ == 4 && bitsPerSample_ == 8
            && getFieldOrDefault(TIFFTAG_INKSET) == INKSET_CMYK;
        break;
    default:
        break;
    }
    if (!isCMYK_ && !xqGfxImageData::isValidFormat(model_, samplesPerPixel_, bitsPerSample_))
        ThrowEngineError(ImageError::tiffColours);
    bitsPerPixel_ = samplesPerPixel_ * bitsPerSample_;

    const auto width = getField<std::uint32_t>(TIFFTAG_IMAGEWIDTH).value_or(0);
    const auto rows = getField<std::uint32_t>(TIFFTAG_IMAGELENGTH).value_or(0);
    // Computed in 64 bits, so that a large width cannot wrap before it is compared with the limit.
    const std::int64_t bytesPerRow = bytesOf(width);
    constexpr std::int64_t maximum = std::numeric_limits<std::int32_t>::max();
    if (width > maximum || rows > maximum || bytesPerRow > maximum)
        ThrowEngineError(EngineError::internal);
    // The library writes as many bytes as it takes for a row, whatever the room is.
    if (TIFFScanlineSize(tiff_) != bytesPerRow)
        ThrowEngineError(ImageError::tiffColours);
    width_ = static_cast<std::int32_t>(width);
    rows_ = static_cast<std::int32_t>(rows);
    bytesPerRow_ = static_cast<std::int32_t>(bytesPerRow);
}

void TiffReader::checkExtraSamples() const
{
    std::uint16_t count = 0;
    std::uint16_t* types = nullptr;
    TIFFGetFieldDefaulted(tiff_, TIFFTAG_EXTRASAMPLES, &count, &types);
    // Only a single extra sample with premultiplied colours is refused here. types may be read
    // only when count is not 0, which the first condition ensures.
    if (count == 1 && types[0] == EXTRASAMPLE_ASSOCALPHA)
        ThrowEngineError(ImageError::tiffWithAlpha);
}

void TiffReader::checkCompression() const
{
    const std::uint16_t compression = getFieldOrDefault(TIFFTAG_COMPRESSION);
    // Deflate is listed twice because files use two codes for it.
    constexpr std::array<std::uint16_t, 9> supported{COMPRESSION_NONE, COMPRESSION_CCITTRLE,
        COMPRESSION_CCITTFAX3, COMPRESSION_CCITTFAX4, COMPRESSION_LZW, COMPRESSION_PACKBITS,
        COMPRESSION_JPEG, COMPRESSION_ADOBE_DEFLATE, COMPRESSION_DEFLATE};
    if (std::ranges::find(supported, compression) == supported.end())
        ThrowEngineMessage(
            xqMessage::collecting(ImageError::tiffCompression).addIntParam(compression));
}

void TiffReader::readResolution(xqGfxImageData& data) const
{
    constexpr double defaultResolution = 300;
    const auto getResolution = [this](std::uint32_t tag) -> double {
        const float value = getField<float>(tag).value_or(0);
        // Zero stands for missing; negative, infinite and undefined values are treated the same
        // way.
        return std::isfinite(value) && value > 0 ? value : 0;
    };
    double x = getResolution(TIFFTAG_XRESOLUTION);
    double y = getResolution(TIFFTAG_YRESOLUTION);
    if (x == 0 && y == 0)
        return data.setResolution(defaultResolution, defaultResolution);
    // At least one value is above 0 here, so after these two lines both are. A missing one takes
    // the other's value.
    x = x == 0 ? y : x;
    y = y == 0 ? x : y;
    switch (getFieldOrDefault(TIFFTAG_RESOLUTIONUNIT)) {
    case RESUNIT_NONE: { // only their ratio is known
        const double smaller = std::min(x, y);
        // 2 to 1 gives 600 and 300.
        return data.setResolution(x / smaller * defaultResolution, y / smaller * defaultResolution);
    }
    case RESUNIT_INCH:
        // Each direction is judged alone: 71 and 100 become 300 and 100.
        return data.setResolution(x < 72 ? defaultResolution : x, y < 72 ? defaultResolution : y);
    case RESUNIT_CENTIMETER:
        // 100 per centimetre becomes 254 per inch.
        return data.setResolution(x * 2.54, y * 2.54);
    default:
        return data.setResolution(x, y);
    }
}

void TiffReader::readPalette(xqGfxImageData& data) const
{
    std::array<std::uint16_t*, 3> components{};
    if (!TIFFGetField(tiff_, TIFFTAG_COLORMAP, &components[0], &components[1], &components[2]))
        return;
    // Each component has one value for every possible index, 256 of them at 8 bits.
    const int count = 1 << bitsPerSample_;
    // Some programs write 8-bit values.
    const bool is16Bit = std::ranges::any_of(components, [&](const std::uint16_t* values) {
        return std::any_of(values, values + count, [](std::uint16_t value) { return value > 255; });
    });
    for (int i = 0; i < count; ++i) {
        const auto component = [&](std::size_t which) {
            const std::int64_t value = components[which][i];
            return is16Bit ? value * 255 / 65535 : value;
        };
        data.addPaletteColour(component(0), component(1), component(2), 256);
    }
}

void TiffReader::readRows(xqGfxImageData& data) const
{
    // Rows are read in order from the first, as compressed data can only be unpacked forwards.
    // Each call fills bytesPerRow_ bytes, which readLayout has compared with the library's own row
    // size.
    for (std::int32_t row = 0; row < rows_; ++row)
        if (TIFFReadScanline(tiff_, data.rowPointer(row), static_cast<std::uint32_t>(row), 0) != 1)
            ThrowEngineError(ImageError::damagedTIFF);
}

void TiffReader::readInks(xqGfxImageData& data) const
{
    std::vector<std::uint8_t> inks(static_cast<std::size_t>(bytesPerRow_));
    for (std::int32_t row = 0; row < rows_; ++row) {
        if (TIFFReadScanline(tiff_, inks.data(), static_cast<std::uint32_t>(row), 0) != 1)
            ThrowEngineError(ImageError::damagedTIFF);
        std::uint8_t* pixel = data.rowPointer(row);
        // The row holds 4 bytes per pixel, so at + 3 stays inside it. Black darkens each of the
        // other inks: ink 51 with black 102 gives 204 * 153 / 255 = 122, and no ink at all gives
        // 255.
        for (std::size_t at = 0; at < inks.size(); at += 4)
            for (std::size_t ink = 0; ink < 3; ++ink)
                *pixel++ = static_cast<std::uint8_t>(
                    (255 - inks[at + ink]) * (255 - inks[at + 3]) / 255);
    }
}

void TiffReader::readTiles(xqGfxImageData& data) const
{
    const std::int64_t tileWidth = getField<std::uint32_t>(TIFFTAG_TILEWIDTH).value_or(0);
    const std::int64_t tileRows = getField<std::uint32_t>(TIFFTAG_TILELENGTH).value_or(0);
    if (tileWidth == 0 || tileRows == 0)
        ThrowEngineError(ImageError::damagedTIFF);
    const std::int64_t bytesPerTileRow = bytesOf(tileWidth);
    // Tiles are copied bytewise, so every tile after the first in a row must begin on a byte
    // boundary. With 1 bit per pixel a width of 12 would not do, unless one tile spans the image.
    const bool startsWithinByte = tileWidth < width_ && tileWidth * bitsPerPixel_ % 8 != 0;
    if (tileWidth > width_ || tileRows > rows_ || startsWithinByte
        || TIFFTileRowSize(tiff_) != bytesPerTileRow)
        ThrowEngineError(ImageError::tiffColours);

    // The library always unpacks a whole tile, also at the edges, so the buffer has its full size.
    std::vector<std::uint8_t> tile(static_cast<std::size_t>(TIFFTileSize(tiff_)));
    for (std::int64_t y = 0; y < rows_; y += tileRows) {
        for (std::int64_t x = 0; x < width_; x += tileWidth) {
            if (TIFFReadTile(tiff_, tile.data(), static_cast<std::uint32_t>(x),
                    static_cast<std::uint32_t>(y), 0, 0)
                < 0)
                ThrowEngineError(ImageError::damagedTIFF);
            // Tiles at the right and bottom edges reach beyond the image, and only the part inside
            // is copied. For a width of 100 and tiles of 64 at 1 bit, the second has 36 visible
            // pixels: 5 bytes, placed at byte 8, which fills the row's 13 bytes exactly.
            const std::int64_t visibleBytes = bytesOf(std::min(tileWidth, width_ - x));
            const std::int64_t visibleRows = std::min(tileRows, rows_ - y);
            for (std::int64_t row = 0; row < visibleRows; ++row)
                std::copy_n(tile.begin() + row * bytesPerTileRow, visibleBytes,
                    data.rowPointer(static_cast<std::int32_t>(y + row)) + bytesOf(x));
        }
    }
}

}

void xqGfxImage::decodeTiff(bool allowsTiles)
{
    // Opening happens outside the wrapper, so its damagedTIFF error is not put inside the
    // cannotReadTIFF message, unlike errors from read.
    TiffReader reader(stream_);
    WrapDecoderErrors(ImageError::cannotReadTIFF, [&] { reader.read(data_, allowsTiles); });
}

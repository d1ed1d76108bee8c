/*
 * Decodes a PNG stream into an image's pixels and properties with libpng. The header is read
 * first, because it chooses the conversions and leaves the file's depth and the delivered colour
 * type in the reader, on which the later steps depend. The pixels follow, together with whatever
 * stands behind them in the file, and then the properties are taken from what the library has
 * gathered. Errors of the library and of the stream leave it by a long jump and become exceptions
 * only once its frames are gone.
 */
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/io/stream_file.h"
#include "forms/engine/graphics/images/decoder_errors.h"
#include "forms/engine/graphics/images/image.h"
#include "forms/engine/graphics/images/image_data.h"
#include "forms/engine/graphics/images/image_error_ids.h"

#include <png.h>

#include <algorithm>
#include <array>
#include <cstring>
#include <exception>
#include <limits>

namespace {

using Model = xqGfxImageData::ColourModel;

class PngReader {
public:
    explicit PngReader(xqStreamFile& stream);
    ~PngReader() { png_destroy_read_struct(&png_, &info_, nullptr); }
    PngReader(const PngReader&) = delete;
    PngReader& operator=(const PngReader&) = delete;

    void read(xqGfxImageData& data);

private:
    // An error in the library jumps out of these calls: nothing in them may need its destructor.
    template <typename Calls> void run(Calls calls)
    {
        // setjmp returns a second time, with 1, when onError jumps. The target is valid only while
        // this frame lives, so a library call that may fail has to be made inside calls.
        if (setjmp(png_jmpbuf(png_)))
            raiseError();
        calls();
    }
    [[noreturn]] void raiseError();
    static void onRead(png_structp png, png_bytep bytes, std::size_t size);
    static void onError(png_structp png, png_const_charp text);
    static void onWarning(png_structp, png_const_charp) { }

    void readHeader();
    void readPixels(xqGfxImageData& data);
    void readPalette(xqGfxImageData& data);
    void readResolution(xqGfxImageData& data);
    void readBackground(xqGfxImageData& data);
    void readTransparency(xqGfxImageData& data);
    xqGfxColour toPixelColour(const png_color_16& colour) const;

    xqStreamFile& stream_;
    // An exception of the stream waits here while the jump leaves the library's C frames.
    std::exception_ptr streamError_;
    std::array<char, 128> errorText_{};
    png_structp png_;
    png_infop info_ = nullptr;
    int colourType_ = 0; // of the pixels as they are delivered
    int depth_ = 0; // in the file
};

PngReader::PngReader(xqStreamFile& stream)
    : stream_(stream)
    , png_(png_create_read_struct(PNG_LIBPNG_VER_STRING, this, onError, onWarning))
{
    if (png_)
        info_ = png_create_info_struct(png_);
    // A null png_ leaves info_ null too, so one test covers both failures. The destructor does not
    // run when the constructor throws, hence the release here.
    if (!info_) {
        png_destroy_read_struct(&png_, nullptr, nullptr);
        ThrowEngineError(ImageError::cannotStartPNG);
    }
    png_set_read_fn(png_, this, onRead);
}

void PngReader::raiseError()
{
    // The stream's own exception is the cause of the "Read Error" that the library was told, so it
    // goes first.
    if (streamError_)
        std::rethrow_exception(streamError_);
    ThrowEngineMessage(xqMessage(ImageError::cannotReadPNG, xqString(errorText_.data())));
}

void PngReader::onRead(png_structp png, png_bytep bytes, std::size_t size)
{
    auto& reader = *static_cast<PngReader*>(png_get_io_ptr(png));
    std::size_t count = 0;
    try {
        count = reader.stream_.readBytes(bytes, size);
    } catch (...) {
        reader.streamError_ = std::current_exception();
    }
    // The jump starts after the handler has ended, since jumping out of a catch block would never
    // finish its exception. A short read ends here as well: the library expects exactly size
    // bytes.
    if (count < size)
        png_error(png, "Read Error");
}

void PngReader::onError(png_structp png, png_const_charp text)
{
    auto& kept = static_cast<PngReader*>(png_get_error_ptr(png))->errorText_;
    // At most 127 characters are copied into the zeroed array, so the last one stays a terminator.
    std::strncpy(kept.data(), text, kept.size() - 1);
    png_longjmp(png, 1);
}

void PngReader::read(xqGfxImageData& data)
{
    readHeader();
    readPixels(data);
    if (colourType_ == PNG_COLOR_TYPE_PALETTE)
        readPalette(data);
    if (double gamma; png_get_gAMA(png_, info_, &gamma))
        data.setGamma(gamma);
    readResolution(data);
    readBackground(data);
    readTransparency(data);
}

void PngReader::readHeader()
{
    // Nobody needs these, and the library takes as much memory for them as they say they need.
    static constexpr std::array<png_byte[5], 8> ignored{
        {"eXIf", "iCCP", "iTXt", "pCAL", "sCAL", "sPLT", "tEXt", "zTXt"}};
    run([this] {
        // The names lie 5 bytes apart, four letters and a terminator each, which is the form in
        // which the library takes a list.
        png_set_keep_unknown_chunks(
            png_, PNG_HANDLE_CHUNK_NEVER, ignored.front(), static_cast<int>(ignored.size()));
        png_read_info(png_, info_);
        const int colourType = png_get_color_type(png_, info_);
        depth_ = png_get_bit_depth(png_, info_);
        // Conversions must be asked for before png_read_update_info, which works them into the row
        // size, depth and colour type that the getters report afterwards.
        png_set_strip_16(png_);
        // Indexes of 1 or 2 bits are spread to a byte each; those of 4 bits stay two to a byte.
        if (colourType == PNG_COLOR_TYPE_PALETTE && depth_ < 4)
            png_set_packing(png_);
        // Gray of 2 or 4 bits is scaled to 8. The call also turns a transparent gray into an alpha
        // channel, so colourType_ may differ from the file's type. Gray of 1 bit stays packed and
        // becomes bilevel.
        if (colourType == PNG_COLOR_TYPE_GRAY && depth_ != 1 && depth_ != 8)
            png_set_expand(png_);
        png_set_interlace_handling(png_);
        png_read_update_info(png_, info_);
        colourType_ = png_get_color_type(png_, info_);
    });
}

Model modelOf(int colourType, int depth)
{
    switch (colourType) {
    case PNG_COLOR_TYPE_GRAY:
        return depth == 1 ? Model::bilevel : Model::gray;
    case PNG_COLOR_TYPE_RGB:
        return Model::rgb;
    case PNG_COLOR_TYPE_PALETTE:
        return Model::indexed;
    case PNG_COLOR_TYPE_GRAY_ALPHA:
        return Model::grayWithAlpha;
    case PNG_COLOR_TYPE_RGB_ALPHA:
        return Model::rgbWithAlpha;
    }
    return Model::none;
}

void PngReader::readPixels(xqGfxImageData& data)
{
    const int depth = png_get_bit_depth(png_, info_);
    const int channels = png_get_channels(png_, info_);
    const Model model = modelOf(colourType_, depth);
    if (!xqGfxImageData::isValidFormat(model, channels, depth))
        ThrowEngineError(ImageError::pngColours);

    const std::size_t bytesPerRow = png_get_rowbytes(png_, info_);
    if (bytesPerRow > std::numeric_limits<std::int32_t>::max())
        ThrowEngineError(EngineError::internal);
    data.allocate(static_cast<std::int32_t>(bytesPerRow),
        static_cast<std::int32_t>(png_get_image_height(png_, info_)), 0);
    data.setFormat(
        model, static_cast<std::int32_t>(png_get_image_width(png_, info_)), channels, depth);

    // An interlaced image is filled in several passes over the rows, so the library gets all row
    // addresses at once. The vector lives outside run, as a jump would skip its destructor.
    std::vector<png_bytep> rows;
    for (std::int32_t row = 0; row < data.rows; ++row)
        rows.push_back(data.rowPointer(row));
    run([this, first = rows.data()] {
        png_read_image(png_, first);
        // Reading to the end also collects properties that stand behind the pixels.
        png_read_end(png_, info_);
    });
}

void PngReader::readPalette(xqGfxImageData& data)
{
    png_colorp colours = nullptr;
    int count = 0;
    png_get_PLTE(png_, info_, &colours, &count);
    for (const png_color& colour : std::span(colours, static_cast<std::size_t>(count)))
        data.addPaletteColour(colour.red, colour.green, colour.blue, 256);
}

void PngReader::readResolution(xqGfxImageData& data)
{
    constexpr double defaultResolution = 75;
    png_uint_32 xPerUnit = 0;
    png_uint_32 yPerUnit = 0;
    int unit = PNG_RESOLUTION_UNKNOWN;
    png_get_pHYs(png_, info_, &xPerUnit, &yPerUnit, &unit);
    if (xPerUnit == 0 && yPerUnit == 0)
        return data.setResolution(defaultResolution, defaultResolution);

    const double x = xPerUnit ? xPerUnit : yPerUnit;
    const double y = yPerUnit ? yPerUnit : xPerUnit;
    // 2835 pixels per metre give 2835 * 0.0254 + 0.5 = 72.509.
    if (unit == PNG_RESOLUTION_METER)
        return data.setResolution(x * 0.0254 + 0.5, y * 0.0254 + 0.5);
    // Neither value is 0 by now, so the division holds. A ratio of 2 to 1 gives 150 and 75.
    const double smaller = std::min(x, y); // only their ratio is known
    data.setResolution(x / smaller * defaultResolution, y / smaller * defaultResolution);
}

// Files give single colours in their own depth, pixels come with 8 bits or as one.
xqGfxColour PngReader::toPixelColour(const png_color_16& colour) const
{
    // At 16 bits the high byte is kept, as png_set_strip_16 does with the pixels: 0x1234 becomes
    // 0x12. Lower depths are stretched to 255, so 2 of 3 at 2 bits becomes 170, and 8-bit values
    // stay as they are.
    const auto component = [this](int value) {
        if (depth_ == 16)
            return value >> 8;
        return depth_ == 1 ? value : value * 255 / ((1 << depth_) - 1);
    };
    if (!(colourType_ & PNG_COLOR_MASK_COLOR)) {
        const int gray = component(colour.gray);
        return {gray, gray, gray, 256};
    }
    return {component(colour.red), component(colour.green), component(colour.blue), 256};
}

void PngReader::readBackground(xqGfxImageData& data)
{
    png_color_16p colour = nullptr;
    if (!png_get_bKGD(png_, info_, &colour))
        return;
    if (colourType_ == PNG_COLOR_TYPE_PALETTE)
        return data.setBackgroundIndex(colour->index);
    data.setBackgroundColour(toPixelColour(*colour));
}

void PngReader::readTransparency(xqGfxImageData& data)
{
    png_bytep alpha = nullptr;
    int count = 0;
    png_color_16p colour = nullptr;
    if (!png_get_tRNS(png_, info_, &alpha, &count, &colour))
        return;
    // A palette has an alpha value for each of its first entries, but only one index can be kept:
    // the first with alpha 0. Partly transparent entries count as opaque. Pixels that already have
    // an alpha channel match neither branch.
    if (colourType_ == PNG_COLOR_TYPE_PALETTE) {
        const png_bytep end = alpha + count;
        if (const png_bytep found = std::find(alpha, end, 0); found != end)
            data.setTransparentIndex(static_cast<std::int32_t>(found - alpha));
    } else if (colourType_ == PNG_COLOR_TYPE_GRAY || colourType_ == PNG_COLOR_TYPE_RGB) {
        data.setTransparentColour(toPixelColour(*colour));
    }
}

}

void xqGfxImage::decodePng()
{
    // Made outside the wrapper, so a failure to start the library is not put inside the message
    // for unreadable files.
    PngReader reader(stream_);
    WrapDecoderErrors(ImageError::cannotReadPNG, [&] { reader.read(data_); });
}

/*
 * Picks a decoder by the first bytes of a stream and fills the image data with its result.
 * decode() runs detectFormat(), which puts the stream back where it was, then decodeAs(), and last
 * completePalette(), which needs both the pixels and the palette. GIF and JPEG go to decoders of
 * their own, while an EPS file is kept as text with a size taken from its bounding box. The
 * decoders here run inside WrapDecoderErrors with the message of their format.
 */
#include "forms/engine/graphics/images/image.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/graphics/images/decoder_errors.h"
#include "forms/engine/graphics/images/gif_reader.h"
#include "forms/engine/graphics/images/image_data.h"
#include "forms/engine/graphics/images/image_error_ids.h"
#include "forms/engine/graphics/images/jpeg_decoder.h"

#include <array>
#include <charconv>
#include <limits>

namespace {

struct Recognised {
    xqGfxImage::Format format = xqGfxImage::Format::unknown;
    xqString name;
};

Recognised recognise(std::string_view start)
{
    using enum xqGfxImage::Format;
    if (start.starts_with("\x89PNG\r\n\x1A\n"))
        return {png, "PNG"_xq};
    // substr() throws if it starts past the end, so the view needs at least 6 bytes here and 15
    // for EPS; detectFormat() hands over 20.
    const bool hasExifMark = start.substr(6).starts_with("Exif");
    if (start.starts_with("\xFF\xD8\xFF\xE0")) {
        if (start.substr(6).starts_with("JFIF"))
            return {jpeg, "JPEG/JFIF"_xq};
        // Without either mark in these bytes the file counts as unknown.
        return start.find("Exif") != start.npos ? Recognised{exif, "EXIF"_xq} : Recognised{};
    }
    if (start.starts_with("\xFF\xD8\xFF\xEE"))
        return {jpeg, "JPEG/ZORVIK"_xq};
    if (start.starts_with("\xFF\xD8\xFF\xE1") && hasExifMark)
        return {exif, "EXIF"_xq};
    if (start.starts_with("\xFF\xD8\xFF\xDB"))
        return {jpeg, "JPEG"_xq};
    if (start.starts_with("GIF87a") || start.starts_with("GIF89a"))
        return {gif, "GIF"_xq};
    if (start.starts_with("BM") || start.starts_with("MB"))
        return {bmp, "BMP"_xq};
    // The length is given because a view made from a plain literal would end at the zero byte.
    if (start.starts_with(std::string_view{"II*\0", 4})
        || start.starts_with(std::string_view{"MM\0*", 4}))
        return {tiff, "TIFF"_xq};
    // In "%!PS-Adobe-3.0 EPSF-3.0" the second mark starts at byte 15.
    if (start.starts_with("%!PS-Adobe") && start.substr(15).starts_with("EPSF"))
        return {eps, "EPS"_xq};
    return {};
}

struct Size {
    std::int32_t width;
    std::int32_t height;
};

// In points. Numbers that are missing, as those of "(atend)", are those of a square of 100.
Size readBoundingBox(std::string_view text)
{
    constexpr std::string_view key = "%%BoundingBox:";
    // Read as left, bottom, right and top: "10 20 110 220" gives 100 by 200.
    std::array<std::int64_t, 4> box{0, 0, 100, 100};
    if (const std::size_t found = text.find(key); found != text.npos) {
        text.remove_prefix(found + key.size());
        for (std::int64_t& number : box) {
            // At the end of the text find_first_not_of() returns npos, which min() turns into the
            // length that is left.
            text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n\f\v"), text.size()));
            // from_chars() takes a minus sign but no plus sign.
            if (text.starts_with('+'))
                text.remove_prefix(1);
            std::int32_t value;
            const auto [end, error]
                = std::from_chars(text.data(), text.data() + text.size(), value);
            // Also stops at a number too large for 32 bits. Numbers read before it stay, the
            // others keep their defaults.
            if (error != std::errc{})
                break;
            number = value;
            text.remove_prefix(static_cast<std::size_t>(end - text.data()));
        }
    }
    // The difference of two 32-bit numbers can need 33 bits, hence the wider type. A reversed box
    // gives 0, which setFormat() or setRows() then refuses.
    const auto checkedLength = [](std::int64_t length) {
        if (length > std::numeric_limits<std::int32_t>::max())
            ThrowEngineError(EngineError::internal);
        return static_cast<std::int32_t>(std::max<std::int64_t>(length, 0));
    };
    return {checkedLength(box[2] - box[0]), checkedLength(box[3] - box[1])};
}

}

xqGfxImage::Format xqGfxImage::detectFormat()
{
    if (!stream_.isOpen())
        ThrowEngineError(EngineError::internal);
    const std::int64_t position = stream_.tell();
    // Zeros at first, so that bytes that aren't filled match no signature by chance.
    std::array<char, 20> start{};
    stream_.readBytes(start.data(), start.size());
    stream_.seek(position);
    const Recognised found = recognise({start.data(), start.size()});
    if (found.format != Format::unknown)
        data_.formatName = found.name;
    return found.format;
}

void xqGfxImage::decode(bool allowsTiles)
{
    decodeAs(detectFormat(), allowsTiles);
    data_.completePalette();
}

void xqGfxImage::decodeAs(Format format, bool allowsTiles)
{
    switch (format) {
    case Format::tiff:
        return decodeTiff(allowsTiles);
    case Format::jpeg:
        return decodeJpeg(false);
    case Format::png:
        return decodePng();
    case Format::bmp:
        return decodeBmp();
    case Format::gif:
        return decodeGif();
    case Format::exif:
        return decodeJpeg(true);
    case Format::eps:
        return decodeEps();
    case Format::unknown:
        // Raised outside WrapDecoderErrors, so the caller gets this very error.
        ThrowEngineError(ImageError::unknownFormat);
    }
}

void xqGfxImage::decodeJpeg(bool isExif)
{
    WrapDecoderErrors(ImageError::cannotReadJPEGOrEPS, [&] {
        stream_.seek(0);
        // Set before decoding; it survives allocate() and reset(), as clearAttributes() carries it
        // over.
        data_.raw = stream_.readRest(); // a PDF holds it as it is
        xqFixedMemoryStreamFile file(data_.raw);
        xqGfxJpegDecoder decoder;
        decoder.skipHeaderCheck = isExif;
        decoder.decode(file, data_);
    });
}

void xqGfxImage::decodeGif()
{
    // The reader starts at the stream's position, which detectFormat() has put back on the
    // signature.
    WrapDecoderErrors(ImageError::cannotReadGIF, [&] { xqGfxGifReader().read(data_, stream_); });
}

void xqGfxImage::decodeEps()
{
    WrapDecoderErrors(ImageError::cannotReadJPEGOrEPS, [&] {
        const std::int64_t position = stream_.tell();
        const std::string text = stream_.readRest();
        // Must come before the cast to 32 bits below, which any length up to this limit fits.
        if (std::ssize(text) > xqGfxImageData::maxPixelBytes)
            ThrowEngineError(EngineError::internal);
        const Size size = readBoundingBox(text);
        data_.setSize(static_cast<std::int32_t>(text.size()), 1);
        std::ranges::copy(text, data_.pixels.begin());
        // Width and rows become the size in points only now, since setSize() sets rows to 1 for
        // the text. bytesPerRow stays the length of the text, so rows times bytesPerRow no longer
        // gives the number of pixel bytes.
        data_.setFormat(xqGfxImageData::ColourModel::eps, size.width, 1, 1);
        data_.setRows(size.height);
        data_.setResolution(72, 72);
        stream_.seek(position);
    });
}

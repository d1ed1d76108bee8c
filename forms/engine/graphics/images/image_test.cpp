/*
 * Checks how images are recognised and how encapsulated PostScript is read. The first test gives
 * the detector the opening bytes of several formats, then compares the messages of failed
 * decoding. The second decodes short EPS texts, looks at their size, resolution and stored bytes,
 * and ends with bounding boxes that must be refused.
 */
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/graphics/images/image_error_ids.h"
#include "forms/engine/graphics/images/testing.h"

using namespace std::string_literals;

using ImageTest = pellumo::HostTest;

TEST_F(ImageTest, FormatsAreKnownByTheirFirstBytes)
{
    using enum xqGfxImage::Format;
    struct Case {
        std::string start;
        xqGfxImage::Format format;
        const char* name;
    };
    // In an 0xE0 segment Exif may stand 6 or 16 bytes from the start, but not 17; in an 0xE1
    // segment 6 is accepted and 7 isn't. The TIFF starts need the s suffix, or the string would
    // end at their zero byte.
    for (const auto& [start, format, name] : {
             Case{"\x89PNG\r\n\x1A\n", png, "PNG"},
             {"\xFF\xD8\xFF\xE0..JFIF", jpeg, "JPEG/JFIF"},
             {"\xFF\xD8\xFF\xE0..Exif", exif, "EXIF"},
             {"\xFF\xD8\xFF\xE0............Exif", exif, "EXIF"},
             {"\xFF\xD8\xFF\xE0.............Exif", unknown, ""},
             {"\xFF\xD8\xFF\xE1..Exif", exif, "EXIF"},
             {"\xFF\xD8\xFF\xE1...Exif", unknown, ""},
             {"\xFF\xD8\xFF\xE2", unknown, ""},
             {"\xFF\xD8\xFF\xEE", jpeg, "JPEG/ZORVIK"},
             {"\xFF\xD8\xFF\xDB", jpeg, "JPEG"},
             {"GIF87a", gif, "GIF"},
             {"GIF89a", gif, "GIF"},
             {"BM", bmp, "BMP"},
             {"MB", bmp, "BMP"},
             {"II*\0"s, tiff, "TIFF"},
             {"MM\0*"s, tiff, "TIFF"},
             {"II+\0"s, unknown, ""},
             {"%!PS-Adobe-3.0 EPSF-3.0", eps, "EPS"},
             {"%!PS-Adobe-3.0", unknown, ""},
             {"", unknown, ""},
         }) {
        // Two bytes in front show that detection works from the stream's position, not from the
        // start of the file, and leaves it there.
        const std::string file = "--" + start;
        xqFixedMemoryStreamFile stream(file);
        stream.seek(2);
        xqGfxImageData data;
        EXPECT_EQ(xqGfxImage(stream, data).detectFormat(), format) << start;
        EXPECT_EQ(data.formatName, name) << start;
        EXPECT_EQ(stream.tell(), 2);
    }
    EXPECT_EQ(decodingError("text"), xqExFull(ImageError::unknownFormat).getMessageText());
    // Six bytes are enough to recognise a GIF but not to decode it, so the inner error comes
    // wrapped in the one about reading.
    EXPECT_EQ(
        decodingError("GIF89a"), wrappedText(ImageError::cannotReadGIF, ImageError::damagedGIF));
    EXPECT_TRUE(decodingError("\xFF\xD8\xFF\xDB").starts_with("The JPEG"));
    xqStreamFile closed;
    xqGfxImageData data;
    EXPECT_THROW(xqGfxImage(closed, data).detectFormat(), xqExFull);
}

TEST_F(ImageTest, PostScriptKeepsItsTextAndTakesItsSizeFromTheBoundingBox)
{
    struct Case {
        const char* box;
        std::int32_t width, height;
    };
    // Width is the third number less the first, height the fourth less the second: 40 - 10 = 30
    // and 60 - 20 = 40. What can't be read stays 100: 30.5 still gives 30 - 10 = 20, but no height
    // after it.
    for (const auto& [box, width, height] : {
             Case{"", 100, 100},
             {"%%BoundingBox: 10 20 40 60\n", 30, 40},
             {"%%BoundingBox:\t-5 -5 +5\n5", 10, 10},
             {"%%BoundingBox: (atend)\n", 100, 100},
             {"%%BoundingBox: 10 0 30.5 7", 20, 100},
         }) {
        const std::string file = "%!PS-Adobe-3.0 EPSF-3.0\n"s + box;
        const xqGfxImageData image = decodeImage(file);
        EXPECT_EQ(image.colourModel, xqGfxImageData::ColourModel::eps);
        EXPECT_EQ(image.width, width) << box;
        EXPECT_EQ(image.rows, height) << box;
        EXPECT_EQ(image.getXResolution(), 72);
        EXPECT_EQ(pixelsOf(image), file);
        EXPECT_EQ(pixelsOf(xqGfxImageData(image)), file);
    }
    const auto errorOf = [](const char* box) {
        return decodingError("%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: "s + box);
    };
    EXPECT_EQ(
        errorOf("0 0 0 5"), wrappedText(ImageError::cannotReadJPEGOrEPS, ImageError::invalidWidth));
    EXPECT_EQ(
        errorOf("0 9 5 5"), wrappedText(ImageError::cannotReadJPEGOrEPS, ImageError::noSuchRow));
    // The width would be 2147483647 + 2147483648 = 4294967295, too much for a signed 32-bit
    // number.
    EXPECT_EQ(errorOf("-2147483648 0 2147483647 5"),
        wrappedText(ImageError::cannotReadJPEGOrEPS, EngineError::internal));
}

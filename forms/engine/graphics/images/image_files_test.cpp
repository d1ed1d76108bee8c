/*
 * Decodes one computed picture from many PNG, TIFF, BMP and GIF files and compares it pixel by
 * pixel, then tries truncated files and a JPEG. The picture is a formula over x, y and the number
 * of colours, so no reference image is needed: grayAt and colourAt compute what is expected, and
 * pixelAt reads what was decoded, whatever its layout. For that, pixelAt needs images whose alpha
 * has been taken out and whose gray values have 0 as black.
 */
#include "forms/engine/graphics/images/testing.h"

// One picture, written by other programs in many ways.

namespace {

using Model = xqGfxImageData::ColourModel;
using Colour = std::array<std::int64_t, 3>;

// With 21 pixels, rows of 1, 2 or 4 bits a pixel end inside a byte, so mistakes in padding show
// up.
constexpr std::int32_t width = 21;
constexpr std::int32_t rows = 18;

std::int64_t grayAt(std::int32_t x, std::int32_t y, std::int32_t colours)
{
    // The remainder picks one of the levels, which are then spread evenly from 0 to 255. For x =
    // 3, y = 2 and 16 colours, 9 + 6 gives level 15, hence 255. There must be at least 2 colours,
    // or the division is by zero.
    return (x * x + 3 * y) % colours * 255 / (colours - 1);
}

Colour colourAt(std::int32_t x, std::int32_t y, std::int32_t colours)
{
    const std::int64_t red = grayAt(x, y, colours);
    // Green runs against red, and blue follows the level in steps of 51 that wrap at 256, so
    // swapped channels are noticed. Level 15 of 16 gives red 255, green 0 and blue 765 % 256 =
    // 253.
    return {red, 255 - red, (x * x + 3 * y) % colours * 51 % 256};
}

Colour pixelAt(xqGfxImageData& image, std::int32_t x, std::int32_t y)
{
    const std::uint8_t* row = image.rowPointer(y);
    const std::int32_t bits = image.bitsPerPixel;
    if (image.colourModel == Model::rgb)
        return {row[3 * x], row[3 * x + 1], row[3 * x + 2]};
    // Pixels are packed from the high bits down. At 4 bits, x = 3 lies in byte 12 / 8 = 1 and is
    // shifted by 8 - 4 - 4 = 0, which takes the lower half. This works up to 8 bits; the 16 or 32
    // of an image with alpha would make the shift negative.
    const int value = row[x * bits / 8] >> (8 - bits - x * bits % 8) & ((1 << bits) - 1);
    // Colours are compared and not indices, since each file may order its palette as it likes.
    if (image.colourModel == Model::indexed) {
        const xqGfxColour colour = image.getPaletteColour(value);
        return {colour.red, colour.green, colour.blue};
    }
    // Stretches the value to 0 to 255: a set bit of a bilevel image becomes 255, and 8-bit values
    // stay as they are.
    const std::int64_t gray = value * 255 / ((1 << bits) - 1);
    return {gray, gray, gray};
}

}

TEST(ImageFiles, HaveTheSamePixelsInEveryFormat)
{
    struct Case {
        const char* name;
        Model model;
        // What the decoded image has, which depends on the format: palette4.png comes out with 8
        // bits and palette4.tif with 2.
        std::int32_t bitsPerPixel;
        // Goes into the formula as the number of levels, so it must match what the test file was
        // drawn with.
        std::int32_t colours = 16;
    };
    for (const Case& file : {
             Case{"gray1.png", Model::bilevel, 1, 2},
             {"gray2.png", Model::gray, 8, 4},
             {"gray4_interlaced.png", Model::gray, 8},
             {"gray16.png", Model::gray, 8, 256},
             {"gray_alpha.png", Model::grayWithAlpha, 16},
             {"rgb.png", Model::rgb, 24},
             {"rgb16.png", Model::rgb, 24, 256},
             {"rgba16.png", Model::rgbWithAlpha, 32},
             {"rgba_interlaced.png", Model::rgbWithAlpha, 32},
             {"palette2_interlaced.png", Model::indexed, 8, 2},
             {"palette4.png", Model::indexed, 8, 4},
             {"palette16.png", Model::indexed, 4},
             {"palette16_interlaced.png", Model::indexed, 4},
             {"palette256.png", Model::indexed, 8, 256},
             {"bilevel_g3.tif", Model::bilevel, 1, 2},
             {"bilevel_g3_2d_reversed.tif", Model::bilevel, 1, 2},
             {"bilevel_g4_big_endian.tif", Model::bilevel, 1, 2},
             {"bilevel_huffman.tif", Model::bilevel, 1, 2},
             {"bilevel_packbits.tif", Model::bilevel, 1, 2},
             {"bilevel_tiled.tif", Model::bilevel, 1, 2},
             {"gray_lzw.tif", Model::gray, 8},
             {"gray_white_is_zero.tif", Model::gray, 8, 256},
             {"rgb.tif", Model::rgb, 24},
             {"rgb_lzw_big_endian.tif", Model::rgb, 24},
             {"rgb_packbits.tif", Model::rgb, 24},
             {"rgb_tiled.tif", Model::rgb, 24},
             {"palette2.tif", Model::indexed, 1, 2},
             {"palette4.tif", Model::indexed, 2, 4},
             {"palette16.tif", Model::indexed, 4},
             {"palette16_tiled.tif", Model::indexed, 4},
             {"palette256.tif", Model::indexed, 8, 256},
             {"bilevel.bmp", Model::bilevel, 1, 2},
             {"palette2.bmp", Model::indexed, 1, 2},
             {"palette16.bmp", Model::indexed, 4},
             {"palette256.bmp", Model::indexed, 8, 256},
             {"palette256_long_header.bmp", Model::indexed, 8, 256},
             {"palette256_rle.bmp", Model::indexed, 8, 256},
             {"rgb.bmp", Model::rgb, 24},
             {"palette2.gif", Model::indexed, 8, 2},
             {"palette4_interlaced.gif", Model::indexed, 8, 4},
             {"palette16.gif", Model::indexed, 8},
             {"palette16_animation.gif", Model::indexed, 8},
             {"palette256_interlaced.gif", Model::indexed, 8, 256},
         }) {
        SCOPED_TRACE(file.name);
        xqGfxImageData image = decodeImage(readTestFile(file.name));
        // Model and bits are checked before the alpha is separated, as that changes the model.
        EXPECT_EQ(image.colourModel, file.model);
        EXPECT_EQ(image.bitsPerPixel, file.bitsPerPixel);
        // An assertion, because the loops below would read outside a smaller image. It ends the
        // whole test, so the files after it aren't tried.
        ASSERT_EQ(image.width, width);
        ASSERT_EQ(image.rows, rows);

        const bool hasAlpha = image.separateAlpha();
        // Values must mean brightness before they are compared. In an indexed image they are
        // places in the palette, so inverting them would pick other colours.
        if (image.colourModel != Model::indexed)
            image.convertZeroIsBlack(true);
        const bool isGray = image.colourModel == Model::bilevel || image.colourModel == Model::gray;
        for (std::int32_t y = 0; y < rows; ++y)
            for (std::int32_t x = 0; x < width; ++x) {
                const std::int64_t gray = grayAt(x, y, file.colours);
                const Colour expected
                    = isGray ? Colour{gray, gray, gray} : colourAt(x, y, file.colours);
                ASSERT_EQ(pixelAt(image, x, y), expected) << x << ", " << y;
                if (hasAlpha) {
                    // The alpha plane has one byte for each pixel and no padding between rows, so
                    // pixel 3 of row 2 is at 2 * 21 + 3 = 45. at() turns a plane that is too short
                    // into an exception.
                    const auto index = static_cast<std::size_t>(y * width + x);
                    // Alpha follows the same formula, with 4 levels in gray images and 16 in
                    // coloured ones, whatever the colours of the file.
                    ASSERT_EQ(image.alpha.at(index), grayAt(x, y, isGray ? 4 : 16));
                }
            }
    }
}

TEST(ImageFiles, MayBeCutAnywhere)
{
    for (const char* name : {"rgba_interlaced.png", "palette256.png", "bilevel_g3.tif",
             "rgb_lzw_big_endian.tif", "palette16_tiled.tif", "palette256_rle.bmp", "rgb.bmp"}) {
        const std::string file = readTestFile(name);
        // The steps grow with the size, by 1 below 16 bytes and by 11 at 160, which tries short
        // headers closely and keeps long files quick. Since at least half of the file is missing,
        // each prefix has to end in an error message.
        for (std::size_t size = 4; size < file.size() / 2; size += 1 + size / 16)
            EXPECT_NE(decodingError(file.substr(0, size)), "") << name << " " << size;
    }
}

TEST(ImageFiles, OfJpegImagesAreKept)
{
    const std::string file = readTestFile("baseline.jpg");
    const xqGfxImageData image = decodeImage(file);
    EXPECT_EQ(image.formatName, "JPEG/JFIF");
    // The bytes of the file stay available unchanged next to the description of the image, and a
    // copy of the image carries them as well.
    EXPECT_EQ(image.raw, file);
    EXPECT_EQ(image.colourModel, Model::rgb);
    EXPECT_EQ(xqGfxImageData(image).raw, file);
}

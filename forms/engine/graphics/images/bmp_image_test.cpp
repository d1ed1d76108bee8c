/*
 * Decodes BMP files that are put together in memory. The bmp function writes the 54 bytes of
 * headers, and each test appends the palette and the pixels or runs itself. Good files are judged
 * by their pixels, colour model or resolution, bad ones by the text of the error, which for most
 * carries the cause inside the BMP message.
 */
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/graphics/images/image_error_ids.h"
#include "forms/engine/graphics/images/testing.h"

using namespace std::string_literals;

namespace {

using Model = xqGfxImageData::ColourModel;

// The defaults describe one pixel of 8 bits with a palette of one colour, so that a test names
// only what differs.
struct BmpHeader {
    std::int32_t width = 1;
    std::int32_t height = 1;
    std::uint32_t bitCount = 8;
    std::uint32_t compression = 0;
    std::uint32_t coloursUsed = 1;
    std::int32_t pixelsPerMetre = 0;
    std::uint32_t planes = 1;
    // 0 lies inside the headers, so the decoder takes the pixels from right behind the palette.
    std::uint32_t pixelOffset = 0;
    std::uint32_t headerSize = 40;
};

std::string bmp(const BmpHeader& header, const std::string& rest)
{
    const auto signedNumber
        = [](std::int32_t value) { return littleEndian(static_cast<std::uint32_t>(value)); };
    // The 8 zeros bring the pixel offset to position 10, where the decoder looks for it. Numbers
    // take 4 bytes unless a size of 2 is given.
    return "BM" + std::string(8, '\0') + littleEndian(header.pixelOffset)
        + littleEndian(header.headerSize) + signedNumber(header.width) + signedNumber(header.height)
        + littleEndian(header.planes, 2) + littleEndian(header.bitCount, 2)
        + littleEndian(header.compression) + littleEndian(0) + signedNumber(header.pixelsPerMetre)
        + signedNumber(header.pixelsPerMetre) + littleEndian(header.coloursUsed) + littleEndian(0)
        + rest;
}

// The s suffix keeps the zero bytes, at the first of which a plain literal would end.
const std::string black = "\0\0\0\0"s;
const std::string white = "\xFF\xFF\xFF\0"s;

using BmpImageTest = pellumo::HostTest;

}

TEST_F(BmpImageTest, RowsComeInEitherOrderFromWhereTheFileSays)
{
    const std::string pixels = "abcdefgh";
    const auto decode = [](const BmpHeader& header, const std::string& rest) {
        return pixelsOf(decodeImage(bmp(header, rest)));
    };
    // Three pixels take 4 bytes in the file, so d and h are padding. With a positive height the
    // second row of the file is the upper one.
    EXPECT_EQ(decode({.width = 3, .height = 2}, black + pixels), "efgabc");
    EXPECT_EQ(decode({.width = 3, .height = -2}, black + pixels), "abcefg");
    // 54 bytes of headers, 4 of palette and the two dashes make 60.
    EXPECT_EQ(
        decode({.width = 3, .height = -2, .pixelOffset = 60}, black + "--" + pixels), "abcefg");
    // The four dashes belong to the longer header, and the palette follows them.
    EXPECT_EQ(decode({.width = 3, .headerSize = 44}, std::string(4, '-') + black + pixels), "abc");
    EXPECT_EQ(decode({.width = 2, .bitCount = 24}, pixels), "cbafed");
    EXPECT_EQ(decode({.width = 3}, black + "abc"), "abc"); // without its padding
}

TEST_F(BmpImageTest, BlackAndWhitePalettesMakeBilevelImages)
{
    const auto decode = [](const std::string& colours) {
        return decodeImage(bmp({.bitCount = 1, .coloursUsed = 2}, colours + "\x80\0\0\0"s));
    };
    EXPECT_EQ(decode(white + black).colourModel, Model::bilevel);
    EXPECT_FALSE(decode(white + black).zeroIsBlack);
    EXPECT_EQ(decode(black + white).colourModel, Model::bilevel);
    EXPECT_TRUE(decode(black + white).zeroIsBlack);
    // Black comes first, but the second colour is not white.
    EXPECT_EQ(decode(black + black).colourModel, Model::indexed);

    // 11811 * 0.0254 is 299.9994, which must be rounded and not cut.
    EXPECT_EQ(decodeImage(bmp({.pixelsPerMetre = 11811}, black + "a")).getXResolution(), 300);
    EXPECT_EQ(decodeImage(bmp({.pixelsPerMetre = -5}, black + "a")).getYResolution(), 72);
}

TEST_F(BmpImageTest, RunsMakeRowsFromTheBottom)
{
    enum : std::uint32_t { rle8 = 1, rle4 = 2 };
    struct Case {
        std::uint32_t compression;
        std::string runs;
        std::string pixels; // of two rows of 8, or an empty text for a damaged file
    };
    // Counts are octal, so \10 is 8 and \11 is 9; a hexadecimal escape would take the a or b
    // behind it as a digit. The damaged cases lack the end, pass column 8, climb above the top
    // row, or stop within a delta or a literal run.
    for (const auto& [compression, runs, pixels] : {
             // Three a fill the bottom row from the left, a line end moves up, and two b follow.
             // The upper row comes first in the expected pixels.
             Case{rle8, "\3a\0\0\2b\0\1"s, "bb\0\0\0\0\0\0aaa\0\0\0\0\0"s},
             {rle8, "\1a\0\2\2\1\1b\0\1"s, "\0\0\0b\0\0\0\0a\0\0\0\0\0\0\0"s},
             {rle8, "\0\3abc-\0\4defg\0\1"s, "\0\0\0\0\0\0\0\0abcdefg\0"s},
             {rle8, "\10a\0\0\10b"s, ""}, // no end
             {rle8, "\11a\0\1"s, ""},
             {rle8, "\6a\0\3bcd-\0\1"s, ""},
             {rle8, "\0\0\0\0\1a\0\1"s, ""},
             {rle8, "\0\2\0\2\1a\0\1"s, ""},
             {rle8, "\0\2\xFF"s, ""},
             {rle8, "\0\5ab"s, ""},
             {rle4, "\5\x12\0\0\0\1"s, "\0\0\0\0\x12\x12\x10\0"s},
             {rle4, "\1\x10\3\x23\0\1"s, "\0\0\0\0\x12\x32\0\0"s},
             {rle4, "\0\3\x12\x30\0\5\x45\x67\x80-\0\1"s, "\0\0\0\0\x12\x34\x56\x78"s},
         }) {
        const std::string file = bmp({.width = 8,
                                         .height = 2,
                                         .bitCount = compression == rle8 ? 8u : 4u,
                                         .compression = compression},
            black + runs);
        if (pixels.empty())
            EXPECT_EQ(decodingError(file),
                wrappedText(ImageError::cannotReadBMP, ImageError::damagedBMP));
        else
            EXPECT_EQ(pixelsOf(decodeImage(file)), pixels);
    }
    // Runs may cover the padding of their row.
    EXPECT_EQ(
        pixelsOf(decodeImage(bmp({.width = 2, .compression = rle8}, black + "\4a\0\1"s))), "aa");
}

TEST_F(BmpImageTest, ImpossibleFilesAreRefused)
{
    // Nothing follows the headers here. Unsupported layouts fail before the palette is reached, a
    // width of 5 fails at its first row, and 257 colours fail at the one beyond 256.
    for (const auto& [header, error] : {
             std::pair{BmpHeader{.planes = 2}, ImageError::damagedBMP},
             {{.bitCount = 16}, ImageError::unsupportedBMP},
             {{.bitCount = 32}, ImageError::unsupportedBMP},
             {{.bitCount = 4, .compression = 1}, ImageError::unsupportedBMP},
             {{.headerSize = 12}, ImageError::unsupportedBMP},
             {{.width = 5}, ImageError::bmpEndsEarly},
             {{.bitCount = 24, .coloursUsed = 0}, ImageError::bmpEndsEarly},
             {{.coloursUsed = 257}, ImageError::paletteFull},
         })
        EXPECT_EQ(decodingError(bmp(header, "")),
            wrappedText(ImageError::cannotReadBMP, static_cast<std::uint16_t>(error)));
    // Internal errors come through without the BMP message, so their plain text is expected.
    const std::string tooLarge(xqExFull(EngineError::internal).getMessageText().view());
    // The first width makes more bits than 32-bit numbers hold. The last two images need
    // 4294967296 and 268435456 bytes, both above the limit of 16777216 from which the stream must
    // have the bytes to show.
    for (const BmpHeader& header : {BmpHeader{.width = 0x0AAAAAAB, .bitCount = 24}, {.width = -1},
             {.height = 0}, {.height = static_cast<std::int32_t>(0x80000000)},
             {.width = 0x10000, .height = 0x10000},
             {.width = 0x4000, .height = 0x4000, .bitCount = 8}})
        EXPECT_EQ(decodingError(bmp(header, "")), tooLarge);
    // The missing header bytes count as zeros, and 0 planes mean damage.
    EXPECT_EQ(decodingError("BM"), wrappedText(ImageError::cannotReadBMP, ImageError::damagedBMP));
}

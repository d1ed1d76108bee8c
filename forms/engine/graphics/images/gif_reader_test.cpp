/*
 * Builds tiny GIF files byte by byte from lists of codes and compares what the reader makes of
 * them with expected digits or error numbers. image() puts a descriptor before imageData(), which
 * packs the codes into bits and has subBlocks() cut the bytes up; the tests put start or
 * startWithColours in front. The file then goes through decode() for the whole image, pixelsOf()
 * for its pixels as digits, or errorIn() for the error raised. The tests share only constant
 * headers, as decode() makes a new stream, reader and image for each file.
 */
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/graphics/images/gif_reader.h"
#include "forms/engine/graphics/images/image_error_ids.h"

#include "forms/engine/graphics/images/testing.h"

#include <algorithm>
#include <vector>

using namespace std::string_literals;

namespace {

// Small files, made by hand. Pixels are of 2 bits: code 4 clears the table, 5 ends the data.
constexpr int clear = 4;
constexpr int stop = 5;

xqGfxImageData decode(const std::string& file)
{
    xqFixedMemoryStreamFile stream(file);
    xqGfxImageData image;
    xqGfxGifReader().read(image, stream);
    return image;
}

int errorIn(const std::string& file)
{
    return errorOf([&] { decode(file); });
}

std::string number(std::uint32_t value)
{
    return littleEndian(value, 2);
}

// A size byte goes before each run of at most 255 bytes, and a zero size ends the list: 300 bytes
// become blocks of 255 and 45. Empty data gives the closing zero alone.
std::string subBlocks(const std::string& data)
{
    std::string blocks;
    for (std::size_t i = 0; i < data.size(); i += 255) {
        const std::string block = data.substr(i, 255);
        blocks += static_cast<char>(block.size()) + block;
    }
    return blocks + '\0';
}

// Each code is as wide as the table's size then asks for.
std::string imageData(const std::vector<int>& codes)
{
    std::string bytes;
    // tableSize starts one below the first free code, 6, because the first code after a clear adds
    // no entry. From then on it equals the next free code: after three codes it is 8, so the
    // fourth is written with 4 bits.
    int bits = 0, bitCount = 0, width = 3, tableSize = 5;
    for (const int code : codes) {
        // The lowest bits go first. The codes 4, 1, 5 of 3 bits each make 4 + (1 << 3) + (5 << 6)
        // = 0x14C, written as 0x4C and then 0x01.
        bits |= code << bitCount;
        for (bitCount += width; bitCount >= 8; bitCount -= 8, bits >>= 8)
            bytes += static_cast<char>(bits);
        tableSize = code == clear ? 5 : std::min(tableSize + 1, 4096);
        width = 3;
        while (width < 12 && tableSize >> width != 0)
            ++width;
    }
    // The leading 2 is the pixel width from which the code width of 3 follows. The last byte holds
    // the bits left over and is written even if there are none.
    return '\2' + subBlocks(bytes + static_cast<char>(bits));
}

std::string image(std::uint32_t width, std::uint32_t height, const std::vector<int>& codes,
    int packedFields = 0, const std::string& colours = {})
{
    return ",\0\0\0\0"s + number(width) + number(height) + static_cast<char>(packedFields) + colours
        + imageData(codes);
}

// The screen of 999 by 1 differs from the images in the tests, so a reader that took its size
// would fail. The s suffix keeps the zero bytes, at which a plain literal would end.
const std::string start = "GIF89a" + number(999) + number(1) + "\0\0\0"s;
const std::string startWithColours = "GIF89a" + number(1) + number(1) + "\x80\0\0gloGLO"s;

std::string pixelsOf(const std::string& file)
{
    std::string pixels;
    // The loop may use a member of the temporary image, as binding it keeps the whole image alive
    // until the loop ends.
    for (const std::uint8_t pixel : decode(file).pixels)
        pixels += static_cast<char>('0' + pixel);
    return pixels;
}

}

// Codes from 6 on name runs made while decoding. In the third case 6 is "12" and 7 is "21"; 8 is
// used while it is made, so it is 6 plus its own first pixel, "121". Pixels beyond the ninth are
// dropped, and those without a code stay 0.
TEST(GifReader, CodesStandForRunsOfPixels)
{
    struct Case {
        std::vector<int> codes;
        const char* pixels;
    };
    for (const auto& [codes, pixels] : {
             Case{{clear, 1, 2, 3, 0, 1, 2, 3, 0, 1, stop}, "123012301"},
             {{clear, 1, 6, 7, 8}, "111111111"}, // each is used as it is made
             {{clear, 1, 2, 6, 8, 3, stop}, "121212130"},
             {{clear, 1, 2, clear, 3, 2, 6, 3, 3, 3, 3}, "123232333"},
             {{1, 1, 2, 3, stop}, "123000000"}, // the first only starts the data
             {{clear, 1, 2, 3, 15, 1}, "123000000"},
             {{clear, 1, 2, 3}, "123000000"},
             {{stop}, "000000000"},
         })
        EXPECT_EQ(pixelsOf(start + image(3, 3, codes)), pixels);
}

TEST(GifReader, FullTableStaysAsItIs)
{
    std::vector<int> codes{clear};
    std::string pixels;
    for (int i = 0; i < 5000; ++i) {
        // Every code is a single pixel, though the table has longer runs, so the table grows by
        // one entry a code until it is full.
        codes.push_back(i * i % 7 % 4);
        pixels += static_cast<char>('0' + codes.back());
    }
    // The last code of the table stands for the two pixels around the place where it was made.
    codes.push_back(4095);
    // Entry n holds pixels n - 6 and n - 5, so 4095 stands for pixels 4089 and 4090. These two
    // bring the 5000 pixels to the image's width of 5002.
    pixels += pixels.substr(4095 - 6, 2);
    EXPECT_EQ(pixelsOf(start + image(5002, 1, codes)), pixels);
}

TEST(GifReader, InterlacedRowsComeInFourPasses)
{
    // Rows come in the order 0, 8, ...; 4, 12, ...; 2, 6, ...; 1, 3, .... With five rows the
    // pixels 0, 1, 2, 3, 1 go to rows 0, 4, 2, 1, 3, which reads "03211" from the top. Short
    // images skip passes that have no row.
    const auto decodeRows = [](std::uint32_t rows) {
        return pixelsOf(start + image(1, rows, {clear, 0, 1, 2, 3, 1}, 0x40));
    };
    EXPECT_EQ(decodeRows(1), "0");
    EXPECT_EQ(decodeRows(2), "01");
    EXPECT_EQ(decodeRows(3), "021");
    EXPECT_EQ(decodeRows(5), "03211");
}

TEST(GifReader, FirstImageHasItsOwnColoursOrThoseOfTheFile)
{
    const std::string pixel = image(1, 1, {clear, 1});
    const std::string opaque = "!\xF9\4\0\0\0\7\0"s, transparent = "!\xF9\4\1\0\0\3\0"s;
    // A comma also introduces an image, so the 300 commas in an extension of unknown kind show
    // that blocks are skipped by their size and not searched.
    const std::string others = "!\xFE" + subBlocks("comment") + "!\1" + subBlocks("text") + "!\xFF"
        + subBlocks("application") + "!\xF0" + subBlocks(std::string(300, ','));

    // The later opaque extension doesn't take back index 3, which is kept although the palette has
    // two colours.
    xqGfxImageData data
        = decode(startWithColours + transparent + others + opaque + pixel + image(2, 2, {clear}));
    EXPECT_EQ(data.colourModel, xqGfxImageData::ColourModel::indexed);
    EXPECT_EQ(data.width, 1);
    EXPECT_EQ(data.getPaletteSize(), 2);
    EXPECT_EQ(data.getPaletteColour(1).blue, 'O');
    EXPECT_EQ(data.getPaletteColour(1).scale, 256);
    EXPECT_EQ(data.transparentIndex, 3);
    EXPECT_EQ(data.getXResolution(), 96);

    data = decode(startWithColours + opaque + image(1, 1, {clear, 1}, 0x81, "locLOClocLOC"));
    EXPECT_EQ(data.getPaletteSize(), 4);
    EXPECT_EQ(data.getPaletteColour(3).red, 'L');
    EXPECT_FALSE(data.hasTransparency);

    // Without any colour table, the transparent index is ignored and the resolution stays unknown.
    data = decode(start + transparent + pixel);
    EXPECT_FALSE(data.hasPalette());
    EXPECT_FALSE(data.hasTransparency);
    EXPECT_EQ(data.getXResolution(), 0);
}

TEST(GifReader, MakesNoHugeImageForAFewBytes)
{
    // At one byte a pixel this is 391,604,521 bytes, less than maxPixelBytes, so the limit on size
    // alone wouldn't refuse it. The image is declared outside the call so that its pixels can be
    // looked at after the error.
    const std::string file = start + image(19789, 19789, {clear, 1, 2, 3});
    xqFixedMemoryStreamFile stream(file);
    xqGfxImageData data;
    EXPECT_EQ(errorOf([&] { xqGfxGifReader().read(data, stream); }), EngineError::internal);
    EXPECT_TRUE(data.pixels.empty());
}

TEST(GifReader, RefusesDamagedFiles)
{
    EXPECT_EQ(errorIn(start + ';'), EngineError::internal);
    EXPECT_EQ(errorIn(start + '\0'), EngineError::internal);
    EXPECT_EQ(errorIn(start + image(65535, 65535, {clear})), EngineError::internal);
    // One pixel.
    EXPECT_EQ(errorIn(start + image(8192, 4096, {clear, 1, clear + 1})), EngineError::internal);
    EXPECT_EQ(errorIn(start + image(0, 1, {clear})), ImageError::invalidPartSize);
    EXPECT_EQ(errorIn(start + image(1, 0, {clear})), ImageError::invalidPartSize);
    // Made of itself.
    EXPECT_EQ(errorIn(start + image(3, 1, {clear, 6, 6})), ImageError::damagedGIF);
    std::string wideCodes = start + image(1, 1, {clear, 1});
    // Ten bytes of descriptor come before the code size: the comma, four of position, four of size
    // and the packed fields.
    wideCodes[start.size() + 10] = 12;
    EXPECT_EQ(errorIn(wideCodes), ImageError::damagedGIF);

    const std::string file = startWithColours + "!\xFE" + subBlocks("comment")
        + "!\xF9\4\1\0\0\3\0"s + image(2, 2, {clear, 1, 2, 3, 0}, 0x80, "locLOC");
    EXPECT_EQ(errorIn(file), 0);
    EXPECT_EQ(errorIn(file.substr(0, file.size() - 1)), 0); // all pixels are there
    // Cuts the file in its header, tables, extension, descriptor and data, so that each kind of
    // read meets the end of the file.
    for (std::size_t size = 0; size < file.size() - 2; ++size)
        EXPECT_EQ(errorIn(file.substr(0, size)), ImageError::damagedGIF) << size;
}

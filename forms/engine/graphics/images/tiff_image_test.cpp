/*
 * Checks which TIFF pictures the decoder takes, what they become, and with what message it refuses
 * the others. Most tests build a tiny file in memory with tiffWith, which supplies default tags,
 * so a case names just what differs from a readable picture. The test of compressed and printed
 * colours has libtiff write real files instead and reads them back from disk.
 */
#include "forms/engine/graphics/images/image_error_ids.h"
#include "forms/engine/graphics/images/testing.h"

#include <tiffio.h>
#include <unistd.h>

#include <algorithm>
#include <bit>
#include <filesystem>
#include <fstream>
#include <map>

using namespace std::string_literals;

namespace {

using Model = xqGfxImageData::ColourModel;
using Values = std::vector<std::uint32_t>;

enum Tag : std::uint16_t {
    imageWidth = 256,
    imageLength = 257,
    bitsPerSample = 258,
    compression = 259,
    photometric = 262,
    stripOffsets = 273,
    samplesPerPixel = 277,
    stripByteCounts = 279,
    xResolution = 282,
    yResolution = 283,
    planarConfiguration = 284,
    resolutionUnit = 296,
    colourMap = 320,
    tileWidth = 322,
    tileLength = 323,
    tileOffsets = 324,
    tileByteCounts = 325,
    extraSamples = 338,
};

// The header fills the first 8 bytes: four of mark and version, four for the offset of the
// directory.
constexpr std::uint32_t pixelOffset = 8;
// 32 different characters, so a decoded pixel tells which byte of the file it came from.
const std::string pixels = "0123456789ABCDEFGHIJKLMNOPQRSTUV";

// A file of 4 by 2 gray pixels, with other tags on top; a tag without values is left out.
std::string tiffWith(std::map<std::uint16_t, Values> tags)
{
    // merge adds only tags that aren't there yet, so the caller's values win over these defaults.
    tags.merge(std::map<std::uint16_t, Values>{{imageWidth, {4}}, {imageLength, {2}},
        {bitsPerSample, {8}}, {compression, {1}}, {photometric, {1}}, {stripOffsets, {pixelOffset}},
        {samplesPerPixel, {1}}, {stripByteCounts, {static_cast<std::uint32_t>(pixels.size())}},
        {planarConfiguration, {1}}});
    // Has to follow the merge: an empty list first keeps the default out, then is dropped itself.
    std::erase_if(tags, [](const auto& tag) { return tag.second.empty(); });

    const std::uint32_t directory = pixelOffset + static_cast<std::uint32_t>(pixels.size());
    std::string entries = littleEndian(static_cast<std::uint32_t>(tags.size()), 2);
    std::string longValues;
    // So far entries holds just the 2-byte count. Each tag takes 12 bytes and the offset of the
    // next directory 4: with the nine default tags, long values start at 40 + 2 + 108 + 4 = 154.
    const std::size_t valuesStart = directory + entries.size() + 12 * tags.size() + 4;
    // The map yields the tags in ascending order, as TIFF wants them in a directory.
    for (const auto& [tag, values] : tags) {
        const bool isRatio = tag == xResolution || tag == yResolution;
        std::string bytes;
        for (const std::uint32_t value : values)
            bytes += littleEndian(value, isRatio ? 4 : 2);
        // Type 5 is a ratio of two 32-bit numbers, which count as one value; type 3 is a 16-bit
        // number, so other values must stay below 65536.
        entries += littleEndian(tag, 2) + littleEndian(isRatio ? 5 : 3, 2)
            + littleEndian(static_cast<std::uint32_t>(values.size() / (isRatio ? 2 : 1)));
        // An entry has room for 4 bytes. Two 16-bit values fit; three, as for RGB bit depths, take
        // 6 and leave only their offset here.
        if (bytes.size() > 4) {
            entries += littleEndian(static_cast<std::uint32_t>(valuesStart + longValues.size()));
            longValues += bytes;
        } else {
            entries += (bytes + "\0\0\0"s).substr(0, 4);
        }
    }
    return "II*\0"s + littleEndian(directory) + pixels + entries + littleEndian(0) + longValues;
}

using TiffImageTest = pellumo::HostTest;

}

TEST_F(TiffImageTest, LayoutsThatNoModelHasAreRefused)
{
    // One byte for each of 4 by 2 pixels: the first 8 of the strip's 32 bytes.
    EXPECT_EQ(pixelsOf(decodeImage(tiffWith({}))), "01234567");
    struct Case {
        std::map<std::uint16_t, Values> tags;
        std::uint16_t error;
        const char* parameter = nullptr;
    };
    // An empty bitsPerSample leaves the tag out, for which TIFF assumes 1 bit. The pixel
    // characters are no deflate stream, and offset 9999 lies past the end of the file, so both
    // count as damage.
    for (const auto& [tags, error, parameter] : {
             Case{{{planarConfiguration, {2}}}, ImageError::tiffInPlanes, "2"},
             {{{compression, {6}}}, ImageError::tiffCompression, "6"},
             {{{compression, {8}}}, ImageError::damagedTIFF},
             {{{photometric, {5}}}, ImageError::tiffColours},
             {{{bitsPerSample, {4}}}, ImageError::tiffColours},
             {{{bitsPerSample, {16}}}, ImageError::tiffColours},
             // More samples than the model has: the rows would not fit.
             {{{samplesPerPixel, {3}}, {bitsPerSample, {8, 8, 8}}}, ImageError::tiffColours},
             {{{samplesPerPixel, {2}}, {bitsPerSample, {8, 8}}, {extraSamples, {1}}},
                 ImageError::tiffColours},
             {{{samplesPerPixel, {2}}, {bitsPerSample, {8, 8}}, {photometric, {3}}},
                 ImageError::tiffColours},
             {{{photometric, {2}}, {samplesPerPixel, {3}}, {bitsPerSample, {}}},
                 ImageError::tiffColours},
             {{{stripOffsets, {9999}}}, ImageError::damagedTIFF},
         })
        EXPECT_EQ(decodingError(tiffWith(tags)),
            wrappedText(ImageError::cannotReadTIFF, error, parameter))
            << error;
    // Cut off before the directory offset; this message comes without the cannotReadTIFF text
    // around it.
    EXPECT_EQ(decodingError("II*\0"s), xqExFull(ImageError::damagedTIFF).getMessageText());
}

// An orange picture, as scanners and print shops write it.
TEST_F(TiffImageTest, CompressedAndPrintedColoursAreRead)
{
    // JPEG with chroma halved both ways works in blocks of 16 by 16 pixels, so the picture fills
    // one exactly.
    constexpr int size = 16;
    const std::string path = testing::TempDir() + "orange" + std::to_string(getpid()) + ".tif";
    // Both are the same colour: 255 less each ink gives FF, 80, 00, and black is 0. The s suffix
    // keeps the zero bytes in the strings.
    const std::string orange = "\xFF\x80\x00"s, inks = "\x00\x7F\xFF\x00"s;
    for (const auto& [scheme, colours, pixel] : {
             std::tuple{COMPRESSION_ADOBE_DEFLATE, PHOTOMETRIC_RGB, orange},
             {COMPRESSION_JPEG, PHOTOMETRIC_YCBCR, orange},
             {COMPRESSION_JPEG, PHOTOMETRIC_RGB, orange},
             {COMPRESSION_NONE, PHOTOMETRIC_SEPARATED, inks},
             {COMPRESSION_LZW, PHOTOMETRIC_SEPARATED, inks},
         }) {
        TIFF* file = TIFFOpen(path.c_str(), "w");
        ASSERT_TRUE(file);
        TIFFSetField(file, TIFFTAG_IMAGEWIDTH, size);
        TIFFSetField(file, TIFFTAG_IMAGELENGTH, size);
        TIFFSetField(file, TIFFTAG_BITSPERSAMPLE, 8);
        // TIFFSetField is variadic and doesn't convert its arguments, so a size_t must not be
        // passed here.
        TIFFSetField(file, TIFFTAG_SAMPLESPERPIXEL, int(pixel.size()));
        TIFFSetField(file, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
        TIFFSetField(file, TIFFTAG_COMPRESSION, scheme);
        TIFFSetField(file, TIFFTAG_PHOTOMETRIC, colours);
        // Lets libtiff turn the RGB rows into YCbCr itself. The tag belongs to the JPEG codec and
        // is known only once the compression is set.
        if (colours == PHOTOMETRIC_YCBCR)
            TIFFSetField(file, TIFFTAG_JPEGCOLORMODE, JPEGCOLORMODE_RGB);
        std::string row;
        for (int i = 0; i < size; ++i)
            row += pixel;
        for (std::uint32_t y = 0; y < size; ++y)
            TIFFWriteScanline(file, row.data(), y, 0);
        // Closing writes the directory; the file can't be read back before that.
        TIFFClose(file);

        std::ifstream stream(path, std::ios::binary);
        const xqGfxImageData image
            = decodeImage(std::string(std::istreambuf_iterator<char>(stream), {}));
        // Three bytes a pixel even when the file has four inks.
        ASSERT_EQ(image.pixels.size(), std::size_t{size * size * 3}) << scheme << ' ' << colours;
        // JPEG is lossy, hence the tolerance of 3.
        for (std::size_t i = 0; i < image.pixels.size(); ++i)
            ASSERT_NEAR(image.pixels[i], static_cast<std::uint8_t>(orange[i % 3]), 3)
                << scheme << ' ' << colours << ' ' << i;
    }
    std::filesystem::remove(path);
}

TEST_F(TiffImageTest, TilesAreReadWhereTheyAreAllowed)
{
    const auto tiled = [](std::uint32_t width, std::uint32_t length) {
        const std::uint32_t size = width * length;
        return tiffWith({{tileWidth, {width}}, {tileLength, {length}}, {stripOffsets, {}},
            {stripByteCounts, {}}, {tileOffsets, {8, 8 + size}}, {tileByteCounts, {size, size}}});
    };
    // The tiles hold 012/345 and 678/9AB. The picture is 4 wide, so each of its rows takes three
    // pixels from the first tile and one from the second.
    EXPECT_EQ(pixelsOf(decodeImage(tiled(3, 2))), "01263459");
    EXPECT_EQ(decodingError(tiled(3, 2), false),
        wrappedText(ImageError::cannotReadTIFF, ImageError::tiffInTiles));
    EXPECT_EQ(decodingError(tiled(16, 2)),
        wrappedText(ImageError::cannotReadTIFF, ImageError::tiffColours));
}

TEST_F(TiffImageTest, ResolutionsBelowThoseOfScreensAreNotBelieved)
{
    struct Case {
        std::map<std::uint16_t, Values> tags;
        double x, y;
    };
    // A missing or zero resolution takes the other one's value, or 300 if neither is usable; 50 is
    // too low and becomes 300, while 72 stays. Unit 1 gives only a ratio, so 2 to 1 becomes 600 by
    // 300. Unit 3 is centimetres: 50 * 2.54 = 127.
    for (const auto& [tags, x, y] : {
             Case{{}, 300, 300},
             {{{xResolution, {72, 1}}}, 72, 72},
             {{{xResolution, {50, 1}}, {yResolution, {100, 1}}}, 300, 100},
             {{{xResolution, {0, 1}}, {yResolution, {100, 1}}}, 100, 100},
             {{{xResolution, {0, 1}}, {yResolution, {5, 0}}}, 300, 300},
             {{{xResolution, {2, 1}}, {yResolution, {1, 1}}, {resolutionUnit, {1}}}, 600, 300},
             {{{xResolution, {50, 1}}, {resolutionUnit, {3}}}, 127, 127},
         }) {
        const xqGfxImageData image = decodeImage(tiffWith(tags));
        EXPECT_DOUBLE_EQ(image.getXResolution(), x);
        EXPECT_DOUBLE_EQ(image.getYResolution(), y);
    }
}

TEST_F(TiffImageTest, ColourMapsMayHold8BitValues)
{
    const auto lastRed = [](std::uint32_t value) {
        // One bit makes two palette entries; the map lists both reds, then the greens, then the
        // blues.
        const xqGfxImageData image = decodeImage(tiffWith(
            {{photometric, {3}}, {bitsPerSample, {1}}, {colourMap, {10, value, 0, 0, 0, 0}}}));
        return std::pair{image.getPaletteColour(0).red, image.getPaletteColour(1).red};
    };
    // With no value above 255 the map is taken as it is. One larger value makes it a 16-bit map,
    // in which 10 scales down to 0.
    EXPECT_EQ(lastRed(255), (std::pair<std::int64_t, std::int64_t>{10, 255}));
    EXPECT_EQ(lastRed(65535), (std::pair<std::int64_t, std::int64_t>{0, 255}));
}

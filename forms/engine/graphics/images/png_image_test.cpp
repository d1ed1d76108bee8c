/*
 * Tests the PNG decoder on tiny files that are put together in memory, chunk by chunk, with
 * correct checksums and compressed pixels. Each test adds the chunks it is about to a one-row
 * image of zeros and looks at the decoded properties. The error tests cut such files short or give
 * them huge sizes, and compare the whole nested message.
 */
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/graphics/images/image_error_ids.h"
#include "forms/engine/graphics/images/testing.h"

#include <sys/resource.h>
#include <zlib.h>

#include <algorithm>

using namespace std::string_literals;

namespace {

using Model = xqGfxImageData::ColourModel;

std::string bigEndian(std::uint32_t value)
{
    std::string bytes = littleEndian(value);
    std::ranges::reverse(bytes);
    return bytes;
}

std::string chunk(const std::string& name, const std::string& data)
{
    // The checksum covers the name and the data, while the length counts the data alone.
    const std::string content = name + data;
    const auto sum = crc32(
        0, reinterpret_cast<const Bytef*>(content.data()), static_cast<uInt>(content.size()));
    return bigEndian(static_cast<std::uint32_t>(data.size())) + content
        + bigEndian(static_cast<std::uint32_t>(sum));
}

constexpr char gray = 0;
constexpr char rgb = 2;
constexpr char palette = 3;

std::string header(std::uint32_t width, std::uint32_t height, char depth, char colourType)
{
    // The three zeros choose the standard compression and filtering and no interlacing. They need
    // the s suffix, or the string would end at the first of them.
    return "\x89PNG\r\n\x1A\n"
        + chunk("IHDR", bigEndian(width) + bigEndian(height) + depth + colourType + "\0\0\0"s);
}

// One row of pixels, with other chunks before them.
std::string png(char depth, char colourType, const std::string& chunks, std::uint32_t width = 1)
{
    std::string packed(64, '\0');
    uLongf size = packed.size();
    const std::string row(16, '\0');
    const std::uint32_t bits
        = width * static_cast<std::uint32_t>(depth) * (colourType == rgb ? 3 : 1);
    // The leading 1 is the filter byte of the row, 0 for no filter. One RGB pixel of 16 bits takes
    // 1 + 48 / 8 = 7 bytes. Callers must keep rows within the 16 bytes of zeros above.
    compress(reinterpret_cast<Bytef*>(packed.data()), &size,
        reinterpret_cast<const Bytef*>(row.data()), 1 + (bits + 7) / 8);
    packed.resize(size);
    return header(width, 1, depth, colourType) + chunks + chunk("IDAT", packed) + chunk("IEND", "");
}

using PngImageTest = pellumo::HostTest;

}

TEST_F(PngImageTest, ResolutionsMayBeRatiosOrMissing)
{
    struct Case {
        std::uint32_t x, y;
        char unit;
        double xResolution, yResolution;
    };
    // A unit of 1 is the metre, and 0 leaves only a ratio. The second case has no horizontal value
    // and borrows the vertical one: 11811 * 0.0254 + 0.5 = 300.4994.
    for (const auto& [x, y, unit, xResolution, yResolution] : {
             Case{2835, 2835, 1, 72.509, 72.509},
             {0, 11811, 1, 300.4994, 300.4994},
             {2, 1, 0, 150, 75},
             {3, 3, 0, 75, 75},
             {0, 0, 1, 75, 75},
         }) {
        const xqGfxImageData image
            = decodeImage(png(8, gray, chunk("pHYs", bigEndian(x) + bigEndian(y) + unit)));
        EXPECT_NEAR(image.getXResolution(), xResolution, 1e-6);
        EXPECT_NEAR(image.getYResolution(), yResolution, 1e-6);
    }
    EXPECT_EQ(decodeImage(png(8, gray, "")).getXResolution(), 75);
}

TEST_F(PngImageTest, SingleColoursHaveTheDepthOfThePixels)
{
    const auto describe = [](const xqGfxColour& colour) {
        return std::array{colour.red, colour.green, colour.blue};
    };
    // Gray takes two bytes in these chunks whatever the depth, so 0x0021 is 33 and 0x0043 is 67.
    // The gamma is stored times 100000: 0xB18F is 45455.
    const xqGfxImageData light = decodeImage(png(8, gray,
        chunk("tRNS", "\0\x21"s) + chunk("bKGD", "\0\x43"s) + chunk("gAMA", "\0\0\xB1\x8F"s)));
    EXPECT_TRUE(light.hasTransparency && light.hasBackground);
    EXPECT_EQ(describe(light.transparentColour), (std::array<std::int64_t, 3>{33, 33, 33}));
    EXPECT_EQ(describe(light.backgroundColour), (std::array<std::int64_t, 3>{67, 67, 67}));
    EXPECT_NEAR(light.gamma, 0.45455, 1e-6);

    // Each component loses its low byte, like the pixels: 0x0056 becomes 0.
    const xqGfxImageData deep = decodeImage(png(16, rgb, chunk("tRNS", "\x12\x34\xFF\xFF\0\x56"s)));
    EXPECT_EQ(deep.bitsPerPixel, 24);
    EXPECT_EQ(describe(deep.transparentColour), (std::array<std::int64_t, 3>{0x12, 0xFF, 0}));

    // Gray pixels of other depths get an alpha channel instead.
    const xqGfxImageData alpha
        = decodeImage(png(2, gray, chunk("tRNS", "\0\0"s) + chunk("bKGD", "\0\2"s), 2));
    EXPECT_EQ(alpha.colourModel, Model::grayWithAlpha);
    // Two pixels of gray 0, which is the transparent gray, give gray and alpha bytes of 0 each.
    EXPECT_EQ(pixelsOf(alpha), "\0\0\0\0"s);
    EXPECT_FALSE(alpha.hasTransparency);
    EXPECT_EQ(describe(alpha.backgroundColour), (std::array<std::int64_t, 3>{170, 170, 170}));
}

TEST_F(PngImageTest, PalettesHaveOneTransparentColourAtMost)
{
    // Nine bytes make three colours, and the one at index 1 is "def".
    const std::string colours = chunk("PLTE", "abcdefghi");
    const xqGfxImageData image
        = decodeImage(png(4, palette, colours + chunk("tRNS", "\xFF\0\0"s) + chunk("bKGD", "\2")));
    EXPECT_EQ(image.transparentIndex, 1);
    EXPECT_EQ(image.backgroundIndex, 2);
    EXPECT_EQ(image.getPaletteSize(), 3);
    EXPECT_EQ(image.getPaletteColour(1).blue, 'f');
    // An alpha of 1 is nearly transparent but not 0, so no index is taken.
    EXPECT_FALSE(decodeImage(png(4, palette, colours + chunk("tRNS", "\xFF\x01"))).hasTransparency);
}

TEST_F(PngImageTest, ErrorsOfTheLibraryArePassedOn)
{
    const std::string file = png(8, gray, "");
    // The last chunk takes 12 bytes, so cutting 20 also removes the checksum of the pixel chunk
    // and the end of its data.
    const std::string atEnd = decodingError(file.substr(0, file.size() - 20));
    EXPECT_EQ(
        atEnd, wrappedText(ImageError::cannotReadPNG, ImageError::cannotReadPNG, "Read Error"));
    // A row takes 3,000,000 bytes, which passes the decoder's check of the row size, so the error
    // has to come from the size of the whole image. The empty pixel chunk is there because the
    // header is read up to the first of them.
    EXPECT_EQ(decodingError(header(1000000, 1000000, 8, rgb) + chunk("IDAT", "")),
        wrappedText(ImageError::cannotReadPNG, EngineError::internal));
}

TEST_F(PngImageTest, TextsGetNoMemory)
{
    const auto peakKilobytes = [] {
        rusage usage{};
        getrusage(RUSAGE_SELF, &usage);
        // The peak of the process never falls, so the difference below is what the loop added to
        // it. Linux counts it in kilobytes.
        return usage.ru_maxrss;
    };
    const std::string file = png(8, gray, "");
    const std::string withoutEnd = file.substr(0, file.size() - 12);
    const auto before = peakKilobytes();
    // Each chunk claims 0x7FFFFFF0 bytes, nearly 2 GiB, and has none. Skipping it runs into the
    // end of the file, while taking memory for it first could show in the peak.
    for (const char* name : {"tEXt", "iCCP", "eXIf"})
        EXPECT_EQ(decodingError(withoutEnd + "\x7F\xFF\xFF\xF0" + name),
            wrappedText(ImageError::cannotReadPNG, ImageError::cannotReadPNG, "Read Error"));
    EXPECT_LT(peakKilobytes() - before, 100'000);
}

/*
 * Builds small JPEG files as strings, decodes them and compares pixels, resolution, stream
 * position or error number. The helpers stack: bitsOf and codeFor give bits as text, block joins
 * them to one coded block, and scan packs such text into bytes behind a scan header. Table and
 * frame helpers wrap their content with segment. The codes fit only because huffmanTables and
 * codeFor rely on the same order of acSymbols. One test reads finished files instead and checks
 * them against a formula.
 */
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/graphics/images/image_error_ids.h"
#include "forms/engine/graphics/images/jpeg_decoder.h"

#include "forms/engine/graphics/images/testing.h"

#include <gmock/gmock.h>

#include <bit>
#include <cmath>
#include <memory>

using namespace std::string_literals;
using testing::ElementsAre;

namespace {

using Model = xqGfxImageData::ColourModel;
using JpegColour = std::array<int, 3>;

struct Decoded {
    xqGfxImageData image;
    std::int64_t position; // of the stream afterwards
};

// Each call takes a new decoder, so no table or restart interval of one file can reach the next.
Decoded decodeJpeg(const std::string& file, bool skipHeaderCheck = false)
{
    Decoded result;
    xqFixedMemoryStreamFile stream(file);
    const auto decoder = std::make_unique<xqGfxJpegDecoder>();
    decoder->skipHeaderCheck = skipHeaderCheck;
    decoder->decode(stream, result.image);
    result.position = stream.tell();
    return result;
}

// Gives 0 for a file that decodes; the table of errors below relies on this for its valid cases.
int errorInJpeg(const std::string& file)
{
    return errorOf([&] { decodeJpeg(file); });
}

// Small files, made by hand. Their codes are 5 bits long.

std::string jpegNumber(std::size_t value)
{
    // Two bytes, the high one first: 300 becomes 0x01 0x2C. Values above 65535 lose their upper
    // bits.
    return {static_cast<char>(value >> 8), static_cast<char>(value)};
}

std::string marker(int code)
{
    return {'\xFF', static_cast<char>(code)};
}

std::string segment(int code, const std::string& content)
{
    // The length counts its own two bytes but not the marker, so one byte of content gives a
    // length of 3.
    return marker(code) + jpegNumber(content.size() + 2) + content;
}

const std::string jpegStart = marker(0xD8);
const std::string end = marker(0xD9);

// A symbol's place here is its 5-bit code: 0x0F has 01111, 0xF0 has 10000 and 0xF1 has 10001.
// Adding or moving a symbol changes the codes of those behind it.
const std::string acSymbols = "\0\1\2\3\4\5\6\7\x08\x09\x0A\x0B\x0C\x0D\x0E\x0F\xF0\xF1"s;

std::string huffmanTable(int id, const std::string& symbols)
{
    // The 16 counts are four zeros, the number of symbols and eleven zeros, so all codes are 5
    // bits long. An id of 0x10 means AC table 0, and 0 means DC table 0.
    return segment(0xC4,
        static_cast<char>(id) + "\0\0\0\0"s + static_cast<char>(symbols.size())
            + std::string(11, '\0') + symbols);
}

std::string quantisationTable(int value)
{
    // The first byte is 0 for 8-bit values and table 0; then all 64 places get the same value.
    return segment(0xDB, '\0' + std::string(64, static_cast<char>(value)));
}

// The DC table shares its first 16 codes with the AC table, so codeFor serves both. Its last
// symbol, 16 with the code 10000, is there to be refused as a difference of too many bits.
const std::string huffmanTables
    = huffmanTable(0, acSymbols.substr(0, 16) + '\x10') + huffmanTable(0x10, acSymbols);
// With 8 as the quantisation, a first coefficient of n moves the whole block by n: block({9})
// gives samples of 128 + 9 = 137.
const std::string tables = quantisationTable(8) + huffmanTables;

// Three bytes for each component: its id, the sampling (0x11 is one block each way) and the
// quantisation table.
const std::string grayComponent = "\1\x11\0"s;
const std::string colourComponents = "\1\x11\0\2\x11\0\3\x11\0"s;

std::string frame(const std::string& components = grayComponent, int code = 0xC0,
    std::size_t width = 8, std::size_t height = 8)
{
    // Height comes before width. The number of components follows from the length of their string,
    // three bytes for each.
    return segment(code,
        '\x08' + jpegNumber(height) + jpegNumber(width) + static_cast<char>(components.size() / 3)
            + components);
}

std::string bitsOf(int value, int count)
{
    std::string bits;
    // From the highest bit down, so bitsOf(5, 4) is 0101. A count of 0 gives no bits, as a
    // coefficient of 0 needs.
    while (count-- > 0)
        bits += value >> count & 1 ? '1' : '0';
    return bits;
}

std::string codeFor(int symbol)
{
    // The cast makes 0xF0 the same char as in acSymbols, whether char is signed or not.
    return bitsOf(static_cast<int>(acSymbols.find(static_cast<char>(symbol))), 5);
}

// The first is the difference to the block before.
std::string block(std::initializer_list<int> coefficients)
{
    std::string bits;
    for (const int value : coefficients) {
        // The size is the number of bits of the absolute value: 3 for 5 and for -5, and 0 for 0.
        // Behind the first place a 0 would be read as the end of the block.
        const int size = std::bit_width(static_cast<unsigned>(std::abs(value)));
        // Negative values are written as value + 2^size - 1: -5 becomes 2, or 010, while 5 stays
        // 101. A leading 0 thus marks a negative one.
        bits += codeFor(size) + bitsOf(value < 0 ? value + (1 << size) - 1 : value, size);
    }
    // Symbol 0 ends the block, so the coefficients not listed stay 0.
    return bits + codeFor(0);
}

std::string scan(std::string bits, const std::string& components = "\1\0"s,
    const std::string& range = "\0\x3F\0"s)
{
    // The components come in pairs of an id and a byte with the DC table in its upper half and the
    // AC table in its lower. The default range is all 64 coefficients at full precision.
    std::string file = segment(0xDA, static_cast<char>(components.size() / 2) + components + range);
    // Fills the last byte with ones: 13 bits get 3 more, 16 get none.
    bits.append((8 - bits.size() % 8) % 8, '1');
    for (std::size_t i = 0; i < bits.size(); i += 8) {
        file += static_cast<char>(std::stoi(bits.substr(i, 8), nullptr, 2));
        // A coded 0xFF must be followed by 0, or it would be taken for the start of a marker.
        if (file.back() == '\xFF')
            file += '\0';
    }
    return file;
}

std::vector<int> rowOf(xqGfxImageData& image, int row)
{
    const std::uint8_t* bytes = image.rowPointer(row);
    return {bytes, bytes + image.bytesPerRow};
}

}

TEST(JpegDecoder, DecodesWhatOthersWrite)
{
    // The texture runs from 0 to 60 in steps of 4 on top of slow gradients, so that shifted or
    // swapped blocks show up.
    const auto expected = [](int x, int y) {
        const int texture = (x * x + 3 * y) % 16 * 4;
        return JpegColour{40 + 2 * x + texture, 170 - 3 * y + texture, 70 + x + 2 * y + texture};
    };
    for (const char* name : {"baseline.jpg", "restarts_2x2.jpg", "wide_4x1.jpg", "mixed.jpg",
             "scan_each.jpg", "progressive_2x1.jpg", "progressive_restarts_1x2.jpg", "gray.jpg",
             "progressive_gray.jpg"}) {
        SCOPED_TRACE(name);
        const std::string file = readTestFile(name);
        xqGfxImageData image = decodeJpeg(file).image;
        // Neither 37 nor 29 is a multiple of 8, so blocks at the right and lower edges are used in
        // part.
        ASSERT_EQ(image.width, 37);
        ASSERT_EQ(image.rows, 29);
        for (int y = 0; y < image.rows; ++y) {
            for (int x = 0; x < image.width; ++x) {
                const auto [red, green, blue] = expected(x, y);
                const std::uint8_t* row = image.rowPointer(y);
                if (image.colourModel == Model::indexed) {
                    // The samples of a gray image are compared with the luminance of the expected
                    // colour.
                    ASSERT_NEAR(row[x], 0.299 * red + 0.587 * green + 0.114 * blue, 8);
                    continue;
                }
                ASSERT_NEAR(row[3 * x], red, 10) << x << ", " << y;
                ASSERT_NEAR(row[3 * x + 1], green, 10) << x << ", " << y;
                ASSERT_NEAR(row[3 * x + 2], blue, 10) << x << ", " << y;
            }
        }
        // Every shortened file must raise an error. Up to 64 bytes each length is tried, which
        // covers the first headers; then the steps grow with the size, to 2 at 64 and 11 at 640.
        for (std::size_t size = 0; size < file.size(); size += 1 + size / 64)
            EXPECT_NE(errorInJpeg(file.substr(0, size)), 0) << size;
    }
}

TEST(JpegDecoder, BlocksAreTransformedCoarsely)
{
    const auto decodeBlock = [](int quantisation, std::initializer_list<int> coefficients) {
        return decodeJpeg(jpegStart + quantisationTable(quantisation) + huffmanTables + frame()
            + scan(block(coefficients)) + end)
            .image;
    };
    // The first coefficient gives a mean of 128 + 10 * 16 / 8 = 148. The negative second one makes
    // rows rise to the right, and the positive third one makes the top brighter than the bottom.
    xqGfxImageData image = decodeBlock(16, {10, -5, 3});
    EXPECT_THAT(rowOf(image, 0), ElementsAre(143, 145, 148, 154, 159, 164, 168, 170));
    EXPECT_THAT(rowOf(image, 7), ElementsAre(126, 128, 132, 137, 142, 148, 151, 153));
    EXPECT_EQ(image.colourModel, Model::indexed);
    EXPECT_EQ(image.getPaletteSize(), 256);
    EXPECT_EQ(image.getPaletteColour(255).red, 255);
    EXPECT_EQ(image.getPaletteColour(255).scale, 256);

    // Flat blocks show the rounding: 3 / 8 stays at 128, 4 / 8 goes up to 129, and -21 / 8 goes to
    // -3, hence 125. The two extreme products must end at 255 and 0 instead of wrapping.
    for (const auto& [quantisation, coefficient, sample] : {
             std::array{1, 3, 128},
             {1, 4, 129},
             {3, -7, 125},
             {255, 32767, 255},
             {255, -32767, 0},
         })
        EXPECT_EQ(decodeBlock(quantisation, {coefficient}).pixels,
            std::vector<std::uint8_t>(64, static_cast<std::uint8_t>(sample)));
    // Far beyond what an encoder writes.
    image = decodeBlock(255, {0, 32767});
    // One huge horizontal wave: its left half is limited to 255 and its right half to 0.
    EXPECT_THAT(rowOf(image, 5), ElementsAre(255, 255, 255, 255, 0, 0, 0, 0));
}

TEST(JpegDecoder, LuminanceAndChrominanceBecomeRGB)
{
    for (const auto& [samples, colour] : {
             std::pair{JpegColour{128, 128, 128}, JpegColour{128, 128, 128}},
             {{100, 50, 200}, {201, 75, 0}},
             {{0, 0, 255}, {178, 0, 0}},
         }) {
        // With one block for each component in an MCU, the three blocks simply follow each other.
        std::string bits;
        for (const int sample : samples)
            bits += block({sample - 128});
        xqGfxImageData image = decodeJpeg(
            jpegStart + tables + frame(colourComponents) + scan(bits, "\1\0\2\0\3\0"s) + end)
                                   .image;
        EXPECT_EQ(image.colourModel, Model::rgb);
        // Points to the red byte of the last pixel.
        const std::uint8_t* last = &image.pixels.back() - 2;
        EXPECT_EQ((JpegColour{last[0], last[1], last[2]}), colour);
    }
    // Without chrominance the image is gray.
    const std::string head = jpegStart + tables + frame(colourComponents);
    // One scan for the first component only. 64 pixels of three bytes make 192, and chrominance
    // without a scan counts as 128, so all bytes are 137.
    EXPECT_EQ(decodeJpeg(head + scan(block({9})) + end).image.pixels,
        std::vector<std::uint8_t>(192, 137));
    // A file whose luminance never comes isn't accepted, though its end marker is there.
    EXPECT_EQ(errorInJpeg(head + scan(block({9}), "\2\0"s) + end), ImageError::jpegEndsEarly);
}

TEST(JpegDecoder, ResolutionComesFromTheFirstSegment)
{
    const auto resolutionOf = [](const std::string& segments, bool skipHeaderCheck = false) {
        const xqGfxImageData image = decodeJpeg(
            jpegStart + segments + tables + frame() + scan(block({1})) + end, skipHeaderCheck)
                                         .image;
        return std::pair{image.getXResolution(), image.getYResolution()};
    };
    // The byte before the two densities is their unit: 1 is taken as it stands, 2 is multiplied by
    // 2.54, and 0 makes them a mere ratio.
    const auto header = [](char unit, std::size_t x, std::size_t y) {
        return segment(0xE0, "JFIF\0\1\1"s + unit + jpegNumber(x) + jpegNumber(y) + "\0\0"s);
    };
    const auto both = [](double value) { return std::pair{value, value}; };
    EXPECT_EQ(resolutionOf(header(1, 300, 150)), std::pair(300., 150.));
    // A density of 0 is replaced by the other one; if both are 0, the result is 72.
    EXPECT_EQ(resolutionOf(header(1, 0, 150)), both(150));
    EXPECT_EQ(resolutionOf(header(1, 0, 0)), both(72));
    EXPECT_EQ(resolutionOf(header(2, 118, 118)), both(118 * 2.54));
    // For a ratio the smaller side gets 72 and the other a whole multiple: 5 to 2 counts as 2,
    // hence 144.
    EXPECT_EQ(resolutionOf(header(0, 2, 1)), std::pair(144., 72.));
    EXPECT_EQ(resolutionOf(header(0, 2, 5)), std::pair(72., 144.));
    EXPECT_EQ(resolutionOf(header(3, 300, 300)), both(72));
    EXPECT_EQ(resolutionOf(""), both(72));
    // A density in the second segment has no effect, even if the first has none.
    EXPECT_EQ(resolutionOf(segment(0xE1, "Exif\0\0"s) + header(1, 300, 300), true), both(72));
    const std::string transform = "\x41\x64\x6F\x62\x65\0\x64\0\0\0\0\1"s;
    EXPECT_EQ(resolutionOf(segment(0xEE, transform)), both(72));
}

TEST(JpegDecoder, StopsBehindTheEndMark)
{
    // The two dashes stand between segments and must be skipped, and the extra 0xFF is a fill byte
    // before the scan's marker.
    const std::string file = jpegStart + tables + "--" + frame() + '\xFF' + scan(block({1})) + end;
    const auto size = static_cast<std::int64_t>(file.size());
    EXPECT_EQ(decodeJpeg(file).position, size);
    EXPECT_EQ(decodeJpeg(file + "\r\n").position, size + 2);
    EXPECT_EQ(decodeJpeg(file + "\n--").position, size + 2);
    // With the header check off, a file without a frame is no error but leaves an image without
    // rows.
    EXPECT_EQ(decodeJpeg(jpegStart + end, true).image.rows, 0);
}

TEST(JpegDecoder, RefusesWhatItCannotRead)
{
    const std::string head = jpegStart + tables;
    const std::string gray = head + frame();
    const std::string progressive = head + frame(grayComponent, 0xC2);
    // The image has two blocks, but a restart interval of 1 and only the first block's data, so
    // what a case appends is read where the first restart marker belongs.
    const std::string twoBlocks
        = head + frame(grayComponent, 0xC0, 16) + segment(0xDD, jpegNumber(1)) + scan(block({1}));
    // A range is the first and last coefficient and a byte for the bits; an upper half other than
    // 0 in that byte makes the scan a refinement.
    const std::string firstAC = "\1\5\0"s, nextAC = "\1\5\x10"s;
    // Each 0xF0 passes 16 coefficients. From 1 the place moves to 49, and the 15 zeros of a
    // following 0xF1 lead to 64, one past the block.
    const std::string passes48 = codeFor(0xF0) + codeFor(0xF0) + codeFor(0xF0);
    // A thousand scans are still accepted; the table below adds one more, which must fail.
    std::string scans = progressive;
    // The single bit is padded to a whole 0xFF, so each of these scans carries a stuffed 0 as
    // well.
    for (int i = 0; i < 1000; ++i)
        scans += scan("1", "\1\0"s, "\0\0\x10"s);

    struct Case {
        int error;
        std::string file;
    };
    // A case with error 0 must decode. In the valid restart case substr(10) cuts off the scan's
    // marker, length and header, leaving its coded bytes, and two 0xFF in front of 0xD0 show that
    // fill bytes are allowed there.
    for (const auto& [error, file] :
        {
            Case{ImageError::notJPEG, ""},
            {ImageError::notJPEG, "GIF89a"},
            {ImageError::jpegWithoutHeader, jpegStart + segment(0xFE, "comment")},
            {ImageError::invalidJPEGHeader,
                jpegStart + segment(0xE0, "JFXX" + std::string(10, '\0'))},
            {ImageError::invalidJPEGHeader, jpegStart + segment(0xEE, std::string(12, '\0'))},
            {ImageError::hierarchicalJPEG, head + marker(0xDE)},
            {ImageError::losslessJPEG, head + frame(grayComponent, 0xC3)},
            {ImageError::differentialSequentialJPEG, head + frame(grayComponent, 0xC5)},
            {ImageError::differentialProgressiveJPEG, head + frame(grayComponent, 0xC6)},
            {ImageError::differentialLosslessJPEG, head + frame(grayComponent, 0xC7)},
            {ImageError::arithmeticJPEG, head + frame(grayComponent, 0xC9)},
            {ImageError::unknownMarker, head + marker(0xD0)},
            {ImageError::invalidHuffmanNumber, head + huffmanTable(4, "")},
            {ImageError::invalidHuffmanNumber, gray + scan("", "\1\4"s)},
            {ImageError::invalidQuantisationNumber, head + segment(0xDB, "\4")},
            {ImageError::unsupportedPrecision, head + segment(0xDB, "\x10")},
            {ImageError::unsupportedPrecision, head + segment(0xC0, "\x0C")},
            {ImageError::unsupportedComponentCount, head + frame(colourComponents + "\4\x11\0"s)},
            {ImageError::wrongFrameLength, head + segment(0xC0, "\x08\0\x08\0\x08\1\1\x11\0--"s)},
            {ImageError::invalidComponent, head + frame("\xFF\x11\0"s)},
            {ImageError::invalidComponent, head + frame("\1\x11\0\1\x11\0\3\x11\0"s)},
            {ImageError::impossibleQuantisation, head + frame("\1\x11\4"s)},
            {ImageError::scanBeforeFrame, head + scan("")},
            {ImageError::invalidScan, gray + scan("", "")},
            {0, scans + end},
            {ImageError::invalidScan, scans + scan("1", "\1\0"s, "\0\0\x10"s)},
            {ImageError::scanOfUnknownComponent, gray + scan("", "\2\0"s)},
            {ImageError::invalidScanRange, gray + scan("", "\1\0"s, "\0\x40\0"s)},
            {ImageError::invalidScanRange, progressive + scan("")},
            {0,
                twoBlocks + marker(0xFF) + marker(0xD0).substr(1) + scan(block({1})).substr(10)
                    + end},
            {ImageError::restartMissing, twoBlocks + "--"},
            {ImageError::restartMissing, twoBlocks + end},
            {ImageError::restartOutOfOrder, twoBlocks + marker(0xD1)},
            {ImageError::jpegEndsEarly, gray},
            {ImageError::jpegEndsEarly, gray + scan(block({1}))},
            {ImageError::jpegEndsEarly, gray + scan("")},
            {ImageError::jpegEndsEarly, gray + marker(0xE5) + jpegNumber(1)},
            // But a few bytes for that.
            {ImageError::jpegEndsEarly, head + frame(grayComponent, 0xC0, 9000, 9000)},
            {ImageError::heightAfterData, gray + scan("") + marker(0xDC)},
            {ImageError::unexpectedMarker, gray + scan("") + end},
            {ImageError::repeatedStartOrInvalidSampling, gray + scan(block({1})) + jpegStart},
            {ImageError::repeatedStartOrInvalidSampling, gray + frame()},
            {ImageError::repeatedStartOrInvalidSampling, head + frame("\1\x50\0"s)},
            // Samples of 4/3 pixels.
            {ImageError::repeatedStartOrInvalidSampling, head + frame("\1\x14\0\2\x13\0\3\x11\0"s)},
            {ImageError::acTableMissing,
                jpegStart + quantisationTable(8) + huffmanTable(0, "\0"s) + frame() + scan("")},
            {ImageError::dcTableMissing, gray + scan("", "\1\x10"s)},
            {ImageError::quantisationMissing, head + frame("\1\x11\1"s) + scan("")},
            {ImageError::blockTooLong, gray + scan(codeFor(0) + passes48 + codeFor(0xF1))},
            {ImageError::firstScanBlockTooLong,
                progressive + scan(passes48 + codeFor(0xF1), "\1\0"s, "\1\x3F\0"s)},
            {ImageError::refinementOutOfRange,
                progressive + scan(codeFor(0xF1) + "1", "\1\0"s, nextAC)},
            {ImageError::invalidPartSize, progressive + scan(codeFor(2), "\1\0"s, nextAC)},
            {ImageError::zeroInQuantisation, jpegStart + quantisationTable(0)},
            {ImageError::invalidQuantisationPrecision, head + segment(0xDB, "\x20")},
            {ImageError::damagedHuffmanTable, head + segment(0xC4, '\0' + std::string(16, '\x11'))},
            {ImageError::damagedHuffmanTable, gray + scan("10000")}, // a difference of 16 bits
            {ImageError::huffmanCodeTooLong, gray + scan(std::string(16, '1'))},
            {EngineError::internal, head + frame(grayComponent, 0xC0, 8, 0)},
        })
        EXPECT_EQ(errorInJpeg(file), error) << testing::PrintToString(file);
}

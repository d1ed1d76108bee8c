/*
 * Fills in the table through which Expat reads a character set that it has no decoder for. The
 * converter found by name decides the way: for the listed double-byte code pages the bytes are
 * classed by hand and Expat comes back for each pair, while for others each byte is converted
 * once, up front.
 */
#include "forms/engine/xml/io/encoding_map.h"

#include "forms/engine/base/char_sets.h"

#include <algorithm>
#include <memory>
#include <span>

namespace {

constexpr int invalid = -1;
constexpr int leadByte = -2; // of a character of two bytes

void fill(std::span<int> map, int first, int last, int value)
{
    std::fill(map.begin() + first, map.begin() + last + 1, value);
}

// False for character sets of single bytes.
bool mapLeadBytes(CodePage codePage, std::span<int> map)
{
    fill(map, 0, 0xFF, invalid);
    for (int byte = 0; byte < 0x80; ++byte)
        map[static_cast<std::size_t>(byte)] = byte;
    switch (codePage) {
    case 932:
    case 943:
        for (const auto& [first, last] :
            {std::pair{0x81, 0x9F}, {0xE0, 0xEA}, {0xED, 0xEE}, {0xF0, 0xFC}})
            fill(map, first, last, leadByte);
        // Half-width katakana are single bytes in the same order as in Unicode: 0xA1 gives 0xFF61
        // and 0xDF gives 0xFF9F.
        for (int byte = 0xA1; byte <= 0xDF; ++byte)
            map[static_cast<std::size_t>(byte)] = 0xFF61 + byte - 0xA1;
        return true;
    case 936:
    case 1383:
    case 1386:
    case 1392:
        // The euro sign is a single byte in these, so the lead bytes filled in below start at
        // 0x81.
        map[0x80] = 0x20AC;
        [[fallthrough]];
    case 949:
    case 950:
    case 1363:
    case 1373:
        fill(map, 0x81, 0xFE, leadByte);
        return true;
    default:
        return false;
    }
}

int firstCodePoint(const xqCharConverter& converter, std::string_view bytes)
{
    const std::u32string character = converter.toUCS4(bytes);
    return character.empty() ? invalid : static_cast<int>(character[0]);
}

// Expat is C code, so an exception must end here. It asks only about bytes marked leadByte, hence
// the fixed length of two.
int convert(void* converter, const char* bytes)
{
    try {
        return firstCodePoint(*static_cast<const xqCharConverter*>(converter), {bytes, 2});
    } catch (...) {
        return invalid;
    }
}

void release(void* converter)
{
    delete static_cast<xqCharConverter*>(converter);
}

}

bool MapUnknownEncoding(const char* name, XML_Encoding& encoding)
{
    try {
        std::unique_ptr<xqCharConverter> converter = xqCharConverter::createConverter(name);
        if (!converter)
            return false;
        encoding.convert = nullptr;
        encoding.release = nullptr;
        if (mapLeadBytes(converter->getCodePage(), encoding.map)) {
            encoding.convert = convert;
            encoding.release = release;
            // Expat owns the converter from here on and gives it back through release.
            encoding.data = converter.release();
            return true;
        }
        for (int byte = 1; byte < 256; ++byte) {
            const char character = static_cast<char>(byte);
            encoding.map[byte] = firstCodePoint(*converter, {&character, 1});
        }
        encoding.map[0] = 0;
        return true;
    } catch (...) {
        return false;
    }
}

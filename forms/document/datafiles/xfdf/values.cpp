/*
 * Reads the values of PDF objects from their XML form and writes them as XFDF does. Strings go
 * from hexadecimal digits to bytes, then by their first bytes through one of three encodings, and
 * last through a filter for what XML can hold. Lists and colors both start from GetPDFNumbers,
 * which skips items that are no numbers, and flags become words by the place of their bits.
 */
#include "forms/document/datafiles/xfdf/values.h"

#include "forms/document/datafiles/xfdf/nodes.h"
#include "forms/engine/base/number_text.h"
#include "forms/engine/base/unicode.h"
#include "forms/engine/base/xml_text.h"
#include "pellumo/api/ascii.h"

#include <algorithm>
#include <cstdio>

namespace {

// What is no digit counts as 0, and so does a last one that is missing.
std::string decodeDigits(std::string_view digits)
{
    // Two digits make a byte, the first one being the high half. An odd count is rounded up, so
    // 414 gives the bytes 41 and 40.
    std::string bytes((digits.size() + 1) / 2, '\0');
    for (std::size_t i = 0; i < digits.size(); ++i) {
        const int digit = std::max(hexDigitValue(digits[i]), 0);
        bytes[i / 2] |= static_cast<char>(i % 2 ? digit : digit << 4);
    }
    return bytes;
}

char32_t decodePDFDocByte(unsigned char byte)
{
    if (byte == '\n')
        return '\r';
    // The string has one character for each byte of the range, in order, so none may be added or
    // left out.
    if (byte >= 0x18 && byte <= 0x1F)
        return U"˘ˇˆ˙˝˛˚˜"[byte - 0x18];
    // Here too the place in the string is the byte less 0x80. 0x9F stands for itself, which keeps
    // the euro sign at 0xA0.
    if (byte >= 0x80 && byte <= 0xA0)
        return U"•†‡…—–ƒ⁄‹›−‰„“”‘’‚™ﬁﬂŁŒŠŸŽıłœšž\x9F€"[byte - 0x80];
    return byte;
}

std::u32string decodeUTF16(std::string_view bytes)
{
    // Between two escapes stands the code of a language.
    constexpr std::string_view escape{"\0\x1B", 2};
    // The code takes two bytes, or four with a country, so the second escape starts at byte 4 or
    // 6. For 00 1B, "en", 00 1B the end is 4, and 6 bytes are removed. An escape found elsewhere
    // removes nothing.
    if (const std::size_t end = bytes.find(escape, 2);
        bytes.starts_with(escape) && (end == 4 || end == 6))
        bytes.remove_prefix(end + 2);
    std::u32string text;
    // A single byte left at the end is dropped, and a unit that can't be decoded is skipped, so
    // the loop always moves on.
    while (bytes.size() >= 2) {
        const auto decoded = DecodeUTF16Char(bytes, UTF16Order::bigEndian);
        if (decoded)
            text += decoded->codePoint;
        bytes.remove_prefix(decoded ? decoded->length : 2);
    }
    return text;
}

}

xqString DecodePDFHexString(const xqString& digits)
{
    const std::string bytes = decodeDigits(digits);
    std::u32string text;
    if (bytes.starts_with("\xFE\xFF")) {
        text = decodeUTF16(std::string_view{bytes}.substr(2));
    } else if (bytes.starts_with("\xEF\xBB\xBF")) {
        text = UTF8ToUCS4(bytes);
    } else {
        for (const char byte : bytes)
            text += decodePDFDocByte(static_cast<unsigned char>(byte));
    }
    // Texts from presentations have these between their lines.
    std::ranges::replace_if(
        text, [](char32_t c) { return c == '\v' || c == '\f'; }, '\n');
    // This must follow the replacement above: XML can't hold vertical tabs and form feeds, so they
    // would vanish here and run the lines together.
    std::erase_if(text, [](char32_t c) { return !IsXMLChar(c); });
    return xqString{std::u32string_view{text}};
}

xqString GetPDFStringText(const xqElementImpl& string)
{
    const xqString text = GetXFDFElementText(string);
    return GetXFDFAttributeAtom(string, "ENCODING"_xa) == "HEX"_xa ? DecodePDFHexString(text)
                                                                   : text;
}

std::vector<xqAtom> GetPDFNumbers(const xqElementImpl& array)
{
    std::vector<xqAtom> numbers;
    for (const xqElement& item : GetChildElements(&array)) {
        if (item->getLocalName() == "INT"_xa || item->getLocalName() == "FIXED"_xa)
            numbers.push_back(GetXFDFAttributeAtom(*item, "VAL"_xa));
    }
    return numbers;
}

xqAtom JoinPDFNumbers(const xqElementImpl& array, char first, char second)
{
    std::string list;
    for (const xqAtom number : GetPDFNumbers(array)) {
        list.append(number.view()) += first;
        // The separators change places after each number. With a comma and a semicolon, 1 2 3 4
        // becomes "1,2;3,4;", and the last separator is then removed.
        std::swap(first, second);
    }
    if (!list.empty())
        list.pop_back();
    return InternAtom(list);
}

xqString FormatXFDFColor(const xqElementImpl& array)
{
    std::vector<double> components;
    for (const xqAtom number : GetPDFNumbers(array)) {
        const double value = ParseEngineNumber(number);
        // Keeps each component between 0 and 1, and makes NaN 0, so that the bytes below can't
        // overflow.
        components.push_back(value > 0 ? std::min(value, 1.0) : 0);
    }
    if (components.empty())
        return "#";
    if (components.size() == 4) {
        // Black is added to each ink and the sum, held at 1, is taken from 1. The CMYK color 0 1
        // 0.5 0.5 gives 0.5 0 0, which is written as #800000.
        for (std::size_t i = 0; i < 3; ++i)
            components[i] = 1 - std::min(components[i] + components[3], 1.0);
    }
    // A gray fills all three places, two numbers get a 0 as the third, and the black of CMYK is
    // cut off.
    components.resize(3, components.size() == 1 ? components[0] : 0.0);
    const auto byte = [&](int i) { return static_cast<unsigned char>(components[i] * 255 + 0.5); };
    char text[8];
    std::snprintf(text, sizeof text, "#%02X%02X%02X", byte(0), byte(1), byte(2));
    return text;
}

xqString FormatXFDFFlags(const xqString& number)
{
    std::int64_t flags = 0;
    number.toLong(flags);
    xqString list = xqString::getEmpty();
    for (std::size_t bit = 0; bit < std::size(xfdfFlagNames); ++bit) {
        // 132 has bits 2 and 7 set and gives "print,locked". Bits beyond the names in the table
        // are ignored.
        if (flags >> bit & 1)
            list.append(list.isEmpty() ? "" : ",").append(xfdfFlagNames[bit]);
    }
    return list;
}

#pragma once

#include <optional>
#include <string>
#include <string_view>

// Text strings as PDF files have them, for both sides: more forms than UTF-16 behind FE FF and
// PDFDocEncoding.

// The units of a string in Unicode; nothing for one in PDFDocEncoding. NUL is no character of a
// text, and is left out. `fromUTF8` turns bytes into units.
template <class FromUTF8>
std::optional<std::u16string> decodeUnicodeTextString(std::string_view bytes, FromUTF8 fromUTF8)
{
    constexpr std::string_view mark = "\xFE\xFF", swappedMark = "\xFF\xFE";
    constexpr std::string_view utf8Mark = "\xEF\xBB\xBF";
    std::u16string units;
    const auto add = [&](char high, char low) {
        units += static_cast<char16_t>(
            static_cast<unsigned char>(high) << 8 | static_cast<unsigned char>(low));
    };
    const auto skip = [&](std::string_view start) {
        const bool isThere = bytes.starts_with(start);
        bytes.remove_prefix(isThere ? start.size() : 0);
        return isThere;
    };
    if (skip(utf8Mark)) {
        units = fromUTF8(bytes);
    } else if (skip(swappedMark)) {
        for (; bytes.size() >= 2; bytes.remove_prefix(2))
            add(bytes[1], bytes[0]);
    } else if (skip(mark)) {
        // Behind two marks, LaTeX's hyperref writes a zero byte too many before each ASCII
        // character.
        const bool isTwiceEncoded = skip(mark);
        while (bytes.size() >= 2) {
            const bool isLonger = isTwiceEncoded && bytes.size() >= 3 && bytes[1] == 0
                && (bytes[0] == 0 || (bytes[2] >= ' ' && bytes[2] <= '~'));
            add(bytes[0], bytes[isLonger ? 2 : 1]);
            bytes.remove_prefix(isLonger ? 3 : 2);
        }
    } else {
        return std::nullopt;
    }
    std::erase(units, u'\0');
    return units;
}

#include "forms/util/strings/unicode_text.h"

#include <algorithm>
#include <unicode/uchar.h>

namespace {

constexpr char16_t byteOrderMark = 0xFEFF;

std::u16string::iterator textStart(std::u16string& text)
{
    return text.begin() + (text.starts_with(byteOrderMark) ? 1 : 0);
}

}

bool IsUnicodeSpace(char16_t unit)
{
    switch (unit) {
    case 10:
    case 13:
    case 32:
    case 0x00A0:
    case 0x2001:
    case 0x2002:
    case 0x2003:
    case 0x2007:
    case 0x2008:
    case 0x2009:
    case 0x200A:
    case 0x200B:
    case 0x3000:
    case 0xE009:
    case byteOrderMark:
    case 0xFF01:
    case 0xFF9F:
        return true;
    default:
        return unit >= 1 && unit <= 9;
    }
}

bool IsSpaceChar(char c)
{
    return c == ' ' || (c >= 9 && c <= 13);
}

bool IsDigitChar(char16_t unit, bool asciiOnly)
{
    const auto isDigitFrom = [unit](char16_t zero) { return unit >= zero && unit <= zero + 9; };
    return isDigitFrom(u'0')
        || (!asciiOnly && (isDigitFrom(0x0660) || isDigitFrom(0x06F0) || isDigitFrom(0x0966)));
}

bool TrimSpacesUTF16(std::u16string& text)
{
    const auto end = std::find_if_not(text.rbegin(), text.rend(), IsUnicodeSpace).base();
    text.erase(std::max(end, textStart(text)), text.end());
    const auto start = textStart(text);
    text.erase(start, std::find_if_not(start, text.end(), IsUnicodeSpace));
    return textStart(text) != text.end();
}

bool RemoveSpacesUTF16(std::u16string& text)
{
    text.erase(std::remove_if(textStart(text), text.end(), IsUnicodeSpace), text.end());
    return textStart(text) != text.end();
}

std::u16string LettersOf(std::u16string text)
{
    std::erase_if(text, [](char16_t unit) { return u_isUWhiteSpace(unit); });
    return text;
}

std::size_t FindCharUTF16(std::u16string_view text, char32_t character)
{
    char16_t pair[2];
    if (EncodeSurrogates(character, pair[0], pair[1]))
        return text.find({pair, 2});
    return text.find(static_cast<char16_t>(character));
}

std::size_t FindLastCharUTF16(std::u16string_view text, char32_t character)
{
    char16_t pair[2];
    if (EncodeSurrogates(character, pair[0], pair[1]))
        return text.rfind({pair, 2});
    return text.rfind(static_cast<char16_t>(character));
}

bool EncodeSurrogates(char32_t character, char16_t& high, char16_t& low)
{
    if (character < 0x10000)
        return false;
    high = static_cast<char16_t>(0xD800 | ((character - 0x10000) >> 10));
    low = static_cast<char16_t>(0xDC00 | (character & 0x3FF));
    return true;
}

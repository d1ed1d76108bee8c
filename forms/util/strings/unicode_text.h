#pragma once

#include <cstddef>
#include <string>
#include <string_view>

// UTF-16 in host byte order.

bool IsUnicodeSpace(char16_t unit);
bool IsSpaceChar(char c);
bool IsDigitChar(char16_t unit, bool asciiOnly);

// A byte-order mark at the very start stays. Whether anything else remains.
bool TrimSpacesUTF16(std::u16string& text);
bool RemoveSpacesUTF16(std::u16string& text);
// Without blanks and line ends of any kind, of which fields and pages may have others.
std::u16string LettersOf(std::u16string text);

// Positions in units; npos when absent.
std::size_t FindCharUTF16(std::u16string_view text, char32_t character);
std::size_t FindLastCharUTF16(std::u16string_view text, char32_t character);

constexpr bool isHighSurrogate(char32_t unit)
{
    return (unit & 0xFFFFFC00) == 0xD800;
}
constexpr bool isLowSurrogate(char32_t unit)
{
    return (unit & 0xFFFFFC00) == 0xDC00;
}
constexpr char32_t joinSurrogates(char32_t high, char32_t low)
{
    return 0x10000 + ((high - 0xD800) << 10) + (low - 0xDC00);
}
// For characters from U+10000 on; false, and nothing written, for others.
bool EncodeSurrogates(char32_t character, char16_t& high, char16_t& low);

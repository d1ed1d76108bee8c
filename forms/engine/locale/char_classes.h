#pragma once

// Classes of characters, the same in every locale. Those above U+FFFF belong to none.

constexpr bool IsAsciiSpace(char32_t c) noexcept
{
    return c == ' ' || (c >= '\t' && c <= '\r');
}
bool IsSpaceChar(char32_t c) noexcept; // no tabs or line ends
bool IsDigitChar(char32_t c) noexcept;
bool IsLetter(char32_t c) noexcept;
bool IsLetterOrMark(char32_t c) noexcept;
bool IsAlphanumeric(char32_t c) noexcept;
bool IsWesternBlockChar(char32_t c) noexcept;

// ASCII and Latin-1 letters.
constexpr char32_t ToUpperLatin1(char32_t c) noexcept
{
    return (c >= 'a' && c <= 'z') || (c >= 0xE0 && c <= 0xFE && c != 0xF7) ? c - 0x20 : c;
}
constexpr char32_t ToLowerLatin1(char32_t c) noexcept
{
    return (c >= 'A' && c <= 'Z') || (c >= 0xC0 && c <= 0xDE && c != 0xD7) ? c + 0x20 : c;
}

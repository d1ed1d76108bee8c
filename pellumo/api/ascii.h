#pragma once

#include <optional>
#include <string>
#include <string_view>

// ASCII characters, in text of any encoding and whatever the locale, and bytes written with them.

constexpr bool isASCIIDigit(char32_t c)
{
    return c >= '0' && c <= '9';
}

constexpr bool isASCIILetter(char32_t c)
{
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

constexpr bool isASCIILetterOrDigit(char32_t c)
{
    return isASCIILetter(c) || isASCIIDigit(c);
}

// -1 for what is no hexadecimal digit.
constexpr int hexDigitValue(char32_t c)
{
    return isASCIIDigit(c)     ? static_cast<int>(c - '0')
        : c >= 'a' && c <= 'f' ? static_cast<int>(c - 'a' + 10)
        : c >= 'A' && c <= 'F' ? static_cast<int>(c - 'A' + 10)
                               : -1;
}

// Two digits a byte, with capital letters.
inline std::string toHex(std::string_view bytes)
{
    std::string digits;
    digits.reserve(2 * bytes.size());
    for (const unsigned char byte : bytes)
        digits += {"0123456789ABCDEF"[byte >> 4], "0123456789ABCDEF"[byte & 15]};
    return digits;
}

inline std::string toLowerHex(std::string_view bytes)
{
    std::string digits = toHex(bytes);
    for (char& digit : digits)
        digit |= 0x20; // which digits have already
    return digits;
}

// "%2F"
inline std::string percentEscape(char byte)
{
    return '%' + toHex({&byte, 1});
}

// The byte of the escape that the text starts with, if it does. What becomes of others is up to the
// reader: most let them stand.
constexpr std::optional<char> readPercentEscape(std::string_view text)
{
    if (text.size() < 3 || text[0] != '%' || hexDigitValue(text[1]) < 0
        || hexDigitValue(text[2]) < 0)
        return std::nullopt;
    return static_cast<char>(hexDigitValue(text[1]) * 16 + hexDigitValue(text[2]));
}

#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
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

constexpr char toASCIILower(char c)
{
    return c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c;
}

inline std::string toASCIILower(std::string_view text)
{
    std::string lower(text);
    for (char& c : lower)
        c = toASCIILower(c);
    return lower;
}

// Without the blanks at both ends.
constexpr std::string_view trimmed(std::string_view text, std::string_view blanks = " ")
{
    text.remove_prefix(std::min(text.find_first_not_of(blanks), text.size()));
    return text.substr(0, text.find_last_not_of(blanks) + 1);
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
    return toASCIILower(toHex(bytes));
}

// The number in so many digits, eight at most, that the text starts with; nothing when one of them
// is none.
template <class Char>
constexpr std::optional<std::uint32_t> readHex(
    std::basic_string_view<Char> text, std::size_t digits)
{
    if (text.size() < digits)
        return std::nullopt;
    std::uint32_t number = 0;
    for (const Char c : text.substr(0, digits)) {
        const int digit = hexDigitValue(c);
        if (digit < 0)
            return std::nullopt;
        number = number << 4 | static_cast<std::uint32_t>(digit);
    }
    return number;
}

// Bytes in addresses.

// "%2F"
inline std::string percentEscape(char byte)
{
    return '%' + toHex({&byte, 1});
}

// "%2f"
inline std::string lowerPercentEscape(char byte)
{
    return '%' + toLowerHex({&byte, 1});
}

// The byte of the escape that the text starts with, if it does. What becomes of a "%" that begins
// none is up to the reader.
constexpr std::optional<char> readPercentEscape(std::string_view text)
{
    const auto byte = text.starts_with('%') ? readHex(text.substr(1), 2) : std::nullopt;
    return byte ? std::optional(static_cast<char>(*byte)) : std::nullopt;
}

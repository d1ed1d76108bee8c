#pragma once

#include "forms/engine/base/xq_string.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// Text between UTF-8, UTF-16 and code points. Reading ends at a 0; a byte-order mark at the start
// is left out, and malformed characters become U+FFFD.

enum class UTF16Order { unknown, bigEndian, littleEndian };

struct DecodedChar {
    char32_t codePoint;
    std::size_t length; // in bytes
};
// Nothing for bytes that are no character: overlong forms are none, up to six bytes may be one.
std::optional<DecodedChar> DecodeUTF8Char(std::string_view bytes) noexcept;
void AppendUTF8Char(std::string& text, char32_t codePoint); // of 21 bits
std::u32string UTF8ToUCS4(std::string_view text);
std::string UCS4ToUTF8(std::u32string_view codePoints);

// By the mark at the start.
UTF16Order DetectUTF16Order(std::string_view bytes) noexcept;
// Nothing for half a surrogate pair.
std::optional<DecodedChar> DecodeUTF16Char(std::string_view bytes, UTF16Order order) noexcept;
// False above U+10FFFF. An unknown order is written big-endian.
bool AppendUTF16Char(std::string& text, char32_t codePoint, UTF16Order order);
void AppendUTF16Mark(std::string& text, UTF16Order order); // little-endian when it is unknown
// The bytes up to the first 0 unit, the mark with them.
std::size_t UTF16ByteLength(std::string_view bytes) noexcept;
std::size_t CountUTF16Chars(std::string_view bytes, UTF16Order order);
// A mark is skipped, but the given order is used.
std::u32string UTF16ToUCS4(std::string_view bytes, UTF16Order order);
std::string UCS4ToUTF16(std::u32string_view codePoints, UTF16Order order);

// Text as code points, for code that works on single characters. It keeps its UTF-8 form until it
// is changed.
class xqUCS4 {
public:
    xqUCS4() = default;
    explicit xqUCS4(const xqString& text) { appendString(text); }
    explicit xqUCS4(std::u32string_view codePoints)
        : codePoints_(codePoints)
    {
    }

    std::u32string_view view() const { return codePoints_; }
    std::size_t length() const { return codePoints_.size(); }
    char32_t operator[](std::size_t index) const { return codePoints_[index]; }

    void append(std::u32string_view codePoints);
    // Malformed bytes become U+FFFD.
    void appendString(const xqString& text);
    void erase(std::size_t start, std::size_t count);
    xqUCS4 substring(std::size_t start, std::size_t count) const;
    xqString substringToString(std::size_t start, std::size_t count) const;
    const xqString& getNarrow() const;

private:
    std::u32string codePoints_;
    mutable xqString narrow_; // null when it must be made
};

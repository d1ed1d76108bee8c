#pragma once

#include <span>
#include <string_view>

namespace shaping {

// The characters of the bytes from 0x80 on. Empty for a code page that is not of single bytes.
std::u16string_view GetHighTable(int codePage);

inline constexpr int macCursiveCodePage = 10100;
inline constexpr int windowsCursiveCodePage = 10101;

struct CursiveCodes {
    char32_t character;
    std::string_view forms[4]; // isolated, initial, medial, final; empty for none
};

// For one of those two. Only a few letters of their alphabets are known.
std::span<const CursiveCodes> GetCursiveCodes(int codePage);

}

#pragma once

#include <cstdint>

// What text layout knows of a character, packed into 24 bits. The classes are those of Unicode 5.0,
// by which forms have always broken their lines.
using xqCharProps = std::uint32_t;

// clang-format off
// CR, LF and NL count as BK; Thai and its like, surrogates and private use as XX.
enum class xqLineBreakClass : std::uint32_t {
    AI, AL, B2, BA, BB, BK, CB, CL, CM, EX, GL, H2, H3, HY, ID, IN,
    IS, JL, JT, JV, NS, NU, OP, PO, PR, QU, SP, SY, WJ, XX, ZW,
};
enum class xqEastAsianWidth : std::uint32_t { A, F, H, N, Na, W };
enum class xqGraphemeClass : std::uint32_t { Control, CR, Any, Extend, L, LF, LV, LVT, T, V };
enum class xqWordClass : std::uint32_t {
    ALetter, Any, ExtendNumLet, Format, Katakana, MidLetter, MidNum, Numeric,
};
enum class xqCharCase : std::uint32_t { none, lower, title, upper };
enum class xqBidiClass : std::uint32_t {
    AL, AN, B, BN, CS, EN, ES, ET, L, LRE, LRO, NSM, ON, PDF, R, RLE, RLO, S, WS,
};

constexpr xqLineBreakClass LineBreakClassOf(xqCharProps p) { return xqLineBreakClass{p & 31}; }
constexpr xqEastAsianWidth EastAsianWidthOf(xqCharProps p) { return xqEastAsianWidth{p >> 5 & 7}; }
constexpr xqGraphemeClass GraphemeClassOf(xqCharProps p) { return xqGraphemeClass{p >> 8 & 15}; }
constexpr xqWordClass WordClassOf(xqCharProps p) { return xqWordClass{p >> 12 & 7}; }
constexpr bool IsMark(xqCharProps p) { return p >> 15 & 1; }
constexpr xqCharCase CaseOf(xqCharProps p) { return xqCharCase{p >> 16 & 3}; }
constexpr xqBidiClass BidiClassOf(xqCharProps p) { return xqBidiClass{p >> 18 & 31}; }
constexpr bool IsMirrored(xqCharProps p) { return p >> 23 & 1; } // and some quotation marks
// clang-format on

constexpr bool IsSpaceClass(xqCharProps properties)
{
    return LineBreakClassOf(properties) == xqLineBreakClass::SP;
}
// Whether the character belongs to the character before it.
constexpr bool IsCombining(xqCharProps properties)
{
    return IsMark(properties) || LineBreakClassOf(properties) == xqLineBreakClass::CM;
}
// The width with another class, and nothing else.
constexpr xqCharProps WidthWithLineBreakClass(xqCharProps properties, xqLineBreakClass breakClass)
{
    return (properties & 0xE0) | static_cast<xqCharProps>(breakClass);
}

// The properties of a space that layout puts in the place of something else.
constexpr xqCharProps layoutSpaceProperties = 0x48121A;

// A code point that Unicode 5.0 says nothing of gets the class AL and 0 in every other field.
xqCharProps GetCharProperties(char32_t c);

bool IsWordCharacter(xqCharProps properties);
// AL when more of the neighbours are narrow, ID when more are wide.
xqLineBreakClass ResolveAmbiguousLineBreakClass(
    xqEastAsianWidth before, xqEastAsianWidth after, xqLineBreakClass otherwise);
// Whether it lies on its side in vertical text.
bool IsCharSpacingCandidate(char32_t c);

constexpr bool IsVariationSelectorSupplement(char32_t c)
{
    return c >= 0xE0100 && c <= 0xE01EF;
}
// The embeddings, the overrides and their end.
constexpr bool IsDirectionControl(char32_t c)
{
    return c >= 0x202A && c <= 0x202E;
}

int GetCombiningClass(char32_t c);

/*
 * Tells the class of a character by looking it up in tables of ranges, with ASCII functions
 * deciding digits and letters below 0x80.
 */
#include "forms/engine/locale/char_classes.h"

#include "pellumo/api/ascii.h"

#include <algorithm>
#include <iterator>

namespace {

struct Range {
    char16_t first;
    char16_t last;
};

#include "forms/engine/locale/char_classes.inc"

constexpr Range spaces[]
    = {{0x0020, 0x0020}, {0x00A0, 0x00A0}, {0x2000, 0x200B}, {0x202F, 0x202F}, {0x3000, 0x3000}};
constexpr Range westernBlocks[] = {{0x0000, 0x024F}, {0x02B0, 0x02FF}, {0x1E00, 0x1EFF},
    {0x2000, 0x206F}, {0x27C0, 0x27FF}, {0x2900, 0x297F}};

// The ranges must be in order and must not overlap: the search stops at the first one that doesn't
// end before c, the only one that can hold it. For U+00A1 in spaces that is 0x2000 to 0x200B,
// which begins too late.
template <std::size_t count> bool contains(const Range (&ranges)[count], char32_t c)
{
    const auto* range = std::lower_bound(std::begin(ranges), std::end(ranges), c,
        [](const Range& range, char32_t c) { return range.last < c; });
    return range != std::end(ranges) && range->first <= c;
}

}

bool IsSpaceChar(char32_t c) noexcept
{
    return contains(spaces, c);
}

bool IsDigitChar(char32_t c) noexcept
{
    return c < 0x80 ? isASCIIDigit(c) : contains(digits, c);
}

bool IsLetter(char32_t c) noexcept
{
    return c < 0x80 ? isASCIILetter(c) : contains(letters, c);
}

bool IsLetterOrMark(char32_t c) noexcept
{
    return IsLetter(c) || contains(marks, c);
}

bool IsAlphanumeric(char32_t c) noexcept
{
    return IsLetterOrMark(c) || IsDigitChar(c);
}

bool IsWesternBlockChar(char32_t c) noexcept
{
    return contains(westernBlocks, c);
}

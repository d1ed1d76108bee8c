/*
 * Finds what is known of a character by binary search in tables of ranges, with defaults for
 * characters in no range. The first 256 are looked up at compile time, so each of them costs one
 * array access.
 */
#include "forms/engine/text/unicode/char_properties.h"

#include "forms/engine/locale/char_classes.h"

#include <algorithm>
#include <array>
#include <span>

namespace {

// Both ends belong to the range. The tables must be sorted and free of overlaps for lookUp.
struct Range {
    char32_t first;
    char32_t last;
    std::uint32_t value;
};

constexpr Range properties[] = {
#include "forms/engine/text/unicode/data/char_properties.inc"
};
constexpr Range combiningClasses[] = {
#include "forms/engine/text/unicode/data/combining_classes.inc"
};

constexpr xqCharProps unknownProperties = 1;
constexpr xqCharProps privateUseProperties = 0x2012AE; // as those of an ideograph

constexpr std::uint32_t lookUp(std::span<const Range> table, char32_t c, std::uint32_t otherwise)
{
    // The first range that ends at or after c is the only one that can hold it; if it starts
    // behind c, then c lies in a gap.
    const auto range = std::ranges::lower_bound(table, c, {}, &Range::last);
    return range != table.end() && range->first <= c ? range->value : otherwise;
}

constexpr auto latin1Properties = [] {
    std::array<xqCharProps, 256> table{};
    for (char32_t c = 0; c < table.size(); ++c)
        table[c] = lookUp(properties, c, unknownProperties);
    return table;
}();

int wideness(xqEastAsianWidth width)
{
    using enum xqEastAsianWidth;
    return (width == F || width == W) - (width == H || width == Na);
}

}

xqCharProps GetCharProperties(char32_t c)
{
    if (c < latin1Properties.size())
        return latin1Properties[c];
    // Private use characters of the higher planes aren't caught here and go to the table.
    if (c >= 0xE000 && c <= 0xF8FF)
        return privateUseProperties;
    return lookUp(properties, c, unknownProperties);
}

bool IsWordCharacter(xqCharProps properties)
{
    using enum xqWordClass;
    const xqWordClass wordClass = WordClassOf(properties);
    return wordClass != Any && wordClass != MidLetter && wordClass != MidNum;
}

xqLineBreakClass ResolveAmbiguousLineBreakClass(
    xqEastAsianWidth before, xqEastAsianWidth after, xqLineBreakClass otherwise)
{
    // F and Na cancel out to 0 and leave the choice to the caller, while W beside A gives 1 and
    // thus ID.
    const int sum = wideness(before) + wideness(after);
    if (sum == 0)
        return otherwise;
    return sum > 0 ? xqLineBreakClass::ID : xqLineBreakClass::AL;
}

bool IsCharSpacingCandidate(char32_t c)
{
    return (c >= 0xFF61 && c <= 0xFF9F) || (c >= 0xFB00 && c <= 0xFB06) || IsWesternBlockChar(c);
}

int GetCombiningClass(char32_t c)
{
    return static_cast<int>(lookUp(combiningClasses, c, 0));
}

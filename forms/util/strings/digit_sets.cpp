/*
 * Builds digit sets and finds them again by their zero. A set holds ten digits in code order, so
 * its first digit is enough to tell it by.
 */
#include "forms/util/strings/digit_sets.h"

#include <numeric>

DigitSetList ListDigitSets(char16_t zero)
{
    constexpr char16_t knownZeros[] = {u'0'};
    DigitSetList sets;
    for (const char16_t known : knownZeros) {
        if (known != zero && known != u'0')
            continue;
        std::u16string digits(10, known);
        // Counts up from the zero, so "0" gives "0" to "9".
        std::iota(digits.begin(), digits.end(), known);
        sets.emplace_back().setFromUnicode(digits);
    }
    return sets;
}

char16_t GetDigitSetZero(const DigitSetList& sets, std::int32_t index)
{
    constexpr char16_t nominalShapes = u'\u206F';
    if (index < 0 || index >= std::ssize(sets))
        return u'0';
    std::u16string_view digits = sets[index].units();
    // The bool counts as 1 or 0, so just a leading U+206F is dropped.
    digits.remove_prefix(digits.starts_with(nominalShapes));
    return digits.empty() ? u'0' : digits.front();
}

std::int32_t FindDigitSet(const DigitSetList& sets, char16_t zero)
{
    for (std::int32_t index = 0; index < std::ssize(sets); ++index)
        if (GetDigitSetZero(sets, index) == zero)
            return index;
    return 0;
}

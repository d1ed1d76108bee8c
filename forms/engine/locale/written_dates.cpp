/*
 * Turns a date that has its month as a word into ISO form, or into an empty string when a part of
 * it is unclear. The text is folded to lower case without accents, then cut into words and numbers
 * in one pass. Each word has to be a month, a weekday or one of a few small words, while numbers
 * are collected as text. At the end there must be a month and two numbers, and the one with four
 * digits is the year.
 */
#include "forms/engine/locale/written_dates.h"
#include "forms/engine/locale/lc_date.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <optional>
#include <string>
#include <string_view>
#include <unicode/uchar.h>
#include <unicode/unorm2.h>
#include <vector>

namespace {

// Without capitals and accents.
std::u16string foldWords(const xqString& text)
{
    std::u16string units;
    for (std::size_t at = 0; at < text.length();) {
        const auto character = static_cast<UChar32>(text.nextCodePoint(at));
        // Characters beyond the BMP are dropped, so that the steps below can go unit by unit.
        if (U_IS_BMP(character))
            units += static_cast<char16_t>(character);
    }
    UErrorCode error = U_ZERO_ERROR;
    const UNormalizer2* const normalizer = unorm2_getNFDInstance(&error);
    // Canonical decomposition makes at most four units out of one, so a single call is enough.
    std::u16string parts(units.size() * 4, u'\0');
    const std::int32_t length
        = unorm2_normalize(normalizer, units.data(), static_cast<std::int32_t>(units.size()),
            parts.data(), static_cast<std::int32_t>(parts.size()), &error);
    if (U_FAILURE(error))
        return units;
    parts.resize(static_cast<std::size_t>(length));
    // Once decomposed, an accent is a unit of its own and can be removed: "Février" ends up as
    // "fevrier".
    std::erase_if(parts, [](char16_t unit) { return u_charType(unit) == U_NON_SPACING_MARK; });
    std::ranges::transform(
        parts, parts.begin(), [](char16_t unit) { return static_cast<char16_t>(u_tolower(unit)); });
    return parts;
}

// Among those of all languages; none for a beginning that several have, such as that of "juin" and
// "juillet".
template <class GetName>
std::optional<std::size_t> findName(std::u16string_view word, std::size_t count, GetName getName)
{
    std::optional<std::size_t> found;
    for (std::size_t i = 0; i < count; ++i)
        if (getName(i, word)) {
            if (found)
                return std::nullopt;
            found = i;
        }
    return found;
}

}

xqString ReadDateWithMonthName(const xqString& text, const xqLocaleFallbackList& locale)
{
    constexpr std::size_t longestDate = 60, shortestName = 3, months = 12, weekdays = 7;
    constexpr std::u16string_view digits = u"0123456789", between = u" .,-/";
    constexpr std::array<std::u16string_view, 9> small{
        u"st", u"nd", u"rd", u"th", u"er", u"of", u"the", u"le", u"den"};
    if (text.length() > longestDate)
        return {};
    const std::u16string folded = foldWords(text);
    const std::array languages{locale, xqLocaleFallbackList{"en_US"}, xqLocaleFallbackList{"de_DE"},
        xqLocaleFallbackList{"fr_FR"}};
    const auto begins = [&](auto getName) {
        return [&languages, getName](std::size_t i, std::u16string_view word) {
            // The languages are searched within one place, so "mar" counts as a single hit
            // although March, März and mars all begin with it.
            return std::ranges::any_of(languages, [&](const xqLocaleFallbackList& language) {
                return foldWords((language.*getName)(i)).starts_with(word);
            });
        };
    };

    std::optional<std::size_t> month;
    std::vector<std::string> numbers;
    for (std::size_t at = 0; at < folded.size();) {
        if (between.find(folded[at]) != between.npos) {
            ++at;
            continue;
        }
        const bool isNumber = digits.find(folded[at]) != digits.npos;
        std::size_t end = at;
        while (end < folded.size()
            && (isNumber ? digits.find(folded[end]) != digits.npos : u_isalpha(folded[end])))
            ++end;
        const std::u16string_view word{folded.data() + at, end - at};
        // An empty word means a character that is neither digit, letter nor separator. Going on
        // would never get past it.
        if (word.empty())
            return {};
        at = end;
        if (isNumber) {
            numbers.emplace_back(word.begin(), word.end());
            continue;
        }
        const bool isName = word.size() >= shortestName;
        const auto named = isName
            ? findName(word, months, begins(&xqLocaleFallbackList::getMonthName))
            : std::nullopt;
        // A second month isn't taken. It goes on to the checks for small words and weekdays, which
        // refuse it unless it is one of those too.
        if (named && !month)
            month = named;
        else if (std::ranges::find(small, word) == small.end()
            && !(isName && findName(word, weekdays, begins(&xqLocaleFallbackList::getDayName))))
            return {};
    }
    if (!month || numbers.size() != 2)
        return {};
    // "2027 May 4" has the year first, "May 4th, 2027" has it last.
    const bool hasYearFirst = numbers.front().size() == 4;
    const std::string &year = numbers[hasYearFirst ? 0 : 1], &day = numbers[hasYearFirst ? 1 : 0];
    // The limits on both lengths also keep std::stoi from overflowing and the result within its
    // buffer.
    if (year.size() != 4 || year.front() == '0' || day.size() > 2)
        return {};
    char date[16];
    std::snprintf(date, sizeof date, "%s-%02d-%02d", year.c_str(), static_cast<int>(*month) + 1,
        std::stoi(day));
    const xqString read{date};
    // Up to here nothing has compared the day with the length of the month, so parseISO has the
    // last word.
    return LcDate::parseISO(read) ? read : xqString{};
}

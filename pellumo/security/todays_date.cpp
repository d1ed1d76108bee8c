/*
 * Decides whether the difference between two texts amounts to today's date. isNewDateAlone cuts
 * off the common start and end, finds the tokens that the rest touches, and offers windows of
 * tokens around them to isToday. tokensOf splits the texts and the localized names by the same
 * rules, so that their words can be compared one by one.
 */
#include "pellumo/security/todays_date.h"

#include "pellumo/api/ascii.h"
#include "system/clock.h"

#include <algorithm>
#include <array>
#include <ctime>
#include <set>
#include <span>
#include <string>
#include <unicode/dtfmtsym.h>
#include <unicode/locid.h>
#include <vector>

namespace pellumo::security {
namespace {

// The view points into the text given to tokensOf, which must outlive the token.
struct Token {
    std::string_view text; // digits, or letters of any language
    std::size_t begin = 0;
    bool isNumber = false;
    bool isOfTime = false;
};

std::vector<Token> tokensOf(std::string_view text)
{
    // Bytes from 0x80 on are parts of UTF-8 characters beyond ASCII and count as letters, so that
    // "März" stays one token. Kind 0 separates tokens and makes none.
    const auto kindOf = [&](std::size_t at) {
        const auto c = static_cast<unsigned char>(text[at]);
        return isASCIIDigit(c) ? 1 : isASCIILetter(c) || c >= 0x80 ? 2 : 0;
    };
    std::vector<Token> tokens;
    for (std::size_t i = 0, end = 0; i < text.size(); i = end) {
        const int kind = kindOf(i);
        for (end = i + 1; end < text.size() && kindOf(end) == kind;)
            ++end;
        // One or two characters beside a colon belong to a time: in "8:41 PM" that is true of 8
        // and 41. At the end of the text substr gives an empty view, which is no colon.
        if (kind)
            tokens.push_back({text.substr(i, end - i), i, kind == 1,
                end - i <= 2 && ((i > 0 && text[i - 1] == ':') || text.substr(end, 1) == ":")});
    }
    return tokens;
}

std::tm today()
{
    // gmtime_r applies no zone, so the local offset is added first.
    const std::time_t local = os::now() + os::localZone().seconds;
    std::tm parts{};
    gmtime_r(&local, &parts);
    return parts;
}

// Of the month and the day of the week, wherever people speak so.
const std::set<std::string>& namesOfToday()
{
    static const std::set<std::string> names = [] {
        using icu::DateFormatSymbols;
        const std::tm now = today();
        std::set<std::string> all;
        const auto add
            = [&](const icu::UnicodeString* list, std::int32_t count, std::int32_t which) {
                  if (which >= count)
                      return;
                  std::string name;
                  list[which].toUTF8String(name);
                  // isToday looks up single words, so a name of several words is stored word by
                  // word, without its numbers.
                  for (const Token& word : tokensOf(name))
                      if (!word.isNumber)
                          all.emplace(word.text);
              };
        std::int32_t localeCount = 0, count = 0;
        const icu::Locale* const locales = icu::Locale::getAvailableLocales(localeCount);
        for (const icu::Locale& locale :
            std::span(locales, static_cast<std::size_t>(localeCount))) {
            if (*locale.getCountry())
                continue;
            UErrorCode error = U_ZERO_ERROR;
            const DateFormatSymbols symbols{locale, error};
            if (U_FAILURE(error))
                continue;
            for (const auto context : {DateFormatSymbols::FORMAT, DateFormatSymbols::STANDALONE})
                for (const auto width : {DateFormatSymbols::WIDE, DateFormatSymbols::ABBREVIATED}) {
                    const icu::UnicodeString* list = symbols.getMonths(count, context, width);
                    add(list, count, now.tm_mon);
                    list = symbols.getWeekdays(count, context, width);
                    // ICU has Sunday at 1, tm_wday has it at 0.
                    add(list, count, now.tm_wday + 1);
                }
        }
        return all;
    }();
    return names;
}

// Each part stands there once, so that no amount passes for one.
bool isToday(std::span<const Token> tokens)
{
    const std::tm now = today();
    struct Part {
        int number;
        bool isThere = false;
    };
    Part day{now.tm_mday}, month{now.tm_mon + 1}, year{now.tm_year + 1900};
    bool hasNames = false;
    // Counted in bytes. A longer word must be a name of today, or the window is no date.
    constexpr std::size_t longestLink = 3; // "at", "de", "Uhr"
    for (const Token& token : tokens) {
        if (!token.isNumber) {
            const bool isName = namesOfToday().contains(std::string{token.text});
            hasNames |= isName;
            if (!isName && token.text.size() > longestLink)
                return false;
            continue;
        }
        // Uses up a part, so that it matches once. On 5 May, "5.5.2026" gives the day and then the
        // month, and a third 5 would be refused.
        const auto take = [&](Part& part, int number) {
            const std::string digits = std::to_string(number);
            return !part.isThere
                && (part.isThere = token.text == digits || token.text == '0' + digits);
        };
        if (!take(day, day.number) && !take(month, month.number) && !take(year, year.number)
            && !take(year, year.number % 100) && !token.isOfTime)
            return false;
    }
    return day.isThere && year.isThere && (month.isThere || hasNames);
}

}

bool isNewDateAlone(std::string_view before, std::string_view now)
{
    // Neither the start nor the end may take a character twice, so the loop below stops at this
    // length in both texts.
    const auto same
        = static_cast<std::size_t>(std::ranges::mismatch(before, now).in2 - now.begin());
    std::size_t end = now.size();
    for (std::size_t left = before.size();
         end > same && left > same && now[end - 1] == before[left - 1];)
        --end, --left;
    const std::vector<Token> tokens = tokensOf(now);
    // The first and the last token that are new, wholly or in part.
    const auto endsBehind
        = [&](const Token& token) { return token.begin + token.text.size() > same; };
    const std::size_t first
        = static_cast<std::size_t>(std::ranges::find_if(tokens, endsBehind) - tokens.begin());
    // Nothing stands behind the common start, as when the text is the same or has become empty.
    if (first == tokens.size())
        return false;
    std::size_t last = first;
    while (last + 1 < tokens.size() && tokens[last + 1].begin < end)
        ++last;
    // What is new may be a part of the date.
    constexpr std::size_t longestDate = 12;
    // Tries windows of up to twelve tokens that hold all from first to last. From "29.12.2026" to
    // "30.12.2026" just the 30 is new, and the window grows to the right until it has month and
    // year.
    for (std::size_t from = first + 1; from-- > 0 && last - from < longestDate;)
        for (std::size_t to = last; to < tokens.size() && to - from < longestDate; ++to)
            if (isToday(std::span(tokens).subspan(from, to - from + 1)))
                return true;
    return false;
}

}

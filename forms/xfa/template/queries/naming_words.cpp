/*
 * Sorts short texts of a form by what they tell, such as words, quantities, bare signs and hints,
 * and joins or trims them for use in a name. The tests for letters work on code points, so that
 * accented and non-Latin letters count as well.
 */
#include "forms/xfa/template/queries/naming_words.h"

#include "forms/engine/base/unicode.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <string_view>
#include <unicode/uchar.h>

bool HasWord(const xqString& text)
{
    const std::u32string letters = UTF8ToUCS4(text.view());
    const auto isLetter = [](char32_t c) { return u_isalpha(static_cast<UChar32>(c)) != 0; };
    // A lone "à" has no two letters side by side and would fail the search below, though it is a
    // word.
    return text.view() == "à" // "Né(e) le ___ à ___"
        || std::ranges::adjacent_find(letters,
               [&](char32_t one, char32_t next) { return isLetter(one) && isLetter(next); })
        != letters.end();
}

bool IsQuantity(const xqString& text)
{
    const std::u32string all = UTF8ToUCS4(text.view());
    std::u32string letters;
    std::ranges::copy_if(all, std::back_inserter(letters),
        [](char32_t c) { return u_isalpha(static_cast<UChar32>(c)) != 0; });
    const auto isLower = [](char32_t c) { return u_islower(static_cast<UChar32>(c)) != 0; };
    const auto isUpper = [](char32_t c) { return u_isupper(static_cast<UChar32>(c)) != 0; };
    const bool hasDigit = std::ranges::any_of(
        all, [](char32_t c) { return u_isdigit(static_cast<UChar32>(c)) != 0; });
    // "3 EUR" has three letters and a digit, so it is a quantity; "2 cars" has four letters and is
    // none. "in" and "to" pass as well, being two small letters.
    return (letters.size() == 2 && std::ranges::all_of(letters, isLower))
        || (letters.size() == 3 && std::ranges::all_of(letters, isUpper))
        || (letters.size() < 4 && hasDigit);
}

bool SaysWhat(const xqString& text)
{
    return HasWord(text) && !IsQuantity(text);
}

bool IsSign(const xqString& text)
{
    return std::ranges::none_of(UTF8ToUCS4(text.view()),
        [](char32_t c) { return u_isalnum(static_cast<UChar32>(c)) != 0; });
}

bool IsHint(const xqString& text)
{
    return text.view().starts_with('(');
}

bool BeginsInSentence(const xqString& text)
{
    const std::u32string letters = UTF8ToUCS4(text.view());
    return !letters.empty()
        && (letters.front() == ',' || u_islower(static_cast<UChar32>(letters.front())) != 0);
}

xqString JoinHint(const xqString& words, const xqString& behind)
{
    return IsHint(behind) ? xqString(words.view()).append(" ").append(behind) : words;
}

xqString GetUntilLink(xqString text)
{
    // The blank in front keeps words such as "Land" whole, which merely end in the same letters.
    constexpr std::array<std::string_view, 11> links{
        " and", " or", " und", " oder", " sowie", " et", " ou", " y", " o", " e", " en"};
    const auto link = std::ranges::find_if(
        links, [&](std::string_view word) { return text.view().ends_with(word); });
    if (link != links.end())
        text.truncate(text.length() - link->size());
    // Has to follow the link: "Name, and" first becomes "Name," and then "Name".
    if (text.view().ends_with(',') || text.view().ends_with(';'))
        text.truncate(text.length() - 1);
    return text;
}

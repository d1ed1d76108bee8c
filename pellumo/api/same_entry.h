#pragma once

#include "pellumo/api/numeric_text.h"
#include "pellumo/api/typed_amount.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <regex>
#include <string>
#include <string_view>

#include <unicode/normalizer2.h>
#include <unicode/uchar.h>
#include <unicode/unistr.h>

enum class Capitals { count, areShown }; // the field's own format may show all letters as such

// Whether everybody reads the same. Programs end lines in their own way, write "ü" as one character
// or as two, and have blanks at which no line ends. How many blanks there are, nobody sees.
inline bool isSameText(
    std::string_view one, std::string_view other, Capitals capitals = Capitals::count)
{
    const auto plain = [capitals](std::string_view text) {
        UErrorCode status = U_ZERO_ERROR;
        icu::UnicodeString letters = icu::UnicodeString::fromUTF8(
            icu::StringPiece{text.data(), static_cast<std::int32_t>(text.size())});
        if (capitals == Capitals::areShown)
            letters.foldCase();
        if (const icu::Normalizer2* const composing = icu::Normalizer2::getNFCInstance(status))
            letters = composing->normalize(letters, status);
        std::u16string words;
        char16_t gap = 0;
        for (std::int32_t i = 0; i < letters.length(); ++i) {
            const char16_t letter = letters[i];
            if (letter == u'\n' || letter == u'\r') {
                gap = u'\n';
            } else if (u_isspace(letter)) {
                gap = gap ? gap : u' ';
            } else {
                if (gap && !words.empty())
                    words += gap;
                gap = 0;
                words += letter;
            }
        }
        return words;
    };
    return one == other || plain(one) == plain(other);
}

// Whether both have the same letters, but a blank has gone from one place to another, or has come
// or gone in a short number: "12 3", "1 23" and "123" are other houses. Other blanks mean nothing.
inline bool hasMovedBlanks(std::string_view one, std::string_view other)
{
    constexpr int shortestAccount = 7; // or telephone number
    const auto skipBlanks = [](std::string_view text, std::size_t& at) {
        const std::size_t start = at;
        while (at < text.size() && static_cast<unsigned char>(text[at]) <= ' ')
            ++at;
        return start > 0 && at > start;
    };
    bool hasOneMore = false, hasOtherMore = false, isInNumber = false, isJoined = false;
    int digits = 0; // in a row, whatever blanks they have
    const auto endNumber = [&] {
        isJoined |= isInNumber && digits < shortestAccount;
        isInNumber = false;
        digits = 0;
    };
    for (std::size_t i = 0, j = 0;; ++i, ++j) {
        const bool isBlank = skipBlanks(one, i), isOtherBlank = skipBlanks(other, j);
        if (i == one.size() || j == other.size()) {
            endNumber();
            const auto amount = findTypedAmount(one), same = findTypedAmount(other);
            return i == one.size() && j == other.size()
                && ((hasOneMore && hasOtherMore)
                    || (isJoined && !(amount && same && amount->digits == same->digits)));
        }
        if (one[i] != other[j])
            return false;
        hasOneMore |= isBlank && !isOtherBlank;
        hasOtherMore |= isOtherBlank && !isBlank;
        if (!isASCIIDigit(one[i])) {
            endNumber();
        } else if (++digits > 1) {
            isInNumber |= isBlank != isOtherBlank;
        }
    }
}

// Whether people have typed the same: "500" and "500,00" are one amount in all languages, and
// "04.03.2027" and "4.3.2027" one day. Of accounts, telephone numbers and postcodes, each digit
// counts, also a zero in front, and no blank. `decimalSign` is that of the form, where it is known.
inline bool isSameEntry(std::string_view one, std::string_view other, char decimalSign = 0)
{
    constexpr std::size_t shortestCode = 4;
    const auto isCode
        = [](std::string_view text) { return text.find_first_not_of("0123456789") == text.npos; };
    if (one == other)
        return true;
    if (isCode(one) && isCode(other))
        return std::max(one.size(), other.size()) < shortestCode && isSameValue(one, other);
    const auto withoutBlanks = [](std::string text) {
        std::erase(text, ' ');
        return text;
    };
    const std::string plain = withoutBlanks(std::string{one}),
                      otherPlain = withoutBlanks(std::string{other});
    if (plain == otherPlain && std::ranges::any_of(plain, isASCIIDigit)
        && !hasMovedBlanks(one, other))
        return true;
    static const std::regex date{R"(0?(\d{1,2}[./-])0?(\d{1,2}[./-]\d{4}))"};
    std::smatch day, otherDay;
    if (std::regex_match(plain, day, date) && std::regex_match(otherPlain, otherDay, date))
        return day.str(1) + day.str(2) == otherDay.str(1) + otherDay.str(2);
    const auto first = findTypedAmount(one), second = findTypedAmount(other);
    return first && second && isSameAmount(*first, *second, decimalSign);
}

// Whether they differ by zeros behind a decimal point that both have: "3.10" and "3.1" are one
// amount, but two clauses of a contract.
inline bool haveOtherDecimals(std::string_view one, std::string_view other)
{
    constexpr std::size_t longestClause = 2;
    const auto first = findTypedAmount(one), second = findTypedAmount(other);
    const auto hasPoint = [](const TypedAmount& amount) {
        const std::size_t point = amount.digits.find('.');
        return amount.marks.decimal == '.' && point <= longestClause;
    };
    return first && second && hasPoint(*first) && hasPoint(*second)
        && first->digits.size() != second->digits.size() && first->around == second->around;
}

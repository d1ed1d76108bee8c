#pragma once

#include "pellumo/api/numeric_text.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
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

// Whether people have typed the same: "500" and "500,00" are one amount in all languages. Of
// accounts, telephone numbers and postcodes, each digit counts, also a zero in front.
inline bool isSameEntry(std::string_view one, std::string_view other)
{
    constexpr std::size_t shortestCode = 4;
    const auto isCode
        = [](std::string_view text) { return text.find_first_not_of("0123456789") == text.npos; };
    if (isCode(one) && isCode(other) && std::max(one.size(), other.size()) >= shortestCode)
        return one == other;
    const auto withPoint = [](std::string text) {
        const std::size_t comma = text.find_first_not_of("0123456789");
        if (comma != text.npos && comma > 0 && text[comma] == ','
            && (text.size() == comma + 2 || text.size() == comma + 3))
            text[comma] = '.';
        return text;
    };
    return isSameValue(withPoint(std::string{one}), withPoint(std::string{other}));
}

// Whether both have the same letters, but a blank has gone from one place to another: "12 3" and
// "1 23" are other houses. More or fewer of them in a place, or around the text, mean nothing.
inline bool hasMovedBlanks(std::string_view one, std::string_view other)
{
    const auto skipBlanks = [](std::string_view text, std::size_t& at) {
        const std::size_t start = at;
        while (at < text.size() && static_cast<unsigned char>(text[at]) <= ' ')
            ++at;
        return start > 0 && at > start;
    };
    bool hasOneMore = false, hasOtherMore = false;
    for (std::size_t i = 0, j = 0;; ++i, ++j) {
        const bool isBlank = skipBlanks(one, i), isOtherBlank = skipBlanks(other, j);
        if (i == one.size() || j == other.size())
            return i == one.size() && j == other.size() && hasOneMore && hasOtherMore;
        if (one[i] != other[j])
            return false;
        hasOneMore |= isBlank && !isOtherBlank;
        hasOtherMore |= isOtherBlank && !isBlank;
    }
}

// Whether they differ by zeros behind a decimal sign that both have: "3.10" and "3.1" are one
// amount, but two clauses of a contract.
inline bool haveOtherDecimals(std::string_view one, std::string_view other)
{
    const auto withoutZeros
        = [](std::string_view text) { return text.substr(0, text.find_last_not_of('0') + 1); };
    const auto isDecimal = [](std::string_view text) {
        const std::size_t sign = text.find_first_not_of("0123456789");
        return sign != text.npos && sign > 0 && (text[sign] == '.' || text[sign] == ',')
            && sign + 1 < text.size()
            && text.find_first_not_of("0123456789", sign + 1) == text.npos;
    };
    return one.size() != other.size() && isDecimal(one) && isDecimal(other)
        && withoutZeros(one) == withoutZeros(other);
}

#pragma once

#include "pellumo/api/amount_marks.h"
#include "pellumo/api/ascii.h"
#include "pellumo/api/numeric_text.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <optional>
#include <regex>
#include <string>
#include <string_view>
#include <utility>

#include <unicode/dcfmtsym.h>
#include <unicode/locid.h>
#include <unicode/unistr.h>

// The one amount in a text such as "-1.250,50 €".
struct TypedAmount {
    std::string around; // all else, with a 0 in its place and without blanks
    std::string digits; // with the marks between them
    AmountMarks marks;

    // The number, where that mark stands before decimals if the amount itself doesn't tell.
    std::string readWith(char decimal) const
    {
        std::string number;
        for (const char each : digits)
            if (each == (marks.decimal ? marks.decimal : decimal))
                number += '.';
            else if (isASCIIDigit(each))
                number += each;
        return number;
    }
};

// Nothing for a date, a telephone number or "Ring 12 3".
inline std::optional<TypedAmount> findTypedAmount(std::string_view text)
{
    constexpr std::string_view digits = "0123456789";
    constexpr std::size_t longest = 100;
    if (text.size() > longest || text.find_first_of(digits) == text.npos)
        return std::nullopt;
    std::string plain{text};
    for (const auto& [sign, ascii] :
        std::array<std::pair<std::string_view, char>, 7>{{{"\u00A0", ' '}, {"\u2009", ' '},
            {"\u202F", ' '}, {"\u2019", '\''}, {"\u2013", '-'}, {"\u2014", '-'}, {"\u2212", '-'}}})
        for (std::size_t at = 0; (at = plain.find(sign, at)) != plain.npos;)
            plain.replace(at, sign.size(), 1, ascii);
    const std::size_t first = plain.find_first_of(digits);
    const std::size_t end = plain.find_last_of(digits) + 1;
    std::string number = plain.substr(first, end - first);
    std::string around = plain.substr(0, first) + '0' + plain.substr(end);
    std::erase(around, ' ');
    if (around.ends_with("0.")) // "5."
        around.pop_back();
    if (around.starts_with(".0") || around.starts_with(",0")) { // ".5"
        number = std::string{'0', around.front()} + number;
        around.erase(0, 1);
    }
    for (const std::string_view noCents : {"0,-", "0.-"}) // "20,-"
        if (const std::size_t at = around.find(noCents); at != around.npos) {
            number.append(1, noCents[1]).append("00");
            around.erase(at + 1, around.find_first_not_of('-', at + 2) - at - 1);
        }

    // Beside words, a blank may part a house from its flat.
    if (number.find_first_of(" '") != number.npos) {
        static const std::regex grouped{R"(\d{1,3}([ '])\d{3}(\1\d{3})*([.,]\d*)?)"};
        const bool hasWords = std::ranges::any_of(around, isASCIILetter);
        if (!std::regex_match(number, grouped) || (hasWords && number.find(' ') != number.npos))
            return std::nullopt;
        std::erase_if(number, [](char each) { return each == ' ' || each == '\''; });
    }
    const AmountMarks marks = FindAmountMarks(number);
    const bool isWhole = number.find_first_not_of(digits) == number.npos;
    const bool isCode = number.size() > 1 && number[0] == '0' && isASCIIDigit(number[1]);
    if (isCode || !(isWhole || marks.decimal || marks.open))
        return std::nullopt;
    return TypedAmount{std::move(around), std::move(number), marks};
}

// Which sign stands before the decimals of what people have typed into a form.
class DecimalSign {
public:
    void learn(char sign)
    {
        hasPoint_ |= sign == '.';
        hasComma_ |= sign == ',';
    }
    void learnEntry(std::string_view text)
    {
        constexpr std::size_t digitsOfDay = 2;
        const auto amount
            = text.find_first_of(".,") == text.npos ? std::nullopt : findTypedAmount(text);
        if (!amount || !amount->marks.decimal)
            return;
        // "18.30" may be a time, and "5.10" a day or a clause.
        const std::string& digits = amount->digits;
        if (digits.find(',') != digits.npos || digits.find('.') > digitsOfDay)
            learn(amount->marks.decimal);
    }
    // Where the entries don't tell, the language does. 0 if nobody knows.
    char get(const std::string& language) const
    {
        if (hasPoint_ || hasComma_)
            return hasPoint_ && hasComma_ ? 0 : hasPoint_ ? '.' : ',';
        UErrorCode status = U_ZERO_ERROR;
        const icu::Locale locale = icu::Locale::createCanonical(language.c_str());
        const icu::UnicodeString sign = icu::DecimalFormatSymbols{locale, status}.getConstSymbol(
            icu::DecimalFormatSymbols::kDecimalSeparatorSymbol);
        return !*locale.getLanguage() || U_FAILURE(status) ? 0 : sign == u',' ? ',' : '.';
    }

private:
    bool hasPoint_ = false, hasComma_ = false;
};

// Whether both are one amount for everybody who reads the form. "1.250" is 1250 where a comma
// stands before decimals, and may be that or 1.25 elsewhere: who writes three of them may come from
// there.
inline bool isSameAmount(const TypedAmount& one, const TypedAmount& other, char decimalSign)
{
    const auto isSameWith = [&](char decimal) {
        const auto read = [&](const TypedAmount& amount) {
            const bool isGroup = decimalSign && amount.marks.open != decimalSign;
            return amount.readWith(isGroup ? decimalSign : decimal);
        };
        return isSameValue(read(one), read(other));
    };
    return one.around == other.around && isSameWith('.') && isSameWith(',');
}

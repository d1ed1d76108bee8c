/*
 * Writes an amount of money in English words. The text is parsed to a number, rounded to cents and
 * split into whole dollars and cents. The dollars are spelled in groups of three digits from
 * quintillions down, and the groups and the cents share the routine for numbers below 100.
 */
#include "forms/engine/formcalc/functions/functions.h"

#include "forms/engine/formcalc/functions/arguments.h"
#include "forms/engine/formcalc/number_conversions.h"

#include <array>

namespace {

constexpr std::array<const char*, 20> smallNumbers{"Zero", "One", "Two", "Three", "Four", "Five",
    "Six", "Seven", "Eight", "Nine", "Ten", "Eleven", "Twelve", "Thirteen", "Fourteen", "Fifteen",
    "Sixteen", "Seventeen", "Eighteen", "Nineteen"};
// The first two stay empty because numbers below 20 are taken from smallNumbers.
constexpr std::array<const char*, 10> tens{
    "", "", "Twenty", "Thirty", "Forty", "Fifty", "Sixty", "Seventy", "Eighty", "Ninety"};

struct Scale {
    std::int64_t value;
    const char* name;
};
constexpr std::array<Scale, 7> scales{{
    {1'000'000'000'000'000'000, " Quintillion"},
    {1'000'000'000'000'000, " Quadrillion"},
    {1'000'000'000'000, " Trillion"},
    {1'000'000'000, " Billion"},
    {1'000'000, " Million"},
    {1'000, " Thousand"},
    {1, ""},
}};

// Below 100.
xqString wordsOfSmall(std::size_t number)
{
    if (number < smallNumbers.size())
        return smallNumbers[number];
    // 42 gives "Forty" from tens[4] and then "-two"; 40 stops at "Forty".
    xqString words = tens[number / 10];
    if (number % 10 > 0)
        words.append("-").append(xqString(smallNumbers[number % 10]).toLowerRange());
    return words;
}

xqString wordsOf(std::int64_t number)
{
    if (number == 0)
        return smallNumbers[0];
    xqString words = xqString::getEmpty();
    const auto add = [&words](const xqString& word) {
        words.append(words.isEmpty() ? "" : " ").append(word.view());
    };
    // 1234005 has the groups 1, 234 and 5 and gives "One Million Two Hundred Thirty-four Thousand
    // Five". Groups of zero add nothing, not even their name.
    for (const auto& [value, name] : scales) {
        const auto group = static_cast<std::size_t>(number / value % 1000);
        if (group >= 100)
            add(ConcatStrings(smallNumbers[group / 100], " Hundred"));
        if (group % 100 > 0)
            add(wordsOfSmall(group % 100));
        if (group > 0)
            words.append(name);
    }
    return words;
}

// The amount in dollars, with the word for them from format 1 on and with the cents in format 2.
xqString writeAmount(double amount, std::int32_t format)
{
    // This is 2 to the 63rd, the first value that no longer fits std::int64_t. The negated test
    // also turns NaN away, for which the cast below would be undefined.
    constexpr double limit = 9223372036854775808.0;
    if (!(amount >= 0 && amount < limit))
        return "*********"_xq;
    const double rounded = ParseNumber(FormatRounded(amount, 2), false);
    const auto dollars = static_cast<std::int64_t>(rounded);
    // The half makes up for binary fractions: 0.29 * 100 comes out just below 29 and would be cut
    // to 28.
    const auto cents
        = static_cast<std::size_t>((rounded - static_cast<double>(dollars)) * 100 + 0.5);

    xqString words = wordsOf(dollars);
    // Formats other than 1 and 2 give the bare number words, and the cents are left out.
    if (format == 1 || format == 2)
        words.append(dollars == 1 ? " Dollar" : " Dollars");
    if (format == 2)
        words.append(" And ")
            .append(wordsOfSmall(cents).view())
            .append(cents == 1 ? " Cent" : " Cents");
    return words;
}

}

namespace calc_functions {

CalcValue WordNum(ParserImpl& engine, CalcArguments arguments)
{
    const double amount = ParseNumber(engine.toText(arguments[0]), true);
    const std::int32_t format = integerArgument(engine, arguments, 1);
    return CalcValue::makeText(writeAmount(amount, format));
}

}

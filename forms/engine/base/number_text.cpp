/*
 * Rounds, writes and reads decimal numbers as text. A double is first written out by to_chars and
 * then rounded digit by digit in that text, so no binary arithmetic adds an error of its own.
 * Rounding may take two steps, first to the digits a double is sure to keep, then to the decimals
 * asked for. FormatEngineNumber puts limits and trimming on top, and ParseEngineNumber goes the
 * other way.
 */
#include "forms/engine/base/number_text.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <limits>

namespace {

constexpr int seenDigits = std::numeric_limits<double>::digits10;

// Cuts behind that many decimals, and rounds by the first digit that goes.
void roundAt(std::string& number, std::size_t decimals)
{
    const std::size_t point = std::min(number.find('.'), number.size());
    const std::size_t end = point + 1 + decimals;
    const bool roundsUp = end < number.size() && number[end] >= '5';
    if (point == number.size())
        number += '.';
    number.resize(end, '0');
    std::size_t place = end;
    // The carry runs left over nines and the point: "9.96" with one decimal is cut to "9.9",
    // becomes "0.0" and gets a 1 in front, "10.0".
    while (roundsUp && place > 0 && (number[place - 1] == '9' || number[place - 1] == '.'))
        if (number[--place] != '.')
            number[place] = '0';
    if (roundsUp && place > 0)
        ++number[place - 1];
    else if (roundsUp)
        number.insert(0, 1, '1');
}

// How many decimals the digits reach that a double is sure to keep; below 0 when they end before
// the point.
int countSeenDecimals(std::string_view number)
{
    const std::size_t point = std::min(number.find('.'), number.size());
    const std::size_t first = number.find_first_of("123456789");
    if (first == number.npos)
        return seenDigits;
    // "0.00123" has its point at 1 and its first digit at 4, which gives 15 + 3 - 1 = 17 decimals;
    // the 1 is the point itself, which the distance counts.
    const auto distance = static_cast<int>(point) - static_cast<int>(first);
    return seenDigits - distance - (distance < 0 ? 1 : 0);
}

}

std::string RoundDecimals(std::string_view number, std::size_t decimals)
{
    const bool isNegative = number.starts_with('-');
    std::string digits(number.substr(isNegative));
    // "2.4999999999999996" without decimals becomes "2.50000000000000" here and "3" below; in a
    // single step it would be "2".
    if (const int seen = countSeenDecimals(digits); static_cast<int>(decimals) < seen)
        roundAt(digits, static_cast<std::size_t>(seen));
    roundAt(digits, decimals);
    // roundAt leaves the point at the end when no decimals follow.
    if (decimals == 0)
        digits.pop_back();
    if (digits.empty() || digits.starts_with('.'))
        digits.insert(0, 1, '0');
    if (isNegative && digits.find_first_of("123456789") != digits.npos)
        digits.insert(0, 1, '-');
    return digits;
}

std::string RoundDecimals(double value, std::size_t decimals)
{
    std::array<char, 400> buffer;
    const auto end = std::to_chars(
        buffer.data(), buffer.data() + buffer.size(), value, std::chars_format::fixed);
    return RoundDecimals({buffer.data(), end.ptr}, decimals);
}

xqString FormatEngineNumber(std::int32_t precision, bool trim, double value)
{
    if (!std::isfinite(value))
        return xqString::getEmpty();
    std::string text = RoundDecimals(value, static_cast<std::size_t>(std::clamp(precision, 0, 15)));
    // Without a point the zeros belong to the number: "100" must not become "1".
    if (trim && text.find('.') != text.npos) {
        text.resize(text.find_last_not_of('0') + 1);
        if (text.ends_with('.'))
            text.pop_back();
    }
    return xqString(text);
}

double ParseEngineNumber(const xqString& text, bool failsWithNaN)
{
    const double failure = failsWithNaN ? std::numeric_limits<double>::quiet_NaN() : 0;
    if (text.containsChar(','))
        return failure;
    xqString number = text;
    number.trimTrailingSpace();
    double value = 0;
    // A text that is empty after trimming counts as 0, even with the flag.
    return number.toDouble(value) || number.isEmpty() ? value : failure;
}

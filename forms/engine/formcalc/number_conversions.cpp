/*
 * Writes doubles as decimal text, reads them back and decodes string literals. Writing goes in
 * steps whose order matters: digits with a point, then zeros cut, then the point, then the sign.
 * Reading goes through readNumber, so that ParseNumber and the checks for numeric text accept the
 * same forms. RoundToText stands between both ways: it gives the double that a number becomes once
 * it is written and read, mostly without any text.
 */
#include "forms/engine/formcalc/number_conversions.h"

#include "forms/engine/base/number_text.h"
#include "forms/engine/locale/char_classes.h"
#include "forms/util/strings/unicode_text.h"
#include "pellumo/api/ascii.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <limits>

namespace {

// Room for the 309 digits of the largest double, the point and 15 decimals.
constexpr int maxNumberText = 325;

}

xqString FormatFixed(double number, int digits)
{
    std::array<char, 327> text;
    const int decimals = std::clamp(digits, 0, 15);
    // One place stays free for the point that is added when there are no decimals.
    auto end
        = std::to_chars(text.begin(), text.end() - 1, number, std::chars_format::fixed, decimals);
    if (decimals == 0 && end.ec == std::errc())
        *end.ptr++ = '.';
    if (end.ec != std::errc() || end.ptr - text.begin() > maxNumberText)
        throw xqCalcException();
    return xqString(std::string_view(text.begin(), end.ptr));
}

xqString FormatRounded(double number, int digits)
{
    if (!std::isfinite(number))
        throw xqCalcException();
    const std::string text
        = RoundDecimals(number, static_cast<std::size_t>(std::clamp(digits, 0, 15)));
    if (std::ssize(text) > maxNumberText)
        throw xqCalcException();
    return xqString(text);
}

xqString& TrimZeros(xqString& text)
{
    // Without a point the zeros belong to the whole number: "100" would become "1".
    if (!text.containsChar('.'))
        return text;
    // The point stops the search at the latest, so "2.000" becomes "2." and leaves the point to
    // TrimPoint.
    const std::size_t last = text.view().find_last_not_of('0');
    return text.truncate(last + 1);
}

xqString& TrimPoint(xqString& text)
{
    return text.lastChar() == '.' ? text.truncate(text.length() - 1) : text;
}

xqString& NormalizeSign(xqString& text)
{
    // Only the whole text "-0" matches, so zeros and point must be gone before.
    const bool hasPlus = text.view().starts_with('+');
    return hasPlus || text == "-0" ? text.remove(0, 1) : text;
}

xqString FormatFixedText(double number)
{
    // Each digit beyond the fourth costs a decimal: 148148.04 passes 1e4 and 1e5, which leaves 9
    // decimals beside its 6 digits.
    int decimals = 11;
    for (double limit = 1e4; decimals > 0 && std::fabs(number) >= limit; limit *= 10)
        --decimals;
    xqString text = FormatFixed(number, decimals);
    return TrimPoint(TrimZeros(text));
}

xqString FormatNumber(double number)
{
    xqString text = FormatFixedText(number);
    return NormalizeSign(text);
}

bool RoundLargeToText(double& number)
{
    const double size = std::fabs(number);
    // From 1e15 on, the loop below would reach a scale of 0.1 and round to tens, while the text
    // keeps all whole digits.
    if (size >= 1e15)
        return false;
    double scale = 1e10;
    for (double limit = 1e5; size >= limit; limit *= 10)
        scale /= 10;
    const double scaled = number * scale;
    const double rounded = std::round(scaled);
    // Below 1e15 doubles lie at most 0.125 apart, so the product is off by 0.0625 at most, and 0.4
    // leaves enough distance from a half.
    if (std::fabs(scaled - rounded) > 0.4) // perhaps a half
        return false;
    number = rounded / scale;
    return true;
}

double RoundToText(double number)
{
    return RoundToTextAtOnce(number) ? number : ParseNumber(FormatNumber(number), false);
}

namespace {

std::string_view trimSpace(std::string_view text)
{
    while (!text.empty() && IsAsciiSpace(static_cast<unsigned char>(text.front())))
        text.remove_prefix(1);
    while (!text.empty() && IsAsciiSpace(static_cast<unsigned char>(text.back())))
        text.remove_suffix(1);
    return text;
}

// Nothing unless the whole text is a decimal number. Too large ones are infinite, too small ones 0.
std::optional<double> readNumber(std::string_view text)
{
    text = trimSpace(text);
    const bool isNegative = text.starts_with('-');
    if (isNegative || text.starts_with('+'))
        text.remove_prefix(1);
    // from_chars would also take "inf", "nan" and a second minus as in "+-1".
    if (text.empty() || (text.front() != '.' && (text.front() < '0' || text.front() > '9')))
        return std::nullopt;
    double number = 0;
    const auto end = std::from_chars(text.begin(), text.end(), number);
    if (end.ptr != text.end() || end.ec == std::errc::invalid_argument)
        return std::nullopt;
    if (end.ec == std::errc::result_out_of_range)
        xqString(text).toDouble(number);
    return isNegative ? -number : number;
}

}

double ParseNumber(std::string_view text, bool strict)
{
    if (const auto number = readNumber(text))
        return *number;
    return strict && !trimSpace(text).empty() ? std::numeric_limits<double>::quiet_NaN() : 0;
}

bool IsNumericText(std::string_view text)
{
    return readNumber(text).has_value();
}

bool IsNumeric(const CalcValue& value)
{
    return value.holdsNumber() || (value.isText() && IsNumericText(value.text()));
}

std::optional<xqString> DecodeStringLiteral(std::string_view literal, bool separateSurrogates)
{
    // The literal must have both its quotes.
    std::string_view rest = literal.substr(1, literal.size() - 2);
    xqString text = xqString::getEmpty();
    text.reserve(rest.size());
    std::uint32_t waitingHigh = 0;
    while (!rest.empty()) {
        std::optional<std::uint32_t> escaped;
        if (rest.starts_with("\\u") || rest.starts_with("\\U")) {
            const std::size_t digits = rest[1] == 'u' ? 4 : 8;
            if ((escaped = readHex(rest.substr(2), digits)))
                rest.remove_prefix(2 + digits);
        }
        if (escaped && !separateSurrogates && isLowSurrogate(*escaped) && waitingHigh) {
            text.appendCodePoint(joinSurrogates(waitingHigh, *escaped));
            waitingHigh = 0;
            continue;
        }
        // A high half must be followed by its low half at once.
        if (waitingHigh)
            return std::nullopt;
        // A backslash without valid digits behind it is an ordinary character, and two quotes
        // count as one.
        if (!escaped) {
            text.appendChar(rest.front());
            rest.remove_prefix(rest.starts_with("\"\"") ? 2 : 1);
        } else if (!separateSurrogates && isHighSurrogate(*escaped)) {
            waitingHigh = *escaped;
        } else if (!separateSurrogates && isLowSurrogate(*escaped)) {
            return std::nullopt;
        } else if (*escaped < 0x200000) {
            text.appendCodePoint(*escaped);
        }
    }
    return waitingHigh ? std::nullopt : std::optional(text);
}

xqString DoubleQuotes(const xqString& text)
{
    return xqString(text).replaceAll("\"", "\"\"");
}

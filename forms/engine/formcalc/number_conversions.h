#pragma once

#include "forms/engine/formcalc/calc_value.h"

#include <bit>
#include <cstdint>
#include <optional>
#include <string_view>

// Numbers as scripts write and read them: decimal, with "." before the fraction, whatever the C
// library's locale.

// With exactly that many decimals, at most 15; without decimals it ends with the point.
xqString FormatFixed(double number, int digits);
// The same without the point, rounded as pictures and stored values are.
xqString FormatRounded(double number, int digits);
// These cut a text of FormatFixed: zeros at the end of the fraction, a point at the end, "+" and
// the sign of 0.
xqString& TrimZeros(xqString& text);
xqString& TrimPoint(xqString& text);
xqString& NormalizeSign(xqString& text);
// Up to 11 decimals, and in front of the point all digits, but no decimal beyond the 15 digits that
// a number holds. "-0" is possible here.
xqString FormatFixedText(double number);
// The same, but 0 has no sign.
xqString FormatNumber(double number);
// What reading FormatNumber's text gives.
double RoundToText(double number);

// The same for a number from 10000 on that has a fraction. False where it goes by the text.
bool RoundLargeToText(double& number);
// The same for all, without writing the text. False, and no change, for the few numbers that need
// it, and for infinite ones.
inline bool RoundToTextAtOnce(double& number)
{
    constexpr std::uint64_t firstWhole = 1023 + 52; // beyond it there are no fractions
    constexpr std::uint64_t infinite = 2047;
    const auto bits = std::bit_cast<std::uint64_t>(number);
    const std::uint64_t exponent = bits << 1 >> 53;
    if (exponent >= firstWhole)
        return exponent != infinite;
    const auto integer = static_cast<std::int64_t>(number);
    if (static_cast<double>(integer) == number && integer != 0) // 0 may have a sign
        return true;
    if (integer >= 10000 || integer <= -10000)
        return RoundLargeToText(number);

    // In two halves, the number is multiplied without any loss. The result and the power of ten are
    // exact, so that dividing them rounds once, as reading the text does.
    constexpr double scale = 1e11;
    const auto wholeOf = [](double x) { return static_cast<double>(static_cast<std::int64_t>(x)); };
    const double high = std::bit_cast<double>(bits >> 26 << 26);
    const double scaled = high * scale;
    const double whole = wholeOf(scaled);
    const double rest = scaled - whole + (number - high) * scale;
    const double rounded = wholeOf(rest < 0 ? rest - 0.5 : rest + 0.5);
    if (rest - rounded < -0.49 || rest - rounded > 0.49) // perhaps a half, which goes by the text
        return false;
    number = (whole + rounded) / scale;
    return true;
}

// White space may stand around the number. Other text is 0, or not-a-number when strict; an empty
// one is 0 in both cases.
double ParseNumber(std::string_view text, bool strict);
// Whether the whole text is a number; white space may stand around it.
bool IsNumericText(std::string_view text);
// A number, or a text or variable whose text is one.
bool IsNumeric(const CalcValue& value);

// The text that a string literal stands for, quotes included; nothing when half a surrogate pair is
// escaped. With separate surrogates, each half becomes a character of its own.
std::optional<xqString> DecodeStringLiteral(std::string_view literal, bool separateSurrogates);
xqString DoubleQuotes(const xqString& text);

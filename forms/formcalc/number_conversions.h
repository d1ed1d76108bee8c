#pragma once

#include "forms/formcalc/calc_value.h"

#include <optional>
#include <string_view>

// Numbers as scripts write and read them: decimal, with "." before the fraction, whatever the C
// library's locale.

// With exactly that many decimals, at most 15; without decimals it ends with the point.
xqString FormatFixed(double number, int digits);
// These cut a text of FormatFixed: zeros at the end of the fraction, a point at the end, "+" and
// the sign of 0.
xqString& TrimZeros(xqString& text);
xqString& TrimPoint(xqString& text);
xqString& NormalizeSign(xqString& text);
// Up to 11 decimals; "-0" is possible here.
xqString FormatFixedText(double number);
// The same, but 0 has no sign.
xqString FormatNumber(double number);
// What reading FormatNumber's text gives.
double RoundToText(double number);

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

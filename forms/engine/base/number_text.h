#pragma once

#include "forms/engine/base/xq_string.h"

#include <string>
#include <string_view>

// Numbers as documents hold them: "." is the decimal point, whatever the C library's locale.

// With exactly that many decimals. Halves go away from zero, judged by the digits that a person
// sees, the first 15: 1.005 gives 1.01, although a double holds a little less. A result of 0 has no
// sign. Scripts, pictures and stored values all round so. The text is plain digits, perhaps with
// "-" and a point, and the value is finite.
std::string RoundDecimals(std::string_view number, std::size_t decimals);
std::string RoundDecimals(double value, std::size_t decimals);

// Rounded in that way, to at most 15 decimals; below 0, whole numbers. Trimming leaves zeros at the
// end out. Empty for infinite values.
xqString FormatEngineNumber(std::int32_t precision, bool trim, double value);
// 0, or not-a-number with the flag, when the whole text isn't a number or holds a comma.
double ParseEngineNumber(const xqString& text, bool failsWithNaN = false);

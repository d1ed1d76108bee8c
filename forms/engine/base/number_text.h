#pragma once

#include "forms/engine/base/xq_string.h"

// Numbers as documents hold them: "." is the decimal point, whatever the C library's locale.

// At most 15 decimals; below 0, whole numbers. Trimming leaves zeros at the end out. Empty for
// infinite values.
xqString FormatEngineNumber(std::int32_t precision, bool trim, double value);
// 0, or not-a-number with the flag, when the whole text isn't a number or holds a comma.
double ParseEngineNumber(const xqString& text, bool failsWithNaN = false);

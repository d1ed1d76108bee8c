#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// Whole numbers near a double; the nearest there is where none is that large, 0 for no number.
std::int32_t FloorToInt(double value);
std::int32_t CeilToInt(double value);
std::int32_t RoundToInt(double value); // halves go towards zero

// As the C library reads them, but always with a point: 0 without a number, the nearest there is
// for one that is too large.
std::int32_t ParseInt(std::string_view text);
double ParseDouble(std::string_view text);
std::string FixedNotation(double value); // six decimals

std::string IntToStringUpper(std::int64_t value, int radix); // radix 2 to 36

[[gnu::format(printf, 1, 2)]] std::string FormatString(const char* format, ...);

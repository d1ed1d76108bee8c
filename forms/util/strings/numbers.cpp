#include "forms/util/strings/numbers.h"

#include "forms/util/strings/bounded_string.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <iterator>
#include <locale.h>

namespace {

std::int32_t toInt(double whole)
{
    return std::isnan(whole)
        ? 0
        : static_cast<std::int32_t>(std::clamp<double>(whole, INT32_MIN, INT32_MAX));
}

}

std::int32_t FloorToInt(double value)
{
    return toInt(std::floor(value));
}

std::int32_t CeilToInt(double value)
{
    return toInt(std::ceil(value));
}

std::int32_t RoundToInt(double value)
{
    const double whole = std::trunc(value);
    const bool awayFromZero = std::abs(value - whole) > 0.5;
    return toInt(awayFromZero ? whole + std::copysign(1.0, value) : whole);
}

std::int32_t ParseInt(std::string_view text)
{
    const long long value = std::strtoll(std::string(text).c_str(), nullptr, 10);
    return static_cast<std::int32_t>(std::clamp<long long>(value, INT32_MIN, INT32_MAX));
}

double ParseDouble(std::string_view text)
{
    static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);
    return strtod_l(std::string(text).c_str(), nullptr, plain);
}

std::string FixedNotation(double value)
{
    char buffer[320]; // the largest number has 309 digits
    const auto end = std::to_chars(buffer, std::end(buffer), value, std::chars_format::fixed, 6);
    return std::string(buffer, end.ptr);
}

std::string IntToStringUpper(std::int64_t value, int radix)
{
    char buffer[66] = {};
    AS_xtox_safe(value, buffer, sizeof buffer, radix, value < 0);
    std::string text = buffer;
    std::transform(text.begin(), text.end(), text.begin(),
        [](char c) { return c >= 'a' ? static_cast<char>(c - 'a' + 'A') : c; });
    return text;
}

std::string FormatString(const char* format, ...)
{
    std::va_list arguments, again;
    va_start(arguments, format);
    va_copy(again, arguments);
    std::string text(std::max(0, std::vsnprintf(nullptr, 0, format, arguments)), 0);
    std::vsnprintf(text.data(), text.size() + 1, format, again);
    va_end(again);
    va_end(arguments);
    return text;
}

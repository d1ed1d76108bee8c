/*
 * Does arithmetic on 32-bit fixed-point numbers and converts them to and from floating point and
 * text. Products and quotients are formed in 64 bits, rounded by roundedQuotient and then clamped
 * by saturated, so a result out of range ends at the nearest limit and does not wrap around.
 */
#include "pellumo/support/support.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>
#include <limits>
#include <string>

namespace pellumo {
namespace {

constexpr Fixed largest = std::numeric_limits<Fixed>::max();
constexpr Fixed smallest = std::numeric_limits<Fixed>::min();

Fixed saturated(std::int64_t value)
{
    return static_cast<Fixed>(std::clamp<std::int64_t>(value, smallest, largest));
}

// To the nearest number; halves go away from zero.
std::int64_t roundedQuotient(std::int64_t dividend, std::int64_t divisor)
{
    const std::int64_t half = std::abs(divisor) / 2;
    // Integer division cuts towards zero, so half the divisor is added away from zero first: -3 by
    // 2 becomes (-3 - 1) / 2 = -2. The divisor must not be 0.
    return (dividend + ((dividend < 0) ? -half : half)) / divisor;
}

std::string decimalText(Fixed value, int decimals)
{
    std::int64_t scale = 1;
    for (int i = 0; i < decimals; ++i)
        scale *= 10;
    std::int64_t digits = roundedQuotient(std::abs(std::int64_t{value}) * scale, fixedOne);
    std::string text = std::to_string(digits / scale);
    if (digits % scale != 0) {
        std::string fraction = std::to_string(digits % scale);
        // to_string drops the leading zeros of the fraction: 1.05 with two decimals leaves 5,
        // which has to become 05 again.
        fraction.insert(0, static_cast<std::size_t>(decimals) - fraction.size(), '0');
        text += '.' + fraction.substr(0, fraction.find_last_not_of('0') + 1);
    }
    return value < 0 && digits != 0 ? '-' + text : text;
}

}

namespace support {

Fixed fixedMultiply(Fixed a, Fixed b)
{
    return saturated(roundedQuotient(std::int64_t{a} * b, fixedOne));
}

Fixed fixedDivide(Fixed dividend, Fixed divisor)
{
    if (divisor == 0)
        return dividend < 0 ? smallest : largest;
    return saturated(roundedQuotient(std::int64_t{dividend} * fixedOne, divisor));
}

float fixedToFloat(Fixed value)
{
    return static_cast<float>(value / double{fixedOne});
}

Fixed floatToFixed(double value)
{
    if (std::isnan(value))
        return 0;
    // The clamp comes before llround, whose result is unspecified for values that do not fit.
    return saturated(std::llround(std::clamp<double>(value * fixedOne, smallest, largest)));
}

void fixedToString(Fixed value, char* buffer, std::int32_t size, std::int32_t decimals)
{
    if (size < 1)
        return;
    std::string text;
    int places = std::clamp(decimals, 0, 9);
    // Gives up one decimal at a time until the text and its terminator fit. 0x5555 in 6 bytes goes
    // from 0.3333 to 0.333.
    do
        text = decimalText(value, places);
    while (text.size() >= static_cast<std::size_t>(size) && places-- > 0);
    std::strcpy(buffer, text.size() < static_cast<std::size_t>(size) ? text.c_str() : "");
}

Fixed stringToFixed(const char* string)
{
    string += std::strspn(string, " \t\r\n");
    // from_chars accepts a minus sign but no plus.
    string += *string == '+';
    double value = 0;
    std::from_chars(string, string + std::strlen(string), value, std::chars_format::fixed);
    return floatToFixed(value);
}

}

}

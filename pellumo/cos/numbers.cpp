/*
 * Turns number text into the narrowest form that keeps it, and numbers back into text.
 * parseNumber() collects digits and places in one pass, then chooses between integer, Decimal and
 * double. The format functions write a point every time, so a real never reads back as an integer.
 */
#include "pellumo/cos/numbers.h"

#include "pellumo/cos/value.h"
#include "pellumo/support/support.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

namespace pellumo::cos {
namespace {

template <class Real> std::string format(Real value)
{
    char text[512]; // a double has at most 309 digits before the point
    const auto end = std::to_chars(text, text + sizeof text, value, std::chars_format::fixed).ptr;
    std::string result(text, end);
    if (result.find('.') == result.npos)
        result += ".0";
    return result;
}

}

bool parseNumber(std::string_view text, Number& number)
{
    std::size_t at = 0;
    bool negative = false;
    // Any run of signs is taken, and one minus in it is enough: "--5" is -5.
    for (; at < text.size() && (text[at] == '-' || text[at] == '+'); ++at)
        negative |= text[at] == '-';

    // Up to this value another digit can't overflow: 922337203685477579 * 10 + 9 is still below
    // the maximum. Once fits is false it stays so, and digits no longer counts.
    constexpr std::int64_t room = std::numeric_limits<std::int64_t>::max() / 10 - 1;
    const std::size_t firstDigit = at;
    std::int64_t digits = 0;
    unsigned places = 0;
    bool hasPoint = false, hasDigit = false, fits = true;
    for (; at < text.size(); ++at) {
        const char c = text[at];
        if (c >= '0' && c <= '9') {
            hasDigit = true;
            places += hasPoint;
            fits &= digits <= room;
            if (fits)
                digits = digits * 10 + (c - '0');
        } else if (c == '.' && !hasPoint) {
            hasPoint = true;
        } else if (c == '-' && hasDigit) {
            break; // some producers join two numbers; readers take the first
        } else {
            return false;
        }
    }
    // A lone point passes as zero; a lone sign doesn't.
    if (!hasDigit && !hasPoint)
        return false;

    const std::int64_t value = negative ? -digits : digits;
    if (fits && !hasPoint)
        number = value;
    else if (fits && places <= Value::maxPlaces && value == static_cast<std::int32_t>(value))
        number = Decimal{static_cast<std::int32_t>(value), places};
    else {
        double real = 0;
        // from_chars takes no plus and no second sign, so it starts behind the signs. It ends at
        // the place where a joined second number begins.
        std::from_chars(text.data() + firstDigit, text.data() + at, real, std::chars_format::fixed);
        number = negative ? -real : real;
    }
    return true;
}

double toDouble(const Number& number)
{
    if (const auto integer = std::get_if<std::int64_t>(&number))
        return static_cast<double>(*integer);
    if (const auto decimal = std::get_if<Decimal>(&number))
        return decimal->digits / std::pow(10.0, decimal->places);
    return std::get<double>(number);
}

std::string formatDecimal(Decimal value)
{
    // Widened first, as the lowest 32-bit value has no positive counterpart in 32 bits.
    const std::string digits = std::to_string(std::abs(std::int64_t{value.digits}));
    const std::size_t whole = digits.size() - std::min<std::size_t>(value.places, digits.size());
    std::string text = value.digits < 0 ? "-" : "";
    text += whole == 0 ? "0" : digits.substr(0, whole);
    text += '.';
    // Zeros fill up between point and digits: -5 with 3 places has no whole part and gives "-0.",
    // "00", "5".
    text.append(value.places - (digits.size() - whole), '0');
    text += digits.substr(whole);
    return value.places == 0 ? text + '0' : text;
}

std::string formatFixed(Fixed value)
{
    const double real = value / double{fixedOne};
    double scale = 10;
    // Tries one more place each time until the text means the same fixed number. For 16384, which
    // is 0.25, one place gives 0.3 and fails; two places give 0.25.
    for (unsigned places = 1;; ++places, scale *= 10) {
        const double rounded = std::round(real * scale);
        if (support::floatToFixed(rounded / scale) == value) {
            char text[32];
            const auto end = std::to_chars(
                text, text + sizeof text, rounded / scale, std::chars_format::fixed, places);
            return {text, end.ptr};
        }
    }
}

std::string formatReal(double value)
{
    return format(value);
}

// Kept apart from double because to_chars writes the shortest text for its type: 0.1f gives "0.1",
// but many more digits once widened.
std::string formatReal(float value)
{
    return format(value);
}

}

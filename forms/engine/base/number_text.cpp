#include "forms/engine/base/number_text.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

// The decimal behind the last one that is shown.
bool isNextDecimalFive(double value, int precision)
{
    const double fraction = value - std::trunc(value);
    const double scale = std::pow(10.0, precision);
    return std::trunc(scale * 10 * fraction) - 10 * std::trunc(scale * fraction) == 5;
}

}

xqString FormatEngineNumber(std::int32_t precision, bool trim, double value)
{
    if (!std::isfinite(value))
        return xqString::getEmpty();
    if (precision >= 0) {
        precision = std::min(precision, 15);
        // A half is rounded up; the C library would round it to the even digit.
        if (isNextDecimalFive(value, precision))
            value += std::pow(0.1, precision + 1);
    }
    xqString text;
    text.assignDouble(value, precision, trim);
    return text;
}

double ParseEngineNumber(const xqString& text, bool failsWithNaN)
{
    const double failure = failsWithNaN ? std::numeric_limits<double>::quiet_NaN() : 0;
    if (text.containsChar(','))
        return failure;
    xqString number = text;
    number.trimTrailingSpace();
    double value = 0;
    return number.toDouble(value) || number.isEmpty() ? value : failure;
}

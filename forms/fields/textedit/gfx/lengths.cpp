/*
 * Converts lengths between 16.16 points and the engine's measurements; the rectangle functions go
 * side by side through the scalar ones, so both round and limit alike.
 */
#include "forms/fields/textedit/gfx/lengths.h"

#include <algorithm>
#include <cmath>

xqMeasurement MeasurementFromFixed(Fixed points)
{
    return xqMeasurement::of(points / double{fixedOne}, MeasureUnit::point);
}

Fixed MeasurementToFixed(const xqMeasurement& length)
{
    constexpr double longest = INT32_MAX;
    // Rounds to the nearest 1/65536 of a point, so 0.5 becomes 32768. The clamp has to come before
    // the cast, because casting a double that is out of range is undefined.
    const double value = std::round(length.toUnits(MeasureUnit::point) * fixedOne);
    return static_cast<Fixed>(std::clamp(value, -longest, longest));
}

xqMeasureRect MeasureRectFromFixed(const FixedRect& rect)
{
    return {MeasurementFromFixed(rect.left), MeasurementFromFixed(rect.top),
        MeasurementFromFixed(rect.right), MeasurementFromFixed(rect.bottom)};
}

FixedRect MeasureRectToFixed(const xqMeasureRect& rect)
{
    return {MeasurementToFixed(rect.x0()), MeasurementToFixed(rect.y0()),
        MeasurementToFixed(rect.x1()), MeasurementToFixed(rect.y1())};
}

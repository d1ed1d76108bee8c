/*
 * Converts lengths between floats and whole-number measurements, and moves points and rectangles
 * between a line and the space around it. Both directions of length conversion stop at the same
 * limit, and the rectangles go corner by corner through the point functions.
 */
#include "forms/engine/text/display/line/points.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr std::int64_t farthest = 1'000'000'000'000;

}

xqMeasurement PointsToMeasurement(float points)
{
    // NaN has to go first, as the clamp would let it through. The clamp in turn must precede
    // llround(), which has no defined result for infinity. Halves go away from zero: -1.0625 gives
    // -1063.
    const double steps = std::isnan(points) ? 0 : static_cast<double>(points) * 1000;
    return {MeasureUnit::inch, std::llround(std::clamp<double>(steps, -farthest, farthest))};
}

xqMeasurement PointsToMeasurementUp(float points)
{
    const xqMeasurement nearest = PointsToMeasurement(points);
    return {MeasureUnit::inch, nearest.getValue() + (MeasurementToPoints(nearest) < points)};
}

float MeasurementToPoints(const xqMeasurement& length)
{
    return static_cast<float>(static_cast<double>(ToMillipoints(length)) / 1000);
}

const float& GetZeroPoints()
{
    static constexpr float zero = 0;
    return zero;
}

std::int64_t ToMillipoints(const xqMeasurement& length)
{
    return std::clamp(length.getValueIn(MeasureUnit::point), -farthest, farthest);
}

xqMeasurePoint ToFramePoint(const xqMeasurePoint& origin, bool rotated, const xqMeasurePoint& point)
{
    return rotated ? xqMeasurePoint{origin.x - point.y, origin.y + point.x} : origin + point;
}

xqMeasurePoint FromFramePoint(
    const xqMeasurePoint& origin, bool rotated, const xqMeasurePoint& point)
{
    // Undoes ToFramePoint(). With the origin (10, 20), the point (5, 3) becomes (3 - 20, 10 - 5) =
    // (-17, 5).
    return rotated ? xqMeasurePoint{point.y - origin.y, origin.x - point.x} : point - origin;
}

xqMeasureRect ToFrameRect(const xqMeasurePoint& origin, bool rotated, const xqMeasureRect& rect)
{
    return {ToFramePoint(origin, rotated, rect.getTopLeft()),
        ToFramePoint(origin, rotated, rect.getBottomRight())};
}

xqMeasureRect FromFrameRect(const xqMeasurePoint& origin, bool rotated, const xqMeasureRect& rect)
{
    return {FromFramePoint(origin, rotated, rect.getTopLeft()),
        FromFramePoint(origin, rotated, rect.getBottomRight())};
}

#pragma once

#include "forms/engine/base/geometry.h"

// Inside a line lengths are floats in points, and x runs along the line.

// To the nearest thousandth of a point. What is no number gives 0, and what is beyond a billion
// points stops there, so that sums of lengths can't overflow.
xqMeasurement PointsToMeasurement(float points);
xqMeasurement PointsToMeasurementUp(float points); // never less than the points
float MeasurementToPoints(const xqMeasurement& length);
const float& GetZeroPoints();

// Lines and their metrics keep whole thousandths of a point.
constexpr xqMeasurement FromMillipoints(std::int64_t length)
{
    return {MeasureUnit::point, length};
}
std::int64_t ToMillipoints(const xqMeasurement& length); // with the same limit

// Between a line, or the lines of a frame, and the space in which it stands at `origin`. Rotated
// lines run downwards, and follow each other to the left.
xqMeasurePoint ToFramePoint(
    const xqMeasurePoint& origin, bool rotated, const xqMeasurePoint& point);
xqMeasurePoint FromFramePoint(
    const xqMeasurePoint& origin, bool rotated, const xqMeasurePoint& point);
xqMeasureRect ToFrameRect(const xqMeasurePoint& origin, bool rotated, const xqMeasureRect& rect);
xqMeasureRect FromFrameRect(const xqMeasurePoint& origin, bool rotated, const xqMeasureRect& rect);

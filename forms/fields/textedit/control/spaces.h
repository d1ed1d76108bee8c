#pragma once

#include "forms/util/values/geometry.h"

#include <algorithm>

// Between page space, text space and the device.

// Sums of lengths from files end at the largest number there is.
inline Fixed Sum(std::int64_t a, std::int64_t b)
{
    return static_cast<Fixed>(std::clamp<std::int64_t>(a + b, -INT32_MAX, INT32_MAX));
}

inline Fixed Difference(std::int64_t a, std::int64_t b)
{
    return Sum(a, -b);
}

inline DevicePoint ClampPointToRect(DevicePoint point, const DeviceRect& rect)
{
    return {std::clamp(point.x, rect.left, rect.right), std::clamp(point.y, rect.top, rect.bottom)};
}

// 0, 90, 180 or 270; 0 for what is no quarter turn.
inline std::int16_t ToRightAngle(int degrees)
{
    return static_cast<std::int16_t>(degrees % 90 == 0 ? (degrees % 360 + 360) % 360 : 0);
}

/*
 * Does arithmetic on device rectangles that include their left and top edges but not the right and
 * bottom ones, so two that share an edge don't meet. An empty rectangle has no single form:
 * intersection may return crossed edges, and isEmpty has to be asked.
 */
#pragma once

#include "pellumo/api/types.h"

#include <algorithm>

namespace pellumo::graphics {

/* Only 2^30, so that it can be moved by up to 2^30 - 1 without overflow. */
inline constexpr DeviceRect everywhere{-(1 << 30), -(1 << 30), 1 << 30, 1 << 30};

inline DeviceRect moved(const DeviceRect& rect, std::int32_t dx, std::int32_t dy)
{
    return {rect.left + dx, rect.top + dy, rect.right + dx, rect.bottom + dy};
}

inline bool isEmpty(const DeviceRect& rect)
{
    return rect.left >= rect.right || rect.top >= rect.bottom;
}

inline DeviceRect intersection(const DeviceRect& one, const DeviceRect& other)
{
    return {std::max(one.left, other.left), std::max(one.top, other.top),
        std::min(one.right, other.right), std::min(one.bottom, other.bottom)};
}

inline bool meet(const DeviceRect& one, const DeviceRect& other)
{
    return !isEmpty(intersection(one, other));
}

/* An empty rectangle counts with its edges, too: {0, 0, 0, 0} stretches the result to the origin. */
inline DeviceRect enclosing(const DeviceRect& one, const DeviceRect& other)
{
    return {std::min(one.left, other.left), std::min(one.top, other.top),
        std::max(one.right, other.right), std::max(one.bottom, other.bottom)};
}

inline bool contains(const DeviceRect& rect, const DeviceRect& inner)
{
    return intersection(rect, inner) == inner;
}

inline bool contains(const DeviceRect& rect, std::int32_t x, std::int32_t y)
{
    return x >= rect.left && x < rect.right && y >= rect.top && y < rect.bottom;
}

}

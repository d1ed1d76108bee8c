/*
 * Does the arithmetic on device rectangles and fixed numbers. Device rectangles have their top at
 * the smaller number and page rectangles at the larger, so a conversion either keeps the order of
 * the edges or swaps them. Integer conversion and addition of fixed numbers stop at the ends of
 * the 32-bit range, while insetting and offsetting are plain `int` sums. Mapping through a matrix
 * is left to the host.
 */
#include "forms/util/values/geometry.h"

#include "pellumo/api/pelu_support.h"

#include <algorithm>
#include <cstdint>

DeviceRect InsetIntRect(const DeviceRect& rect, int dx, int dy)
{
    return {rect.left + dx, rect.top + dy, rect.right - dx, rect.bottom - dy};
}

DeviceRect OffsetIntRect(const DeviceRect& rect, int dx, int dy)
{
    return {rect.left + dx, rect.top + dy, rect.right + dx, rect.bottom + dy};
}

bool IntersectIntRects(const DeviceRect& a, const DeviceRect& b, DeviceRect* intersection)
{
    DeviceRect common;
    // The left edge is held within `b`, and the right edge is then kept from falling below it. For
    // 0 to 10 and 20 to 30, left becomes 20 and right max(10, 20) = 20, which is an empty result
    // on the edge of `b`.
    common.left = std::min(std::max(a.left, b.left), b.right);
    common.top = std::min(std::max(a.top, b.top), b.bottom);
    common.right = std::max(std::min(a.right, b.right), common.left);
    common.bottom = std::max(std::min(a.bottom, b.bottom), common.top);
    if (intersection)
        *intersection = common;
    return common.right > common.left && common.bottom > common.top;
}

// An empty rectangle still counts with its corners: {0, 0, 0, 0} and {5, 5, 9, 9} give {0, 0, 9,
// 9}.
DeviceRect UnionIntRects(const DeviceRect& a, const DeviceRect& b)
{
    return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right),
        std::max(a.bottom, b.bottom)};
}

bool PointInIntRect(int x, int y, const DeviceRect& rect)
{
    // Of two rectangles that meet at x = 10, only the one that starts there has the point, so
    // neighbours never both claim it.
    return x >= rect.left && x < rect.right && y >= rect.top && y < rect.bottom;
}

bool PointInIntRectInclusive(const DeviceRect& rect, int x, int y)
{
    return x >= rect.left && x <= rect.right && y >= rect.top && y <= rect.bottom;
}

bool IntRectInside(const DeviceRect& a, const DeviceRect& b)
{
    // Shared edges are allowed, so a rectangle is inside itself.
    return a.left >= b.left && a.top >= b.top && a.right <= b.right && a.bottom <= b.bottom;
}

Fixed IntToFixed(std::int64_t value)
{
    // 32767 is the largest whole number that fits, as 32768 * 65536 is already 2^31. -32768 takes
    // the first branch, where INT32_MIN is its exact value.
    return value < -32767 ? INT32_MIN
        : value > 32767   ? INT32_MAX
                          : static_cast<Fixed>(value * fixedOne);
}

FixedRect IntRectToFixed(const DeviceRect& rect)
{
    return {IntToFixed(rect.left), IntToFixed(rect.top), IntToFixed(rect.right),
        IntToFixed(rect.bottom)};
}

FixedRect IntRectToFixedRect(const DeviceRect& rect)
{
    FixedRect fixed = IntRectToFixed(rect);
    // Only the names of the edges change and no y is negated: top 1 and bottom 2 become top 2.0
    // and bottom 1.0.
    std::swap(fixed.top, fixed.bottom);
    return fixed;
}

DeviceRect FixedRectToInt(const FixedRect& rect)
{
    // The shift rounds towards negative infinity, so -0.5 becomes -1 and 10.5 becomes 10. Top and
    // bottom are not swapped here.
    return {rect.left >> 16, rect.top >> 16, rect.right >> 16, rect.bottom >> 16};
}

Fixed AddFixed(Fixed a, Fixed b)
{
    // The sum is made in 64 bits, where two fixed numbers can't overflow, and is clamped
    // afterwards.
    return static_cast<Fixed>(std::clamp<std::int64_t>(std::int64_t{a} + b, INT32_MIN, INT32_MAX));
}

FixedRect Mapped(const FixedRect& rect, const FixedMatrix& matrix)
{
    FixedRect result;
    PeluSupport.transformRect(&result, &matrix, &rect);
    return result;
}

FixedPoint Mapped(FixedPoint point, const FixedMatrix& matrix)
{
    FixedPoint result;
    PeluSupport.transformPoint(&result, &matrix, &point);
    return result;
}

FixedRect UprightInsets(const FixedRect& insets, int rotation)
{
    // Relies on the member order left, top, right, bottom. Insets {1, 2, 3, 4} become {4, 1, 2, 3}
    // at 90 degrees, {3, 4, 1, 2} at 180 and {2, 3, 4, 1} at 270.
    const auto [left, top, right, bottom] = insets;
    switch (rotation) {
    case 90:
        return {bottom, left, top, right};
    case 180:
        return {right, bottom, left, top};
    case 270:
        return {top, right, bottom, left};
    // 0 comes here, and so does any other angle: -90 or 450 is not brought into range first.
    default:
        return insets;
    }
}

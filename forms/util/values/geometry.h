#pragma once

#include "pellumo/api/types.h"

// Rectangles in device pixels, whose top is the smaller number.

DeviceRect InsetIntRect(const DeviceRect& rect, int dx, int dy);
DeviceRect OffsetIntRect(const DeviceRect& rect, int dx, int dy);
// Whether they have anything in common. The intersection, which may be null, is set in any case; it
// is never inside out.
bool IntersectIntRects(
    const DeviceRect& a, const DeviceRect& b, DeviceRect* intersection = nullptr);
DeviceRect UnionIntRects(const DeviceRect& a, const DeviceRect& b);
bool PointInIntRect(int x, int y, const DeviceRect& rect); // without the right and bottom edges
bool PointInIntRectInclusive(const DeviceRect& rect, int x, int y);
bool IntRectInside(const DeviceRect& a, const DeviceRect& b); // a within b

Fixed IntToFixed(std::int64_t value); // the largest there is of the right sign for what doesn't fit
FixedRect IntRectToFixed(const DeviceRect& rect);
// The same with the larger number as the top, as in page space.
FixedRect IntRectToFixedRect(const DeviceRect& rect);
DeviceRect FixedRectToInt(const FixedRect& rect); // rounded down

Fixed AddFixed(Fixed a, Fixed b); // the largest there is of the right sign for what doesn't fit
// The box around it, with the larger y as its top.
FixedRect Mapped(const FixedRect& rect, const FixedMatrix& matrix);
FixedPoint Mapped(FixedPoint point, const FixedMatrix& matrix);
// The insets of a widget as its text sees them, which is turned by 0, 90, 180 or 270 degrees.
FixedRect UprightInsets(const FixedRect& insets, int rotation);

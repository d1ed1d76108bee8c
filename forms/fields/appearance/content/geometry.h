#pragma once

#include "pellumo/api/types.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>

// Rectangles and matrices of page space.

// At most the largest number there is: files may have sides that are further apart.
inline Fixed distanceBetween(Fixed a, Fixed b)
{
    const std::int64_t distance = std::abs(std::int64_t{a} - b);
    return static_cast<Fixed>(std::min<std::int64_t>(distance, INT32_MAX));
}
inline Fixed widthOf(const FixedRect& rect)
{
    return distanceBetween(rect.right, rect.left);
}
inline Fixed heightOf(const FixedRect& rect)
{
    return distanceBetween(rect.top, rect.bottom);
}

void InsetFixedRect(FixedRect& rect, Fixed dx, Fixed dy);
// Whether they meet, be it at an edge. The result is inside out when they don't.
bool IntersectFixedRect(FixedRect& result, const FixedRect& a, const FixedRect& b);
// Moves the rectangle into the container: to its top and left edges when it is too large. Whether
// it lies inside then. The result may be null.
bool FitRectInside(FixedRect* result, const FixedRect& container, const FixedRect& rect);

// What the matrix does happens first, then the change.
void ScaleFixedMatrix(FixedMatrix& matrix, Fixed sx, Fixed sy);
void TranslateFixedMatrix(FixedMatrix& matrix, Fixed dx, Fixed dy);
void RotateFixedMatrix(FixedMatrix& matrix, int degrees); // counter-clockwise

// Where the form lies when it is drawn; an empty rectangle when that can't be read.
FixedRect GetFormXObjectBounds(CosObj form);

#pragma once

#include "pellumo/api/types.h"

#include <cstdlib>

// Rectangles and matrices of page space.

inline Fixed widthOf(const FixedRect& rect)
{
    return std::abs(rect.right - rect.left);
}
inline Fixed heightOf(const FixedRect& rect)
{
    return std::abs(rect.top - rect.bottom);
}

void InsetFixedRect(FixedRect& rect, Fixed dx, Fixed dy);

// What the matrix does happens first, then the change.
void TranslateFixedMatrix(FixedMatrix& matrix, Fixed dx, Fixed dy);
void RotateFixedMatrix(FixedMatrix& matrix, int degrees); // counter-clockwise

// Where the form lies when it is drawn; an empty rectangle when that can't be read.
FixedRect GetFormXObjectBounds(CosObj form);

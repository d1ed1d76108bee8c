/*
 * Does the fixed-point arithmetic for rectangles and matrices in page space, where y grows upwards
 * and top is therefore the larger number. The functions change their arguments in place or fill a
 * result and keep no state. The matrix functions append their change to what the matrix already
 * does, so the order of calls matters.
 */
#include "forms/fields/appearance/content/geometry.h"

#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>
#include <cmath>
#include <numbers>

// Negative distances enlarge the rectangle.
void InsetFixedRect(FixedRect& rect, Fixed dx, Fixed dy)
{
    rect.left += dx;
    rect.right -= dx;
    rect.top -= dy;
    rect.bottom += dy;
}

bool IntersectFixedRect(FixedRect& result, const FixedRect& a, const FixedRect& b)
{
    // All four sides are computed before the result is assigned, so it may be one of the inputs,
    // as in visibleBounds. Sides of 0 to 10 and 11 to 21 give left 11 and right 10, which the test
    // below reports as not meeting.
    result = {std::max(a.left, b.left), std::min(a.top, b.top), std::min(a.right, b.right),
        std::max(a.bottom, b.bottom)};
    return result.left <= result.right && result.bottom <= result.top;
}

bool FitRectInside(FixedRect* result, const FixedRect& container, const FixedRect& rect)
{
    FixedRect moved = rect;
    // One edge per direction is corrected, so a rectangle larger than the container still sticks
    // out on the other side. In a container from 0 to 100, one from 50 to 250 moves down by 150 to
    // -100 to 100, and the final comparison returns false.
    const Fixed dy = rect.top > container.top ? container.top - rect.top
        : rect.bottom < container.bottom      ? container.bottom - rect.bottom
                                              : 0;
    const Fixed dx = rect.left < container.left ? container.left - rect.left
        : rect.right > container.right          ? container.right - rect.right
                                                : 0;
    moved.top += dy;
    moved.bottom += dy;
    moved.left += dx;
    moved.right += dx;
    if (result)
        *result = moved;
    return moved.left >= container.left && moved.right <= container.right
        && moved.bottom >= container.bottom && moved.top <= container.top;
}

void ScaleFixedMatrix(FixedMatrix& matrix, Fixed sx, Fixed sy)
{
    // The new x is a*x + c*y + h, so these three scale it, and b, d and v do the same for y.
    // Scaling the offsets too is what puts the change after the matrix.
    for (Fixed* x : {&matrix.a, &matrix.c, &matrix.h})
        *x = PeluSupport.fixedMultiply(*x, sx);
    for (Fixed* y : {&matrix.b, &matrix.d, &matrix.v})
        *y = PeluSupport.fixedMultiply(*y, sy);
}

void TranslateFixedMatrix(FixedMatrix& matrix, Fixed dx, Fixed dy)
{
    matrix.h += dx;
    matrix.v += dy;
}

void RotateFixedMatrix(FixedMatrix& matrix, int degrees)
{
    const double angle = degrees * std::numbers::pi / 180;
    const Fixed cosine = PeluSupport.floatToFixed(std::cos(angle));
    const Fixed sine = PeluSupport.floatToFixed(std::sin(angle));
    // For 90 degrees this is 0 1 -1 0, which takes the point (1, 0) to (0, 1).
    const FixedMatrix rotation{cosine, sine, -sine, cosine, 0, 0};
    PeluSupport.concatMatrix(&matrix, &rotation, &matrix);
}

FixedRect GetFormXObjectBounds(CosObj form)
{
    FixedRect bounds;
    // An error from a damaged entry is caught here, so callers needn't guard the call.
    const std::int32_t error = tryHost([&] {
        const FixedRect box = GetRectEntry(form, "BBox"_atom);
        const FixedMatrix matrix = GetMatrixEntry(form, "Matrix"_atom);
        PeluSupport.transformRect(&bounds, &matrix, &box);
    });
    return error ? FixedRect{} : bounds;
}

/*
 * Moves, turns and measures rectangles and matrices in fixed-point numbers, changing the caller's
 * object in place except for the bounds of a form.
 */
#include "forms/appearance/geometry.h"

#include "forms/host/host_calls.h"
#include "forms/util/pdf_objects.h"
#include "pellumo/api/pelu_support.h"

#include <cmath>
#include <numbers>

void InsetFixedRect(FixedRect& rect, Fixed dx, Fixed dy)
{
    // Top is the larger y, so positive amounts shrink the rectangle and negative ones widen it.
    rect.left += dx;
    rect.right -= dx;
    rect.top -= dy;
    rect.bottom += dy;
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
    // For 90 degrees this is {0, 1, -1, 0}, which takes the point (1, 0) to (0, 1).
    const FixedMatrix rotation{cosine, sine, -sine, cosine, 0, 0};
    PeluSupport.concatMatrix(&matrix, &rotation, &matrix);
}

FixedRect GetFormXObjectBounds(CosObj form)
{
    FixedRect bounds;
    const std::int32_t error = tryHost([&] {
        const FixedRect box = GetRectEntry(form, "BBox"_atom);
        const FixedMatrix matrix = GetMatrixEntry(form, "Matrix"_atom);
        PeluSupport.transformRect(&bounds, &matrix, &box);
    });
    // After an error the bounds may never have been set, so they aren't used.
    return error ? FixedRect{} : bounds;
}

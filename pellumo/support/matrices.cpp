/*
 * Combines, inverts and applies matrices of fixed-point numbers. Values are widened to double but
 * keep their fixed-point scale, pass through apply, and are rounded when the result is stored.
 */
#include "pellumo/support/support.h"

#include <algorithm>

namespace pellumo {
namespace {

constexpr double one = fixedOne;

struct Point {
    double x = 0;
    double y = 0;
};

// Computed in double precision and rounded once, at the end.
Point apply(const FixedMatrix& m, Point p)
{
    // Dividing the coefficients by one keeps each product in the scale of the point; h and v have
    // that scale already.
    return {m.a / one * p.x + m.c / one * p.y + m.h, m.b / one * p.x + m.d / one * p.y + m.v};
}

Fixed rounded(double value)
{
    return support::floatToFixed(value / one);
}

}

namespace support {

void concatMatrix(FixedMatrix* result, const FixedMatrix* first, const FixedMatrix* second)
{
    // The axes of second are directions, so they must not be shifted by h and v; its origin is a
    // point and takes the full matrix. The result applies second first and then first.
    const FixedMatrix direction{first->a, first->b, first->c, first->d, 0, 0};
    const Point x = apply(direction, {double(second->a), double(second->b)});
    const Point y = apply(direction, {double(second->c), double(second->d)});
    const Point origin = apply(*first, {double(second->h), double(second->v)});
    *result = {rounded(x.x), rounded(x.y), rounded(y.x), rounded(y.y), rounded(origin.x),
        rounded(origin.y)};
}

bool invertMatrix(FixedMatrix* result, const FixedMatrix* matrix)
{
    const auto [a, b, c, d, h, v] = *matrix;
    const double determinant = double(a) * d - double(b) * c;
    if (determinant == 0)
        return false;
    // The determinant carries the scale twice. With a = d = 2.0 and b = c = 0 it is 4 * one * one,
    // so the factor is 0.25 and a becomes 0.5.
    const double scale = one * one / determinant;
    *result = {rounded(d * scale), rounded(b * -scale), rounded(c * -scale), rounded(a * scale),
        rounded((double(c) * v - double(d) * h) / determinant * one),
        rounded((double(b) * h - double(a) * v) / determinant * one)};
    return true;
}

void transformPoint(FixedPoint* result, const FixedMatrix* matrix, const FixedPoint* point)
{
    const Point moved = apply(*matrix, {double(point->x), double(point->y)});
    *result = {rounded(moved.x), rounded(moved.y)};
}

void transformRect(FixedRect* result, const FixedMatrix* matrix, const FixedRect* rect)
{
    // Rotation can make any corner the outermost one, so all four are moved and the smallest
    // upright rectangle around them is taken. Top is the larger y.
    const FixedPoint corners[] = {{rect->left, rect->top}, {rect->right, rect->top},
        {rect->left, rect->bottom}, {rect->right, rect->bottom}};
    FixedPoint moved[4];
    for (int i = 0; i < 4; ++i)
        transformPoint(&moved[i], matrix, &corners[i]);
    const auto [left, right] = std::minmax({moved[0].x, moved[1].x, moved[2].x, moved[3].x});
    const auto [bottom, top] = std::minmax({moved[0].y, moved[1].y, moved[2].y, moved[3].y});
    *result = {left, top, right, bottom};
}

}

}

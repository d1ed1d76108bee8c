#pragma once

#include "pellumo/api/types.h"

#include <algorithm>
#include <limits>

// Page geometry in double precision, for what is summed up over a whole page.

namespace pellumo::content {

struct Point {
    double x = 0, y = 0;
};

// x' = a x + c y + h, y' = b x + d y + v
struct Matrix {
    double a = 1, b = 0, c = 0, d = 1, h = 0, v = 0;
    friend bool operator==(const Matrix&, const Matrix&) = default;

    Point apply(Point point) const
    {
        return {a * point.x + c * point.y + h, b * point.x + d * point.y + v};
    }
};

// Applies `first`, then `second`.
inline Matrix operator*(const Matrix& first, const Matrix& second)
{
    return {first.a * second.a + first.b * second.c, first.a * second.b + first.b * second.d,
        first.c * second.a + first.d * second.c, first.c * second.b + first.d * second.d,
        first.h * second.a + first.v * second.c + second.h,
        first.h * second.b + first.v * second.d + second.v};
}

// Starts inside out, so that it grows to whatever is added.
struct Box {
    static constexpr double far = 32000; // as far as 16.16 numbers reach
    static constexpr double farther = 1e9; // than what a page is drawn with, before it is scaled
    double left = farther, bottom = farther, right = -farther, top = -farther;

    static Box everything() { return {-far, -far, far, far}; }

    bool isEmpty() const { return left > right || bottom > top; }

    void add(Point point)
    {
        left = std::min(left, point.x);
        right = std::max(right, point.x);
        bottom = std::min(bottom, point.y);
        top = std::max(top, point.y);
    }

    void add(const Box& other)
    {
        if (other.isEmpty())
            return;
        add(Point{other.left, other.bottom});
        add(Point{other.right, other.top});
    }

    void limitTo(const Box& other)
    {
        left = std::max(left, other.left);
        right = std::min(right, other.right);
        bottom = std::max(bottom, other.bottom);
        top = std::min(top, other.top);
    }

    Box transformed(const Matrix& matrix) const
    {
        Box result;
        for (const Point corner :
            {Point{left, bottom}, Point{left, top}, Point{right, bottom}, Point{right, top}})
            result.add(matrix.apply(corner));
        return result;
    }

    FixedRect toFixed() const
    {
        const auto fixed = [](double value) {
            return static_cast<Fixed>(std::clamp(value, -far, far) * fixedOne);
        };
        return {fixed(left), fixed(top), fixed(right), fixed(bottom)};
    }

    static Box fromFixed(const FixedRect& rect)
    {
        return {
            toDouble(rect.left), toDouble(rect.bottom), toDouble(rect.right), toDouble(rect.top)};
    }

    static double toDouble(Fixed value) { return static_cast<double>(value) / fixedOne; }
};

inline Matrix matrixFromFixed(const FixedMatrix& matrix)
{
    return {Box::toDouble(matrix.a), Box::toDouble(matrix.b), Box::toDouble(matrix.c),
        Box::toDouble(matrix.d), Box::toDouble(matrix.h), Box::toDouble(matrix.v)};
}

}

#pragma once

#include "forms/engine/base/measurement.h"

#include <cstdint>

// Places on a page: x grows to the right and y downwards.
struct xqMeasurePoint {
    xqMeasurement x;
    xqMeasurement y;

    friend bool operator==(const xqMeasurePoint&, const xqMeasurePoint&) = default;
    xqMeasurePoint& operator+=(const xqMeasurePoint& other);
    xqMeasurePoint& operator-=(const xqMeasurePoint& other);
    friend xqMeasurePoint operator+(xqMeasurePoint a, const xqMeasurePoint& b) { return a += b; }
    friend xqMeasurePoint operator-(xqMeasurePoint a, const xqMeasurePoint& b) { return a -= b; }
};

// A turn from 0 to 360 degrees, in thousandths, counter-clockwise on the page. A full turn isn't 0.
// Angles outside raise EngineError::invalidAngle.
class xqAngle {
public:
    constexpr xqAngle() = default;
    explicit xqAngle(double degrees);

    double getDegreesFraction() const { return static_cast<double>(thousandths_) / 1000; }
    std::int32_t getDegrees() const
    {
        return static_cast<std::int32_t>((thousandths_ + 500) / 1000);
    }

    friend auto operator<=>(xqAngle, xqAngle) = default;
    xqAngle& operator+=(xqAngle other); // less a full turn when it is more than one
    xqAngle& operator-=(xqAngle other); // and a full turn when it is less than 0
    friend xqAngle operator+(xqAngle a, xqAngle b) { return a += b; }
    friend xqAngle operator-(xqAngle a, xqAngle b) { return a -= b; }

private:
    std::uint64_t thousandths_ = 0;
};

// Quarter turns are exact; other results are in inches. Less than half a degree turns nothing.
xqMeasurePoint RotatePoint(
    const xqMeasurePoint& point, const xqMeasurePoint& centre, xqAngle angle);

// A box on the page. Edges are sorted whenever they are set, and each keeps its own unit.
class xqMeasureRect {
public:
    xqMeasureRect() = default;
    xqMeasureRect(const xqMeasurement& xa, const xqMeasurement& ya, const xqMeasurement& xb,
        const xqMeasurement& yb);
    xqMeasureRect(const xqMeasurePoint& a, const xqMeasurePoint& b)
        : xqMeasureRect(a.x, a.y, b.x, b.y)
    {
    }

    const xqMeasurement& x0() const { return x0_; }
    const xqMeasurement& y0() const { return y0_; }
    const xqMeasurement& x1() const { return x1_; }
    const xqMeasurement& y1() const { return y1_; }
    xqMeasurePoint getTopLeft() const { return {x0_, y0_}; }
    xqMeasurePoint getTopRight() const { return {x1_, y0_}; }
    xqMeasurePoint getBottomLeft() const { return {x0_, y1_}; }
    xqMeasurePoint getBottomRight() const { return {x1_, y1_}; }
    xqMeasurement getWidth() const { return x1_ - x0_; }
    xqMeasurement getHeight() const { return y1_ - y0_; }

    void setHorizontalRange(xqMeasurement a, xqMeasurement b);
    void setVerticalRange(xqMeasurement a, xqMeasurement b);
    void setLeftAndWidth(const xqMeasurement& left, const xqMeasurement& width);
    void setTopAndHeight(const xqMeasurement& top, const xqMeasurement& height);
    void setTopLeft(const xqMeasurePoint& point);
    void setBottomRight(const xqMeasurePoint& point);
    // The other edge stays.
    void setWidth(const xqMeasurement& width, bool fromRight = false);
    void setHeight(const xqMeasurement& height, bool fromBottom = false);
    void convertTo(MeasureUnit unit);

    bool isEmpty() const { return x1_ <= x0_ || y1_ <= y0_; }
    bool containsPoint(const xqMeasurePoint& point) const;
    bool containsRect(const xqMeasureRect& other) const;
    // Boxes that only touch intersect and are apart.
    bool intersects(const xqMeasureRect& other) const;
    bool isApart(const xqMeasureRect& other) const;
    friend bool operator==(const xqMeasureRect&, const xqMeasureRect&) = default;

    void offset(const xqMeasurePoint& by);
    void offsetBack(const xqMeasurePoint& by);
    void unionWith(const xqMeasureRect& other); // empty boxes count like any other
    void intersect(const xqMeasureRect& other); // all 0 when there is a gap
    void rotate(const xqMeasurePoint& centre, xqAngle angle); // the box around it

private:
    xqMeasurement x0_;
    xqMeasurement y0_;
    xqMeasurement x1_;
    xqMeasurement y1_;
};

xqMeasureRect OffsetRect(xqMeasureRect rect, const xqMeasurePoint& by);
xqMeasureRect OffsetRectBack(xqMeasureRect rect, const xqMeasurePoint& by);
xqMeasureRect UnionRects(xqMeasureRect a, const xqMeasureRect& b);
xqMeasureRect IntersectRects(xqMeasureRect a, const xqMeasureRect& b);

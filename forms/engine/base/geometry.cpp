/*
 * Does the arithmetic of points, angles and boxes. The setters of a box all end in
 * setHorizontalRange or setVerticalRange, which sort the edges, and the tests and combining
 * methods rely on that order. RotatePoint turns a single point; a box is rotated by turning its
 * four corners that way and taking the box around them. The free functions for boxes change a copy
 * and leave their arguments alone.
 */
#include "forms/engine/base/geometry.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr std::uint64_t fullTurn = 360000;

void sort(xqMeasurement& a, xqMeasurement& b)
{
    if (b < a)
        std::swap(a, b);
}

}

xqMeasurePoint& xqMeasurePoint::operator+=(const xqMeasurePoint& other)
{
    x += other.x;
    y += other.y;
    return *this;
}

xqMeasurePoint& xqMeasurePoint::operator-=(const xqMeasurePoint& other)
{
    x -= other.x;
    y -= other.y;
    return *this;
}

xqAngle::xqAngle(double degrees)
{
    // Digits beyond the thousandths are cut off, not rounded: 12.3456 becomes 12345.
    const double thousandths = std::trunc(degrees * 1000);
    // Negated as a whole, so that NaN raises the error too. 360.0005 still passes, as it was cut
    // to 360000, but -0.0001 doesn't, because the sign is tested before the cut.
    if (!(degrees >= 0 && thousandths <= fullTurn))
        ThrowEngineError(EngineError::invalidAngle);
    thousandths_ = static_cast<std::uint64_t>(thousandths);
}

xqAngle& xqAngle::operator+=(xqAngle other)
{
    thousandths_ += other.thousandths_;
    // Neither part is more than a full turn, so taking off one is enough: 350 and 20 degrees give
    // 10, while 350 and 10 stay 360.
    if (thousandths_ > fullTurn)
        thousandths_ -= fullTurn;
    return *this;
}

xqAngle& xqAngle::operator-=(xqAngle other)
{
    // The value is unsigned, so the turn is added before subtracting: 10 less 20 degrees is 370 -
    // 20 = 350.
    if (thousandths_ < other.thousandths_)
        thousandths_ += fullTurn;
    thousandths_ -= other.thousandths_;
    return *this;
}

xqMeasurePoint RotatePoint(const xqMeasurePoint& point, const xqMeasurePoint& centre, xqAngle angle)
{
    constexpr auto unit = MeasureUnit::inch;
    // The whole degrees choose the case: 89.5 is rounded to 90 and takes the quarter turn.
    const std::int32_t degrees = angle.getDegrees();
    if (degrees == 0)
        return point;
    // Everything is brought to inches first, so that the raw values used in the default case share
    // one scale.
    const xqMeasurement cx(unit, centre.x.getValueIn(unit));
    const xqMeasurement cy(unit, centre.y.getValueIn(unit));
    const xqMeasurement right = xqMeasurement(unit, point.x.getValueIn(unit)) - cx;
    const xqMeasurement down = xqMeasurement(unit, point.y.getValueIn(unit)) - cy;
    switch (degrees) {
    case 90:
        // A point 2 to the right of the centre comes to lie 2 above it: right is 2 and down is 0,
        // which gives (cx, cy - 2).
        return {cx + down, cy - right};
    case 180:
        return {cx - right, cy - down};
    case 270:
        return {cx - down, cy + right};
    default: {
        // Here the fraction counts again: 45.25 degrees turn by 45.25, not by 45.
        const double radians = angle.getDegreesFraction() * 0.017453292519944444;
        const double cosine = std::cos(radians);
        const double sine = std::sin(radians);
        const auto dx = static_cast<double>(right.getValue());
        const auto dy = static_cast<double>(down.getValue());
        // With a cosine of 0 and a sine of 1, these two lines become the formulas of case 90.
        const auto x = static_cast<double>(cx.getValue()) + dx * cosine + dy * sine;
        const auto y = static_cast<double>(cy.getValue()) + dy * cosine - dx * sine;
        return {ScaleMeasurement({unit, 1}, x), ScaleMeasurement({unit, 1}, y)};
    }
    }
}

xqMeasureRect::xqMeasureRect(const xqMeasurement& xa, const xqMeasurement& ya,
    const xqMeasurement& xb, const xqMeasurement& yb)
{
    setHorizontalRange(xa, xb);
    setVerticalRange(ya, yb);
}

// Takes copies, because callers hand in the box's own edges and sorting swaps the parameters in
// place.
void xqMeasureRect::setHorizontalRange(xqMeasurement a, xqMeasurement b)
{
    sort(a, b);
    x0_ = a;
    x1_ = b;
}

void xqMeasureRect::setVerticalRange(xqMeasurement a, xqMeasurement b)
{
    sort(a, b);
    y0_ = a;
    y1_ = b;
}

void xqMeasureRect::setLeftAndWidth(const xqMeasurement& left, const xqMeasurement& width)
{
    setHorizontalRange(left, left + width);
}

void xqMeasureRect::setTopAndHeight(const xqMeasurement& top, const xqMeasurement& height)
{
    setVerticalRange(top, top + height);
}

// A point beyond the opposite edge makes that edge the near one: with y from 2 to 5, a top of 8
// gives 5 to 8.
void xqMeasureRect::setTopLeft(const xqMeasurePoint& point)
{
    setVerticalRange(point.y, y1_);
    setHorizontalRange(point.x, x1_);
}

void xqMeasureRect::setBottomRight(const xqMeasurePoint& point)
{
    setVerticalRange(y0_, point.y);
    setHorizontalRange(x0_, point.x);
}

// A negative width reaches to the other side of the edge that stays: with x0 at 4, a width of -3
// gives 1 to 4.
void xqMeasureRect::setWidth(const xqMeasurement& width, bool fromRight)
{
    if (fromRight)
        setHorizontalRange(x1_ - width, x1_);
    else
        setHorizontalRange(x0_, x0_ + width);
}

void xqMeasureRect::setHeight(const xqMeasurement& height, bool fromBottom)
{
    if (fromBottom)
        setVerticalRange(y1_ - height, y1_);
    else
        setVerticalRange(y0_, y0_ + height);
}

void xqMeasureRect::convertTo(MeasureUnit unit)
{
    for (xqMeasurement* edge : {&x0_, &y0_, &x1_, &y1_})
        edge->convertTo(unit);
}

bool xqMeasureRect::containsPoint(const xqMeasurePoint& point) const
{
    return x0_ <= point.x && x1_ >= point.x && y0_ <= point.y && y1_ >= point.y;
}

bool xqMeasureRect::containsRect(const xqMeasureRect& other) const
{
    // Two corners are enough, because the edges of the other box are sorted.
    return containsPoint(other.getTopLeft()) && containsPoint(other.getBottomRight());
}

bool xqMeasureRect::intersects(const xqMeasureRect& other) const
{
    return x0_ <= other.x1_ && x1_ >= other.x0_ && y0_ <= other.y1_ && y1_ >= other.y0_;
}

bool xqMeasureRect::isApart(const xqMeasureRect& other) const
{
    // A gap on one axis is enough here, whereas intersects needs both axes to meet.
    return x0_ >= other.x1_ || x1_ <= other.x0_ || y0_ >= other.y1_ || y1_ <= other.y0_;
}

void xqMeasureRect::offset(const xqMeasurePoint& by)
{
    x0_ += by.x;
    x1_ += by.x;
    y0_ += by.y;
    y1_ += by.y;
}

void xqMeasureRect::offsetBack(const xqMeasurePoint& by)
{
    x0_ -= by.x;
    x1_ -= by.x;
    y0_ -= by.y;
    y1_ -= by.y;
}

void xqMeasureRect::unionWith(const xqMeasureRect& other)
{
    x0_ = std::min(x0_, other.x0_);
    y0_ = std::min(y0_, other.y0_);
    x1_ = std::max(x1_, other.x1_);
    y1_ = std::max(y1_, other.y1_);
}

void xqMeasureRect::intersect(const xqMeasureRect& other)
{
    x0_ = std::max(x0_, other.x0_);
    y0_ = std::max(y0_, other.y0_);
    x1_ = std::min(x1_, other.x1_);
    y1_ = std::min(y1_, other.y1_);
    // Equal edges stay, so boxes that touch leave one without extent in its place: 0 to 2 and 2 to
    // 4 give 2 to 2.
    if (x0_ > x1_ || y0_ > y1_)
        *this = {};
}

// Turning back doesn't restore the box: a square of side 2 turned by 45 degrees gets a box of
// about 2.83, and turning that back gives one of 4.
void xqMeasureRect::rotate(const xqMeasurePoint& centre, xqAngle angle)
{
    if (angle.getDegrees() == 0)
        return;
    // A turned corner becomes a box without extent, so that unionWith can gather it.
    const auto turned = [&](const xqMeasurePoint& corner) {
        const xqMeasurePoint point = RotatePoint(corner, centre, angle);
        return xqMeasureRect(point, point);
    };
    // Starts from a turned corner, as the zeros of a default box would pull the result to the
    // origin.
    xqMeasureRect box = turned(getTopLeft());
    for (const xqMeasurePoint& corner : {getTopRight(), getBottomLeft(), getBottomRight()})
        box.unionWith(turned(corner));
    *this = box;
}

xqMeasureRect OffsetRect(xqMeasureRect rect, const xqMeasurePoint& by)
{
    rect.offset(by);
    return rect;
}

xqMeasureRect OffsetRectBack(xqMeasureRect rect, const xqMeasurePoint& by)
{
    rect.offsetBack(by);
    return rect;
}

xqMeasureRect UnionRects(xqMeasureRect a, const xqMeasureRect& b)
{
    a.unionWith(b);
    return a;
}

xqMeasureRect IntersectRects(xqMeasureRect a, const xqMeasureRect& b)
{
    a.intersect(b);
    return a;
}

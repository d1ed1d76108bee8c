/*
 * Turns shapes into the flat list of numbers that a path element of page contents takes. Each
 * segment appends its operator number and then its coordinates to the same vector, which
 * makeElement hands over whole. TraceInPDF brings the form's own measurements into points before
 * they enter a path.
 */
#include "forms/document/xfa_output/pdf/drawing/paths.h"

#include "forms/document/xfa_output/pdf/pdf_driver.h"

#include <algorithm>
#include <cmath>

namespace {

// Larger than any page, and so that a length from one end to the other is a number, too.
constexpr double furthest = 16383;

// With both ends cut, a length is at most 16383 + 16383 = 32766, so the subtraction in addRect
// can't overflow.
Fixed cut(double number)
{
    return PDFRDriverBase::toFixed(std::clamp(number, -furthest, furthest));
}

bool isNear(PDFPath::Point point)
{
    return std::abs(point.x) <= furthest && std::abs(point.y) <= furthest;
}

}

void PDFPath::add(std::int32_t kind, std::initializer_list<Point> points)
{
    words_.push_back(kind);
    for (const Point& point : points)
        words_.insert(words_.end(), {cut(point.x), cut(point.y)});
    // Kept uncut, so that the next segment is judged by where the path really was. There must be
    // at least one point.
    last_ = std::data(points)[points.size() - 1];
}

void PDFPath::lineTo(Point end)
{
    // Cutting the end of a line from (0, 10) to (20000, 10) leaves it level, while a slanted one
    // would change its angle.
    const bool isStraight = end.x == last_.x || end.y == last_.y;
    isDrawable_ = isDrawable_ && (isStraight || (isNear(last_) && isNear(end)));
    add(1, {end});
}

void PDFPath::curveTo(Point control1, Point control2, Point end)
{
    isDrawable_ = isDrawable_
        && std::ranges::all_of(std::initializer_list{last_, control1, control2, end}, isNear);
    add(2, {control1, control2, end});
}

void PDFPath::addRect(Point corner, Point opposite)
{
    // The size comes from the cut corners and may be negative: (10, 700) to (110, 650) gives 10,
    // 700, 100, -50.
    const Fixed x = cut(corner.x), y = cut(corner.y);
    words_.insert(words_.end(), {5, x, y, cut(opposite.x) - x, cut(opposite.y) - y});
}

HeldContent<ContentElement> PDFPath::makeElement(
    std::int32_t paintOperation, const FixedMatrix& matrix) const
{
    HeldContent<ContentElement> path{PDFEditWrite.newPath()};
    PDFEditWrite.setPathPaintOp(path.get(), paintOperation);
    PDFEditWrite.setPathData(path.get(), words_.data(), static_cast<std::int32_t>(words_.size()));
    if (matrix != FixedMatrix())
        PDFEditWrite.setElementMatrix(path.get(), &matrix);
    return path;
}

PDFPath::Point PlaceInPDF(const PDFRDriverBase& driver, const xqMeasurePoint& point)
{
    return {driver.toPoints(point.x), driver.flipY(driver.toPoints(point.y))};
}

PDFPath TraceInPDF(const PDFRDriverBase& driver, const XFAPath& path)
{
    PDFPath traced;
    for (const XFAPathPiece& piece : path) {
        const PDFPath::Point end = PlaceInPDF(driver, piece.end);
        switch (piece.kind) {
        case XFAPathPiece::Kind::move:
            traced.moveTo(end);
            break;
        case XFAPathPiece::Kind::line:
            traced.lineTo(end);
            break;
        case XFAPathPiece::Kind::curve:
            traced.curveTo(
                PlaceInPDF(driver, piece.control1), PlaceInPDF(driver, piece.control2), end);
            break;
        }
    }
    return traced;
}

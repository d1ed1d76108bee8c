/*
 * The drawing methods build a path in points from a shape or from the current box and hand it to
 * the painter, some of them through fillInBox. Arcs are traced on a true circle and travel with a
 * matrix, while rectangles come either straight from their corners or from an outline traced
 * beforehand. The answer is true even where an empty shape leaves nothing to paint.
 */
#include "forms/document/xfa_output/base/shapes/curves.h"
#include "forms/document/xfa_output/pdf/pdf_driver.h"
#include "forms/util/pdf/pdf_objects.h"

#include <cmath>

// The lines, arcs and rectangles of a form as paths of the page.

bool PDFRDriverBase::usesLineBevels() const
{
    constexpr std::int64_t firstWithPolygons = 26;
    return getOptions().targetVersion < firstWithPolygons;
}

bool PDFRDriverBase::strokeLine(const XFALineShape& line)
{
    setCurrentExtent(getBox());
    PDFPath path;
    path.moveTo(PlaceInPDF(*this, line.from));
    path.lineTo(PlaceInPDF(*this, line.to));
    painter.stroke(path, line.edge, {}, true);
    return true;
}

bool PDFRDriverBase::fillPolygon(std::span<const xqMeasurePoint> points, const XFAEdge& edge)
{
    // Two points enclose no area, so there is nothing to fill; that counts as done, not as a
    // failure.
    if (points.size() < 3 || !edge.isVisible())
        return true;
    PDFPath path;
    path.moveTo(PlaceInPDF(*this, points.front()));
    for (const xqMeasurePoint& point : points.subspan(1))
        path.lineTo(PlaceInPDF(*this, point));
    path.close();
    painter.fill(path, edge.colour.value_or(XFARGB()));
    return true;
}

// Arcs are parts of a circle, which a matrix stretches to the ellipse around its centre. So it does
// the line that is drawn along them, and the gradient inside.
namespace {

PDFPath traceArc(const XFAArcShape& arc, PDFPath::Point centre, double radius)
{
    // A sweep of 400 degrees is drawn as one turn from 0 to 360, so that no part of the circle is
    // traced twice.
    const bool isFull = arc.sweepAngle >= 360;
    const double start = isFull ? 0 : arc.startAngle;
    // The segments are made around (0, 0) and moved to the centre here. Their y is subtracted
    // because the page's goes upwards.
    const auto at = [&](BezierSegment::Point point) {
        return PDFPath::Point{centre.x + point.x, centre.y - point.y};
    };
    PDFPath path;
    bool isFirst = true;
    for (const BezierSegment& piece :
        ArcToBezierSegments(0, 0, radius, start, isFull ? 360 : start + arc.sweepAngle)) {
        // Just the first piece moves the pen. Another move would start a new part of the path, and
        // closing would then join the wrong ends.
        if (std::exchange(isFirst, false))
            path.moveTo(at(piece.start));
        path.curveTo(at(piece.control1), at(piece.control2), at(piece.end));
    }
    return path;
}

FixedMatrix stretchOf(const XFAArcShape& arc, PDFPath::Point centre)
{
    // The shift keeps the centre in place: with a scale of 2 and a centre at x = 100 it is 100 *
    // (1 - 2) = -100, so 100 stays at 200 - 100 = 100 and 110 moves to 120.
    const auto fixed = PDFRDriverBase::toFixed;
    const double x = arc.getScaleX(), y = arc.getScaleY();
    return {fixed(x), 0, 0, fixed(y), fixed(centre.x * (1 - x)), fixed(centre.y * (1 - y))};
}

bool isEmpty(const XFAArcShape& arc)
{
    return arc.sweepAngle == 0 || arc.getRadius() <= xqMeasurement();
}

}

bool PDFRDriverBase::fillArc(const XFAArcShape& arc, const XFAFillShape& fill)
{
    if (isEmpty(arc))
        return true;
    const double radius = toPoints(arc.getRadius());
    const auto centre = PlaceInPDF(*this, arc.centre);
    PDFPath path = traceArc(arc, centre, radius);
    // Joins the ends by a straight line, so a half circle is filled up to its chord. strokeArc
    // leaves the path open and draws no such line.
    path.close();
    painter.fill(path, fill,
        {{centre.x - radius, centre.y - radius}, {centre.x + radius, centre.y + radius}, radius},
        stretchOf(arc, centre));
    return true;
}

bool PDFRDriverBase::strokeArc(const XFAArcShape& arc)
{
    if (isEmpty(arc))
        return true;
    const auto centre = PlaceInPDF(*this, arc.centre);
    painter.stroke(
        traceArc(arc, centre, toPoints(arc.getRadius())), arc.edge, stretchOf(arc, centre));
    return true;
}

void PDFRDriverBase::fillInBox(const PDFPath& path, const XFAFillShape& fill)
{
    const XFADrawingBox& box = getBox();
    const auto leftTop = PlaceInPDF(*this, box.getOrigin());
    // The bottom has the smaller y on the page, hence the mixed corners below. The radius is half
    // the diagonal, which reaches from the middle to the corners: a box of 60 by 80 points gives
    // 100 / 2 = 50.
    const auto rightBottom = PlaceInPDF(*this, {box.x + box.width, box.y + box.height});
    painter.fill(path, fill,
        {{leftTop.x, rightBottom.y}, {rightBottom.x, leftTop.y},
            std::hypot(rightBottom.x - leftTop.x, rightBottom.y - leftTop.y) / 2});
}

bool PDFRDriverBase::fillSimpleRectangle(const XFAOutline&, const XFAFillShape& fill)
{
    const XFADrawingBox& box = getBox();
    PDFPath path;
    path.addRect(PlaceInPDF(*this, box.getOrigin()),
        PlaceInPDF(*this, {box.x + box.width, box.y + box.height}));
    fillInBox(path, fill);
    return true;
}

bool PDFRDriverBase::fillRectangle(const XFAOutline& outline, const XFAFillShape& fill)
{
    const XFADrawingBox& box = getBox();
    PDFPath path = TraceInPDF(
        *this, TraceXFAFill(outline, box.getOrigin(), {box.x + box.width, box.y + box.height}));
    path.close();
    fillInBox(path, fill);
    return true;
}

bool PDFRDriverBase::strokeSimpleRectangle(const XFAOutline& outline)
{
    const auto& [origin, width, height] = outline.plain;
    PDFPath path;
    path.addRect(
        PlaceInPDF(*this, origin), PlaceInPDF(*this, {origin.x + width, origin.y + height}));
    // The first edge stands for all four sides here; strokeRectangle is the one that looks at
    // each.
    painter.stroke(path, outline.edges.front());
    return true;
}

bool PDFRDriverBase::strokeRoundRectangle(const XFAOutline& outline)
{
    if (!outline.edges.front().isVisible())
        return strokeRectangle(outline); // its corners may be
    PDFPath path = TraceInPDF(*this, TraceXFARoundFrame(outline));
    path.close();
    XFAEdge edge = outline.edges.front();
    edge.cap = XFACap::butt;
    painter.stroke(path, edge);
    return true;
}

bool PDFRDriverBase::strokeRectangle(const XFAOutline& outline)
{
    using enum XFASide;
    // Each side is a path of its own, so that it can have its own colour, thickness and
    // visibility. With butt caps its line stops at the end point instead of jutting out.
    for (const XFASide side : {top, bottom, right, left}) {
        XFAOutlineEdge edge = outline.at(side);
        edge.cap = XFACap::butt;
        PDFPath path;
        path.moveTo(PlaceInPDF(*this, edge.start));
        path.lineTo(PlaceInPDF(*this, edge.end));
        painter.stroke(path, edge);
    }
    using enum XFACornerPlace;
    for (const XFACornerPlace place : {bottomLeft, bottomRight, topRight, topLeft}) {
        const XFAOutlineCorner& corner = outline.at(place);
        // A corner without a radius has no arc to stroke between its sides.
        if (corner.radius > xqMeasurement())
            painter.stroke(TraceInPDF(*this, TraceXFACorner(outline, place)),
                {.presence = corner.presence,
                    .thickness = corner.thickness,
                    .colour = corner.colour,
                    .stroke = corner.stroke});
    }
    return true;
}

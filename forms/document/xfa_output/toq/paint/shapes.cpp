/*
 * Draws the lines, polygons, arcs and rectangles of a form on the port. The drawing methods hand
 * paint a function that sets pen or fill, traces a path and strokes or fills it; shapes found too
 * small or hidden count as drawn and return true. Edges go through setPen, which also sets dash
 * and colour. Rectangles with rounded or differing sides go through trace, and arcs through
 * traceArc, which moves and may stretch the port's axes as well.
 */
#include "forms/document/xfa_output/base/shapes/curves.h"
#include "forms/document/xfa_output/base/shapes/paths.h"
#include "forms/document/xfa_output/toq/toq_driver.h"

#include <algorithm>
#include <cmath>

using Category = XFADeviceUnits::Category;

namespace {

TOQLineCap capOf(XFACap cap)
{
    switch (cap) {
    case XFACap::round:
        return TOQLineCap::round;
    case XFACap::square:
        return TOQLineCap::square;
    default:
        return TOQLineCap::butt;
    }
}

}

// Dash lengths count in line widths: 3 and 1 at width 2 become 6 and 2. A width of zero counts as
// 1, since the lengths would otherwise vanish. What follows the eighth length is dropped. An empty
// list is passed on too, so that the dash of the edge before doesn't stay.
void TOQDriver::setDash(XFAStroke stroke, float width)
{
    constexpr std::size_t most = 8;
    std::vector<float> lengths;
    for (const std::int32_t length : getLineStyles().find(stroke))
        if (lengths.size() < most)
            lengths.push_back(static_cast<float>(length) * (width > 0 ? width : 1));
    Toq().port.SetLineDash(port_, lengths.data(), lengths.size(), 0);
}

void TOQDriver::setPen(const XFAEdge& edge)
{
    const TOQPortInterface& port = Toq().port;
    const float width = lengthOf(edge.thickness, Category::lineThickness);
    port.SetStrokeAdjust(port_, true);
    port.SetLineWidth(port_, width);
    port.SetLineCap(port_, capOf(edge.cap));
    setDash(edge.stroke, width);
    setColour(edge.colour.value_or(XFARGB()), true);
}

bool TOQDriver::strokeLine(const XFALineShape& line)
{
    paint(TOQContent::lineArt, [&](const TOQPortInterface& port) {
        setPen(line.edge);
        const PathPoint from = at(line.from), to = at(line.to);
        port.NewPath(port_);
        port.MoveTo(port_, from.x, from.y);
        port.LineTo(port_, to.x, to.y);
        port.Stroke(port_);
    });
    return true;
}

bool TOQDriver::fillPolygon(std::span<const xqMeasurePoint> points, const XFAEdge& edge)
{
    if (points.size() < 3)
        return true;
    paint(TOQContent::lineArt, [&](const TOQPortInterface& port) {
        setColour(edge.colour.value_or(XFARGB()), true);
        port.NewPath(port_);
        for (const xqMeasurePoint& point : points) {
            const PathPoint own = at(point);
            (&point == points.data() ? port.MoveTo : port.LineTo)(port_, own.x, own.y);
        }
        port.Fill(port_);
    });
    return true;
}

// Arcs are parts of a circle, which the port stretches to the ellipse. So is the line that is drawn
// along them.
void TOQDriver::traceArc(const XFAArcShape& arc)
{
    const TOQPortInterface& port = Toq().port;
    // From 360 degrees on, the start angle is dropped and one turn is drawn, so a sweep of 400
    // doesn't cover its beginning twice.
    const bool isFull = arc.sweepAngle >= 360;
    const double start = isFull ? 0 : arc.startAngle;
    const PathPoint centre = at(arc.centre);
    // Moving before scaling keeps the centre out of the stretching. Both stay in force after the
    // return, so what the caller then paints has the centre of the arc as its zero.
    port.Translate(port_, centre.x, centre.y);
    if (arc.getScaleX() != 1 || arc.getScaleY() != 1)
        port.Scale(port_, static_cast<float>(arc.getScaleX()), static_cast<float>(arc.getScaleY()));
    port.NewPath(port_);
    bool isFirst = true;
    for (const BezierSegment& piece :
        ArcToBezierSegments(0, 0, units_.toHorizontal(arc.getRadius(), Category::arcDimensions),
            start, isFull ? 360 : start + arc.sweepAngle)) {
        const auto narrow = [](double value) { return static_cast<float>(value); };
        // Later pieces go on from where the last one ended; another MoveTo would break the outline
        // apart.
        if (std::exchange(isFirst, false))
            port.MoveTo(port_, narrow(piece.start.x), narrow(piece.start.y));
        port.CurveTo(port_, narrow(piece.control1.x), narrow(piece.control1.y),
            narrow(piece.control2.x), narrow(piece.control2.y), narrow(piece.end.x),
            narrow(piece.end.y));
    }
}

bool TOQDriver::fillArc(const XFAArcShape& arc, const XFAFillShape& fill)
{
    if (arc.sweepAngle == 0 || arc.getRadius() <= xqMeasurement())
        return true;
    paint(TOQContent::lineArt, [&](const TOQPortInterface& port) {
        traceArc(arc);
        // This joins the end of the arc to its start with a straight line, not by way of the
        // centre: a sweep of 90 fills the segment beyond the chord.
        port.ClosePath(port_);
        const xqMeasurement& radius = arc.getRadius();
        // The box lies round zero because traceArc has moved the axes: a radius of 20 gives -20,
        // -20 and a width and height of 40.
        setFillPaint({-radius, -radius, radius * 2, radius * 2}, fill,
            lengthOf(radius, Category::arcDimensions));
        port.Fill(port_);
    });
    return true;
}

bool TOQDriver::strokeArc(const XFAArcShape& arc)
{
    if (arc.sweepAngle == 0 || arc.getRadius() <= xqMeasurement() || !arc.edge.isVisible())
        return true;
    paint(TOQContent::lineArt, [&](const TOQPortInterface& port) {
        traceArc(arc);
        setPen(arc.edge);
        port.Stroke(port_);
    });
    return true;
}

// NewPath drops what was traced before. The path isn't closed here, so fillRectangle does that
// itself, while the sides and corners in strokeRectangle stay open.
void TOQDriver::trace(const XFAPath& path)
{
    const TOQPortInterface& port = Toq().port;
    port.NewPath(port_);
    for (const XFAPathPiece& piece : path) {
        const PathPoint end = at(piece.end);
        if (piece.kind == XFAPathPiece::Kind::curve) {
            const PathPoint first = at(piece.control1), second = at(piece.control2);
            port.CurveTo(port_, first.x, first.y, second.x, second.y, end.x, end.y);
        } else {
            (piece.kind == XFAPathPiece::Kind::move ? port.MoveTo : port.LineTo)(
                port_, end.x, end.y);
        }
    }
}

bool TOQDriver::fillRectangle(const XFAOutline& outline, const XFAFillShape& fill)
{
    paint(TOQContent::lineArt, [&](const TOQPortInterface& port) {
        const XFADrawingBox& box = getBox();
        trace(TraceXFAFill(outline, box.getOrigin(), {box.x + box.width, box.y + box.height}));
        port.ClosePath(port_);
        // Half the diagonal reaches from the middle to the corners: a box of 60 by 80 gives 50.
        setFillPaint(box, fill,
            std::hypot(lengthOf(box.width / 2, Category::general),
                lengthOf(box.height / 2, Category::general)));
        port.Fill(port_);
    });
    return true;
}

bool TOQDriver::strokeSimpleRectangle(const XFAOutline& outline)
{
    const XFAOutlineEdge& edge = outline.edges.front();
    if (!edge.isVisible() || edge.thickness <= xqMeasurement())
        return true;
    paint(TOQContent::lineArt, [&](const TOQPortInterface& port) {
        setPen(edge);
        const auto& [origin, width, height] = outline.plain;
        const PathPoint from = at(origin), to = at({origin.x + width, origin.y + height});
        port.NewPath(port_);
        // Rect gets two opposite corners here, not a corner and a size.
        port.Rect(port_, from.x, from.y, to.x, to.y);
        port.Stroke(port_);
    });
    return true;
}

bool TOQDriver::strokeRectangle(const XFAOutline& outline)
{
    paint(TOQContent::lineArt, [&](const TOQPortInterface& port) {
        using enum XFASide;
        // Each side has its own pen and stroke. Where two sides overlap, the later one in this
        // order lies on top.
        for (const XFASide side : {top, bottom, right, left}) {
            XFAOutlineEdge edge = outline.at(side);
            if (!edge.isVisible() || edge.thickness <= xqMeasurement())
                continue;
            // The edge is a copy, so the outline keeps its own cap. A square or round end would
            // stick out past the point where the side stops.
            edge.cap = XFACap::butt;
            setPen(edge);
            trace({{XFAPathPiece::Kind::move, edge.start}, {XFAPathPiece::Kind::line, edge.end}});
            port.Stroke(port_);
        }
        using enum XFACornerPlace;
        // A corner without a radius has no arc to draw and is left to the sides.
        for (const XFACornerPlace place : {bottomLeft, bottomRight, topRight, topLeft}) {
            const XFAOutlineCorner& corner = outline.at(place);
            if (corner.presence != XFAPresence::visible || corner.thickness <= xqMeasurement()
                || corner.radius <= xqMeasurement())
                continue;
            setPen(
                {.thickness = corner.thickness, .colour = corner.colour, .stroke = corner.stroke});
            trace(TraceXFACorner(outline, place));
            port.Stroke(port_);
        }
    });
    return true;
}

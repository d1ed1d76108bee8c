/*
 * Draws the lines, polygons, arcs and rectangles of a form through a port. The drawing methods
 * hand paint a function that builds a path and strokes or fills it, with measures turned into the
 * port's units by at and lengthOf. Pens come from setPen, and arcs from traceArc, which also moves
 * the port's origin. A shape that has nothing to show counts as drawn: the method returns true
 * before paint is called.
 */
#include "forms/xfa/render/base/shapes/curves.h"
#include "forms/xfa/render/toq/toq_driver.h"

#include <algorithm>
#include <cmath>

using Category = XFADeviceUnits::Category;

namespace {

// By which the control points of a quarter circle lie off its ends, in radii.
constexpr float quarter = 0.5523F;

// Whatever is neither round nor square gets a butt end.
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

// A step of one unit along an axis; y grows from the top to the bottom.
struct Direction {
    float x, y;
};
struct Corner { // of a filled shape, walked down its left side and along its bottom
    XFACornerPlace place;
    Direction arriving, leaving;
};
// The direction that leaves a corner is the one that arrives at the next, and the last leads back
// to the first. fillRectangle needs this order for one closed path; strokeRectangle reads just the
// directions.
constexpr Corner cornersInOrder[]
    = {{XFACornerPlace::bottomLeft, {0, 1}, {1, 0}}, {XFACornerPlace::bottomRight, {1, 0}, {0, -1}},
        {XFACornerPlace::topRight, {0, -1}, {-1, 0}}, {XFACornerPlace::topLeft, {-1, 0}, {0, 1}}};

}

void TOQDriver::setDash(XFAStroke stroke, float width)
{
    // Lengths beyond the eighth are dropped.
    constexpr std::size_t most = 8;
    std::vector<float> lengths;
    if (XDCLineStyleImpl* const style
        = stroke == XFAStroke::solid ? nullptr : getLineStyles().find(stroke))
        for (const std::int64_t length : style->getPattern())
            if (lengths.size() < most)
                lengths.push_back(static_cast<float>(length) * (width > 0 ? width : 1));
    Toq().port.SetLineDash(port_, lengths.data(), lengths.size(), 0);
}

// Sets width, cap, dashes and colour together, so that nothing of the pen before shows through.
// The dashes need the width that was worked out here. An edge without a colour gets the default
// XFARGB.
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
    // Fewer than three points enclose no area.
    if (points.size() < 3)
        return true;
    paint(TOQContent::lineArt, [&](const TOQPortInterface& port) {
        setColour(edge.colour.value_or(XFARGB()), true);
        port.NewPath(port_);
        for (const xqMeasurePoint& point : points) {
            // The first point is told by its address, not its value, so a later point at the same
            // place still gets a line.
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
    // A sweep of 360 or more is one full turn from 0: a start of 90 with a sweep of 400 runs from
    // 0 to 360, while 90 with 90 runs from 90 to 180.
    const bool isFull = arc.sweepAngle >= 360;
    const double start = isFull ? 0 : arc.startAngle;
    const PathPoint centre = at(arc.centre);
    // From here on the centre is the origin, which is why the segments are computed around 0, 0.
    // The shift and the stretch stay in force for what the caller does next.
    port.Translate(port_, centre.x, centre.y);
    if (arc.getScaleX() != 1 || arc.getScaleY() != 1)
        port.Scale(port_, static_cast<float>(arc.getScaleX()), static_cast<float>(arc.getScaleY()));
    port.NewPath(port_);
    bool isFirst = true;
    for (const BezierSegment& piece :
        ArcToBezierSegments(0, 0, units_.toHorizontal(arc.getRadius(), Category::arcDimensions),
            start, isFull ? 360 : start + arc.sweepAngle)) {
        const auto narrow = [](double value) { return static_cast<float>(value); };
        // Later segments go on from the end of the one before, so the arc stays a single path.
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
        // Joins the ends by a straight line and not through the centre: half a circle is closed
        // along its diameter.
        port.ClosePath(port_);
        const xqMeasurement& radius = arc.getRadius();
        // The box is given around the new origin: for a radius of 10 it starts at -10, -10 and is
        // 20 wide and high.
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

bool TOQDriver::fillRectangle(const XFAOutline& outline, const XFAFillShape& fill)
{
    paint(TOQContent::lineArt, [&](const TOQPortInterface& port) {
        // The corners' places come from the driver's box, while the outline gives their radii and
        // joins.
        const XFADrawingBox& box = getBox();
        const PathPoint from = at(box.getOrigin());
        const PathPoint to = at({box.x + box.width, box.y + box.height});
        port.NewPath(port_);
        bool isFirst = true;
        for (const Corner& corner : cornersInOrder) {
            const auto& [in, out] = std::pair(corner.arriving, corner.leaving);
            const XFAOutlineCorner& look = outline.at(corner.place);
            const float r = lengthOf(look.radius, Category::general);
            const bool isLeft = corner.place == XFACornerPlace::topLeft
                || corner.place == XFACornerPlace::bottomLeft;
            const bool isTop = corner.place == XFACornerPlace::topLeft
                || corner.place == XFACornerPlace::topRight;
            const PathPoint point{isLeft ? from.x : to.x, isTop ? from.y : to.y};
            // So far along the way that arrives, and along the one that leaves.
            const auto reach = [&](float arriving, float leaving) -> PathPoint {
                return {point.x + r * (arriving * in.x + leaving * out.x),
                    point.y + r * (arriving * in.y + leaving * out.y)};
            };
            const auto lineTo = [&](const PathPoint& next) {
                (std::exchange(isFirst, false) ? port.MoveTo : port.LineTo)(port_, next.x, next.y);
            };
            // Ends the straight side one radius before the corner. With a radius of 0 that is the
            // corner itself, and nothing is left to add.
            lineTo(reach(-1, 0));
            if (r == 0)
                continue;
            const PathPoint end = reach(0, 1);
            if (look.join == XFAJoin::square) {
                // An inverted square corner is a notch: in the example the path goes from 0, 90
                // over 10, 90 to 10, 100. Otherwise it passes through the corner point.
                lineTo(look.isInverted ? reach(-1, 1) : point);
                lineTo(end);
            } else {
                // In the example the control points of a round corner are 0, 95.523 and 4.477,
                // 100. Inverted they are 5.523, 90 and 10, 94.477, which bends the curve inwards,
                // around the corner point.
                const PathPoint first
                    = look.isInverted ? reach(-1, quarter) : reach(quarter - 1, 0);
                const PathPoint second
                    = look.isInverted ? reach(-quarter, 1) : reach(0, 1 - quarter);
                port.CurveTo(port_, first.x, first.y, second.x, second.y, end.x, end.y);
            }
        }
        port.ClosePath(port_);
        // The last value is half the diagonal, the distance from the middle to a corner: 50 for a
        // box of 60 by 80.
        setFillPaint(box, fill, std::hypot((to.x - from.x) / 2, (to.y - from.y) / 2));
        port.Fill(port_);
    });
    return true;
}

bool TOQDriver::strokeSimpleRectangle(const XFAOutline& outline)
{
    // The first edge stands for all four sides.
    const XFAOutlineEdge& edge = outline.edges.front();
    if (!edge.isVisible() || edge.thickness <= xqMeasurement())
        return true;
    paint(TOQContent::lineArt, [&](const TOQPortInterface& port) {
        setPen(edge);
        const auto& [origin, width, height] = outline.plain;
        const PathPoint from = at(origin), to = at({origin.x + width, origin.y + height});
        port.NewPath(port_);
        port.Rect(port_, from.x, from.y, to.x, to.y);
        port.Stroke(port_);
    });
    return true;
}

// Strokes sides and corners one by one, since each can have its own thickness, colour and dashes.
// The corners come last and lie over the sides where they meet.
bool TOQDriver::strokeRectangle(const XFAOutline& outline)
{
    paint(TOQContent::lineArt, [&](const TOQPortInterface& port) {
        const auto strokeFrom = [&](const xqMeasurePoint& from, const xqMeasurePoint& to) {
            const PathPoint first = at(from), second = at(to);
            port.NewPath(port_);
            port.MoveTo(port_, first.x, first.y);
            port.LineTo(port_, second.x, second.y);
            port.Stroke(port_);
        };
        using enum XFASide;
        for (const XFASide side : {top, bottom, right, left}) {
            // A copy, because the cap is changed below and the outline is const.
            XFAOutlineEdge edge = outline.at(side);
            if (!edge.isVisible() || edge.thickness <= xqMeasurement())
                continue;
            // A butt end stops at the end point; a round or square one would run on into the
            // corner.
            edge.cap = XFACap::butt;
            setPen(edge);
            strokeFrom(edge.start, edge.end);
        }
        for (const Corner& place : cornersInOrder) {
            const XFAOutlineCorner& corner = outline.at(place.place);
            if (corner.presence != XFAPresence::visible || corner.thickness <= xqMeasurement()
                || corner.radius <= xqMeasurement())
                continue;
            // The corner's cap isn't named here, so the pen takes the default of XFAEdge.
            setPen(
                {.thickness = corner.thickness, .colour = corner.colour, .stroke = corner.stroke});
            const auto& [first, second] = corner.pieces;
            if (corner.join == XFAJoin::square) {
                strokeFrom(first.from, first.to);
                strokeFrom(second.from, second.to);
                continue;
            }
            // Of a round one: short pieces along the edges, where it has them, and the arc between.
            const PathPoint from = at(first.to), to = at(second.from);
            // The distance from an end of the arc to its control point: 5.523 for a radius of 10.
            const float reach = quarter * lengthOf(corner.arcRadius, Category::general);
            const Direction in = place.arriving, out = place.leaving;
            // The curve starts along `before` and ends along `after`. Inverted corners swap the
            // two, which gives the same bend as in fillRectangle: from 0, 90 to 10, 100 at the
            // bottom left, the first control point moves from 0, 95.523 to 5.523, 90.
            const Direction& before = corner.isInverted ? out : in;
            const Direction& after = corner.isInverted ? in : out;
            const PathPoint start = at(first.from), end = at(second.to);
            port.NewPath(port_);
            port.MoveTo(port_, start.x, start.y);
            // Without a piece before the arc, the path already stands where the arc starts.
            if (first.from != first.to)
                port.LineTo(port_, from.x, from.y);
            port.CurveTo(port_, from.x + reach * before.x, from.y + reach * before.y,
                to.x - reach * after.x, to.y - reach * after.y, to.x, to.y);
            if (second.from != second.to)
                port.LineTo(port_, end.x, end.y);
            port.Stroke(port_);
        }
    });
    return true;
}

/*
 * Draws a border or rectangle by working out where its lines lie against the box and passing the
 * outline to the device's fill and stroke methods. A uniform bevel takes a way of its own;
 * otherwise drawRectangle completes the stated edges and corners to four, classifies them, and
 * then places either one plain frame or the single edges and corners. The hand decides whether a
 * line lies outside the box, inside it or astride its border. Each step reads what earlier ones
 * left in the outline, so their order matters.
 */
#include "forms/document/xfa_output/base/device_driver.h"
#include "forms/document/xfa_output/base/output_error_ids.h"
#include "forms/document/xfa_output/base/shapes/paths.h"
#include "forms/engine/base/messages.h"

#include <algorithm>

namespace {

// How far a line's outer border lies outside the box.
xqMeasurement outside(const xqMeasurement& thickness, XFAHand hand)
{
    // A thickness of 2 reaches 2 outside for left, 1 for even and 0 for right.
    if (hand == XFAHand::right)
        return {};
    return hand == XFAHand::left ? thickness : thickness / 2;
}

// How far its middle does.
xqMeasurement middleOutside(const xqMeasurement& thickness, XFAHand hand)
{
    if (hand == XFAHand::even)
        return {};
    // Below zero is inside the box: a thickness of 2 gives 1 for left and -1 for right.
    return hand == XFAHand::left ? thickness / 2 : -(thickness / 2);
}

// One arrives at the corner along an edge, and leaves it along the next: so all four are the same
// one, turned.
void placeCorner(XFAOutlineCorner& corner, XFACornerPlace place, const xqMeasurePoint& point,
    const xqMeasurement& arrivingThickness, const xqMeasurement& leavingThickness, XFAHand hand)
{
    const auto arriving = GetXFAArrival(place), leaving = GetXFADeparture(place);
    const xqMeasurement& radius = corner.radius;
    const xqMeasurement half = corner.thickness / 2;
    const xqMeasurement shift = middleOutside(corner.thickness, hand);
    auto& [first, second] = corner.pieces;
    // Steps from the corner of the box. Going on in the arriving direction leaves the box, and
    // going in the leaving direction follows the next edge. At the bottom left corner 0,50 the
    // call at(-10, 1) gives 1,40.
    const auto at = [&](const xqMeasurement& alongArriving, const xqMeasurement& alongLeaving) {
        return MoveXFAPoint(MoveXFAPoint(point, arriving, alongArriving), leaving, alongLeaving);
    };
    const xqMeasurement inner = radius - shift; // of an inverted corner: how far inside it turns
    if (corner.join == XFAJoin::round && !corner.isInverted) {
        corner.centre = at(-radius, radius);
        // The hand changes the arc's radius and not its centre, so the arc still meets the middles
        // of the edges: radius 10 and thickness 2 give 11 for left and 9 for right.
        corner.arcRadius = radius + shift;
        first.from = first.to = MoveXFAPoint(corner.centre, leaving, -corner.arcRadius);
        second.from = second.to = MoveXFAPoint(corner.centre, arriving, corner.arcRadius);
    } else if (corner.join == XFAJoin::round) {
        corner.centre = point;
        corner.arcRadius = inner;
        // The arc ends on the border of the box, and these pieces lead from there to the outer
        // borders of the edges. For the right hand both have no length, and TraceXFACorner leaves
        // them out.
        first = {at(-inner, -outside(arrivingThickness, hand)), at(-inner, {})};
        second = {at({}, inner), at(outside(leavingThickness, hand), inner)};
    } else if (corner.isInverted) {
        // Each line runs half a thickness past the other's middle, which fills the square where
        // they cross. Radius 10, thickness 2 and an even hand give -1,40 to 11,40 and 10,39 to
        // 10,51 at the bottom left corner 0,50.
        first = {at(-inner, -outside(arrivingThickness, hand)), at(-inner, inner + half)};
        second = {at(-(inner + half), inner), at(outside(leavingThickness, hand), inner)};
    } else {
        first = {at(-radius, -shift), at(half + shift, -shift)};
        // For the right hand the first line's outer border is that of the box, so the second
        // begins there and not half a thickness further out.
        second = {at(shift, hand == XFAHand::right ? xqMeasurement() : -half), at(shift, radius)};
    }
}

void placeEdges(XFAOutline& outline, const XFADrawingBox& box, XFAHand hand)
{
    using enum XFASide;
    using enum XFACornerPlace;
    // Where an edge begins behind its corner; without one it reaches over its neighbour.
    const auto inset = [&](XFACornerPlace place, XFASide neighbour) {
        const xqMeasurement& radius = outline.at(place).radius;
        // Beside a left edge 4 thick with an even hand the inset is -2, so the top edge begins 2
        // before the box and covers the corner.
        return radius.getValue() != 0 ? radius : -outside(outline.at(neighbour).thickness, hand);
    };
    const auto shift
        = [&](XFASide side) { return middleOutside(outline.at(side).thickness, hand); };
    const auto setAcross
        = [&](XFASide side, const xqMeasurement& y, XFACornerPlace before, XFACornerPlace after) {
              outline.at(side).start = {box.x + inset(before, left), y};
              outline.at(side).end = {box.x + box.width - inset(after, right), y};
          };
    const auto setDown
        = [&](XFASide side, const xqMeasurement& x, XFACornerPlace before, XFACornerPlace after) {
              outline.at(side).start = {x, box.y + inset(before, top)};
              outline.at(side).end = {x, box.y + box.height - inset(after, bottom)};
          };
    setAcross(top, box.y - shift(top), topLeft, topRight);
    setAcross(bottom, box.y + box.height + shift(bottom), bottomLeft, bottomRight);
    setDown(left, box.x - shift(left), topLeft, bottomLeft);
    setDown(right, box.x + box.width + shift(right), topRight, bottomRight);
}

// Sides that nobody states are like the ones opposite, or like the first.
template <class Record, class Stated>
void complete(std::array<Record, 4>& records, const std::vector<Stated>& stated)
{
    // The cast copies the look alone and leaves places as they are. Two stated records a, b become
    // a, b, a, b and three become a, b, c, b; with none stated the defaults stay.
    for (std::size_t i = 0; i < records.size() && !stated.empty(); ++i)
        static_cast<Stated&>(records[i]) = i < stated.size() ? stated[i]
            : stated.size() == 1                             ? stated[0]
                                                             : stated[i - 2];
}

bool sameLook(const XFABorderLook::Corner& a, const XFABorderLook::Corner& b)
{
    return a.presence == b.presence && a.radius == b.radius && a.thickness == b.thickness
        && a.colour && a.colour == b.colour && a.stroke == b.stroke && a.join == b.join
        && a.isInverted == b.isInverted;
}

// The corner goes on like the edge.
bool goesOn(const XFAEdge& edge, const XFABorderLook::Corner& corner)
{
    return corner.presence == XFAPresence::visible && corner.thickness == edge.thickness
        && corner.stroke == edge.stroke && corner.colour && corner.colour == edge.colour;
}

void classify(XFAOutline& outline, bool hasCorners)
{
    const XFAEdge& edge = outline.edges[0];
    const XFABorderLook::Corner& corner = outline.corners[0];
    // When the edges differ both flags stay false, and each edge is then drawn for itself. Edges
    // without a colour count as different too.
    if (!std::ranges::all_of(
            outline.edges, [&](const XFAEdge& each) { return edge.looksLike(each); }))
        return;
    // A square corner that isn't inverted and looks like the edges can't be told from a plain
    // frame, so one rectangle will do for all.
    outline.isSimple = !hasCorners
        || (goesOn(edge, corner) && corner.join == XFAJoin::square && !corner.isInverted
            && std::ranges::all_of(
                outline.corners, [&](const auto& c) { return sameLook(corner, c); }));
    outline.hasUniformStroke = outline.isSimple
        || std::ranges::all_of(outline.corners, [&](const auto& c) { return goesOn(edge, c); });
}

}

bool DeviceDriver::drawRectangle(const XFABorderLook& look)
{
    const bool isOpenAbove = look.isOpenAtBreaks && node_ && node_->getPreviousPiece();
    const bool isOpenBelow = look.isOpenAtBreaks && node_ && node_->getNextPiece();
    XFAOutline outline;
    outline.plain = {box_.getOrigin(), box_.width, box_.height};
    const auto fill = [&] {
        if (!look.fill)
            return;
        if (outline.isSimple || outline.hasSquareFill)
            fillSimpleRectangle(outline, *look.fill);
        else
            fillRectangle(outline, *look.fill);
    };
    if (look.hasUniformBevelStroke()) {
        // Set by hand because classify hasn't run yet: the fill then takes the plain box.
        outline.hasSquareFill = true;
        fill();
        drawBevel(look, isOpenAbove, isOpenBelow);
        return true;
    }

    const bool hasCorners = std::ranges::any_of(
        look.corners, [](const auto& corner) { return corner.radius.getValue() != 0; });
    // A look that states neither edges nor corners gets the grammar's edge on four sides. With
    // corners alone the edges keep their default thickness of 0.
    complete(outline.edges,
        look.edges.empty() && look.corners.empty() ? std::vector{ReadXFAEdge(nullptr)}
                                                   : look.edges);
    if (hasCorners)
        complete(outline.corners, look.corners);
    outline.hasSquareFill = !hasCorners || std::ranges::all_of(look.corners, [](const auto& c) {
        return c.join == XFAJoin::square && !c.isInverted;
    });
    outline.hasRoundFill = hasCorners && std::ranges::all_of(look.corners, [](const auto& c) {
        return c.join == XFAJoin::round && !c.isInverted;
    });
    // This has to precede classify: a side of no thickness beside thicker ones keeps the outline
    // from being simple. Where there is no corner, its neighbours then end at the border of the
    // box.
    if (isOpenAbove)
        outline.at(XFASide::top).thickness = {};
    if (isOpenBelow)
        outline.at(XFASide::bottom).thickness = {};
    classify(outline, hasCorners);

    if (outline.isSimple) {
        const xqMeasurement& thickness = outline.edges[0].thickness;
        const xqMeasurement shift = middleOutside(thickness, look.hand);
        // A box of 100 by 50 at 0,0 with a thickness of 2 becomes 102 by 52 at -1,-1 for left, and
        // 98 by 48 at 1,1 for right.
        outline.plain.origin -= {shift, shift};
        if (look.hand != XFAHand::even) {
            const xqMeasurement both = look.hand == XFAHand::left ? thickness : -thickness;
            outline.plain.width += both;
            outline.plain.height += both;
        }
    } else {
        placeEdges(outline, box_, look.hand);
        const xqMeasurement x1 = box_.x + box_.width, y1 = box_.y + box_.height;
        const xqMeasurePoint points[] = {{box_.x, box_.y}, {x1, box_.y}, {x1, y1}, {box_.x, y1}};
        // Runs from 3 down to 0, the order of the walk. Corner i is reached along edge i and left
        // along edge (i + 3) % 4: bottomLeft, 3, joins the left edge, 3, and the bottom one, 2.
        for (std::size_t i = 4; i-- > 0;) {
            XFAOutlineCorner& corner = outline.corners[i];
            if (corner.radius.getValue() == 0)
                continue;
            // The thickness has to be limited first, since placeCorner derives its places from it.
            clampCornerThickness(corner, i + 1, look.hand);
            const std::size_t next = (i + 3) % 4;
            placeCorner(corner, static_cast<XFACornerPlace>(i), points[i],
                outline.edges[i].thickness, outline.edges[next].thickness, look.hand);
        }
    }

    // The fill goes first, so that the line is drawn over it.
    fill();
    if (outline.isSimple)
        return strokeSimpleRectangle(outline);
    return outline.hasRoundFill && outline.hasUniformStroke ? strokeRoundRectangle(outline)
                                                            : strokeRectangle(outline);
}

void DeviceDriver::clampCornerThickness(XFAOutlineCorner& corner, std::size_t number, XFAHand hand)
{
    if (hand == XFAHand::left)
        return;
    // The part of the line inside the box may be no deeper than the radius. For a radius of 10 an
    // even hand allows 20, as half of it lies outside, and right allows 10; for left nothing lies
    // inside.
    const xqMeasurement limit = hand == XFAHand::even ? corner.radius * 2 : corner.radius;
    if (corner.thickness <= limit)
        return;
    // Logged before the change, while the corner still has its stated thickness to report beside
    // the limit.
    logOnce(xqMessage::collecting(OutputError::cornerTooThick)
                .addIntParam(number)
                .addParam(getNodeName().view())
                .addParam(corner.thickness.format(8).view())
                .addParam(limit.format(8).view()),
        3, getFormNode());
    corner.thickness = limit;
}

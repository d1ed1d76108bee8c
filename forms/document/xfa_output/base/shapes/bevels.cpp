/*
 * Draws borders whose two rings of light and dark make them look sunken or raised. drawBevel
 * decides how: it answers false for a visible edge whose stroke is no bevel, fills polygons where
 * the device can, and otherwise leaves the work to drawBevelLines, which puts the rings together
 * from straight lines and frames. drawRoundBorder makes them from half circles. They all start
 * from box_, the device's current box. The line and arc versions put other boxes there for
 * drawLine, drawRectangle and drawArc to read, and set it back when they are done.
 */
#include "forms/document/xfa_output/base/device_driver.h"

#include <initializer_list>

namespace {

constexpr XFARGB midGray{128, 128, 128}, darkGray{64, 64, 64}, lightGray{212, 208, 200},
    white{255, 255, 255}, black{0, 0, 0};

// What a bevel is made of: two rings, each halved along the diagonals.
struct BevelColours {
    XFAStroke stroke;
    XFARGB outerTopLeft, outerBottomRight, innerTopLeft, innerBottomRight;
};
// Searched by stroke, so the order is free. For drawBevel, a stroke that does not stand here is no
// bevel.
constexpr BevelColours bandColours[] = {
    {XFAStroke::lowered, black, black, midGray, lightGray},
    {XFAStroke::raised, black, black, white, midGray},
    {XFAStroke::etched, midGray, white, white, midGray},
    {XFAStroke::embossed, midGray, black, black, midGray},
};

// Either the width or the height of the place is zero, so that drawLine goes straight along the
// other.
struct BevelLine {
    XFADrawingBox place;
    bool isDrawn = true; // not at an open end
};

// Centre lines of strips that are t wide: h inside the box for the outer ring, 1.5 t for the inner
// one. outerTop and outerLeft stop t short and leave those corners to outerRight and outerBottom.
// In a box from 0 to 20 with t = 2, outerTop runs from 0 to 18, and outerRight, centred on 19,
// covers 18 to 20.
struct BevelLines {
    // Must refer to a copy of box_, not to box_ itself, which changes with each line drawn.
    const XFADrawingBox& box;
    xqMeasurement t, h; // the thickness and its half
    bool isOpenAbove, isOpenBelow;

    xqMeasurement times(double factor) const { return ScaleMeasurement(t, factor); }
    BevelLine outerTop() const { return {{box.x, box.y + h, box.width - t, {}}, !isOpenAbove}; }
    BevelLine outerLeft() const { return {{box.x + h, box.y, {}, box.height - t}}; }
    // When closed above, it starts h lower than outerLeft and so ends h inside outerBottom's
    // strip. outerBottom has to be drawn after it to cover that end.
    BevelLine loweredOuterLeft() const
    {
        return {{box.x + h, isOpenAbove ? box.y : box.y + h, {}, box.height - t}};
    }
    BevelLine innerTop() const
    {
        return {{box.x + t, box.y + times(1.5), box.width - times(3), {}}, !isOpenAbove};
    }
    BevelLine innerLeft() const
    {
        return {{box.x + times(1.5), box.y + t, {}, box.height - times(3)}};
    }
    // Starts on innerTop's centre line, yet ends where innerLeft does, 2 t above the bottom of the
    // box: 1.5 t down and 3.5 t shorter.
    BevelLine loweredInnerLeft() const
    {
        return {{box.x + times(1.5), box.y + times(1.5), {}, box.height - times(3.5)}};
    }
    BevelLine outerRight() const { return {{box.x + box.width - h, box.y, {}, box.height}}; }
    BevelLine outerBottom() const
    {
        return {{box.x, box.y + box.height - h, box.width, {}}, !isOpenBelow};
    }
    BevelLine innerBottom() const
    {
        return {
            {box.x + t, box.y + box.height - times(1.5), box.width - times(2), {}}, !isOpenBelow};
    }
    BevelLine innerRight() const
    {
        return {{box.x + box.width - times(1.5), box.y + t, {}, box.height - times(2)}};
    }
};

}

// True means that the border is dealt with, also when its edge is invisible and nothing is drawn.
// The first edge alone decides for all four sides.
bool DeviceDriver::drawBevel(const XFABorderLook& look, bool isOpenAbove, bool isOpenBelow)
{
    const XFAEdge edge = look.edges.empty() ? ReadXFAEdge(nullptr) : look.edges.front();
    const auto* colours = std::ranges::find(bandColours, edge.stroke, &BevelColours::stroke);
    if (!edge.isVisible() || colours == std::end(bandColours))
        return edge.isVisible() ? false : true;
    if (!canFillPolygons() || usesLineBevels())
        return drawBevelLines(look, isOpenAbove, isOpenBelow);

    const xqMeasurement t = edge.thickness;
    // At an open end the rings get no depth, so their left and right strips run right up to the
    // edge of the box.
    const xqMeasurement above = isOpenAbove ? xqMeasurement() : t;
    const xqMeasurement below = isOpenBelow ? xqMeasurement() : t;
    const xqMeasurement x0 = box_.x, y0 = box_.y;
    const xqMeasurement x1 = x0 + box_.width, y1 = y0 + box_.height;
    // A ring's two halves; each goes around its own corner, if that end is closed.
    const auto fillRing = [&](std::int32_t outer, XFARGB topLeft, XFARGB bottomRight) {
        // For a box of 10 by 10 with t = 1, ring 0 lies between the rectangles 0,0 to 10,10 and
        // 1,1 to 9,9, and ring 1 goes on to 2,2 to 8,8. The bevel thus takes up 2 t on each closed
        // side.
        const xqMeasureRect from(
            x0 + t * outer, y0 + above * outer, x1 - t * outer, y1 - below * outer);
        const std::int32_t inner = outer + 1;
        const xqMeasurement left = x0 + t * inner, top = y0 + above * inner;
        const xqMeasurement right = x1 - t * inner, bottom = y1 - below * inner;
        const auto fill = [&](XFARGB colour, std::vector<xqMeasurePoint> points, bool isOpen) {
            // The second and third points are the far end of the strip along the open side.
            // Without them the L shape shrinks to the upright strip at the left or right.
            if (isOpen)
                points.erase(points.begin() + 1, points.begin() + 3);
            XFAEdge plain = edge;
            plain.thickness = {};
            plain.colour = colour;
            plain.cap = XFACap::butt;
            fillPolygon(points, plain);
        };
        fill(topLeft,
            {from.getTopLeft(), from.getTopRight(), {right, top}, {left, top}, {left, bottom},
                from.getBottomLeft()},
            isOpenAbove);
        fill(bottomRight,
            {from.getBottomRight(), from.getBottomLeft(), {left, bottom}, {right, bottom},
                {right, top}, from.getTopRight()},
            isOpenBelow);
    };
    fillRing(0, colours->outerTopLeft, colours->outerBottomRight);
    fillRing(1, colours->innerTopLeft, colours->innerBottomRight);
    return true;
}

bool DeviceDriver::drawBevelLines(const XFABorderLook& look, bool isOpenAbove, bool isOpenBelow)
{
    XFAEdge edge = look.edges.empty() ? ReadXFAEdge(nullptr) : look.edges.front();
    const XFAStroke stroke = edge.stroke;
    const XFADrawingBox box = box_;
    edge.cap = XFACap::butt;
    // Whole frames would close an open end, so a box with one goes on to the single lines below.
    if (stroke == XFAStroke::embossed && !isOpenAbove && !isOpenBelow) {
        // Two frames inside the box; the second leaves the first one's lower right to be seen.
        edge.stroke = XFAStroke::solid;
        // The first frame covers 2 t inwards on each side. The second is t thick in a box that is
        // t smaller at the right and bottom, so dark gray stays in the outer strip at the lower
        // right and in the inner strip at the upper left.
        XFABorderLook frame{.edges = {edge}, .hand = XFAHand::right};
        frame.edges[0].colour = darkGray;
        frame.edges[0].thickness = edge.thickness * 2;
        drawRectangle(frame);
        frame.edges[0].colour = midGray;
        frame.edges[0].thickness = edge.thickness;
        box_.width -= edge.thickness;
        box_.height -= edge.thickness;
        drawRectangle(frame);
        box_ = box;
        return true;
    }

    const BevelLines lines{box, edge.thickness, edge.thickness / 2, isOpenAbove, isOpenBelow};
    edge.stroke = XFAStroke::solid;
    const auto draw = [&](XFARGB colour, std::initializer_list<BevelLine> ofColour) {
        edge.colour = colour;
        for (const BevelLine& line : ofColour) {
            if (!line.isDrawn)
                continue;
            box_ = line.place;
            drawLine(edge, XFAHand::even, false, false, true);
        }
    };
    // Lowered has its darker pair at the upper left, raised at the lower right.
    if (stroke == XFAStroke::lowered) {
        draw(midGray, {lines.outerTop(), lines.loweredOuterLeft()});
        draw(darkGray, {lines.loweredInnerLeft(), lines.innerTop()});
        draw(lightGray, {lines.outerRight(), lines.outerBottom()});
        draw(white, {lines.innerBottom(), lines.innerRight()});
    } else if (stroke == XFAStroke::raised) {
        draw(midGray, {lines.innerBottom(), lines.innerRight()});
        draw(darkGray, {lines.outerBottom(), lines.outerRight()});
        draw(lightGray, {lines.outerLeft(), lines.outerTop()});
        draw(white, {lines.innerTop(), lines.innerLeft()});
    } else {
        // Etched, and embossed with an open end: the inner ring has the outer ring's colours the
        // other way round.
        draw(midGray,
            {lines.innerBottom(), lines.innerRight(), lines.outerLeft(), lines.outerTop()});
        draw(stroke == XFAStroke::etched ? white : darkGray,
            {lines.outerBottom(), lines.outerRight(), lines.innerTop(), lines.innerLeft()});
    }
    box_ = box;
    return true;
}

void DeviceDriver::drawRoundBorder(const XFABorderLook& look)
{
    XFAEdge edge = look.edges.empty() ? ReadXFAEdge(nullptr) : look.edges.front();
    // A disc is never empty, as a rectangle is that states no fill: it has the grammar's.
    const auto fill = look.fill || look.statesFill ? look.fill : XFAFillShape();
    if (!look.hasUniformBevelStroke()) {
        drawArc(edge, fill, XFAHand::even);
        return;
    }
    const XFADrawingBox box = box_;
    // Hidden, but with its thickness, because drawArc takes half of that off the radius for
    // XFAHand::right. In a box 20 wide with t = 2 the disc gets radius 9, the middle of the outer
    // ring, which covers 8 to 10; the inner ring covers 6 to 8.
    const XFAEdge none{.presence = XFAPresence::hidden, .thickness = edge.thickness};
    drawArc(none, fill, XFAHand::right);
    const auto drawHalf = [&](XFARGB colour, double start) {
        XFAEdge half = edge;
        half.colour = colour;
        half.stroke = XFAStroke::solid;
        drawArc(half, {}, XFAHand::right, start, 180);
    };
    // Angles run counter-clockwise from the right, so 45 to 225 passes the top and the left side.
    constexpr double upperLeft = 45, lowerRight = 225;
    drawHalf(midGray, upperLeft);
    drawHalf(white, lowerRight);
    const xqMeasurement& t = edge.thickness;
    box_ = {box.x + t, box.y + t, box.width - t * 2, box.height - t * 2};
    drawHalf(lightGray, lowerRight);
    drawHalf(darkGray, upperLeft);
    box_ = box;
}

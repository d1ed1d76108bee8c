/*
 * Turns lines and arcs into shapes with final coordinates and passes them to the device's
 * strokeLine, fillArc and strokeArc. The overloads that take a form node only read its attributes
 * and go on to the ones that take values, which place the shape in box_ and move it to one side of
 * its path as the hand says. The two functions at the end turn an arc into Bezier curves and use
 * no state of the device.
 */
#include "forms/document/xfa_output/base/device_driver.h"
#include "forms/document/xfa_output/base/shapes/curves.h"
#include "forms/xfa/template/properties/rotate.h"

#include <cmath>
#include <numbers>

namespace {

double degreesOf(XFANodeImpl& arc, XFATag tag)
{
    const XFAAttribute value = arc.getAttribute(tag);
    auto* angle = castObject<XFARotateImpl>(value.get());
    return angle ? angle->getDegrees() : 0;
}

// Into 0 to 360, both of which may be.
double normalised(double degrees)
{
    // -90 becomes 270 and 450 becomes 90. A positive multiple such as 720 becomes 360, while 0
    // stays 0, so a full turn from 0 does not end where it starts.
    const double turned = std::fmod(degrees, 360);
    if (turned == 0 && degrees > 0)
        return 360;
    return turned < 0 ? turned + 360 : turned;
}

}

bool DeviceDriver::drawLine(XFANodeImpl& line, bool adjustForRotation, bool useObjectOffset)
{
    return drawLine(ReadXFAEdge(line.peekElement(XFATag::edge)),
        line.getEnum<XFAHand>(XFATag::hand),
        line.getEnum<XFASlope>(XFATag::slope) == XFASlope::rising, adjustForRotation,
        useObjectOffset);
}

bool DeviceDriver::drawLine(
    const XFAEdge& edge, XFAHand hand, bool isRising, bool adjustForRotation, bool useObjectOffset)
{
    // Nothing to draw counts as success.
    if (!edge.isVisible())
        return true;
    xqMeasurePoint from = box_.getOrigin();
    // A quarter turn exchanges the two diagonals.
    if (rotation_ == 90 || rotation_ == 270)
        isRising = !isRising;
    if (adjustForRotation && rotation_ != 0 && node_ && node_->getBoxModel()) {
        // A field's caption is shifted by the caption's origin; useObjectOffset, or a node that is
        // no field, selects the content's.
        const bool isContent = useObjectOffset || !isField_;
        const xqMeasurePoint offset = isContent ? node_->getBoxModel()->getContentOrigin()
                                                : node_->getBoxModel()->getCaptionOrigin();
        if (rotation_ == 90 || rotation_ == 180)
            from.y -= offset.y;
        if (rotation_ == 180 || rotation_ == 270)
            from.x -= offset.x;
    }

    // To the left of the line, or to its right, as one goes along it.
    if (hand != XFAHand::even) {
        // With y running downwards, left means above a horizontal line and to the right of a
        // vertical one. A right hand turns the sign round.
        const xqMeasurement half
            = hand == XFAHand::left ? edge.thickness / 2 : -(edge.thickness / 2);
        if (box_.height.getValue() == 0)
            from.y -= half;
        else if (box_.width.getValue() == 0)
            from.x += half;
        else
            from += {isRising ? -half : half, -half};
    }
    // The shape starts at its upper end. In a box of 10 by 4 at 0,0 a falling line goes from 0,0
    // to 10,4 and a rising one from 10,0 to 0,4.
    XFALineShape shape{.edge = edge, .from = from, .to = from, .isRising = isRising};
    shape.to.y += box_.height;
    (isRising ? shape.from : shape.to).x += box_.width;
    return strokeLine(shape);
}

bool DeviceDriver::drawArc(XFANodeImpl& arc)
{
    return drawArc(ReadXFAEdge(arc.peekElement(XFATag::edge)), ReadXFAFill(arc),
        arc.getEnum<XFAHand>(XFATag::hand), degreesOf(arc, XFATag::startAngle),
        degreesOf(arc, XFATag::sweepAngle), arc.getFlag(XFATag::circular));
}

bool DeviceDriver::drawArc(const XFAEdge& edge, const std::optional<XFAFillShape>& fill,
    XFAHand hand, double startAngle, double sweepAngle, bool isCircular)
{
    XFAArcShape shape{.edge = edge,
        .origin = box_.getOrigin(),
        .width = box_.width,
        .height = box_.height,
        .plainRadiusX = box_.width / 2,
        .plainRadiusY = box_.height / 2};
    // The width and height stay those of the box, so the circle sits in its middle.
    if (isCircular)
        shape.plainRadiusX = shape.plainRadiusY = std::min(shape.plainRadiusX, shape.plainRadiusY);
    const bool isTall = shape.plainRadiusY > shape.plainRadiusX;
    shape.radiusX = shape.plainRadiusX;
    shape.radiusY = shape.plainRadiusY;
    if (hand != XFAHand::even) {
        // Half the thickness goes to the radii and the origin, the whole of it to the width and
        // height, so the centre stays put. A box 20 wide with thickness 2 and a right hand gets
        // origin + 1, width 18 and radius 9.
        const xqMeasurement outwards = hand == XFAHand::left ? edge.thickness : -edge.thickness;
        shape.radiusX += outwards / 2;
        shape.radiusY += outwards / 2;
        shape.origin -= {outwards / 2, outwards / 2};
        shape.width += outwards;
        shape.height += outwards;
    }
    shape.centre = shape.origin + xqMeasurePoint{shape.width / 2, shape.height / 2};

    // A negative sweep becomes the counter-clockwise one that ends at the same angle: -90 becomes
    // 270.
    shape.sweepAngle = sweepAngle <= -360 ? 360 : sweepAngle < 0 ? sweepAngle + 360 : sweepAngle;
    shape.startAngle = normalised(startAngle);
    // A full turn from 90 ends at 90 again, so sweepAngle is what tells it from an empty arc.
    shape.endAngle = normalised(startAngle + shape.sweepAngle);
    // The sine is subtracted because y runs downwards: 90 degrees ends above the centre. For a
    // tall arc sine and cosine change places, and 90 degrees ends to its right.
    const double end = shape.endAngle * std::numbers::pi / 180;
    shape.end = {shape.centre.x
            + ScaleMeasurement(shape.getRadius(), isTall ? std::sin(end) : std::cos(end)),
        shape.centre.y
            - ScaleMeasurement(shape.getRadius(), isTall ? std::cos(end) : std::sin(end))};
    // Filled first, so that the outline lies on top. Only the outline's result is answered.
    if (fill)
        fillArc(shape, *fill);
    return strokeArc(shape);
}

std::vector<BezierSegment> ArcToBezierSegments(
    double x, double y, double radius, double startDegrees, double endDegrees)
{
    // Slightly more than a quarter, so that rounding cannot split an exact quarter in two; a full
    // circle gives 4 segments.
    constexpr double longest = std::numbers::pi / 2 + 0.0001;
    const double start = startDegrees * std::numbers::pi / 180;
    double sweep = endDegrees * std::numbers::pi / 180 - start;
    // The arc passes through 0 degrees: from 270 to 45 it is 135 long and makes two segments of
    // 67.5.
    if (sweep < 0)
        sweep += 2 * std::numbers::pi;
    // Equal angles still give one segment, of angle 0.
    const int count = std::max(1, static_cast<int>(std::ceil(sweep / longest)));
    const double half = sweep / count / 2;
    std::vector<BezierSegment> segments;
    for (int i = 0; i < count; ++i)
        segments.push_back(ArcSegmentToBezier(x, y, radius, start + half * (2 * i + 1), half));
    return segments;
}

BezierSegment ArcSegmentToBezier(
    double x, double y, double radius, double middleAngle, double halfAngle)
{
    const double s = std::sin(middleAngle), c = std::cos(middleAngle);
    const double sh = std::sin(std::abs(halfAngle)), ch = std::cos(halfAngle);
    // The angle may be 0: the quotient has a limit there, and it is 0.
    const double side = sh == 0 ? 0 : (3 - ch) * (1 - ch) * radius / (3 * sh);
    // Puts the middle of the curve exactly on the circle. For a quarter of radius 1, out is about
    // 1.098 and side 0.317.
    const double out = (4 - ch) * radius / 3;
    const auto at = [&](double along, double across) { // the middle of the arc, and to its left
        // Turns the arc's own axes by the middle angle; y is subtracted because the page runs
        // downwards.
        return BezierSegment::Point{x + along * c - across * s, y - (along * s + across * c)};
    };
    return {.start = at(radius * ch, -radius * sh),
        .control1 = at(out, -side),
        .control2 = at(out, side),
        .end = at(radius * ch, radius * sh)};
}

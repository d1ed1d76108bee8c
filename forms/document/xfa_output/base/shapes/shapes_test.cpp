/*
 * Checks shapes by drawing them on a WritingDriver and comparing the text that it gives back, so
 * that the expectations show places, widths and colours as numbers. The fixture's draw covers
 * rectangles in a box of 100 by 50, while lines, arcs and gradients set boxes of their own. The
 * helpers for arcs and colours are also called directly. Expected texts hold the order of drawing
 * as well, so a change in that order fails here even if the picture is the same.
 */
#include "forms/document/xfa_output/base/shapes/curves.h"
#include "forms/document/xfa_output/base/shapes/gradients.h"
#include "forms/document/xfa_output/base/testing.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

xqMeasurement points(double length)
{
    return xqMeasurement::of(length, MeasureUnit::point);
}

XFAEdge edgeOf(double thickness, XFAStroke stroke = XFAStroke::solid)
{
    // The colour must be stated: edges without one don't count as alike, and no plain frame would
    // come of them.
    return {.thickness = points(thickness), .colour = XFARGB(), .stroke = stroke};
}

XFABorderLook::Corner cornerOf(
    double radius, XFAJoin join, double thickness = 2, bool isInverted = false)
{
    return {.radius = points(radius),
        .thickness = points(thickness),
        .colour = XFARGB{9, 9, 9}, // so that the edges don't simply go on
        .join = join,
        .isInverted = isInverted};
}

struct Shapes : testing::Test {
    WritingDriver driver;

    std::string draw(const XFABorderLook& look)
    {
        driver.setBox({points(0), points(0), points(100), points(50)});
        driver.drawRectangle(look);
        // The comparisons rely on take() giving only what was drawn since it was last called.
        return driver.take();
    }
};

}

TEST_F(Shapes, ARectangleIsDrawnOnTheSideOfItsHand)
{
    // The one stated edge serves for all four sides. Its middle moves by half its thickness, 1, so
    // each measure of the frame changes by 2.
    for (auto [hand, expected] : {std::pair{XFAHand::even, "frame 0,0 100x50 width 2\n"},
             {XFAHand::right, "frame 1,1 98x48 width 2\n"},
             {XFAHand::left, "frame -1,-1 102x52 width 2\n"}})
        EXPECT_EQ(draw({.edges = {edgeOf(2)}, .hand = hand}), expected);
}

TEST_F(Shapes, EdgesMeetWhereTheyHaveNoCorners)
{
    // The edges repeat as 2, 4, 2, 4. The horizontal ones reach 2 past the box, half of their
    // neighbours' 4, and the vertical ones reach 1.
    EXPECT_EQ(draw({.edges = {edgeOf(2), edgeOf(4)}}),
        "edge -2,0 to 102,0 width 2\n"
        "edge 100,-1 to 100,51 width 4\n"
        "edge -2,50 to 102,50 width 2\n"
        "edge 0,-1 to 0,51 width 4\n");
}

TEST_F(Shapes, CornersTakeTheirRadiusFromTheEdges)
{
    // Corners come after the edges, so the text from the last "corner" onwards is one line.
    const auto lastLine = [&](const XFABorderLook& look) {
        const std::string told = draw(look);
        return told.substr(told.rfind("corner"));
    };
    const XFABorderLook round{.edges = {edgeOf(2)}, .corners = {cornerOf(10, XFAJoin::round)}};
    // The first 29 characters hold the top edge, shortened by the radius at both ends, and the
    // start of another edge: no frame was drawn.
    EXPECT_EQ(draw(round).substr(0, 29), "edge 10,0 to 90,0 width 2\nedg");
    // The last line is that of the corner at the bottom left, on both sides of the line and along
    // it.
    EXPECT_EQ(lastLine(round), "corner 0,40-0,40 10,50-10,50 around 10,40 by 10\n");
    // For the left hand with an inverted round corner, the arc around 0,50 has a radius of 10 - 1
    // = 9. Its short pieces reach 2 outwards, the full thickness, to -2,41 and 9,52.
    for (auto [hand, join, isInverted, expected] :
        std::initializer_list<std::tuple<XFAHand, XFAJoin, bool, const char*>>{
            {XFAHand::even, XFAJoin::square, false, "corner 0,40-0,51 -1,50-10,50\n"},
            {XFAHand::left, XFAJoin::square, false, "corner -1,40--1,52 -1,51-10,51\n"},
            {XFAHand::right, XFAJoin::square, false, "corner 1,40-1,50 0,49-10,49\n"},
            {XFAHand::even, XFAJoin::square, true, "corner -1,40-11,40 10,39-10,51\n"},
            {XFAHand::left, XFAJoin::square, true, "corner -2,41-10,41 9,40-9,52\n"},
            {XFAHand::right, XFAJoin::square, true, "corner 0,39-12,39 11,38-11,50\n"},
            {XFAHand::left, XFAJoin::round, true, "corner -2,41-0,41 9,50-9,52 around 0,50 by 9\n"},
            {XFAHand::right, XFAJoin::round, false,
                "corner 1,40-1,40 10,49-10,49 around 10,40 by 9\n"},
        })
        EXPECT_EQ(lastLine({.edges = {edgeOf(2)},
                      .corners = {cornerOf(10, join, 2, isInverted)},
                      .hand = hand}),
            expected);
}

TEST_F(Shapes, BevelsAreBandsOrLines)
{
    const XFABorderLook raised{.edges = {edgeOf(1, XFAStroke::raised)}};
    // An edge 1 thick gives two bands, from 0 to 1 and from 1 to 2, whose middles lie at 0.5 and
    // 1.5. Lines can't be mitred, so the top and left ones stop 1 short and leave the shared
    // corners to the right and bottom ones.
    EXPECT_EQ(draw(raised),
        "line 1,48.5 to 99,48.5 width 1 rgb 128,128,128\n"
        "line 98.5,1 to 98.5,49 width 1 rgb 128,128,128\n"
        "line 0,49.5 to 100,49.5 width 1 rgb 64,64,64\n"
        "line 99.5,0 to 99.5,50 width 1 rgb 64,64,64\n"
        "line 0.5,0 to 0.5,49 width 1 rgb 212,208,200\n"
        "line 0,0.5 to 99,0.5 width 1 rgb 212,208,200\n"
        "line 1,1.5 to 98,1.5 width 1 rgb 255,255,255\n"
        "line 1.5,1 to 1.5,48 width 1 rgb 255,255,255\n");
    driver.fillsPolygons = true;
    // As polygons the same bands meet in slanted joints, such as that from 0,0 to 1,1, and one
    // polygon covers two sides.
    EXPECT_EQ(draw(raised),
        "polygon 0,0 100,0 99,1 1,1 1,49 0,50\n"
        "polygon 100,50 0,50 1,49 99,49 99,1 100,0\n"
        "polygon 1,1 99,1 98,2 2,2 2,48 1,49 rgb 255,255,255\n"
        "polygon 99,49 1,49 2,48 98,48 98,2 99,1 rgb 128,128,128\n");
}

TEST_F(Shapes, LinesLieOnTheSideOfTheirHand)
{
    // Every line is 2 thick, so a hand other than even moves it by 1.
    const auto line = [&](double width, double height, XFAHand hand, bool isRising) {
        driver.setBox({points(10), points(10), points(width), points(height)});
        driver.drawLine(edgeOf(2), hand, isRising, false, true);
        return driver.take();
    };
    // Left is seen along the line: upwards for one that runs to the right, and towards greater x
    // for one that runs down.
    EXPECT_EQ(line(30, 0, XFAHand::left, false), "line 10,9 to 40,9 width 2\n");
    EXPECT_EQ(line(0, 30, XFAHand::left, false), "line 11,10 to 11,40 width 2\n");
    EXPECT_EQ(line(30, 20, XFAHand::even, false), "line 10,10 to 40,30 width 2\n");
    // A rising line goes from the top right to the bottom left of its box, here 40,10 to 10,30,
    // and the hand adds 1 to both x and y.
    EXPECT_EQ(line(30, 20, XFAHand::right, true), "line 41,11 to 11,31 width 2\n");
    driver.setRotation(90);
    // Turned by 90 degrees, the rising diagonal of the box becomes the falling one.
    EXPECT_EQ(line(30, 20, XFAHand::even, true), "line 10,10 to 40,30 width 2\n");
    driver.setBox({});
    driver.drawLine({.presence = XFAPresence::hidden}, XFAHand::even, false, false, true);
    EXPECT_EQ(driver.take(), "");
}

TEST_F(Shapes, ArcsGoOnAsLongAsTheySweep)
{
    const auto arc = [&](double start, double sweep, bool isCircular) {
        driver.setBox({points(0), points(0), points(100), points(40)});
        driver.drawArc(edgeOf(2), {}, XFAHand::right, start, sweep, isCircular);
        return driver.take();
    };
    // The right hand takes 1 off the radii 50 and 20. A circle uses the smaller one both ways,
    // around the centre of the box.
    EXPECT_EQ(arc(0, 360, true), "arc 50,20 19 19 from 0 by 360 width 2\n");
    EXPECT_EQ(arc(0, 90, false), "arc 50,20 49 19 from 0 by 90 width 2\n");
    // Negative angles are brought to positive ones by adding 360, so both -90 become 270.
    EXPECT_EQ(arc(-90, -90, false), "arc 50,20 49 19 from 270 by 270 width 2\n");
    // A full turn backwards has to stay a full turn and not shrink to 0.
    EXPECT_EQ(arc(0, -360, false), "arc 50,20 49 19 from 0 by 360 width 2\n");

    for (double sweep : {0.0, 1.0, 90.0, 180.0, 359.0, 360.0}) {
        const auto segments = ArcToBezierSegments(0, 0, 100, 30, 30 + sweep);
        // A segment covers at most about 90 degrees: 180 / 90.01 rounds up to 2 and 359 / 90.01 to
        // 4. The maximum is for a sweep of 0, which still gives one segment.
        EXPECT_EQ(segments.size(), std::max(1.0, std::ceil(sweep / 90.01)));
        for (const BezierSegment& segment : segments) {
            // The middle of the curve is on the circle as its ends are.
            const auto middle = [](double a, double b, double c, double d) {
                // This is a cubic curve at t = 1/2, where the weights are 1, 3, 3 and 1 eighths.
                return (a + 3 * b + 3 * c + d) / 8;
            };
            EXPECT_NEAR(
                std::hypot(
                    middle(segment.start.x, segment.control1.x, segment.control2.x, segment.end.x),
                    middle(segment.start.y, segment.control1.y, segment.control2.y, segment.end.y)),
                100, 0.05);
            EXPECT_NEAR(std::hypot(segment.end.x, segment.end.y), 100, 1e-9);
        }
    }
}

TEST_F(Shapes, GradientsRunFromOneColourToTheOther)
{
    driver.setBox({points(0), points(0), points(9), points(9)});
    driver.fillLinearGradient({}, {255, 255, 255}, XFALinearType::toRight);
    // Three lines, each half the box wide, have their middles at 0, 4.5 and 9. Halfway between 0
    // and 255 is 127.5, written as 128.
    EXPECT_EQ(driver.take(),
        "line 0,0 to 0.001,9 width 4.5\n"
        "line 4.5,0 to 4.501,9 width 4.5 rgb 128,128,128\n"
        "line 9,0 to 9.001,9 width 4.5 rgb 255,255,255\n");
    EXPECT_EQ(GetXFAStippleColour({}, 25).format().view(), "233,233,233");
    EXPECT_EQ(GetXFAStippleColour({}, 10).format().view(), "240,240,240");
    // Even at 100 the colour doesn't come back exactly, so handing it through unchanged would fail
    // here.
    EXPECT_EQ(GetXFAStippleColour({200, 100, 50}, 100).format().view(), "201,99,50");
    // Gradients turn counter-clockwise, and a turn of 45 leaves the direction as it was.
    EXPECT_EQ(RotateXFAGradient(XFALinearType::toRight, 90), XFALinearType::toTop);
    EXPECT_EQ(RotateXFAGradient(XFALinearType::toTop, 180), XFALinearType::toBottom);
    EXPECT_EQ(RotateXFAGradient(XFALinearType::toRight, 45), XFALinearType::toRight);
    // The last number is the share of the first colour in percent: 100 * 0.25 = 25 and 200 * 0.75
    // = 150.
    EXPECT_EQ(BlendXFAColours({100, 0, 0}, {0, 200, 0}, 25).format().view(), "25,150,0");
}

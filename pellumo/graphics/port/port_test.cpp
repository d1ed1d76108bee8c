/*
 * Paints through the function tables for ports, paints and images onto a page in a view, then
 * reads single points of the finished page as colours. The fixture opens the page, takes a drawing
 * context and makes a port of it before each test; its destructor gives the context back. The
 * helpers set a paint, put a rectangle in the path and fill it, so a test reads as a list of
 * coloured boxes. Colours are compared as three hex digits and a space: "f00 " is red.
 */
#include "pellumo/api/font_engine.h"
#include "pellumo/api/framework_error.h"
#include "pellumo/api/graphics_manager.h"
#include "pellumo/testing/picture.h"
#include "pellumo/view/drawing.h"
#include "pellumo/view/view_fixture.h"

#include <cmath>
#include <limits>

namespace pellumo::view {
namespace {

constexpr TOQColour red{1}, green{0, 1}, blue{0, 0, 1}, white{1, 1, 1};

// The table comes back untyped, so the cast holds only if Interface::name is the name of just that
// table.
template <class Interface> const Interface& toq()
{
    return *static_cast<const Interface*>(CoreTool.getFrameworkProc()(Interface::name));
}

// Paints on a page of 200 by 100.
struct GraphicsPortTest : ViewTest {
    GraphicsPortTest()
    {
        open({{}});
        context = PeluViewUserInterface.acquirePageViewContext(pageView);
        port = ports.FromDrawContext(context);
    }
    ~GraphicsPortTest() override
    {
        PeluViewUserInterface.releasePageViewContext(pageView, context);
    }

    void use(TOQPaint paint) { use(port, paint); }
    void use(TOQPort target, TOQPaint paint)
    {
        ports.SetColorServer(target, paint);
        // The port needs its own hold on the paint: the caller's is given up here, before anything
        // is painted with it.
        base.Release(paint);
    }
    void use(const TOQColour& colour) { use(paints.NewConstantServer(colour)); }
    void fill(const TOQColour& colour, float left, float top, float right, float bottom)
    {
        use(colour);
        fill(left, top, right, bottom);
    }
    void fill(float left, float top, float right, float bottom)
    {
        ports.Rect(port, left, top, right, bottom);
        ports.Fill(port);
    }
    std::string colorsAt(std::initializer_list<DevicePoint> points)
    {
        return Picture{pictureOf(pageView, {0, 0, 200, 100})}.colorsAt(points);
    }

    const TOQBaseInterface& base = toq<TOQBaseInterface>();
    const TOQPortInterface& ports = toq<TOQPortInterface>();
    const TOQPaintInterface& paints = toq<TOQPaintInterface>();
    const TOQImageInterface& images = toq<TOQImageInterface>();
    DrawContext context;
    TOQPort port;
};

TEST_F(GraphicsPortTest, PathsArePaintedInTheUnitsThatHeldWhenTheyWereMade)
{
    ports.GSave(port);
    ports.Translate(port, 10, 10);
    ports.Scale(port, 2, 2);
    // With the shift by 10 and the scale of 2, the clip runs from 10 to 30 on the page in both
    // directions.
    ports.Rect(port, 0, 0, 10, 10);
    ports.Clip(port);
    ports.Rotate(port, 90); // down the page
    ports.NewPath(port);
    // x now runs down the page and y to the left, so this is 10 to 20 across and 10 to 110 down,
    // of which the clip leaves 10 to 30. Hence (12, 28) is red, while (12, 32) and (25, 12) stay
    // white.
    fill(red, 0, -5, 50, 0);
    ports.GRestore(port);
    use(blue);
    ports.SetLineWidth(port, 4);
    const float dashes[] = {10, 10};
    ports.SetLineDash(port, dashes, 2, 0);
    ports.MoveTo(port, 100, 20);
    ports.LineTo(port, 140, 20);
    ports.Stroke(port);
    // A width of 0 must still give a line that shows: (105, 50) is expected blue.
    ports.SetLineWidth(port, 0);
    ports.MoveTo(port, 100, 50);
    ports.LineTo(port, 140, 50);
    ports.Stroke(port);
    EXPECT_EQ(colorsAt({{12, 12}, {12, 28}, {12, 32}, {25, 12}, {105, 20}, {115, 20}, {125, 20},
                  {105, 50}}),
        "f00 f00 fff fff 00f fff 00f fff ");
}

TEST_F(GraphicsPortTest, PaintsRunFromOneColourToTheOtherOrRepeatACell)
{
    // Pixel 29 has its middle at 29.5, which is 0.4875 of the way from 10 to 50: red is 0.5125 of
    // 15, about 8, and blue about 7, hence 807. Before 10 and after 50 the end colours go on.
    use(paints.NewAxialShadingServer({red, blue, 10, 0, 0, 50, 0, 0}));
    fill(0, 0, 60, 20);
    // Grows from radius 0 to 10 around (30, 50). Unlike the axial one it paints nothing past its
    // end: (45, 50) is 15 away and stays white.
    use(paints.NewRadialShadingServer({green, green, 30, 50, 0, 30, 50, 10}));
    fill(0, 30, 60, 70);
    const TOQPort cell = paints.NewDisplayListPort();
    use(cell, paints.NewConstantServer(red));
    ports.Rect(cell, 0, 0, 5, 10);
    ports.Fill(cell);
    ports.Translate(port, 100, 0);
    // Red takes the left 5 of every 10 units, so 102 and 192 are red, 107 and 197 white.
    use(paints.NewPatternServer(cell, 10, 10));
    // Released before the fill, so the pattern has to hold what the cell painted.
    base.Release(cell);
    fill(0, 0, 100, 100);
    EXPECT_EQ(colorsAt({{5, 5}, {29, 5}, {55, 5}, {30, 50}, {45, 50}, {102, 5}, {107, 5}, {192, 95},
                  {197, 95}}),
        "f00 807 00f 0f0 fff f00 fff f00 fff ");
}

TEST_F(GraphicsPortTest, APictureHasItsFirstRowOnTopAndAPixelToTheUnit)
{
    // Two bits for a pixel, from the high end of the byte; the low four bits only fill up the row.
    // The upper row has the indexes 0 and 1, red and green. The lower one has 2, which clear makes
    // transparent, and 3, which lies past the palette of two and is expected black.
    const std::uint8_t pixels[] = {0b00'01'00'00, 0b10'11'00'00},
                       palette[] = {255, 0, 0, 0, 255, 0};
    const std::uint8_t clear[] = {2};
    const TOQImage image = images.NewImage({.model = TOQImageData::Model::indexed,
        .width = 2,
        .height = 2,
        .bitsPerPixel = 2,
        .bytesPerRow = 1,
        .pixels = pixels,
        .palette = palette,
        .paletteCount = 2,
        .transparent = clear});
    // Each pixel covers 20 by 20, so the picture spans 100 to 140 across and 0 to 40 down.
    ports.Image(port, image, {20, 0, 0, 20, 100, 0});
    base.Release(image);
    EXPECT_EQ(colorsAt({{105, 5}, {135, 5}, {105, 35}, {135, 35}}), "f00 0f0 fff 000 ");
    EXPECT_THROW(
        images.NewImage({.width = 1 << 20, .height = 1, .bytesPerRow = 1 << 22, .pixels = pixels}),
        NEF_T_NMT::CNEFError);
}

TEST_F(GraphicsPortTest, WhatCannotBePaintedLeavesTheRestOfThePage)
{
    constexpr float infinite = std::numeric_limits<float>::infinity();
    // GRestore undoes the scale, but width, dashes and alpha outlast each round. So alpha goes
    // back to 1 before the green fill, which shows whether the port still paints.
    for (const float number : {0.0F, infinite, std::nanf(""), 1e30F}) {
        ports.GSave(port);
        ports.Scale(port, number, 1);
        use(paints.NewAxialShadingServer({red, blue, 0, 0, 0, 1, 0, 0}));
        fill(0, 0, 50, 50);
        ports.MoveTo(port, 0, 0);
        ports.LineTo(port, 50, 50);
        ports.Stroke(port);
        ports.GRestore(port);
        ports.SetLineWidth(port, number);
        ports.SetLineDash(port, &number, 1, number);
        ports.SetAlpha(port, number);
        ports.MoveTo(port, 0, 0);
        ports.LineTo(port, number, 50);
        ports.Stroke(port);
    }
    ports.SetAlpha(port, 1);
    fill(green, 100, 0, 200, 100);
    EXPECT_EQ(colorsAt({{150, 50}}), "0f0 ");
}

TEST_F(GraphicsPortTest, PortsBeginAtTheCornerOfTheirContextAndLeaveWithWhatCoversThem)
{
    const DrawContext buffer
        = PeluViewUserInterface.beginPageViewDrawing(pageView, {100, 50, 150, 100});
    std::size_t most = 0;
    for (int round = 0; round < 50; ++round) {
        // The port's zero is the corner (100, 50) of the buffer's part, while
        // copyContextToPageView and fillRect take places on the page.
        port = ports.FromDrawContext(buffer);
        fill(white, 0, 0, 50, 50);
        fill(red, 0, 0, 10, 10);
        PeluViewUserInterface.copyContextToPageView(pageView, {100, 50, 150, 100}, buffer);
        PeluViewUserInterface.setDrawColor(buffer, {});
        // Covers all that this round painted in the buffer. At two fills a round, 50 rounds would
        // leave 100 calls if covered ones stayed, and the page may have fewer than 10.
        PeluViewUserInterface.fillRect(buffer, {100, 50, 150, 100});
        most = std::max(most, drawnOn(pageView).size());
    }
    PeluViewUserInterface.releaseDrawContext(buffer);
    EXPECT_EQ(colorsAt({{105, 55}, {115, 55}, {95, 45}}), "f00 fff fff ");
    EXPECT_LT(most, 10U);

    // Another one begins with what is there, and takes nothing away.
    const DrawContext next
        = PeluViewUserInterface.beginPageViewDrawing(pageView, {100, 50, 150, 100});
    EXPECT_TRUE(PeluViewUserInterface.copyContextToPageView(pageView, {100, 50, 150, 100}, next));
    PeluViewUserInterface.releaseDrawContext(next);
    EXPECT_EQ(colorsAt({{105, 55}}), "f00 ");
}

}
}

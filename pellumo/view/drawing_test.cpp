/*
 * Checks drawing by its outcome: things are drawn through the host interface or drawNow, then the
 * recorded calls are painted into a picture and single pixels are compared. Colors are three
 * hexadecimal digits each, in the order of the points asked for.
 */
#include "pellumo/api/pelu_support.h"
#include "pellumo/cos/testing.h"
#include "pellumo/model/reading.h"
#include "pellumo/testing/picture.h"
#include "pellumo/view/drawing.h"
#include "pellumo/view/records.h"
#include "pellumo/view/view_fixture.h"

#include <string_view>

namespace pellumo::view {
namespace {

const auto& ui = PeluViewUserInterface;
constexpr HostColor red{1, {fixedOne}}, blue{1, {0, 0, fixedOne}};

struct DrawingTest : ViewTest {
    DrawingTest() { open({{}}); }

    CosObj newStream(std::string_view content)
    {
        return cos::streamOf(model::getCosDoc(document), content);
    }

    void fill(DrawContext context, const HostColor& color, const DeviceRect& rect)
    {
        ui.setDrawColors(context, color, color);
        ui.fillRect(context, rect);
    }

    std::string colorsAt(std::initializer_list<DevicePoint> points)
    {
        return Picture{pictureOf(pageView, {0, 0, 200, 100})}.colorsAt(points);
    }
};

TEST_F(DrawingTest, CopiesTakeTheSourceAsItIsThen)
{
    const HostImage port = ui.getDrawingPort(pageView, {0, 0, 20, 20});
    const DrawContext inPort = ui.acquireDrawContext(port);
    const DrawContext onPage = ui.acquirePageViewContext(pageView);
    fill(onPage, blue, {0, 0, 200, 50});
    // Only the left half of the port becomes red, so the copies show both red and untouched white.
    fill(inPort, red, {0, 0, 10, 99});
    ui.pushClip(onPage, {0, 0, 200, 10});
    ui.copyPort(onPage, port, ui.getPortBounds(port), {50, 0, 70, 20});
    ui.popClip(onPage);
    // A fifth of red over blue gives 33 00 cc, read as 30c; a fifth of white over blue gives 33 33
    // ff, read as 33f.
    ui.copyPortWithOpacity(onPage, port, fixedOne / 5, {0, 0, 20, 20}, {100, 0, 120, 20});
    // Drawn after both copies, so neither may turn blue.
    fill(inPort, blue, {0, 0, 20, 20});
    ui.disposePort(nullptr, port);
    EXPECT_TRUE(pageView->ports.empty());
    EXPECT_EQ(colorsAt({{55, 5}, {65, 5}, {55, 15}, {105, 5}, {115, 5}}), "f00 fff 00f 30c 33f ");
    ui.releaseDrawContext(inPort);
    ui.releasePageViewContext(pageView, onPage);
}

TEST_F(DrawingTest, WhatIsDrawnAgainAndAgainDoesNotPileUp)
{
    const DrawContext buffer = ui.beginPageViewDrawing(pageView, {0, 0, 100, 20});
    for (std::int32_t round = 0; round < 500; ++round) {
        fill(buffer, round % 2 ? red : blue, {0, 0, 100, 20});
        ui.drawLine(buffer, 0, 10, 100, 10, 1);
        ui.copyContextToPageView(pageView, {round % 10 * 5, 0, round % 10 * 5 + 7, 20}, buffer);
        for (int blink = 0; blink < 2; ++blink)
            invertRect(pageView, {round % 50, 0, round % 50 + 1, 20}, true);
    }
    ui.releaseDrawContext(buffer);
    // Ten places are copied to, each copy being a fill and a line, which with the page makes 21.
    // The paired inversions must cancel out.
    EXPECT_LE(drawnOn(pageView).size(), 21u) << "the page, and the last ten copies";
    invertRect(pageView, {0, 0, 1, 20}, true);
    // Round 490 left blue at 0 to 7 and round 491 red at 5 to 12; the last inversion turns the
    // first column yellow.
    EXPECT_EQ(colorsAt({{0, 5}, {1, 5}, {7, 5}}), "ff0 00f f00 ");
}

TEST_F(DrawingTest, FormsAreKeptAndTurnedAndPagesShowTheirContents)
{
    // PDF counts y from the bottom, so on a page 100 high this green square lies in the lower
    // right of the picture.
    cos::putDictEntryString(model::getPageCosObj(getPageViewPage(pageView)), "Contents",
        newStream("0 1 0 rg 150 0 50 50 re f"));
    invalidateRect(pageView, nullptr);
    drawNow(pageView);

    const CosObj form = newStream("1 0 0 rg 10 10 5 10 re f"); // its left half
    const CosDoc cosDoc = model::getCosDoc(document);
    cos::putDictEntryString(form, "Subtype", cos::newName(cosDoc, false, internAtom("Form")));
    cos::putDictEntryString(form, "BBox",
        model::newRect(
            cosDoc, {fixedFromInt(10), fixedFromInt(20), fixedFromInt(20), fixedFromInt(10)}));
    const DrawContext context = ui.acquirePageViewContext(pageView);
    ui.drawFormXObject(context, form, {0, 0, 40, 40}, 0, 0);
    // A clockwise quarter turn brings the red left half to the top: 80, 10 is red and 60, 30
    // white.
    ui.drawFormXObject(context, form, {50, 0, 90, 40}, 90, 0);
    ui.releasePageViewContext(pageView, context);
    // Destroyed before the picture is painted, so the recorded calls must have kept what they
    // need.
    cos::destroyObject(form);
    EXPECT_EQ(colorsAt({{10, 30}, {30, 10}, {80, 10}, {60, 30}, {175, 75}, {175, 25}}),
        "f00 fff f00 fff 0f0 fff ");
}

// A frame from the middle of one pixel to that of another, as what is below it on the page.
TEST_F(DrawingTest, AnnotationsStandBetweenPixelsWherePagesHaveThem)
{
    const CosDoc cosDoc = model::getCosDoc(document);
    const CosObj look = newStream("1 0 0 rg 0 0 20 20 re f");
    cos::putDictEntryString(look, "Subtype", cos::newName(cosDoc, false, internAtom("Form")));
    cos::putDictEntryString(
        look, "BBox", model::newRect(cosDoc, {0, fixedFromInt(20), fixedFromInt(20), 0}));
    const CosObj looks = cos::newDictionary(cosDoc, false, 1);
    cos::putDictEntryString(looks, "N", look);
    // On the picture the stamp reaches from 10.5 to 30.5 both ways, so pixels 10 and 30 are half
    // covered and come out pink, f77 or f88 by rounding.
    constexpr Fixed left = fixedFromInt(10) + fixedOne / 2, top = fixedFromInt(90) - fixedOne / 2;
    const PDAnnot stamp = model::createPageAnnot(getPageViewPage(pageView), -2, internAtom("Stamp"),
        {left, top, left + fixedFromInt(20), top - fixedFromInt(20)});
    cos::putDictEntryString(model::getAnnotCosObj(stamp), "AP", looks);
    invalidateRect(pageView, nullptr);
    drawNow(pageView);
    EXPECT_EQ(colorsAt({{9, 20}, {10, 20}, {20, 10}, {20, 20}, {30, 20}, {20, 30}, {31, 20}}),
        "fff f77 f88 f00 f77 f77 fff ");
}

}
}

/*
 * Tests attributes, fonts, drivers, environments, clusters and scrolling without a real device. A
 * recording driver stands in for the device and an environment hands it out, while a plain scroll
 * bar and content of one-inch lines serve the scrolling test. Lengths are raw steps, 72000 to the
 * inch, so one unit of the 1200 per inch device is 60 steps. errorOf gives the id of the error
 * that a call raises, and 0 when there is none. Several tests depend on the order in which their
 * objects are destroyed.
 */
#include "forms/engine/base/testing.h"
#include "forms/engine/graphics/attr_pool.h"
#include "forms/engine/graphics/clusters.h"
#include "forms/engine/graphics/env.h"
#include "forms/engine/graphics/graphics_error_ids.h"
#include "forms/engine/graphics/scrolling.h"

#include <gtest/gtest.h>
#include <memory>
#include <string>

namespace {

xqMeasurement steps(std::int64_t value)
{
    return {MeasureUnit::inch, value};
}
xqMeasurePoint point(std::int64_t x, std::int64_t y)
{
    return {steps(x), steps(y)};
}
xqMeasureRect rect(std::int64_t x0, std::int64_t y0, std::int64_t x1, std::int64_t y1)
{
    return {point(x0, y0), point(x1, y1)};
}

// 1200 units per inch, 10 by 10 inches; writes down what it is told.
class Driver : public xqGfxDriver {
public:
    // Conversions between lengths and device units raise GraphicsError::unknownResolution while
    // the resolution is 0.
    Driver() { setResolution(1200, 1200); }
    void absLineTo(const xqMeasurePoint& to, std::uint32_t) override
    {
        // The start is the driver's current point, so the log shows both ends in absolute steps,
        // with the origins already added.
        log += "line " + text(getAbsCurrentPoint()) + " " + text(to) + "\n";
    }
    void absDrawRect(const xqMeasureRect& r, std::uint32_t) override
    {
        log += "rect " + text(r.getTopLeft()) + " " + text(r.getBottomRight()) + "\n";
    }
    void absDrawText(const xqString& t) override { log += "text " + std::string(t) + "\n"; }
    xqGfxDevInfo getDevInfo() const override
    {
        // The resolution has to match the one set in the constructor, or fonts would be measured
        // for another device than the one drawn on.
        return {getClassId(), 1200, xqGfxDevInfo::Snap::nearestUnlessExact};
    }
    std::int64_t getDeviceHeight() const override { return 12000; }
    std::int64_t getDeviceWidth() const override { return 12000; }
    bool isInteractive() const override { return true; }
    void applyClip(const xqMeasureRect& r) override { clip = r; }
    bool scrollContent(const xqMeasurement&, const xqMeasurement&, const xqMeasureRect&) override
    {
        // True claims that the device moved its pixels by itself, so that the scrolled content
        // needs no redrawing.
        return movesContent;
    }
    bool isCaretShown() const override { return true; }
    void setCaretPos(const xqMeasurePoint& p) override { caret = p; }
    void setCaretSize(const xqMeasurement& w, const xqMeasurement& h) override
    {
        // The point serves as a pair here: x is the width and y the height.
        caretSize = {w, h};
    }
    xqMeasurePoint getCaretPos() const override { return caret; }
    xqMeasurement getCaretWidth() const override { return caretSize.x; }
    xqMeasurement getCaretHeight() const override { return caretSize.y; }

    static std::string text(const xqMeasurePoint& p)
    {
        return std::to_string(p.x.getValue()) + "," + std::to_string(p.y.getValue());
    }

    std::string log;
    xqMeasureRect clip;
    bool movesContent = false;
    xqMeasurePoint caret;
    xqMeasurePoint caretSize;
};

class Env : public xqGfxEnv {
public:
    explicit Env(Driver* driver)
        : driver(driver)
    {
    }
    xqGfxDriver* getDriver() override { return driver; }
    // Public, so that a test can take the device away from a living environment.
    Driver* driver;
};

}

TEST(Drawing, ColoursAndAttributes)
{
    // Stock white is 255 of 255. The scales differ, so fractions are compared, and both are 1.
    EXPECT_EQ(GetColourKind({100, 100, 100, 100}), ColourKind::white);
    // 0.5 isn't the stock grey, which is 128 of 255 or about 0.502.
    EXPECT_EQ(GetColourKind({50, 50, 50, 100}), ColourKind::own);
    EXPECT_EQ(xqGfxColour(1, 1, 1, 2), xqGfxColour(50, 50, 50, 100));
    EXPECT_FALSE(xqGfxColour(1, 1, 1, 3) == xqGfxColour(33, 33, 33, 100));
    EXPECT_EQ(errorOf([] { xqGfxColour().setScale(0); }), GraphicsError::invalidColourScale);

    xqGfxFillAttr fill;
    fill.setPercentScale(200);
    // The full 100 of 100 stays full on the new scale.
    EXPECT_EQ(fill.getPercent(), 200);
    fill.setPercent(-5);
    EXPECT_EQ(fill.getPercent(), 0);
    EXPECT_EQ(DecodeTextLineCode(0x22).mode, 2);
    // The low four bits give one line, which counts as no lines at all.
    EXPECT_FALSE(DecodeTextLineCode(0x21).isDrawn);
}

TEST(Drawing, FontsAreMeasuredForTheirDevice)
{
    const auto typeface = std::make_shared<xqGfxTypeface>();
    EXPECT_EQ(typeface->getLineSpacing(), steps(13500));
    typeface->hasScalableMetrics = true;
    typeface->defaultWidth = steps(4010);
    // At 1200 units per inch a device unit is 60 steps, the grid for the widths below.
    const xqGfxDevInfo device(17430, 1200, xqGfxDevInfo::Snap::nearestUnlessExact);
    EXPECT_EQ(xqGfxFont(device, typeface, steps(20000)).getAscent(), steps(16000));
    // The default width of 4010 comes out doubled at this size. 8020 isn't a multiple of 60, so it
    // wasn't moved to the device's grid.
    EXPECT_EQ(xqGfxFont(device, typeface, steps(20000)).getAverageWidth(), steps(8020));
    typeface->pixelHint = 2;
    // With the hint the width does fall on whole units: 8020 / 60 is about 133.67, and 134 units
    // are 8040 steps.
    EXPECT_EQ(xqGfxFont(device, typeface, steps(20000)).getAverageWidth(), steps(8040));
    typeface->size = steps(0);
    // A typeface without a size has to give 0 rather than fail in scaling.
    EXPECT_EQ(xqGfxFont(device, typeface, steps(20000)).getAscent(), steps(0));
    EXPECT_EQ(
        errorOf([&] { xqGfxFont(device, nullptr, steps(1)); }), GraphicsError::typefaceMissing);

    typeface->widths.emplace();
    typeface->widths->narrow['a'] = 5;
    typeface->widths->ranges[0x3000] = {0x30FF, 7};
    typeface->widths->otherWidth = 9;
    // 'a' is found among the narrow widths, and U+3042 in the range that ends at U+30FF. U+3100 is
    // the first character after that range and gets the other width, like U+4E00.
    for (const auto& [character, width] :
        {std::pair{U'a', 5}, {U'\u3042', 7}, {U'\u3100', 9}, {U'\u4E00', 9}})
        EXPECT_EQ(typeface->getCharWidth(character), steps(width));
}

TEST(Drawing, OriginsRotationsAndClips)
{
    Driver driver;
    // 30 steps are half a device unit, and halves are rounded away from zero on both sides.
    EXPECT_EQ(driver.toDeviceWidth(steps(30)), 1);
    EXPECT_EQ(driver.toDeviceWidth(steps(-30)), -1);
    EXPECT_EQ(driver.fromDeviceWidth(1200), steps(72000));

    driver.pushOrigin(true, point(10, 10));
    driver.pushOrigin(true, point(10, 10));
    driver.drawRect(rect(0, 0, 5, 5));
    driver.moveTo(point(1, 1));
    driver.drawLine(point(0, 0), point(1, 0));
    // Two relative origins of 10 add up to 20, which is what the log's absolute points contain.
    EXPECT_EQ(driver.log, "rect 20,20 25,25\nline 20,20 21,20\n");
    // Drawing a line between two given points leaves the current point where moveTo put it.
    EXPECT_EQ(driver.getCurrentPoint(), point(1, 1));
    EXPECT_EQ(driver.getOrigin(true), point(10, 10));

    driver.pushClipRect(true, rect(0, 0, 100, 100));
    driver.pushClipRect(false, rect(500, 500, 600, 600));
    // An absolute clip is still cut by the one below it: 500 to 600 has nothing in common with 20
    // to 120.
    EXPECT_TRUE(driver.clip.isEmpty());
    driver.popClipRect();
    EXPECT_EQ(driver.clip, rect(20, 20, 120, 120));
    // Relative to the origin at 20, the clip is again what was pushed.
    EXPECT_EQ(driver.getClipRect(true), rect(0, 0, 100, 100));

    driver.pushRotation(false, xqAngle(90), false, {});
    EXPECT_EQ(driver.rotatePoint(point(10, 0)), point(0, -10));
    driver.pushRotation(true, xqAngle(180), false, {});
    // The relative half turn is added to the 90 degrees below it, while asking for the relative
    // rotation gives the 180 alone.
    EXPECT_EQ(driver.getRotation().getDegrees(), 270);
    EXPECT_EQ(driver.getRotation(true).getDegrees(), 180);

    // A driver with nothing pushed, since the stacks of the first one still have entries.
    Driver fresh;
    EXPECT_EQ(errorOf([&] { fresh.popOrigin(); }), GraphicsError::noEarlierOrigin);
    EXPECT_EQ(errorOf([&] { fresh.popRotation(); }), GraphicsError::noEarlierRotation);
    EXPECT_EQ(errorOf([&] { fresh.popClipRect(); }), GraphicsError::noEarlierClip);
    // A resolution of 0 is accepted here and raises its error only when a length is converted.
    fresh.setResolution(0, 0);
    EXPECT_EQ(errorOf([&] { fresh.toDeviceWidth(steps(1)); }), GraphicsError::unknownResolution);
}

TEST(Drawing, WhateverDiesFirstIsForgotten)
{
    auto driver = std::make_unique<Driver>();
    auto other = std::make_unique<Driver>();
    auto env = std::make_unique<Env>(driver.get());
    env->beginDraw();
    auto line = std::make_unique<xqGfxLineAttr>();
    driver->setLineAttr(line.get());
    // Two drivers use the same attribute, so its death has to reach both of them.
    other->setLineAttr(line.get());
    EXPECT_EQ(driver->getLineAttr(), line.get());
    line.reset();
    // The drivers now answer with a default attribute, not with null or the old address.
    EXPECT_EQ(*driver->getLineAttr(), xqGfxLineAttr());
    EXPECT_EQ(*other->getLineAttr(), xqGfxLineAttr());

    const xqGfxFillAttr fill;
    driver->setFillAttr(&fill);
    // The environment goes while its drawing is still open, and the driver lives on without it.
    env.reset();
    EXPECT_EQ(driver->getFontInstance(), nullptr);
    // Here the driver dies before the fill. The fill's destructor at the end of the test must not
    // find it in its list any more.
    driver.reset();
    other.reset();
}

TEST(Drawing, DrawingsNest)
{
    Driver driver;
    Env env(&driver);
    EXPECT_EQ(errorOf([&] { env.endDraw(); }), GraphicsError::drawingNotBegun);
    {
        const xqGfxDrawing outer(env);
        const xqGfxLineAttr line;
        outer->setLineAttr(&line);
        const xqGfxDrawing inner(env);
        // Both drawings work on one driver, so the inner one sees what the outer one set.
        EXPECT_EQ(inner->getLineAttr(), &line);
        // Nobody pops this origin; the end of the drawings has to undo it. The inner drawing is
        // destroyed first, as it was declared last.
        outer->pushOrigin(true, point(1, 1));
    }
    EXPECT_EQ(driver.getOrigin(), point(0, 0));
    // The attribute set inside is gone as well, so the driver is as it was before the outer
    // drawing.
    EXPECT_EQ(driver.getLineAttr(), nullptr);
    env.driver = nullptr;
    EXPECT_EQ(errorOf([&] { env.beginDraw(); }), GraphicsError::noDevice);
}

TEST(Drawing, InvalidRectanglesAreMerged)
{
    Driver driver;
    Env env(&driver);
    env.invalidateRect(rect(0, 0, 10, 10), false);
    env.invalidateRect(rect(2, 2, 5, 5), true);
    // It has no width, so it adds nothing to the list.
    env.invalidateRect(rect(0, 20, 0, 30), true);
    ASSERT_EQ(env.getInvalidRects().size(), 1U);
    // The second rectangle lies within the first and is absorbed, but its flag carries over.
    EXPECT_TRUE(env.getInvalidRects()[0].flag);
    env.invalidateRect(rect(20, 20, 30, 30), false);
    EXPECT_EQ(env.getInvalidRects().size(), 2U);
    env.invalidateRect(rect(5, 5, 25, 25), false);
    ASSERT_EQ(env.getInvalidRects().size(), 1U);
    // The new rectangle overlaps both earlier ones, 0 to 10 and 20 to 30, so all three become the
    // one around them.
    EXPECT_EQ(env.getInvalidRects()[0].rect, rect(0, 0, 30, 30));
}

TEST(Drawing, EqualAttributesAreShared)
{
    Driver driver;
    Env env(&driver);
    // Declared after the environment and the driver, so it is destroyed before them.
    xqGfxAttrPool pool;
    pool.setEnv(&env);
    const xqGfxLineAttr model;
    const xqGfxLineAttr* shared = pool.getLineAttr(model);
    // The second get finds the entry of the first, which now has two uses.
    EXPECT_EQ(pool.getLineAttr(model), shared);
    xqGfxLineAttr wide;
    wide.width = steps(1000);
    EXPECT_NE(pool.getLineAttr(wide), shared);
    pool.releaseLineAttr(shared);
    pool.releaseLineAttr(shared);
    // Two releases matched the two gets and destroyed the attribute. The pointer serves only as an
    // address that the pool no longer finds.
    EXPECT_EQ(errorOf([&] { pool.releaseLineAttr(shared); }), GraphicsError::notInPool);
    EXPECT_FALSE(pool.addRefTextAttr(nullptr));
}

TEST(Drawing, ClustersOfCharactersAndGlyphs)
{
    xqGfxIndexSet set;
    // Goes through the cases of add in turn: a first index, growth at the end twice, growth at the
    // front, a repeated index and a gap.
    for (const std::size_t index : {5, 6, 7, 4, 6, 10})
        set.add(index);
    EXPECT_EQ(set.first(), 4U);
    EXPECT_EQ(set.last(), 10U);

    // Each pair is the start and count of one cluster's characters. The text has three, and the
    // glyphs stay empty and without a total.
    const auto check = [](std::initializer_list<std::pair<std::size_t, std::size_t>> runs) {
        xqGfxClusterList clusters;
        for (const auto& [start, count] : runs)
            clusters.push_back({{start, count}, {}});
        return errorOf([&] { clusters.validate(3, std::nullopt); });
    };
    EXPECT_EQ(check({{0, 1}, {1, 2}}), 0);
    EXPECT_EQ(check({{0, 1}, {2, 1}}), GraphicsError::charWithoutCluster);
    EXPECT_EQ(check({{0, 2}, {1, 2}}), GraphicsError::charInSeveralClusters);
    // 1 and 2 are missing too, but an index outside the text is found first, while the clusters
    // are being visited.
    EXPECT_EQ(check({{0, 1}, {3, 1}}), GraphicsError::charOutsideText);

    xqGfxClusterList clusters{
        {{3, 1}, {0, 1}}, {{0, 1}, {1, 1}}, {{3, 1}, {2, 1}}, {{3, 1}, {3, 1}}};
    clusters.sortBy(xqGfxClusterList::Order::byChars);
    std::string order;
    for (const xqGfxCluster& cluster : clusters)
        order += std::to_string(cluster.glyphs.first());
    // The glyph numbers tell the clusters apart. Cluster 1 starts at 0 and leads; of 0, 2 and 3,
    // which start at 3, the first stays and the others are reversed.
    EXPECT_EQ(order, "1032");
}

namespace {

// Keeps the position and range that the scrolling code gives it, so that the test can read them
// back.
class Bar : public xqGfxScroller {
public:
    using xqGfxScroller::xqGfxScroller;
    std::unique_ptr<xqGfxScroller> createFor(xqGfxEnv&, xqGfxScrollingObj&) override
    {
        return nullptr;
    }
    std::int64_t getPosition() const override { return position; }
    bool setPosition(std::int64_t p) override
    {
        position = p;
        return true;
    }
    std::int64_t getMin() const override { return 0; }
    std::int64_t getMax() const override { return maximum; }
    bool setRange(std::int64_t, std::int64_t m) override
    {
        maximum = m;
        return true;
    }
    void placeBar(const xqMeasurePoint&, const xqMeasurement&, const xqMeasurement&) override { }

    std::int64_t position = 0;
    std::int64_t maximum = 0;
};

// Lines of one inch, seen through the whole device.
class Lines : public xqGfxScrollingObj {
public:
    explicit Lines(std::int64_t count)
    {
        axes = Axes::vertical;
        usesOwnView = false;
        hasNoPixelInset = true;
        // Positions count lines, so the range runs from 0 to the number of lines.
        setVerticalRange(0, count);
    }
    xqMeasurement verticalDistance(std::int64_t from, std::int64_t to) const override
    {
        // An inch for each line, which lets the device's ten inches show ten lines.
        return steps((to - from) * 72000);
    }
    void redrawArea(xqGfxEnv& env, const xqMeasureRect& r, bool flag) override
    {
        // Passed to the environment, whose list of invalid rectangles then shows what would be
        // redrawn.
        env.invalidateRect(r, flag);
    }
    xqMeasureRect getScrollArea(xqGfxEnv&, const xqMeasureRect& view) override { return view; }
};

}

TEST(Drawing, ContentIsScrolled)
{
    Driver driver;
    Env env(&driver);
    Bar bar(xqGfxScroller::Orientation::vertical);
    // Set before attaching, which is when the bar receives the range of the content.
    env.verticalScroller = &bar;
    auto lines = std::make_unique<Lines>(100);
    EXPECT_EQ(lines->attachEnv(env), 0U);
    EXPECT_EQ(lines->attachEnv(env), 1U);
    EXPECT_EQ(bar.maximum, 100);
    xqGfxScrollingEnv& record = *lines->findScrollingEnv(env);

    env.setCaret(point(0, 3 * 72000), steps(100), steps(1000));
    driver.movesContent = true;
    record.scrollToPositions(0, 2);
    EXPECT_EQ(record.getOffset(), point(0, -2 * 72000));
    EXPECT_EQ(bar.position, 2);
    EXPECT_TRUE(env.getInvalidRects().empty()); // the device moved it by itself
    EXPECT_EQ(driver.caret, point(0, 72000));
    record.scrollToPositions(0, 5);
    EXPECT_EQ(driver.caretSize, point(0, 0)); // out of sight
    record.scrollToPositions(0, 2);
    // The size comes back with the caret, so hiding it must not lose the real one.
    EXPECT_EQ(driver.caretSize, point(100, 1000));
    record.scrollToPositions(0, 50);
    // 48 lines are more than the ten in view, so no pixels can be kept and the area is redrawn,
    // although the driver offers to move its content.
    EXPECT_EQ(env.getInvalidRects().size(), 1U);

    lines->setVerticalRange(0, 20);
    lines->reposition();
    EXPECT_EQ(record.getVerticalPosition(), 10); // the last ten lines fill the view
    lines->setVerticalRange(0, 3);
    lines->reposition();
    // Three lines fit into the view of ten, so nothing is left to scroll.
    EXPECT_EQ(record.getOffset(), point(0, 0));

    // The content dies before the bar and the environment, and both must work on without it.
    lines.reset();
    EXPECT_EQ(bar.getRecord(), nullptr);
    env.invalidateAll(); // and asks no content that is gone

    Lines other(5);
    {
        Bar shortLived(xqGfxScroller::Orientation::vertical);
        env.verticalScroller = &shortLived;
        other.attachEnv(env);
    }
    // The environment still has the address of the bar that died with the block.
    env.verticalScroller = nullptr;
    other.setVerticalRange(0, 9);
    // The content was attached to that bar as well and must not reach for it here.
    other.reposition();
}

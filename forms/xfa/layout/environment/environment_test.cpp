/*
 * Checks how the drawing of a text reaches a handler by way of the environment and its driver.
 * Recorder writes each text, glyph run, box and line it is sent into one log, and the tests
 * compare that log with the string they expect. Its onText hook runs in the middle of a drawing,
 * while the handler is still the current one, so a test can throw from there or draw lines and
 * boxes. The steps of a test share one recorder, so take() empties the log between drawings.
 */
#include "forms/engine/base/engine_error_ids.h"
#include "forms/xfa/layout/environment/interactive_env.h"
#include "forms/xfa/layout/environment/layout_handler.h"
#include "forms/xfa/layout/environment/text_display.h"
#include "forms/xfa/layout/testing.h"

#include "forms/engine/widgets/text_widget.h"
#include "pellumo/testing/plugin_test.h"

#include <cmath>

using namespace XFATesting;

namespace {

// A thousand of these units make one point: points(7) holds 7000 and is logged as 7.
xqMeasurement points(std::int64_t count)
{
    return {MeasureUnit::inch, count * 1000};
}

// Writes down what it gets.
struct Recorder final : XFALayoutHandler {
    using XFALayoutHandler::XFALayoutHandler;

    void drawText(const xqMeasurePoint& position, const xqString& text, const xqFontInstance& font,
        const XFAFontAppearance& look) override
    {
        log << '\'' << text.view() << "'@" << inPoints(position.x);
        if (!font)
            log << " without a font";
        if (look.colour.getRed() > 0.5)
            log << " red";
        log << ' ';
        if (onText)
            onText();
    }
    void drawChars(const xqMeasurePoint&, std::span<const std::uint32_t> glyphs,
        const xqFontInstance&, const XFAFontAppearance&) override
    {
        log << glyphs.size() << " glyphs ";
    }
    void drawRectangle(const xqMeasureRect& rect, XFANodeImpl& rectangle) override
    {
        log << inPoints(rect.x0()) << '-' << inPoints(rect.x1()) << ' ' << savedXML(rectangle);
    }
    void drawLine(
        const xqMeasurePoint& from, const xqMeasurePoint& extent, XFANodeImpl& line) override
    {
        log << inPoints(from.x) << ',' << inPoints(from.y) << '+' << inPoints(extent.x) << ','
            << inPoints(extent.y) << ' ' << savedXML(line);
    }
    void setClipRect(const xqMeasureRect&) override { }
    std::string take() { return std::exchange(log, std::ostringstream()).str(); }
    static long inPoints(const xqMeasurement& length)
    {
        return std::lround(length.toUnits(MeasureUnit::point));
    }

    std::ostringstream log;
    std::function<void()> onText;
};

xqRef<XFAOMRADisplayImpl> makeText(XFALayoutEnv& env, const char* content)
{
    const auto text = makeRef<XFAOMRADisplayImpl>(env, xqString(content));
    xqTextAttr attr(true);
    attr.setFlag(xqTextAttr::BackgroundFlag, true); // which has none drawn
    text->getRange().setTextAttr(attr);
    return text;
}

struct LayoutEnvironment : pellumo::PluginTest {
    const Form form{"<field name='f'/>"};
    LayoutFonts fonts;
    XFALayoutDriver driver;
    // The environment's destructor asks its driver which environment it belongs to, so the driver
    // is declared first and destroyed later.
    XFAInteractiveLayoutEnv env{{.fonts = &fonts}, &driver};
    Recorder recorder{&form.model()};
};

}

TEST_F(LayoutEnvironment, WhatATextDrawsGoesToTheHandler)
{
    const auto text = makeText(env, "one\ntwo");
    const XFATextDrawing drawing{.handler = recorder, .origin = {points(7), points(5)}};
    EXPECT_TRUE(env.renderTextDisplay(drawing, &text->getDisplay()));
    // The line break comes out as a space at the end of the first text, and both lines start at
    // the origin's x of 7.
    EXPECT_EQ(recorder.take(), "'one '@7 'two'@7 ");
    EXPECT_FALSE(env.getCurrentHandler());
    EXPECT_FALSE(env.renderTextDisplay(drawing, nullptr));

    recorder.onText = [] { ThrowEngineError(EngineError::internal); };
    EXPECT_THROW(env.renderTextDisplay(drawing, &text->getDisplay()), xqExFull);
    EXPECT_FALSE(env.getCurrentHandler());
    EXPECT_EQ(driver.getOrigin(), xqMeasurePoint());
    EXPECT_THROW(env.endDraw(), xqException); // nothing is left open
}

TEST_F(LayoutEnvironment, ATextOutlivesItsEnvironment)
{
    xqRef<XFAOMRADisplayImpl> text;
    {
        // The driver may be null here, as this text is never drawn. The text is released only
        // after the environment is gone, and still holds the attribute pool they shared.
        XFALayoutEnv brief({.fonts = &fonts}, nullptr);
        text = makeText(brief, "text");
    }
    text = nullptr;
}

TEST_F(LayoutEnvironment, RulesAndBoxesBecomeElements)
{
    const auto text = makeText(env, "x");
    const auto draw = [&](const std::function<void()>& shape) {
        recorder.onText = shape;
        env.renderTextDisplay(
            {.handler = recorder, .origin = {points(10), points(20)}}, &text->getDisplay(), 90);
        return recorder.take();
    };
    const std::string space = " xmlns=\"" + std::string(form.model().getCurrentNS().view()) + "\"";
    xqGfxLineAttr line;
    line.width = {MeasureUnit::point, 2000};
    line.lineStyleA = 0;
    line.setPattern(433);
    // 100 on a scale of 100 becomes 255 in the element.
    line.setColour({100, 0, 0, 100});
    // The line runs 30 to the right, and the turn by 90 degrees makes that 30 along negative y.
    // Its cap is square because lineStyleB is left at a value that is neither 0 nor 1.
    EXPECT_EQ(draw([&] {
        driver.setLineAttr(&line);
        driver.drawLine({}, {points(30), {}});
    }),
        "'x'@10 10,20+0,-30 <line hand='left'" + space
            + "><edge cap='square' thickness='2pt' stroke='dashed'><color value='255,0,0'/></edge>"
              "</line>");
    // 430 is three below the dashed pattern 433, which makes it the hatch four past
    // horizontalHatch.
    const xqGfxFillAttr hatch(430, 100, {0, 0, 255, 255}, {});
    EXPECT_EQ(draw([&] {
        driver.setFillAttr(&hatch);
        driver.drawRect({{}, {}, points(3), points(4)});
    }),
        "'x'@10 10-13 <rectangle hand='right'" + space
            + "><fill><color value='0,0,255'/><pattern type='diagonalRight'/></fill>"
              "<edge thickness='0in'/></rectangle>");
    EXPECT_THROW(env.endDraw(), xqException);
    driver.absDrawRect({}, 0); // for nobody
}

TEST_F(LayoutEnvironment, AnEditorSeesItsSelection)
{
    struct EditorDriver final : XFALayoutDriver {
        bool beginOffsetOrigin(const xqMeasurePoint&) override { return true; }
        void endOffsetOrigin() override { ++ended; }
        int ended = 0;
    } editorDriver;
    const auto text = makeText(env, "some text");
    xqTextWidget widget;
    widget.attach(&text->getRegion(), &env);
    widget.setSelection(0, 4);
    const auto draw = [&] {
        env.renderTextDisplay({.handler = recorder}, &text->getDisplay());
        return recorder.take();
    };
    const xqGfxColour red(255, 0, 0, 255);
    env.setup(true, &widget, &red);
    const std::string plain = draw();
    env.swapDriver(&editorDriver);
    // swapDriver leaves the new driver's own pointer alone; without this call the driver would
    // find no handler and the log would stay empty.
    editorDriver.setLayoutEnv(&env);
    EXPECT_TRUE(draw().ends_with("'some'@0 red ' text'@29 ")); // on its background
    EXPECT_EQ(editorDriver.ended, 1);
    env.isDeviceDrawing = true;
    EXPECT_EQ(draw(), plain);
    env.isDeviceDrawing = false;
    // Null also drops the widget, which ends with this test, before the fixture's environment
    // does.
    env.setup(false, nullptr);
    EXPECT_EQ(draw(), plain);
    // The editor's driver is local to this test, and the environment's destructor would still
    // reach for it.
    env.swapDriver(&driver);
    widget.detach();
}

/*
 * Drives the scroll bar of a text field with posted pointer input and checks the top line and the
 * opacity that result. edit shows the form and clicks into the field, which the other helpers rely
 * on, so it has to come first. at turns an offset along the bar into a point for the current
 * rotation, and drag plays a press, its moves and the release before it reads the top line.
 */
#include "forms/fields/textedit/control/edit_control.h"
#include "forms/fields/textedit/gfx/env.h"
#include "forms/fields/textedit/testing.h"
#include "forms/fields/textedit/text/scrolling.h"
#include "forms/fields/textedit/text_edit.h"
#include "pellumo/view/input.h"

namespace {

using pellumo::view::InputEvent;

// A field with 20 lines, of which it shows 8. Its bar is 100 long.
struct TextScrollingTest : FormFillingTest {
    void edit(int turn)
    {
        rotation = turn;
        std::string lines = "0";
        for (int i = 1; i < 20; ++i)
            lines += "\\r" + std::to_string(i);
        showForm({{"a",
            "/FT /Tx /Ff 4096 /Rect [50 50 150 150] /MK <</R " + std::to_string(rotation)
                + ">> /V (" + lines + ")"}});
        // Cleared before the edit, so that a test can tell whether using the bar marks the
        // document as changed.
        PDModel.clearDocFlags(document, docModified);
        click("a");
    }

    std::int64_t topLine()
    {
        auto& context = static_cast<PLTSPeluInteractiveContext&>(*FindActiveTextContext(view));
        return context.getEnvironment().verticalScroller->getPosition();
    }

    // So far from the start of the bar.
    DevicePoint at(int offset) const
    {
        // The field covers 50 to 150 both ways and the bar lies outside one of its edges. At 180
        // and 270 it starts at the far end, whose last pixel is 149.
        return rotation == 0  ? DevicePoint{157, 50 + offset}
            : rotation == 90  ? DevicePoint{50 + offset, 42}
            : rotation == 180 ? DevicePoint{42, 149 - offset}
                              : DevicePoint{149 - offset, 157};
    }

    void post(InputEvent::Kind kind, int offset)
    {
        pellumo::view::postInput(pageView, {kind, at(offset).x, at(offset).y});
    }

    std::int64_t drag(std::initializer_list<int> way)
    {
        post(InputEvent::press, *way.begin());
        for (auto offset = way.begin() + 1; offset != way.end(); ++offset)
            post(InputEvent::move, *offset);
        post(InputEvent::release, way.end()[-1]);
        pellumo::view::runInput();
        return topLine();
    }

    // The opacity of the bar as it was drawn last; it is made of its parts while it is opaque.
    Fixed opacity() const
    {
        const auto& drawn = pellumo::view::drawnOn(pageView);
        // Searched from the latest call. Only an upright bar lies to the right of 150, and one has
        // to have been drawn, as the result is not checked.
        return std::ranges::find_if(drawn.rbegin(), drawn.rend(), [](const auto& call) {
            return call.rect.left >= 150;
        })->opacity;
    }

    int rotation = 0;
};

struct TurnedTextScrollingTest : TextScrollingTest, testing::WithParamInterface<int> { };
INSTANTIATE_TEST_SUITE_P(, TurnedTextScrollingTest, testing::Values(0, 90, 180, 270));

TEST_P(TurnedTextScrollingTest, ArrowsTrackAndThumbMoveWholeLines)
{
    edit(GetParam());
    EXPECT_EQ(drag({5}), 0);
    EXPECT_EQ(drag({95}), 1);
    // The press, the first move and the return to the arrow add a line each, 1 + 3 = 4; the move
    // to 50 is off the arrow and adds none.
    EXPECT_EQ(drag({95, 95, 50, 95}), 4) << "an arrow repeats while the pointer is on it";
    EXPECT_EQ(drag({5}), 3);
    EXPECT_EQ(drag({16}), 0);
    // A page is 7 lines. The next one stops at 12, since 20 lines less the 8 shown leave 12.
    EXPECT_EQ(drag({83}), 7);
    EXPECT_EQ(drag({83}), 12) << "the last page is a full one";
    EXPECT_EQ(drag({95}), 12);
    EXPECT_EQ(drag({80, 60}), 6);
    EXPECT_EQ(drag({50, -20}), 0);
    EXPECT_EQ(drag({20, 140}), 12);
}

TEST_F(TextScrollingTest, TheBarFadesWithThePointerAndGoesWithTheText)
{
    edit(0);
    const auto rest = [&](int offset) {
        post(InputEvent::move, offset);
        pellumo::view::runInput();
        // Twelve rounds are enough: fading in takes one step to start and 8 more, fading out
        // fewer.
        for (int i = 0; i < 12; ++i)
            pellumo::view::runIdle(5);
        return opacity();
    };
    EXPECT_EQ(opacity(), fixedOne / 2);
    EXPECT_EQ(rest(50), fixedOne);
    EXPECT_EQ(rest(120), fixedOne / 2);

    post(InputEvent::move, 50); // it is still fading when it goes
    pellumo::view::runInput();
    press(escapeKey);
    // A bar that left its idle procedure behind would be called here after its end.
    pellumo::view::runIdle(60);
    EXPECT_FALSE(PDModel.getDocFlags(document) & docModified);
    for (const auto& call : pellumo::view::drawnOn(pageView))
        EXPECT_LT(call.rect.left, 150);
}

}

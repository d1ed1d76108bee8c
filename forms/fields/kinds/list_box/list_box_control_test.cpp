/*
 * Runs the list control, and the pop-up that a combo box drops, on a page shown in a window, and
 * checks the results through the public methods, the drawn calls, the tooltip and the beeps.
 * `show()` builds a document with one choice field and opens it; `newList()` puts a control on its
 * widget and collects in `heard` what the listener is told. Keys are mostly passed straight to the
 * control, while presses go through the input queue of the view. Device y runs downwards, so the
 * default widget, 100 to 150 on a page 200 high, lies at 50 to 100.
 */
#include "forms/fields/base/annot_handler.h"
#include "forms/fields/kinds/choice/list_popup.h"
#include "forms/fields/kinds/list_box/list_box_parts.h"
#include "forms/fields/testing.h"
#include "pellumo/ui/document_windows.h"
#include "pellumo/view/drawing.h"
#include "pellumo/view/input.h"
#include "pellumo/view/view.h"

namespace {

namespace view = pellumo::view;

class ListTest : public FieldsTest {
protected:
    void SetUp() override
    {
        FieldsTest::SetUp();
        InstallWidgetAnnotHandler(); // pages are drawn
    }
    void TearDown() override
    {
        // The control goes before the window, because its destructor still calls on the page view.
        // The annotation handler stays until the window is closed.
        control.reset();
        if (shown)
            view::closeDoc(shown);
        RemoveWidgetAnnotHandler();
        FieldsTest::TearDown();
    }

    // The first widget of a page of 200 by 200 on screen, one pixel a point. Ten rows of 11.56
    // points, of which four fit.
    CWidget& show(const std::string& entries)
    {
        // A test may call this several times; the former control and window go first, in the same
        // order as in `TearDown()`.
        control.reset();
        if (shown)
            view::closeDoc(std::exchange(shown, nullptr));
        PDDoc made = CoreTool.newScratchDoc(); // its view closes it
        PDModel.releasePage(
            PDModel.createPage(made, -1, {0, fixedFromInt(200), fixedFromInt(200), 0}));
        // `entries` comes after the defaults. Tests repeat keys such as /Rect, /Opt or /MK in it
        // and count on the later one being used.
        fillForm(made,
            {"<< /T (a) /FT /Ch /Subtype /Widget /Rect [20 100 100 150] /DA (/Helv 10 Tf 0 g) /MK "
             "<< /BG [1] >> /Opt [(Apple) (banana) (Berry) (cherry) (4) (5) (6) (7) (8) (a text "
             "that needs more room)] "
                + entries + " >>"});
        shown = PeluView.openDocWindow(document, nullptr);
        pageView = PeluView.getPageView(shown);
        PeluView.drawNow(pageView);
        return *find("a")->getWidget(0);
    }
    ListBoxEditControl& newList(const std::string& entries)
    {
        CWidget& widget = show(entries);
        control = ListBoxEditControl::create(widget, pageView, true);
        // Each change adds the text of the focused row, as "banana by key;" for a key and
        // "banana;" for the pointer.
        control->setChangeCallback([this](const auto& change) {
            heard += bytesOf(change.currentText) + (change.byKey ? " by key;" : ";");
        });
        return *control;
    }

    // The selected rows in ascending order, then the focus: "0 2 at 2", or "at -1" when there is
    // neither.
    std::string selection() const
    {
        std::string rows;
        for (const std::uint32_t row : control->getSelection())
            rows += std::to_string(row) + " ";
        return rows + "at " + std::to_string(control->getCurrentIndex());
    }

    // In the middle of the n-th row that is shown.
    static constexpr std::int32_t rowY(int n) { return 57 + 12 * n; }
    // A press that is the list's, as the widget under the pointer passes it on. Whether the rows
    // took it.
    bool press(DevicePoint from, DevicePoint to)
    {
        using view::InputEvent;
        // A plain function pointer cannot capture, so the test passes itself as the client data.
        // Returning true claims the click whatever `mouseDown()` says; its answer is kept in
        // `tookPress`.
        const ClickProc take
            = [](PageView, std::int32_t x, std::int32_t y, std::int16_t, std::int16_t, void* self) {
                  auto& test = *static_cast<ListTest*>(self);
                  test.tookPress = test.control->mouseDown(x, y);
                  return true;
              };
        PeluView.registerClickProc(take, this);
        // The whole gesture is queued before `runInput()`, because `mouseDown()` does not return
        // until the button is up.
        view::postInput(pageView, {InputEvent::press, from.x, from.y});
        if (to != from)
            view::postInput(pageView, {InputEvent::move, to.x, to.y});
        view::postInput(pageView, {InputEvent::release, to.x, to.y});
        view::runInput();
        PeluView.unregisterClickProc(take, this);
        return tookPress;
    }
    // An x of 30 is over the rows; the scroll bar is at the right edge, where other tests press at
    // 92.
    void pressRows(int from, int to) { press({30, rowY(from)}, {30, rowY(to)}); }

    // The form that was drawn last.
    const pellumo::graphics::DrawCall& lastForm() const
    {
        const auto& drawn = view::drawnOn(pageView);
        // Searches backwards from the newest call. At least one form must have been drawn, as the
        // result is dereferenced unchecked.
        return *std::ranges::find(drawn.rbegin(), drawn.rend(),
            pellumo::graphics::DrawKind::appearance, &pellumo::graphics::DrawCall::kind);
    }

    ViewDoc shown = nullptr;
    PageView pageView = nullptr;
    ListBoxEditControl::Owner control;
    std::string heard;
    bool tookPress = false;
};

// 1 << 21 = 2097152, the field flag that lets a choice field have several options selected.
constexpr const char* several = "/Ff 2097152 ";

}

TEST_F(ListTest, KeysMoveAndSelect)
{
    enum {
        home = 1,
        end = 4,
        pageUp = 11,
        pageDown = 12,
        left = 28,
        right = 29,
        up = 30,
        down = 31,
        space = 32
    };
    struct Case {
        std::string entries;
        // The modifiers are the values of `ListBoxEditControl::Modifier`: 1 extends the range and
        // 8 moves only the focus.
        std::vector<std::pair<int, int>> keys; // with their modifiers
        std::string selection;
        std::uint32_t top;
    };
    // Ten rows with four visible give a furthest top of 6, which End reaches. A page is three
    // rows, so from Berry at 2 Page Up stops at 0 and Page Down then goes to 3. Down twice from
    // Berry reaches row 4 and scrolls by one. One b from banana goes on to Berry; B and b together
    // come round to banana again, so case does not matter. A z finds nothing and leaves Apple
    // selected.
    for (const auto& [entries, keys, expected, top] : std::initializer_list<Case>{
             {"", {{down, 0}}, "0 at 0", 0},
             {several, {{down, 0}}, "0 at 0", 0},
             {"/V (Berry)", {{down, 0}}, "3 at 3", 0},
             {"/V (Berry)", {{down, 0}, {down, 0}}, "4 at 4", 1},
             {"/V (Berry)", {{end, 0}, {down, 0}}, "9 at 9", 6},
             {"/V (8)", {{home, 0}, {up, 0}}, "0 at 0", 0},
             {several, {{down, 0}, {down, 1}, {down, 1}}, "0 1 2 at 2", 0},
             {several, {{down, 0}, {down, 8}, {down, 8}, {space, 8}}, "0 2 at 2", 0},
             {several, {{down, 0}, {down, 8}, {space, 0}}, "1 at 1", 0},
             {"/V (Berry)", {{pageUp, 0}, {pageDown, 0}}, "3 at 3", 0},
             {"/V (Berry)", {{right, 0}, {right, 0}, {left, 0}}, "3 at 3", 1},
             {"/V (banana)", {{'b', 0}}, "2 at 2", 0},
             {"/V (banana)", {{'B', 0}, {'b', 0}}, "1 at 1", 0},
             {"", {{'a', 0}}, "0 at 0", 0},
             {"/V (Apple)", {{'z', 0}}, "0 at 0", 0},
         }) {
        // A new control for each case, so that neither an anchor nor typed text carries over.
        newList(entries);
        for (const auto& [key, modifiers] : keys)
            control->keyDown(static_cast<std::uint16_t>(key), modifiers);
        EXPECT_EQ(selection(), expected) << entries;
        EXPECT_EQ(control->getTopIndex(), top) << entries << expected;
        EXPECT_FALSE(control->isCancelled());
    }
    // Goes on with the list of the last case, whose focus is on Apple. Escape must add nothing to
    // `heard`.
    heard.clear();
    control->keyDown('b', 0);
    EXPECT_EQ(heard, "banana by key;");
    control->keyDown(27, 0);
    EXPECT_TRUE(control->isCancelled());
    EXPECT_EQ(heard, "banana by key;");
}

// A list that somebody only passed must not write a value that its items don't quite say.
TEST_F(ListTest, ItKnowsWhetherAnythingWasSelected)
{
    // Multiple selection is needed here: in a list of single selection, the focus key would select
    // the row and mark the list as modified.
    newList(std::string{several} + "/V (banana)");
    EXPECT_FALSE(control->isModified());
    control->keyDown(31, ListBoxEditControl::focusKey);
    control->scrollTo(3);
    EXPECT_FALSE(control->isModified());
    control->selectItem(1, 0, false); // again
    EXPECT_TRUE(control->isModified());
}

TEST_F(ListTest, ThePointerSelectsAndIsFollowed)
{
    newList(std::string{several} + "/V [(banana) (cherry)]");
    pressRows(2, 2);
    EXPECT_EQ(selection(), "2 at 2");
    // Four rows are passed, but `heard` gets one entry for the whole drag.
    pressRows(0, 3);
    EXPECT_EQ(selection(), "0 1 2 3 at 3");
    EXPECT_EQ(heard, "Berry;cherry;");
    newList("/V (banana)");
    pressRows(0, 2);
    EXPECT_EQ(selection(), "2 at 2");
    // Row 5 would lie below the four visible rows, so the list scrolls to a top of 0 + 5 - 3 = 2.
    pressRows(3, 5); // below the list, which follows
    EXPECT_EQ(selection(), "5 at 5");
    EXPECT_EQ(control->getTopIndex(), 2u);
    EXPECT_EQ(control->itemAt(30, 400), 9);

    control->adjustCursor(30, rowY(0));
    EXPECT_EQ(pellumo::ui::shownTooltip(), "");
    // 99 is limited to 6, which puts row 9, the one with the long text, fourth among the visible
    // rows. Apple, tried before, fits and gets no tooltip.
    control->scrollTo(99);
    control->adjustCursor(30, rowY(3));
    EXPECT_EQ(pellumo::ui::shownTooltip(), "a text that needs more room");
    control->adjustCursor(5, 5);
    EXPECT_EQ(pellumo::ui::shownTooltip(), "");
}

TEST_F(ListTest, TheScrollBarTakesItsClicks)
{
    newList("");
    // Without `to`, or with 0, the button is released where it was pressed. The press must come
    // back as not taken by the rows.
    const auto click = [&](std::int32_t y, std::int32_t to = 0) {
        EXPECT_FALSE(press({92, y}, {92, to ? to : y}));
        return control->getTopIndex();
    };
    EXPECT_EQ(click(95), 1u); // the lower arrow
    EXPECT_EQ(click(55), 0u);
    // A click in the track moves by a page: three rows, one less than are visible.
    EXPECT_EQ(click(82), 3u); // the track
    EXPECT_EQ(click(67), 0u);
    EXPECT_EQ(click(68, 200), 6u); // the thumb
    EXPECT_EQ(selection(), "at -1");
    // At a height of 180, ten rows of 11.56 take about 116, so nothing needs scrolling and the
    // same x now belongs to the rows.
    newList("/Rect [20 10 100 190]");
    EXPECT_TRUE(press({92, 95}, {92, 95})); // all rows fit
}

TEST_F(ListTest, NothingIsSelectedInNewRowsAndNoRowThatIsNotThere)
{
    ListBoxSetup setup;
    FillListBoxSetup(setup, show(""));
    // 70 is no row and must not use up the only place in a list of single selection. The top index
    // is no row either, and is ignored; clamping it would give 6 instead of 0.
    setup.content.selected = {70, 2};
    setup.topIndex = 4'000'000'000;
    control = ListBoxEditControl::createFromSetup(setup, pageView, true);
    control->redraw();
    EXPECT_EQ(selection(), "2 at 2");
    EXPECT_EQ(control->getTopIndex(), 0u);

    control->replaceItems({CAS::Text::fromBytes("one"), CAS::Text::fromBytes("two")});
    control->redraw();
    EXPECT_EQ(selection(), "at -1");
    control->replaceItems({});
    control->redraw();
    const int beeps = view::beepCount();
    // The widget is not an editable combo box, so any key but Escape beeps on an empty list.
    control->keyDown('x', 0);
    EXPECT_EQ(view::beepCount(), beeps + 1);
    control->keyDown(27, 0);
    EXPECT_TRUE(control->isCancelled());
    EXPECT_EQ(view::beepCount(), beeps + 1);
    EXPECT_EQ(control->itemAt(30, 60), -1);
}

TEST_F(ListTest, ItIsOneFormMadeOfOthers)
{
    CWidget& widget = show("/V (banana) /MK << /R 90 /BC [0] >>");
    control = ListBoxEditControl::create(widget, pageView, true);
    control->setForeground(widget.buildFrameAppearance(true));
    control->redraw();
    CosObj form = lastForm().object;
    // A quarter turn, moved by the width of the widget, 100 - 20 = 80, so that the turned form
    // lies in the positive range again.
    const FixedMatrix turned{0, fixedOne, -fixedOne, 0, fixedFromInt(80), 0};
    EXPECT_EQ(GetMatrixEntry(form, "Matrix"_atom), turned);
    const auto formsOf = [](CosObj object) {
        return Cos.getDictEntry(Cos.getDictEntry(object, "Resources"_atom), "XObject"_atom);
    };
    CosObj parts = formsOf(form);
    for (const Atom part : {"sF"_atom, "lF"_atom, "fG"_atom})
        EXPECT_TRUE(Cos.dictHasKey(parts, part));
    EXPECT_FALSE(Cos.dictHasKey(parts, "bG"_atom));
    CosObj rows = formsOf(Cos.getDictEntry(parts, "lF"_atom));
    // Turned, the list is 80 high, and 80 / 11.56 is about 6.9: rows 0 to 6 are at least partly
    // visible and have forms, while row 7 is never built.
    EXPECT_TRUE(Cos.dictHasKey(rows, "FRM6"_atom));
    EXPECT_FALSE(Cos.dictHasKey(rows, "FRM7"_atom));
    // Without a background of its own, it shows what lies under it.
    EXPECT_EQ(view::drawnOn(pageView).front().kind, pellumo::graphics::DrawKind::image);
}

TEST_F(ListTest, AListenerMayLetGoOfTheList)
{
    newList("");
    control->setChangeCallback([this](const auto&) { control.reset(); });
    // Taken before the call, since `control` is null once the listener has run. Only the reference
    // that `keyDown()` holds keeps the object alive until it returns.
    ListBoxEditControl& list = *control;
    list.keyDown(31, 0);
    EXPECT_FALSE(control);

    ListPopup::Owner popup;
    CWidget& widget = show("/Ff 131072");
    // The listener releases the pop-up from within the pop-up's own click. The widget ends at 100
    // in device units, so a click at 110 meets the list below it.
    popup = ListPopup::create(widget, pageView, [&](const auto&) { popup.reset(); });
    popup->setShown(true);
    view::click(pageView, 30, 110);
    EXPECT_FALSE(popup);
}

TEST_F(ListTest, APopUpLiesWhereItIsSeen)
{
    struct Case {
        std::string entries;
        DeviceRect rect;
    };
    // The pop-up lies below its widget if there is room, or else above, and is pushed sideways to
    // stay on the page. For /Rect [20 160 100 180] the widget ends at 200 - 160 = 40 and ten rows
    // reach to about 160. On a turned widget, the list opens along the turned direction. In the
    // last case neither side has room for all rows, so the list takes the 70 units below.
    for (const auto& [entries, expected] : std::initializer_list<Case>{
             {"/Rect [20 160 100 180]", {20, 40, 100, 160}},
             {"/Rect [20 20 100 40]", {20, 40, 100, 160}}, // above
             {"/Rect [20 130 100 150] /Opt [(one) (two)]", {20, 70, 100, 98}},
             {"/Rect [-20 160 60 180]", {0, 40, 80, 160}},
             {"/Rect [150 160 230 180]", {120, 40, 200, 160}},
             {"/Rect [20 100 40 180] /MK << /R 90 >>", {40, 20, 160, 100}},
             {"/Rect [20 20 100 40] /MK << /R 180 >>", {20, 40, 100, 160}},
             {"/Rect [160 100 180 180] /MK << /R 270 >>", {40, 20, 160, 100}},
             {"/Rect [20 70 100 160]", {20, 130, 100, 200}}, // cut at the edge of the page
         }) {
        CWidget& widget = show("/Ff 131072 " + entries);
        const auto popup = ListPopup::create(widget, pageView, nullptr);
        popup->setShown(true);
        const DeviceRect rect = lastForm().rect;
        // Compares the four sides through pointers to members, with room for two pixels of borders
        // and rounding.
        for (const auto side :
            {&DeviceRect::left, &DeviceRect::top, &DeviceRect::right, &DeviceRect::bottom})
            EXPECT_NEAR(rect.*side, expected.*side, 2) << entries;
    }
}

TEST_F(ListTest, AClickInAPopUpChoosesAndClosesIt)
{
    const auto makePopup = [&](const char* flags) {
        heard.clear();
        CWidget& widget = show(std::string{"/Rect [20 160 100 180] /V (Berry) "} + flags);
        auto popup = ListPopup::create(widget, pageView,
            [this](const auto& change) { heard += bytesOf(change.currentText) + ";"; });
        popup->setShown(true);
        return popup;
    };
    // The middle of the first row in device units, just below the widget, which ends at 40, and
    // the distance from one row to the next.
    constexpr std::int32_t top = 46, row = 12;
    ListPopup::Owner popup = makePopup("/Ff 131072");
    EXPECT_EQ(popup->getChosenOption(), 2);
    // Moving over another row must not change the chosen option; only the click does.
    view::postInput(pageView, {view::InputEvent::move, 30, top});
    view::runInput();
    EXPECT_EQ(popup->getChosenOption(), 2);
    view::click(pageView, 30, top + row);
    EXPECT_EQ(heard, "banana;");
    EXPECT_EQ(popup->getChosenOption(), 1);
    EXPECT_FALSE(popup->isShown());

    // The second list gives the option that each row stands for. End, key 4, goes to row 1, and
    // the pop-up must then answer 8, not 1.
    popup->showRows({CAS::Text::fromBytes("cherry"), CAS::Text::fromBytes("8")}, {3, 8});
    EXPECT_EQ(popup->getChosenOption(), -1);
    popup->setShown(true);
    popup->keyDown(4, 0);
    EXPECT_EQ(popup->getChosenOption(), 8);
    // A click on the widget itself keeps the choice, while one elsewhere on the page gives it up.
    view::click(pageView, 30, 30); // its widget
    EXPECT_EQ(popup->getChosenOption(), 8);
    view::click(pageView, 150, 190);
    EXPECT_EQ(popup->getChosenOption(), -1);
}

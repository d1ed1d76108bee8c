#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/testing.h"
#include "forms/engine/text/model/testing.h"
#include "forms/engine/widgets/testing.h"

namespace {

using namespace WidgetKeys;
using namespace WidgetModifier;
using Indexes = std::vector<std::int32_t>;

class Widgets : public WidgetTest {
protected:
    template <class Widget> Widget& show(Widget& widget, double width = 20, double height = 20)
    {
        widget.setSize(points(width), points(height));
        widget.addListener(watcher);
        widget.activate({});
        return widget;
    }

    // Five of twenty rows are in view.
    void fill(xqListWidget& list)
    {
        std::vector<xqString> entries{"Apple", "banana", "Berry"};
        xqString text = "Apple\nbanana\nBerry";
        while (entries.size() < 20)
            text.append("\n").append(entries.emplace_back(std::to_string(entries.size())));
        list.setSize(points(100), points(5 * row));
        list.setEntries(entries);
        list.attach(&prepare(rows, text, 100, 5 * row), &screen);
    }
    static xqMeasurePoint inRow(int index) { return at(5, (index + 0.5) * row); }

    xqTextRegion rows;
};

TEST_F(Widgets, ButtonsActOnReleaseInsideAndOnKeys)
{
    xqButtonWidget button;
    EXPECT_FALSE(button.onMouseDown({}, 0));
    show(button).onMouseDown(at(5, 5), 0);
    EXPECT_FALSE(button.onKeyDown(returnKey, 0));
    button.onMouseMove(at(50, 5), 0);
    EXPECT_EQ(button.getState(), xqButtonWidget::State::normal);
    button.onMouseUp(GetWidgetFarPoint(), 0);
    EXPECT_TRUE(button.onKeyDown(space, 0));
    EXPECT_EQ(watcher.take(), "");
    click(button, at(5, 5));
    EXPECT_EQ(button.getState(), xqButtonWidget::State::hover);

    xqRadioWidget radio;
    show(radio);
    for (const WidgetKey key : {space, down, left, tab})
        radio.onKeyDown(key, 0);
    xqImageWidget image;
    show(image).onKeyDown(space, 0);
    image.onKeyDown(enter, 0);
    EXPECT_EQ(watcher.take(), "action action next previous action ");
}

TEST_F(Widgets, ListenersMayLeaveDuringABroadcast)
{
    struct Leaver final : xqWidgetListener {
        void onAction(xqWidget& widget) override
        {
            widget.removeListener(*this);
            widget.removeListener(*other);
        }
        xqWidgetListener* other;
    } leaver;
    Watcher removed;
    leaver.other = &removed;
    xqButtonWidget button;
    button.addListener(leaver);
    button.addListener(removed);
    EXPECT_FALSE(button.addListener(removed));
    show(button).onKeyDown(enter, 0);
    EXPECT_EQ(removed.take() + watcher.take(), "action ");
}

TEST_F(Widgets, TheCaptureStaysWithItsChild)
{
    xqListWidget parent;
    xqButtonWidget first, second;
    for (xqButtonWidget* child : {&first, &second}) {
        child->setSize(points(10), points(10));
        child->activate({});
        parent.addChild(*child, true, at(child == &first ? 0 : 50, 0));
    }
    show(parent).onMouseDown(at(55, 5), 0);
    EXPECT_EQ(watcher.repainted, xqMeasureRect(at(50, 0), at(60, 10)));
    parent.removeChild(first);
    EXPECT_EQ(parent.getCapturedChild(), &second);
    parent.removeChild(second);
    EXPECT_FALSE(parent.onMouseUp(at(55, 5), 0));
    EXPECT_EQ(watcher.take(), "");
}

TEST_F(Widgets, TabWalksThroughLinks)
{
    prepare(rows, "one and two", 100, 20).wrapInStyle(0, 3, linkTo("1"));
    rows.wrapInStyle(8, 11, linkTo("2"));
    rows.createDisplay();
    xqLinkWidget link;
    EXPECT_FALSE(link.activate({}));
    link.setLinkSource(&rows);
    link.addListener(watcher);
    link.activate({.kind = xqWidgetActivation::mouse, .position = at(55, 5)});
    EXPECT_FALSE(link.onKeyDown(tab, 0));
    EXPECT_EQ(link.getLinkTarget(), "2");
    EXPECT_TRUE(link.onKeyDown(tab, extend));
    click(link, at(55, 5));
    click(link, at(5, 5));
    EXPECT_EQ(watcher.take(), "action ");
}

TEST_F(Widgets, ScrollBarAndListStayInStep)
{
    WithScrollBar<xqListWidget> list;
    fill(list);
    show(list, 100, 5 * row);
    const xqScrollWidget& bar = *list.getScrollBar();
    const auto top = [&] {
        EXPECT_EQ(list.getEntryRect(bar.getPosition(), true), xqMeasureRect({}, at(90, row)));
        EXPECT_EQ(list.getEntryAtPoint(inRow(0)), list.getEntryText(bar.getPosition()));
        return bar.getPosition();
    };
    EXPECT_EQ(bar.getThumbRect(), xqMeasureRect(at(0, 10), at(10, 20)));

    list.onMouseDown(at(95, 55), 0);
    list.onMouseStillDown(at(95, 55), 0);
    list.onMouseMove(at(50, 55), 0);
    list.onMouseStillDown(at(50, 55), 0);
    list.onMouseUp(at(50, 55), 0);
    EXPECT_EQ(top(), 2);
    click(list, at(95, 45));
    EXPECT_EQ(top(), 6);
    click(list, at(95, 11));
    EXPECT_EQ(top(), 2);

    list.onMouseDown(at(95, 18), 0);
    list.onMouseMove(at(95, 500), 0);
    list.onMouseUp(at(95, 500), 0);
    click(list, at(95, 55));
    EXPECT_EQ(top(), 15);
    EXPECT_EQ(bar.getThumbRect().y1(), points(50));
    EXPECT_EQ(watcher.take(), "");

    watcher.repaints = 0;
    list.onKeyDown(home, 0);
    EXPECT_EQ(top(), 0);
    EXPECT_EQ(watcher.repaints, 1);
    for (int count = 0; count < 5; ++count)
        list.onKeyDown(down, 0);
    EXPECT_EQ(top(), 1);
    EXPECT_FALSE(screen.driver.showsCaret);
}

TEST_F(Widgets, ListsSelectByMouseAndKeys)
{
    xqListWidget list;
    fill(list);
    show(list, 100, 5 * row);
    for (const auto& [key, expected] : {std::pair<WidgetKey, int>{up, 0}, {up, 0}, {'b', 1},
             {'b', 2}, {'B', 1}, {'z', 1}, {space, 1}, {end, 19}, {down, 19}, {'a', 0}}) {
        EXPECT_EQ(list.onKeyDown(key, 0), key != 'z') << "only what begins an entry is taken";
        EXPECT_EQ(list.getSelection(), Indexes{expected}) << key;
    }

    list.isMultiple = true;
    click(list, inRow(3), extend);
    EXPECT_EQ(list.getSelection(), (Indexes{0, 1, 2, 3}));
    watcher.take();
    list.onMouseDown(inRow(1), toggle | alternate);
    list.onMouseMove(inRow(2), toggle);
    list.onMouseUp(inRow(2), toggle);
    EXPECT_EQ(list.getSelection(), (Indexes{0, 3}));
    EXPECT_EQ(watcher.take(), "selection action ");
    list.onKeyDown(end, alternate);
    list.onKeyDown(space, alternate);
    EXPECT_EQ(list.getSelection(), (Indexes{0, 3, 19}));
    EXPECT_EQ(list.getAnchor(), 19);

    list.setEntries({"a", "b"});
    EXPECT_EQ(list.getSelection(), Indexes{0});
    EXPECT_EQ(list.getFocus(), xqListWidget::noEntry);
    list.clearSelection();
    list.addToSelection(Indexes{7, -2});
    list.isMultiple = false;
    list.addToSelection(Indexes{7, 1, 0});
    EXPECT_EQ(list.getSelection(), Indexes{1});
}

TEST_F(Widgets, AComboBoxPicksFromItsList)
{
    xqTextRegion shown;
    Screen own;
    {
        xqComboWidget combo;
        EXPECT_EQ(errorOf([&] { combo.activate({}); }), EngineError::internal);
        auto text = std::make_unique<xqTextWidget>();
        text->setSize(points(80), points(20));
        text->attach(&prepare(shown, "", 80, 20), &own);
        auto list = std::make_unique<WithScrollBar<xqListWidget>>();
        fill(*list);
        combo.addPart(std::move(text), true, {});
        combo.addPart(std::move(list), true, at(0, 20));
        combo.buttonRect = {at(81, 0), at(100, 20)};
        show(combo, 100, 20);

        click(combo, at(90, 5));
        EXPECT_EQ(watcher.take(), "prepare prepared ");
        click(combo, at(95, 75));
        EXPECT_TRUE(combo.isListOpen());
        click(combo, at(5, 25));
        EXPECT_FALSE(combo.isListOpen());
        EXPECT_EQ(combo.getSelectedText(), "banana");

        for (const auto& [key, modifiers, expected, isOpen] :
            {std::tuple<WidgetKey, WidgetModifiers, const char*, bool>{
                 down, alternate, "Berry", false},
                {up, 0, "Berry", true}, {up, 0, "banana", true}, {'x', 0, "x", true}}) {
            watcher.repaints = 0;
            combo.onKeyDown(key, modifiers);
            EXPECT_EQ(combo.getText(), expected);
            EXPECT_EQ(combo.isListOpen(), isOpen);
            EXPECT_EQ(watcher.repaints, 1);
        }
        // Mirrored, the mouse is over the list's bar at the left.
        combo.setMirrored(true);
        const auto& shownList = static_cast<xqListWidget&>(*combo.getPart(xqWidget::Type::list));
        combo.onMouseMove(at(5, 50), 0);
        EXPECT_EQ(shownList.getFocus(), 1);
        combo.onMouseMove(at(95, 50), 0);
        EXPECT_EQ(shownList.getFocus(), 3);

        combo.deactivate({});
        combo.setSuppress(true);
        combo.activate({.opensList = true});
        EXPECT_FALSE(combo.isListOpen());
    }
    // It went while it was attached.
    EXPECT_FALSE(screen.verticalScroller || own.driver.showsCaret);
    EXPECT_TRUE(rows.getOverflowCheck());
    shown.setText("after");
    rows.setText("after");
}

}

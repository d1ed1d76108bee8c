/*
 * Supplies what widget tests share: a shorthand for points, a listener that logs events as words,
 * a mix-in that creates a scroll bar, and a fixture with a fixed line height. A test sends events
 * to a widget, by `click` or directly, and compares the log from `Watcher::take` with the words it
 * expects.
 */
#pragma once

#include "forms/engine/text/layout/testing.h"
#include "forms/engine/widgets/combo_widget.h"

inline xqMeasurePoint at(double x, double y)
{
    return {points(x), points(y)};
}

// Writes down what it hears, and counts repaints.
class Watcher final : public xqWidgetListener {
public:
    // Empties the log, so the next call returns only what came after this one. Each entry ends in
    // a space, which an expected text must include, as in "selection format ".
    std::string take() { return std::exchange(heard_, {}); }

    void onInvalidate(xqWidget&, const xqMeasureRect& rect, bool, bool) override
    {
        // Counted apart from the log, so repaints don't disturb the order of words. Only the last
        // rectangle is kept.
        ++repaints;
        repainted = rect;
    }
    void onAction(xqWidget&) override { heard_ += "action "; }
    void onNavigate(xqWidget&, bool forward, WidgetKey, bool) override
    {
        heard_ += forward ? "next " : "previous ";
    }
    bool onTextWillChange(xqWidget&, xqWidgetTextChange& change) override
    {
        heard_ += "change(" + std::string(change.getPlainText()) + ") ";
        // The log entry is made first, so it shows the text before `rewrite` altered it.
        if (rewrite)
            rewrite(change);
        return true;
    }
    void onTextStreamChanged(xqWidget&, xqWidgetTextChange& change) override
    {
        heard_ += "cut(" + std::string(change.getPlainText()) + ") ";
    }
    void onSelectionChanged(xqWidget&) override { heard_ += "selection "; }
    void onPrepareList(xqWidget&) override { heard_ += "prepare "; }
    void onPrepareListEnd(xqWidget&) override { heard_ += "prepared "; }
    void onFormatStateChanged(xqWidget&) override { heard_ += "format "; }

    int repaints = 0;
    xqMeasureRect repainted;
    std::function<void(xqWidgetTextChange&)> rewrite;

private:
    std::string heard_;
};

// With a bar of 10 points at its right edge.
template <class Widget> class WithScrollBar : public Widget {
    void createScrollBar() override
    {
        auto bar = std::make_unique<xqScrollWidget>();
        bar->setSize(points(10), this->getExtent().getHeight());
        // A widget whose extent ends at x = 100 gets its bar at x = 90. The height is taken once,
        // so the widget needs its size before this runs.
        this->setScrollBar(std::move(bar), {this->getExtent().x1() - points(10), {}});
    }
};

class WidgetTest : public LayoutTest {
protected:
    static constexpr double row = 12; // the height of a line

    WidgetTest() { attr.setMeasure(xqTextAttr::LineHeight, points(row)); }

    xqTextRegion& prepare(xqTextRegion& region, const xqString& text, double width, double height)
    {
        region.setMinWidth(points(width));
        region.setWidth(points(width));
        region.setMinHeight(points(height));
        region.setHeight(points(height));
        return write(region, text);
    }
    // Drops both results. A test that asks whether a press was taken has to call the handler
    // itself.
    static void click(xqWidget& widget, const xqMeasurePoint& point, WidgetModifiers modifiers = 0)
    {
        widget.onMouseDown(point, modifiers);
        widget.onMouseUp(point, modifiers);
    }

    Screen screen;
    Watcher watcher;
};

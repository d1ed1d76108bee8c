#pragma once

#include "forms/engine/widgets/widget.h"

#include <optional>

// Runs the steps and then the ending, also after an error. Other than with AtEnd, the ending may
// raise one too, as whatever tells listeners may.
template <class Steps, class Ending> bool RunThen(Steps steps, Ending ending)
{
    bool result = true;
    try {
        if constexpr (std::is_void_v<decltype(steps())>)
            steps();
        else
            result = steps();
    } catch (...) {
        ending();
        throw;
    }
    ending();
    return result;
}

// Requests to repaint, as one.
struct CollectedRepaint {
    void add(const xqMeasureRect& more) { rect = rect.isEmpty() ? more : UnionRects(rect, more); }

    xqMeasureRect rect;
    bool erase = false;
};

// A widget with others in it, to which it routes the mouse and whose news it passes on as its own.
// It doesn't own them: each must be removed or destroyed before it goes.
class xqCompositeWidget : public xqWidget, public xqWidgetListener {
public:
    // False when it is a child already, or is none.
    bool addChild(xqWidget& child, bool capturesMouse, const xqMeasurePoint& origin);
    bool removeChild(xqWidget& child);
    std::optional<xqMeasurePoint> getChildOrigin(const xqWidget& child) const;
    virtual void setChildOrigin(const xqWidget& child, const xqMeasurePoint& origin);
    virtual std::size_t getChildCount() const { return children_.size(); }
    // Null beyond the last.
    virtual xqWidget* getChild(std::size_t index, xqMeasurePoint* origin = nullptr) const;
    virtual xqWidget* getCapturedChild() const { return captured_; }

    xqMeasureRect getRect() const override;
    bool onMouseDown(const xqMeasurePoint&, WidgetModifiers) override;
    bool onMouseMove(const xqMeasurePoint&, WidgetModifiers) override;
    void onMouseStillDown(const xqMeasurePoint&, WidgetModifiers) override;
    bool onMouseUp(const xqMeasurePoint&, WidgetModifiers) override;
    bool onDoubleClick(const xqMeasurePoint&, WidgetModifiers) override;
    bool onTripleClick(const xqMeasurePoint&, WidgetModifiers) override;

    // In between, what its children want repainted is collected. They don't nest.
    void beginDeferredInvalidation();
    void endDeferredInvalidation();

protected:
    using xqWidget::xqWidget;

    virtual void onChildInvalidate(xqWidget& child, const xqMeasureRect&, bool erase, bool update);
    virtual void onChildAction(xqWidget&) { broadcast(&xqWidgetListener::onAction); }
    virtual void onChildNavigate(xqWidget&, bool forward, WidgetKey key, bool notAlternate);
    virtual bool onChildTextWillChange(xqWidget&, xqWidgetTextChange& change);
    virtual void onChildTextStreamChanged(xqWidget&, xqWidgetTextChange& change);
    virtual void onChildSelectionChanged(xqWidget&);

    xqMeasurePoint originOf(const xqWidget& child) const; // (0, 0) for a stranger
    void repaintOrCollect(const xqMeasureRect& rect, bool erase);
    template <class Steps> bool withOneRepaint(Steps steps)
    {
        beginDeferredInvalidation();
        return RunThen(steps, [&] { endDeferredInvalidation(); });
    }

private:
    using MouseEvent = bool (xqWidget::*)(const xqMeasurePoint&, WidgetModifiers);
    struct Child {
        xqWidget* widget;
        bool capturesMouse;
        xqMeasurePoint origin;
    };

    const Child* findChild(const xqWidget* child) const;
    xqWidget* offer(MouseEvent, const xqMeasurePoint&, WidgetModifiers, bool toAll = false);

    void onInvalidate(xqWidget& child, const xqMeasureRect& rect, bool erase, bool update) final
    {
        onChildInvalidate(child, rect, erase, update);
    }
    void onAction(xqWidget& child) final { onChildAction(child); }
    void onNavigate(xqWidget& child, bool forward, WidgetKey key, bool notAlternate) final
    {
        onChildNavigate(child, forward, key, notAlternate);
    }
    bool onTextWillChange(xqWidget& child, xqWidgetTextChange& change) final
    {
        return onChildTextWillChange(child, change);
    }
    void onTextStreamChanged(xqWidget& child, xqWidgetTextChange& change) final
    {
        onChildTextStreamChanged(child, change);
    }
    void onSelectionChanged(xqWidget& child) final { onChildSelectionChanged(child); }

    std::vector<Child> children_;
    xqWidget* captured_ = nullptr;
    std::optional<CollectedRepaint> deferred_;
};

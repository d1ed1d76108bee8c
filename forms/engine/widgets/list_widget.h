#pragma once

#include "forms/engine/widgets/text_view.h"
#include "forms/engine/widgets/type_ahead.h"

#include <span>

// A list box, or the list of a combo box. Its owner lays out and draws a region in which each
// entry is one line.
class xqListWidget : public xqCompositeWidget {
public:
    static constexpr std::int32_t noEntry = -1;

    xqListWidget();
    ~xqListWidget() override;

    void attach(xqTextRegion* region, xqGfxEnv* env); // nothing without both
    void detach();
    xqTextDisplay* getDisplay() const; // EngineError::internal while it isn't attached

    void setEntries(std::vector<xqString> entries); // none change nothing
    virtual void clear();
    std::int32_t getEntryCount() const { return static_cast<std::int32_t>(entries_.size()); }
    xqString getEntryText(std::int32_t index) const; // null when there is no such entry
    std::optional<xqString> getEntryAtPoint(const xqMeasurePoint& point) const;
    xqMeasureRect getEntryRect(std::int32_t index, bool excludesScrollBar) const;

    // In the order in which they were selected.
    const std::vector<std::int32_t>& getSelection() const { return selection_; }
    std::int32_t getFocus() const { return focus_; }
    std::int32_t getAnchor() const { return anchor_; } // from which ranges go
    void setFocus(std::int32_t focus, std::int32_t anchor); // selects nothing
    // Selects the indexes that are entries; without multiple selection, the first of them.
    void addToSelection(std::span<const std::int32_t> indexes);
    void deselect(std::int32_t index) { std::erase(selection_, index); }
    void clearSelection();
    // While a combo box's list is closed.
    bool moveFocusByArrow(WidgetKey key);
    bool selectTyped(WidgetKey key); // false when no entry begins so

    void scrollToEntry(std::int32_t index); // into view
    void scrollToLine(std::int64_t line) { view_.scrollToLine(line); } // to the top
    xqScrollWidget* getScrollBar() const { return view_.getScrollBar(); }
    bool hasScrollBar() const { return getScrollBar() && getScrollBar()->isScrollable(); }
    xqMeasurement getScrollBarWidth() const;
    void setScrollBarAtLeft(bool on) { isScrollBarAtLeft_ = on; }
    bool isScrollBarAtLeft() const { return isScrollBarAtLeft_; }

    bool onMouseDown(const xqMeasurePoint&, WidgetModifiers) override;
    bool onMouseMove(const xqMeasurePoint&, WidgetModifiers) override;
    bool onMouseUp(const xqMeasurePoint&, WidgetModifiers) override;
    bool onKeyDown(WidgetKey, WidgetModifiers) override;
    bool onRightMouseDown(const xqMeasurePoint&, WidgetModifiers) override { return isActive(); }
    bool onRightMouseUp(const xqMeasurePoint&, WidgetModifiers) override { return isActive(); }
    bool activate(const xqWidgetActivation&) override;
    bool deactivate(const xqWidgetActivation&) override;
    void invalidateRect(const xqMeasureRect& rect) override;

    bool isMultiple = false;
    bool isDropDown = false; // it follows the mouse without a press
    bool skipsChildren = false; // its scroll bar gets no presses

protected:
    // Whoever wants a bar makes it here, and hands it to `setScrollBar`.
    virtual void createScrollBar() { }
    void setScrollBar(std::unique_ptr<xqScrollWidget> bar, const xqMeasurePoint& origin)
    {
        view_.setScrollBar(std::move(bar), origin);
    }

private:
    // From a press on an entry to the release.
    struct Tracking {
        WidgetModifiers modifiers;
        bool toggleAdds;
        std::vector<std::int32_t> snapshot;
    };

    bool isEntry(std::int32_t index) const { return index >= 0 && index < getEntryCount(); }
    bool isSelected(std::int32_t index) const { return std::ranges::count(selection_, index) > 0; }
    bool isOverScrollBar(const xqMeasurePoint& point) const;
    std::int32_t findLine(const xqMeasurePoint& point) const;
    void selectFocusAlone();
    void selectUpToFocus();
    void toggleFocus();
    void dragSelection();
    void showFocus(bool scrolls);
    bool handleKey(WidgetKey key, WidgetModifiers modifiers);
    std::int32_t findTyped(WidgetKey key);

    std::vector<xqString> entries_;
    std::vector<std::int32_t> selection_;
    std::int32_t anchor_ = noEntry;
    std::int32_t focus_ = noEntry;
    std::optional<Tracking> tracking_;
    TypeAhead typeAhead_;
    bool isScrollBarAtLeft_ = false;
    WidgetTextView view_{*this};
};

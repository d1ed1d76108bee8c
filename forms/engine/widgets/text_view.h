#pragma once

#include "forms/engine/text/layout/scroller.h"
#include "forms/engine/widgets/scroll_bar.h"

class xqTextRegion;

// Through which a display has a widget's content repainted.
class xqWidgetGfxConnect final : public xqGfxConnect {
public:
    explicit xqWidgetGfxConnect(xqWidget& widget)
        : widget_(widget)
    {
    }
    void invalidate(const xqMeasureRect& rect, bool) override;
    void invalidateTarget(xqGfxEnv*, const xqMeasureRect& rect, bool flag) override
    {
        invalidate(rect, flag);
    }

private:
    xqWidget& widget_;
};

// Scrolls a text in a widget's content rectangle, with the environment's bars.
class xqWidgetTextScroller final : public xqTextScroller {
public:
    explicit xqWidgetTextScroller(xqWidget& widget);

    void onAttach(xqGfxEnv&) override { setViewRect(widget_.getContentRect()); }
    xqMeasureRect getViewIn(xqGfxEnv&) const override { return getViewRect(); }
    void redrawArea(xqGfxEnv&, const xqMeasureRect& rect, bool flag) override;
    xqMeasureRect getScrollArea(xqGfxEnv&, const xqMeasureRect& view) override;
    void scrolled(xqGfxEnv&, const xqMeasurePoint&) override;

private:
    xqWidget& widget_;
};

// Keeps a scroll bar and a scrolled text in step. Without a bar it remembers what it is told.
class xqTextScrollerEventHandler final : public xqWidgetListener, public xqGfxScroller {
public:
    using xqGfxScroller::xqGfxScroller;
    ~xqTextScrollerEventHandler() override { attachScrollBar(nullptr); }

    void attachScrollBar(xqScrollWidget* bar);
    // EngineError::internal while nothing is scrolled.
    void onScrolled(xqWidget&, std::int64_t position) override;

    std::unique_ptr<xqGfxScroller> createFor(xqGfxEnv&, xqGfxScrollingObj&) override { return {}; }
    std::int64_t getPosition() const override { return bar_ ? bar_->getPosition() : position_; }
    std::int64_t getMin() const override { return bar_ ? bar_->getFirstLine() : firstLine_; }
    std::int64_t getMax() const override { return bar_ ? bar_->getLastLine() : lastLine_; }
    bool setPosition(std::int64_t position) override;
    bool setRange(std::int64_t firstLine, std::int64_t lastLine) override;
    void placeBar(const xqMeasurePoint&, const xqMeasurement&, const xqMeasurement&) override { }

private:
    xqScrollWidget* bar_ = nullptr;
    std::int64_t firstLine_ = 0;
    std::int64_t lastLine_ = 0;
    std::int64_t position_ = 0;
};

// All that ties a list or a text box to the region that it shows and to an environment. The region
// may go first; the environment must outlive the attachment.
class WidgetTextView {
public:
    using Orientation = xqGfxScroller::Orientation;

    explicit WidgetTextView(xqCompositeWidget& widget);
    ~WidgetTextView();

    void attach(xqTextRegion& region, xqGfxEnv& env);
    void setupScrolling(Orientation orientation);
    void detach();

    // Null while it isn't attached.
    xqGfxEnv* getEnvironment() const { return env_; }
    xqTextRegion* getRegion() const;
    xqTextDisplay* getDisplay() const;
    xqGfxScrollingEnv* getScrolling() const; // or doesn't scroll
    bool scrolls(Orientation orientation) const;
    void scrollToLine(std::int64_t line) const;

    xqScrollWidget* getScrollBar() const { return bar_.get(); }
    void setScrollBar(std::unique_ptr<xqScrollWidget> bar, const xqMeasurePoint& origin);

private:
    void stopScrolling();

    xqCompositeWidget& widget_;
    xqTextPosn inRegion_;
    xqGfxEnv* env_ = nullptr;
    xqWidgetGfxConnect connector_;
    xqWidgetTextScroller scroller_;
    std::unique_ptr<xqScrollWidget> bar_;
    xqTextScrollerEventHandler horizontal_{Orientation::horizontal};
    xqTextScrollerEventHandler vertical_{Orientation::vertical};
};

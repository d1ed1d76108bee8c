/*
 * Builds a vertical scroll bar out of two arrow buttons and a draggable thumb, held by value as
 * its child widgets. Range and position are counted in lines while thumb and track are measured as
 * heights, and since lines may differ in height, one is turned into the other by measuring lines
 * of the scrolled object. The thumb keeps a reference to its bar and is its friend, so that a drag
 * can be carried out by the bar's private functions. The scrolled object is borrowed and may be
 * null.
 */
#pragma once

#include "forms/engine/widgets/buttons.h"
#include "forms/engine/widgets/composite.h"

class xqGfxScrollingObj;
class xqScrollWidget;

// Acts when it is pressed, and again as long as it is held.
class xqArrowControl : public xqButtonWidget {
public:
    bool onMouseDown(const xqMeasurePoint&, WidgetModifiers) override;
    bool onMouseMove(const xqMeasurePoint&, WidgetModifiers) override;
    void onMouseStillDown(const xqMeasurePoint&, WidgetModifiers) override;
    bool onMouseUp(const xqMeasurePoint&, WidgetModifiers) override;
    bool onKeyDown(WidgetKey, WidgetModifiers) override { return false; }
    // A quick second or third click arrives here and not as a plain press, so it has to step too,
    // or rapid clicking would lose steps.
    bool onDoubleClick(const xqMeasurePoint& point, WidgetModifiers) override
    {
        return step(point);
    }
    bool onTripleClick(const xqMeasurePoint& point, WidgetModifiers) override
    {
        return step(point);
    }

private:
    bool step(const xqMeasurePoint& point);
};

class xqThumbControl : public xqButtonWidget {
public:
    // Only the reference is stored, so the bar has to outlive its thumb. As a member of the bar,
    // `thumb_` meets this.
    explicit xqThumbControl(xqScrollWidget& owner)
        : owner_(owner)
    {
    }

    bool onMouseDown(const xqMeasurePoint&, WidgetModifiers) override;
    bool onMouseMove(const xqMeasurePoint&, WidgetModifiers) override;
    bool onMouseUp(const xqMeasurePoint&, WidgetModifiers) override;
    bool onKeyDown(WidgetKey, WidgetModifiers) override { return false; }
    // `isAt` is const, so a repeated click changes nothing in the thumb. The result only tells the
    // caller whether the click was taken.
    bool onDoubleClick(const xqMeasurePoint& point, WidgetModifiers) override
    {
        return isAt(point);
    }
    bool onTripleClick(const xqMeasurePoint& point, WidgetModifiers) override
    {
        return isAt(point);
    }

private:
    bool isAt(const xqMeasurePoint& point) const;

    xqScrollWidget& owner_;
    xqMeasurePoint pressPoint_;
};

// The vertical bar beside a text. Its position is the line at the top of the view, and lines may
// be of any heights. What the person does to it is told by `onScrolled`.
class xqScrollWidget : public xqCompositeWidget {
public:
    // Counting starts at 1, so a zero matches neither change.
    enum class ThumbChange { moved = 1, resized };

    xqScrollWidget();

    // Just stores the pointer, without measuring or repainting. The object must stay alive for as
    // long as the bar may use it.
    void setScrolledObject(const xqGfxScrollingObj* object) { scrolled_ = object; }
    // An override must keep the setters and getters in agreement: while a bar is attached, the
    // text's scroll handler reads range and position back from the bar.
    virtual void setRange(std::int64_t firstLine, std::int64_t lastLine);
    virtual std::int64_t getFirstLine() const { return firstLine_; }
    virtual std::int64_t getLastLine() const { return lastLine_; }
    virtual void setPosition(std::int64_t position);
    virtual std::int64_t getPosition() const { return position_; }
    bool isScrollable() const { return isScrollable_; } // the lines are taller than the view

    // A missing thumb is kept as an extent of zero height, not as a separate flag.
    bool hasThumb() const { return getThumbHeight().getValue() > 0; }
    xqMeasureRect getUpArrowRect() const { return rectOf(upArrow_); }
    xqMeasureRect getDownArrowRect() const { return rectOf(downArrow_); }
    xqMeasureRect getThumbRect() const { return rectOf(thumb_); }

    void setSize(const xqMeasurement& width, const xqMeasurement& height) override;
    xqMeasureRect getRect() const override { return getExtent(); }
    bool onMouseDown(const xqMeasurePoint&, WidgetModifiers) override;
    bool onMouseMove(const xqMeasurePoint&, WidgetModifiers) override;
    bool onMouseUp(const xqMeasurePoint&, WidgetModifiers) override;
    bool onKeyDown(WidgetKey, WidgetModifiers) override { return false; }
    bool onRightMouseDown(const xqMeasurePoint&, WidgetModifiers) override { return false; }
    bool onRightMouseUp(const xqMeasurePoint&, WidgetModifiers) override { return false; }
    bool onDoubleClick(const xqMeasurePoint&, WidgetModifiers) override;
    bool onTripleClick(const xqMeasurePoint&, WidgetModifiers) override;
    // These are for its parts alone.
    bool activate(const xqWidgetActivation&) override;
    bool deactivate(const xqWidgetActivation&) override;

protected:
    // Does nothing unless a subclass overrides it.
    virtual void thumbChanged(ThumbChange) { }
    void onChildAction(xqWidget& child) override;

private:
    friend class xqThumbControl;

    xqMeasureRect rectOf(const xqWidget& child) const;
    // Takes the lower edge for the height, which is right only while the arrow's extent starts at
    // y = 0.
    xqMeasurement getArrowHeight() const { return upArrow_.getExtent().y1(); }
    xqMeasurement getThumbHeight() const { return thumb_.getExtent().getHeight(); }
    xqMeasurement getTrackHeight() const;
    xqMeasurement getViewHeight() const;
    xqMeasurement measureLines(std::int64_t from, std::int64_t to) const;
    xqMeasurement heightOf(std::int64_t line) const { return measureLines(line, line + 1); }
    std::int64_t getLastTopLine() const;

    void sizeThumb();
    void placeThumb();
    xqMeasurePoint clampThumb(const xqMeasurement& top) const;
    void dragThumb(const xqMeasurement& by);
    bool pressTrack(const xqMeasurePoint& point, bool isHeld);
    std::int64_t findPageUp() const;
    std::int64_t findPageDown() const;
    void scrollTo(std::int64_t position);

    const xqGfxScrollingObj* scrolled_ = nullptr;
    bool isPaging_ = false;
    bool isNotifying_ = false; // of a drag
    bool isScrollable_ = false;
    std::int64_t firstLine_ = 0;
    std::int64_t lastLine_ = 0;
    std::int64_t position_ = 0;
    xqArrowControl upArrow_;
    xqArrowControl downArrow_;
    // Bound while the bar is still being built, so the thumb's constructor must not call into it.
    xqThumbControl thumb_{*this};
};

#pragma once

#include "forms/engine/graphics/env.h"

#include <cstdint>
#include <memory>
#include <vector>

class xqGfxScrollingEnv;

// A scroll bar, or what stands for one. It answers the position and the range it was given.
class xqGfxScroller : public xqObj {
public:
    static constexpr xqClassId classId = 17439;
    enum class Orientation { horizontal, vertical };

    explicit xqGfxScroller(Orientation orientation)
        : orientation_(orientation)
    {
    }
    ~xqGfxScroller() override;
    xqClassId getClassId() const override { return classId; }

    // The bar for one object that has its own; null for none.
    virtual std::unique_ptr<xqGfxScroller> createFor(xqGfxEnv& env, class xqGfxScrollingObj& object)
        = 0;
    virtual std::int64_t getPosition() const = 0;
    virtual bool setPosition(std::int64_t position) = 0;
    virtual std::int64_t getMin() const = 0;
    virtual std::int64_t getMax() const = 0;
    virtual bool setRange(std::int64_t minimum, std::int64_t maximum) = 0;
    virtual void placeBar(
        const xqMeasurePoint& origin, const xqMeasurement& width, const xqMeasurement& height)
        = 0;

    void attach(xqGfxScrollingEnv* record); // GraphicsError::nothingToScroll for null
    void detach(const xqGfxScrollingEnv& record);
    // The one attached last, of those that share the bar.
    xqGfxScrollingEnv* getRecord() const { return records_.empty() ? nullptr : records_.back(); }
    // Puts the bar beside its area.
    void updateMetrics();
    void refreshIfTouched(const xqMeasureRect& changed, const xqMeasureRect& dirty);
    void moveBar(const xqMeasureRect& area, const xqMeasurePoint& by);

private:
    xqMeasureRect barRect() const;
    bool hasOwnView() const;

    Orientation orientation_;
    std::vector<xqGfxScrollingEnv*> records_; // not owned
    xqMeasurePoint barOrigin_;
    xqMeasurement barWidth_;
    xqMeasurement barHeight_;
};

// Content that is shown, scrolled and drawn in any number of environments. Horizontal positions are
// lengths in the default unit; what vertical ones count is the content's, lines for example.
class xqGfxScrollingObj : public xqObj {
public:
    enum class Axes { none, horizontal, vertical, both };

    ~xqGfxScrollingObj() override;

    // Returns the place of its record; the number of records when it has one already.
    virtual std::size_t attachEnv(xqGfxEnv& env);
    virtual void detachEnv(xqGfxEnv& env); // GraphicsError::notAttached when it isn't attached
    xqGfxScrollingEnv* findScrollingEnv(const xqGfxEnv& env) const;

    virtual void moveBars(xqGfxEnv& env, const xqMeasureRect& area, const xqMeasurePoint& by);
    virtual void updateBars(xqGfxEnv& env);
    virtual void refreshBars(
        xqGfxEnv& env, const xqMeasureRect& changed, const xqMeasureRect& dirty);
    virtual void onAttach(xqGfxEnv&) { }
    virtual void changed(bool, std::uint32_t) { } // as xqGfxConnect::notifyChanged
    // One step from the position in the direction of the delta.
    virtual std::int64_t stepHorizontal(std::int64_t position, std::int64_t delta) const;
    virtual std::int64_t stepVertical(std::int64_t position, std::int64_t delta) const;
    virtual xqMeasurement horizontalDistance(std::int64_t, std::int64_t) const { return {}; }
    virtual xqMeasurement verticalDistance(std::int64_t, std::int64_t) const { return {}; }
    virtual void redrawArea(xqGfxEnv& env, const xqMeasureRect& rect, bool flag) = 0;
    virtual xqMeasureRect getScrollArea(xqGfxEnv& env, const xqMeasureRect& view) = 0;
    virtual void scrolled(xqGfxEnv&, const xqMeasurePoint&) { }
    virtual void viewExtentChanged(xqGfxEnv&, const xqMeasureRect&, const xqMeasureRect&) { }
    // Scrolls when the box isn't all in view; false when there was no need.
    virtual bool makeRectVisible(
        xqGfxEnv& env, const xqMeasureRect& rect, const xqMeasurement& limit);
    virtual xqMeasureRect getViewIn(xqGfxEnv& env) const;
    virtual bool suppressClip() const { return false; }

    const xqMeasureRect& getViewRect() const { return viewRect_; }
    void setViewRect(const xqMeasureRect& rect); // its size counts alone
    std::int64_t getHorizontalMaximum() const { return horizontal_.maximum; }
    std::int64_t getVerticalMaximum() const { return vertical_.maximum; }
    void setHorizontalRange(std::int64_t minimum, std::int64_t maximum);
    void setVerticalRange(std::int64_t minimum, std::int64_t maximum);
    bool isExcluded(xqGfxEnv& env) const;
    bool isClipIncluded(xqGfxEnv& env) const { return !isExcluded(env) && !suppressClip(); }
    // Inside a drawing: moves origin and clip to the scrolled content. The rectangle becomes what
    // of it is in view, in the content's own coordinates.
    void beginScrolledDraw(xqGfxEnv& env, xqMeasureRect& rect);
    void endScrolledDraw(xqGfxEnv& env);
    void invalidateContent(const xqMeasureRect& rect, bool flag);
    void invalidateContentIn(xqGfxEnv& env, const xqMeasureRect& rect, bool flag);
    void reposition(xqGfxEnv* env = nullptr); // after the content or the view changed; null for all

    Axes axes = Axes::none;
    bool usesOwnView = true; // else the whole device and the environment's own bars
    bool hasNoPixelInset = false;
    bool isInteractiveOnly = false; // other devices get no clip
    xqMeasurePoint contentOrigin;

private:
    friend class xqGfxScrollingEnv;
    friend class xqGfxScroller;
    bool scrollsHorizontally() const { return axes == Axes::horizontal || axes == Axes::both; }
    bool scrollsVertically() const { return axes == Axes::vertical || axes == Axes::both; }

    struct Range {
        std::int64_t minimum = 0;
        std::int64_t maximum = 0;
    };
    std::vector<std::unique_ptr<xqGfxScrollingEnv>> records_;
    xqMeasureRect viewRect_;
    Range horizontal_;
    Range vertical_;
};

// How one environment shows the content.
class xqGfxScrollingEnv final : public xqObj {
public:
    static constexpr xqClassId classId = 17438;

    xqGfxScrollingEnv(xqGfxEnv& env, xqGfxScrollingObj& object);
    ~xqGfxScrollingEnv() override;
    xqClassId getClassId() const override { return classId; }

    xqGfxEnv& getEnv() const { return env_; }
    xqGfxScrollingObj& getObject() const { return object_; }
    const xqMeasurePoint& getOffset() const { return offset_; }
    std::int64_t getHorizontalPosition() const { return horizontal_.position; }
    std::int64_t getVerticalPosition() const { return vertical_.position; }
    xqMeasureRect getView() const;

    void enterView();
    void leaveView();
    void clipToView(xqMeasureRect& rect) const;
    void scrollBy(const xqMeasurement& dx, const xqMeasurement& dy);
    void scrollByPositions(std::int64_t dh, std::int64_t dv, bool tellsBars);
    void scrollToPositions(std::int64_t horizontal, std::int64_t vertical);
    void scrollToward(const xqMeasurePoint& point);
    void invalidateContent(const xqMeasureRect& rect, bool flag);
    void reset();
    void reposition();
    template <class Action> void forEachBar(Action&& action) const
    {
        for (xqGfxScroller* bar : {horizontal_.scroller, vertical_.scroller}) {
            if (bar)
                action(*bar);
        }
    }

private:
    friend class xqGfxScroller;
    friend class xqGfxScrollingObj;
    using Distance = xqMeasurement (xqGfxScrollingObj::*)(std::int64_t, std::int64_t) const;
    struct Axis {
        std::int64_t position = 0;
        xqGfxScroller* scroller = nullptr;
        std::unique_ptr<xqGfxScroller> ownScroller;
    };
    void forgetScroller(const xqGfxScroller& scroller);
    void attachScroller(Axis& axis, xqGfxScroller* shared, const xqGfxScrollingObj::Range& range);
    xqMeasurement distanceTo(std::int64_t target, std::int64_t position, Distance distance) const;
    void moveCaret(const xqMeasurePoint& by, const xqMeasureRect& area);
    xqMeasurement repositionAxis(Axis& axis, const xqGfxScrollingObj::Range& range,
        Distance distance, const xqMeasurement& offset, const xqMeasurement& extent);

    xqGfxEnv& env_;
    xqGfxScrollingObj& object_;
    xqMeasurePoint offset_;
    Axis horizontal_;
    Axis vertical_;
    xqMeasurement caretWidth_; // the last ones that were seen
    xqMeasurement caretHeight_;
};

/*
 * Computes where a view must scroll to show a span, one axis at a time. findIndex does the
 * arithmetic and asks the axis for its lock, current step, view edges and step offsets through
 * virtual functions; the two final classes answer from the scroller and the view. The step count
 * and extent are copied on construction, so an object is out of date once the scroller's ranges
 * change.
 */
#pragma once

#include "forms/engine/text/layout/scroller.h"

// One axis of a view of a text, with positions from 0 to the step count.
class xqTextScrollTo {
public:
    // Scroller and view are held by reference and must outlive the object.
    xqTextScrollTo(const xqTextScroller& scroller, const xqGfxScrollingEnv& view,
        std::int64_t stepCount, const xqMeasurement& contentExtent)
        : scroller_(scroller)
        , view_(view)
        , stepCount_(stepCount)
        , contentExtent_(contentExtent)
    {
    }
    virtual ~xqTextScrollTo() = default;

    // The position that shows the span with the least scrolling, and leaves no room unused.
    std::int64_t findIndex(const xqMeasurement& low, const xqMeasurement& high) const;

protected:
    // When true, findIndex answers 0 whatever the span.
    virtual bool isFixed() const = 0;
    virtual std::int64_t getCurrentIndex() const = 0;
    virtual std::pair<xqMeasurement, xqMeasurement> getViewEdges(const xqMeasureRect&) const = 0;
    // Must not decrease as the index grows, since findOffset bisects over it.
    virtual xqMeasurement getOffsetAt(std::int64_t index) const = 0;

    const xqTextScroller& scroller_;
    const xqGfxScrollingEnv& view_;

private:
    std::int64_t findOffset(const xqMeasurement& target, std::int64_t current) const;

    std::int64_t stepCount_;
    xqMeasurement contentExtent_;
};

class xqTextScrollHorz final : public xqTextScrollTo {
public:
    using xqTextScrollTo::xqTextScrollTo;

private:
    bool isFixed() const override { return scroller_.isHorizontallyLocked; }
    std::int64_t getCurrentIndex() const override { return view_.getHorizontalPosition(); }
    std::pair<xqMeasurement, xqMeasurement> getViewEdges(const xqMeasureRect& rect) const override
    {
        return {rect.x0(), rect.x1()};
    }
    xqMeasurement getOffsetAt(std::int64_t index) const override
    {
        return scroller_.getHorizontalPosition(index);
    }
};

class xqTextScrollVert final : public xqTextScrollTo {
public:
    using xqTextScrollTo::xqTextScrollTo;

private:
    bool isFixed() const override { return false; }
    std::int64_t getCurrentIndex() const override { return view_.getVerticalPosition(); }
    std::pair<xqMeasurement, xqMeasurement> getViewEdges(const xqMeasureRect& rect) const override
    {
        return {rect.y0(), rect.y1()};
    }
    xqMeasurement getOffsetAt(std::int64_t index) const override
    {
        return scroller_.getVerticalPosition(index);
    }
};

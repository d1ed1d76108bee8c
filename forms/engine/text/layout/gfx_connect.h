#pragma once

#include "forms/engine/graphics/env.h"

class xqTextDisplay;
class xqTextPosnBase;
class xqTextScroller;

// Through which a display reaches what shows it: its scroller, or without one the next connection.
// With neither, requests are dropped. It owns none of them.
class xqTextGfxConnect final : public xqGfxConnect {
public:
    explicit xqTextGfxConnect(xqTextScroller* scroller = nullptr)
        : scroller_(scroller)
    {
    }

    void setDisplay(xqTextDisplay* display);
    xqTextScroller* getScrollingObject() const { return scroller_; }
    void setScrollingObject(xqTextScroller* scroller);
    void forget(const xqTextScroller& scroller); // which is no longer for this display
    void setNextConnection(xqGfxConnect* next) { next_ = next; }

    void invalidate(const xqMeasureRect& rect, bool flag) override;
    void invalidateIn(const xqGfxContext* context, const xqMeasureRect& rect, bool flag) override;
    void invalidateTarget(xqGfxEnv* target, const xqMeasureRect& rect, bool flag) override;
    void invalidateTargetIn(const xqGfxContext* context, xqGfxEnv* target,
        const xqMeasureRect& rect, bool flag) override;
    void notifyChanged(bool flag, std::uint32_t value) override;

    // These are for the scroller alone.
    void setScrollRanges(std::size_t lineCount, const xqMeasureRect& frameRect);
    void scrollIntoView(const xqTextPosnBase& position, xqGfxEnv* view, bool acceptsLineEnd);
    // The rectangle becomes what of it is in view, in the text's coordinates.
    void pushEnvironment(xqGfxEnv& env, xqMeasureRect& rect);
    void popEnvironment(xqGfxEnv& env);

private:
    xqTextDisplay* display_ = nullptr;
    xqTextScroller* scroller_;
    xqGfxConnect* next_ = nullptr;
};

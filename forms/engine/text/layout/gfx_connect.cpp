/*
 * Passes redraw, change and scrolling requests from a display to whatever shows it. Invalidations
 * and change notices go to the scroller when there is one and otherwise down the chain to the next
 * connection, while ranges, caret scrolling and the draw environment concern the scroller alone.
 * Display and scroller point at each other, so both setters update the two ends, and forget is how
 * the scroller undoes its end.
 */
#include "forms/engine/text/layout/gfx_connect.h"

#include "forms/engine/text/layout/scroller.h"

void xqTextGfxConnect::setDisplay(xqTextDisplay* display)
{
    display_ = display;
    if (scroller_)
        scroller_->setDisplay(display);
}

void xqTextGfxConnect::setScrollingObject(xqTextScroller* scroller)
{
    // The old scroller lets go while it can still be reached. Its setDisplay may come back through
    // forget and clear scroller_, which is then set anew.
    if (scroller_)
        scroller_->setDisplay(nullptr);
    scroller_ = scroller;
    setDisplay(display_);
}

void xqTextGfxConnect::forget(const xqTextScroller& scroller)
{
    // A late call from a scroller that has been replaced must not cut off the present one.
    if (scroller_ == &scroller)
        scroller_ = nullptr;
}

void xqTextGfxConnect::invalidate(const xqMeasureRect& rect, bool flag)
{
    invalidateIn(nullptr, rect, flag);
}

void xqTextGfxConnect::invalidateIn(
    const xqGfxContext* context, const xqMeasureRect& rect, bool flag)
{
    if (scroller_)
        scroller_->invalidateContent(rect, flag);
    else if (next_)
        next_->invalidateIn(context, rect, flag);
}

void xqTextGfxConnect::invalidateTarget(xqGfxEnv* target, const xqMeasureRect& rect, bool flag)
{
    invalidateTargetIn(nullptr, target, rect, flag);
}

void xqTextGfxConnect::invalidateTargetIn(
    const xqGfxContext* context, xqGfxEnv* target, const xqMeasureRect& rect, bool flag)
{
    if (!target)
        invalidateIn(context, rect, flag);
    else if (scroller_)
        scroller_->invalidateContentIn(*target, rect, flag);
    else if (next_)
        next_->invalidateTargetIn(context, target, rect, flag);
}

void xqTextGfxConnect::notifyChanged(bool flag, std::uint32_t value)
{
    if (scroller_)
        scroller_->changed(flag, value);
    else if (next_)
        next_->notifyChanged(flag, value);
}

void xqTextGfxConnect::setScrollRanges(std::size_t lineCount, const xqMeasureRect& frameRect)
{
    if (scroller_)
        scroller_->updateRanges(lineCount, frameRect);
}

void xqTextGfxConnect::scrollIntoView(
    const xqTextPosnBase& position, xqGfxEnv* view, bool acceptsLineEnd)
{
    if (scroller_ && view)
        scroller_->scrollToCaret(position, *view, acceptsLineEnd);
}

void xqTextGfxConnect::pushEnvironment(xqGfxEnv& env, xqMeasureRect& rect)
{
    if (scroller_)
        scroller_->beginScrolledDraw(env, rect);
}

void xqTextGfxConnect::popEnvironment(xqGfxEnv& env)
{
    if (scroller_)
        scroller_->endScrolledDraw(env);
}

/*
 * Ties a text region's display to the widget that shows it, for repaints and for scrolling. Calls
 * go in the order `attach`, `setupScrolling`, `detach`; without a display, `setupScrolling` does
 * nothing. A scroll made on the bar enters at `onScrolled` and goes to the scrolling environment,
 * while positions and ranges set on the handler are passed on to the bar. A bar given to
 * `setScrollBar` becomes a child at once, but is linked to the text only by the next vertical
 * `setupScrolling`.
 */
#include "forms/engine/widgets/text_view.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/layout/display_streams.h"

void xqWidgetGfxConnect::invalidate(const xqMeasureRect& rect, bool)
{
    // The display measures from the corner of the content, the widget from its own. With the
    // content at (5, 5), a rectangle at (0, 12) is repainted at (5, 17).
    widget_.invalidateRect(OffsetRect(rect, widget_.getContentRect().getTopLeft()));
}

xqWidgetTextScroller::xqWidgetTextScroller(xqWidget& widget)
    : widget_(widget)
{
    hasNoPixelInset = true;
    usesOwnView = false;
}

void xqWidgetTextScroller::redrawArea(xqGfxEnv&, const xqMeasureRect& rect, bool flag)
{
    xqWidgetGfxConnect(widget_).invalidate(rect, flag);
}

xqMeasureRect xqWidgetTextScroller::getScrollArea(xqGfxEnv&, const xqMeasureRect& view)
{
    const xqMeasureRect& content = widget_.getContentRect();
    // The result has the size of the content and the corner of the view: content at (5, 5) and a
    // view at (5, 65) give an offset of (0, 60).
    return OffsetRect(content, view.getTopLeft() - content.getTopLeft());
}

void xqWidgetTextScroller::scrolled(xqGfxEnv&, const xqMeasurePoint&)
{
    // The distance isn't used, as the whole content is repainted.
    widget_.invalidateRect(widget_.getContentRect());
}

void xqTextScrollerEventHandler::attachScrollBar(xqScrollWidget* bar)
{
    // The old bar must stop calling this handler before it is forgotten. Given null, as by the
    // destructor, this only detaches.
    if (bar_)
        bar_->removeListener(*this);
    if ((bar_ = bar))
        bar_->addListener(*this);
}

void xqTextScrollerEventHandler::onScrolled(xqWidget&, std::int64_t position)
{
    xqGfxScrollingEnv* const scrolling = getRecord();
    if (!scrolling)
        ThrowEngineError(EngineError::internal);
    // The present horizontal position is passed back in, so only the line changes.
    scrolling->scrollToPositions(scrolling->getHorizontalPosition(), position);
}

bool xqTextScrollerEventHandler::setPosition(std::int64_t position)
{
    // Remembered even with a bar, because the getters fall back to these fields once the bar is
    // detached.
    position_ = position;
    if (bar_)
        bar_->setPosition(position);
    return true;
}

bool xqTextScrollerEventHandler::setRange(std::int64_t firstLine, std::int64_t lastLine)
{
    firstLine_ = firstLine;
    lastLine_ = lastLine;
    if (bar_)
        bar_->setRange(firstLine, lastLine);
    return true;
}

WidgetTextView::WidgetTextView(xqCompositeWidget& widget)
    : widget_(widget)
    , connector_(widget)
    , scroller_(widget)
{
}

WidgetTextView::~WidgetTextView()
{
    // The display may live on and still points to `connector_`, so that link has to go before the
    // member does.
    detach();
}

xqTextRegion* WidgetTextView::getRegion() const
{
    // The downcast holds because `attach` puts nothing but an xqTextRegion in here.
    return static_cast<xqTextRegion*>(inRegion_.getStream());
}

xqTextDisplay* WidgetTextView::getDisplay() const
{
    return inRegion_ ? getRegion()->getDisplay() : nullptr;
}

void WidgetTextView::attach(xqTextRegion& region, xqGfxEnv& env)
{
    detach();
    inRegion_.attach(&region);
    env_ = &env;
    region.createDisplay().getConnection().setNextConnection(&connector_);
}

void WidgetTextView::setupScrolling(Orientation orientation)
{
    xqTextDisplay* const display = getDisplay();
    if (!display)
        return;
    // There is a single `scroller_` for both directions, so setting up one ends the other.
    stopScrolling();
    if (orientation == Orientation::horizontal) {
        env_->horizontalScroller = &horizontal_;
        scroller_.axes = xqGfxScrollingObj::Axes::horizontal;
    } else {
        if (bar_)
            bar_->setScrolledObject(&scroller_);
        vertical_.attachScrollBar(bar_.get());
        env_->verticalScroller = &vertical_;
        scroller_.axes = xqGfxScrollingObj::Axes::vertical;
    }
    display->getConnection().setScrollingObject(&scroller_);
    scroller_.attachEnv(*env_);
    // Comes after the handler and the bar are in place, so that they are there to receive the
    // ranges.
    display->updateScrollRanges();
    getScrolling()->reset();
}

void WidgetTextView::stopScrolling()
{
    if (getScrolling())
        scroller_.detachEnv(*env_);
    // Cleared only where the environment still names this view's own handler, so a scroller that
    // someone else put there stays.
    if (scrolls(Orientation::horizontal))
        env_->horizontalScroller = nullptr;
    if (scrolls(Orientation::vertical))
        env_->verticalScroller = nullptr;
    vertical_.attachScrollBar(nullptr);
    scroller_.setDisplay(nullptr);
}

void WidgetTextView::detach()
{
    if (xqTextDisplay* display = getDisplay())
        display->getConnection().setNextConnection(nullptr);
    // Finds the scrolling record and the handlers through `env_`, which is why that is set to null
    // last.
    stopScrolling();
    inRegion_.reset();
    env_ = nullptr;
}

xqGfxScrollingEnv* WidgetTextView::getScrolling() const
{
    return env_ ? scroller_.findScrollingEnv(*env_) : nullptr;
}

bool WidgetTextView::scrolls(Orientation orientation) const
{
    return env_
        && (orientation == Orientation::horizontal ? env_->horizontalScroller == &horizontal_
                                                   : env_->verticalScroller == &vertical_);
}

void WidgetTextView::scrollToLine(std::int64_t line) const
{
    if (xqGfxScrollingEnv* scrolling = getScrolling())
        scrolling->scrollToPositions(scrolling->getHorizontalPosition(), line);
}

void WidgetTextView::setScrollBar(std::unique_ptr<xqScrollWidget> bar, const xqMeasurePoint& origin)
{
    // Replacing `bar_` destroys the old bar. The handler and the parent both have to let go of it
    // first, or they would keep dangling pointers.
    vertical_.attachScrollBar(nullptr);
    if (bar_)
        widget_.removeChild(*bar_);
    bar_ = std::move(bar);
    if (bar_)
        widget_.addChild(*bar_, true, origin);
}

/*
 * Links a scrolling view to one text display. updateRanges sets the ranges from the text and
 * remembers its size; scrollToCaret takes that size as the extent to scroll within, so it relies
 * on the ranges having been updated after the last layout. Without a display, line positions are
 * default measurements and the caret isn't scrolled to.
 */
#include "forms/engine/text/layout/scroller.h"

#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/layout/scroll_to.h"
#include "forms/engine/text/model/position.h"

xqTextScroller::~xqTextScroller()
{
    setDisplay(nullptr);
}

void xqTextScroller::setDisplay(xqTextDisplay* display)
{
    xqTextDisplay* former = std::exchange(display_, display);
    // Setting the same display again must not reach forget, or its connection would drop the
    // scroller it is just attaching.
    if (former && former != display)
        former->getConnection().forget(*this);
}

xqMeasurement xqTextScroller::horizontalDistance(std::int64_t from, std::int64_t to) const
{
    // Sideways steps are all equal, so the difference is enough; lines can vary in height, and the
    // display has to be asked.
    return getHorizontalPosition(to - from);
}

xqMeasurement xqTextScroller::verticalDistance(std::int64_t from, std::int64_t to) const
{
    return display_ ? display_->getLinesExtent(from, to) : xqMeasurement();
}

bool xqTextScroller::suppressClip() const
{
    const xqMeasureRect* frame = display_ ? display_->getFirstFrameRect() : nullptr;
    return frame && frame->getWidth() <= getViewRect().getWidth()
        && frame->getHeight() <= getViewRect().getHeight();
}

void xqTextScroller::redrawArea(xqGfxEnv& env, const xqMeasureRect& rect, bool flag)
{
    env.invalidateRect(rect, flag);
}

void xqTextScroller::updateRanges(std::size_t lineCount, const xqMeasureRect& frameRect)
{
    const xqMeasurePoint size
        = (display_ ? display_->getTextRect(false) : frameRect).getBottomRight();
    const std::int64_t lastLine = lineCount > 0 ? static_cast<std::int64_t>(lineCount) - 1 : 0;
    // The same number of lines can have another height, for instance after a change of font size,
    // and the line offsets then move too.
    const bool isOfOtherHeight = lastLine != getVerticalMaximum() || size.y != lastSize_.y;
    const bool isOfOtherWidth = size.x != lastSize_.x;
    if (isOfOtherHeight)
        setVerticalRange(0, lastLine);
    // In the unit in which getHorizontalPosition takes its steps.
    if (isOfOtherWidth)
        setHorizontalRange(0, size.x.getValueIn(MeasureUnit::inch));
    if (isOfOtherHeight || isOfOtherWidth) {
        lastSize_ = size;
        reposition();
    }
}

void xqTextScroller::scrollToCaret(
    const xqTextPosnBase& position, xqGfxEnv& env, bool acceptsLineEnd)
{
    xqGfxScrollingEnv* view = findScrollingEnv(env);
    xqMeasureRect caret;
    if (!display_ || !view || !position.getCaretRect(caret, acceptsLineEnd))
        return;
    const xqTextScrollHorz horizontal(*this, *view, getHorizontalMaximum(), lastSize_.x);
    const xqTextScrollVert vertical(*this, *view, getVerticalMaximum(), lastSize_.y);
    view->scrollToPositions(
        horizontal.findIndex(caret.x0(), caret.x1()), vertical.findIndex(caret.y0(), caret.y1()));
}

xqMeasurement xqTextScroller::getHorizontalPosition(std::int64_t step) const
{
    return {MeasureUnit::inch, step};
}

xqMeasurement xqTextScroller::getVerticalPosition(std::int64_t line) const
{
    return display_ ? display_->getLineTop(line) : xqMeasurement();
}

/*
 * Keeps a scroll bar's two arrows and thumb in step with a position counted in lines, which is the
 * line at the top of the view. Arrows report an action that moves by one line, presses on the
 * track move by a page, and both go through scrollTo. Dragging works the other way round: the
 * thumb moves first and the line is derived from it. Sizing must come before placing, because the
 * distance the thumb can travel depends on its height.
 */
#include "forms/engine/widgets/scroll_bar.h"

#include "forms/engine/base/at_end.h"
#include "forms/engine/graphics/scrolling.h"

namespace {

// Used in two ways: a track shorter than this gets no thumb, and on a longer one the thumb doesn't
// get any smaller.
constexpr xqMeasurement leastThumbHeight{MeasureUnit::point, 5000};

}

// Pressing, holding and coming back all step through here, so none of them scrolls while the point
// is outside the arrow.
bool xqArrowControl::step(const xqMeasurePoint& point)
{
    if (!containsPoint(point))
        return false;
    broadcast(&xqWidgetListener::onAction);
    return true;
}

bool xqArrowControl::onMouseDown(const xqMeasurePoint& point, WidgetModifiers)
{
    if (!containsPoint(point))
        return false;
    isPressed_ = true;
    state_ = State::pressed;
    return step(point);
}

bool xqArrowControl::onMouseMove(const xqMeasurePoint& point, WidgetModifiers)
{
    if (!isActive() || !isPressed_)
        return false;
    // A move steps just when the state was normal, which means that the mouse had left the pressed
    // arrow; step then tests whether it is back. Moves within the arrow don't add steps.
    if (std::exchange(state_, containsPoint(point) ? State::pressed : State::normal)
        == State::normal)
        step(point);
    return true;
}

void xqArrowControl::onMouseStillDown(const xqMeasurePoint& point, WidgetModifiers)
{
    if (isPressed_)
        step(point);
}

bool xqArrowControl::onMouseUp(const xqMeasurePoint&, WidgetModifiers)
{
    if (!isActive() || !isPressed_)
        return false;
    isPressed_ = false;
    state_ = State::normal;
    return true;
}

bool xqThumbControl::isAt(const xqMeasurePoint& point) const
{
    // A thumb of no height counts as absent, which is how sizeThumb leaves it on a short track.
    return getExtent().getHeight().getValue() > 0 && containsPoint(point);
}

bool xqThumbControl::onMouseDown(const xqMeasurePoint& point, WidgetModifiers)
{
    if (!isAt(point))
        return false;
    isPressed_ = true;
    pressPoint_ = point;
    return true;
}

bool xqThumbControl::onMouseMove(const xqMeasurePoint& point, WidgetModifiers)
{
    if (!isActive() || !isPressed_)
        return false;
    // The press point stays as it was because points are relative to the thumb, which moves along.
    // Pressed at 3 and now at 8, the thumb goes 5 down, and the mouse is at 3 on it again.
    owner_.dragThumb(point.y - pressPoint_.y);
    return true;
}

bool xqThumbControl::onMouseUp(const xqMeasurePoint&, WidgetModifiers)
{
    return isActive() && std::exchange(isPressed_, false);
}

xqScrollWidget::xqScrollWidget()
    : xqCompositeWidget(Type::scroll)
{
    addChild(upArrow_, true, {});
    addChild(downArrow_, true, {});
    addChild(thumb_, true, {});
}

xqMeasureRect xqScrollWidget::rectOf(const xqWidget& child) const
{
    return OffsetRect(child.getExtent(), originOf(child));
}

xqMeasurement xqScrollWidget::getTrackHeight() const
{
    // What is left between the arrows: a bar 100 high with arrows of 10 has a track of 80.
    return getExtent().getHeight() - getArrowHeight() * 2;
}

xqMeasurement xqScrollWidget::getViewHeight() const
{
    return scrolled_ ? scrolled_->getViewRect().getHeight() : xqMeasurement();
}

xqMeasurement xqScrollWidget::measureLines(std::int64_t from, std::int64_t to) const
{
    // The line given as the end isn't included, so callers pass the last line plus one.
    return scrolled_ ? scrolled_->verticalDistance(from, to) : xqMeasurement();
}

// The first line from which all the rest is in view.
std::int64_t xqScrollWidget::getLastTopLine() const
{
    xqMeasurement height;
    for (std::int64_t line = lastLine_; scrolled_ && line >= firstLine_; --line) {
        if ((height += heightOf(line)) > getViewHeight())
            return line + 1;
    }
    return 0;
}

void xqScrollWidget::setSize(const xqMeasurement& width, const xqMeasurement& height)
{
    xqWidget::setSize(width, height);
    // The arrows are square unless the bar is too short for that; then they share its height and
    // leave no track.
    const xqMeasurement side = std::min(width, height / 2);
    upArrow_.setSize(width, side);
    downArrow_.setSize(width, side);
    setChildOrigin(downArrow_, {{}, height - side});
    sizeThumb();
    placeThumb();
}

void xqScrollWidget::sizeThumb()
{
    if (!scrolled_)
        return;
    xqMeasurement height;
    if (const xqMeasurement track = getTrackHeight(); track >= leastThumbHeight) {
        // Scrolled to the end, there is room below the last line; that counts too.
        const xqMeasurement view = getViewHeight();
        xqMeasurement total = measureLines(firstLine_, lastLine_ + 1);
        xqMeasurement lastPage;
        for (std::int64_t line = lastLine_; line >= 0; lastPage += heightOf(line--)) {
            // Finds the blank space under the last line. With a view of 100 and ten lines of 30,
            // the last page holds 90, so the total grows from 300 to 310 and the thumb takes
            // 100/310 of the track.
            if (lastPage + heightOf(line) > view) {
                total += view - lastPage;
                break;
            }
        }
        const double share = total > view ? MeasurementRatio(view, total) : 1;
        height = std::max(ScaleMeasurement(track, share), leastThumbHeight);
    }
    thumb_.setSize(getExtent().getWidth(), height);
    thumbChanged(ThumbChange::resized);
}

void xqScrollWidget::placeThumb()
{
    if (!hasThumb())
        return;
    const std::int64_t steps = getLastTopLine();
    // The travel is divided so that the last top line puts the thumb at the lower end. With a
    // travel of 70 and 7 steps, position 3 is 30 below the upper arrow. No steps means no
    // movement, and no division by zero.
    const xqMeasurement step = ScaleMeasurement(
        getTrackHeight() - getThumbHeight(), steps > 0 ? 1 / static_cast<double>(steps) : 0);
    setChildOrigin(thumb_, clampThumb(getArrowHeight() + step * position_));
    thumbChanged(ThumbChange::moved);
}

xqMeasurePoint xqScrollWidget::clampThumb(const xqMeasurement& top) const
{
    // Keeps the whole thumb between the arrows, whatever top is asked for.
    return {{},
        top < getArrowHeight() ? getArrowHeight()
                               : std::min(top, originOf(downArrow_).y - getThumbHeight())};
}

void xqScrollWidget::setRange(std::int64_t firstLine, std::int64_t lastLine)
{
    firstLine_ = firstLine;
    lastLine_ = lastLine;
    sizeThumb();
    placeThumb();
    // Repaints if the bar was or has become scrollable; a bar that is neither looks the same as
    // before.
    const bool wasScrollable
        = std::exchange(isScrollable_, measureLines(firstLine, lastLine + 1) > getViewHeight());
    if (wasScrollable || isScrollable_)
        repaint(getExtent(), !isScrollable_);
}

void xqScrollWidget::setPosition(std::int64_t position)
{
    // During a drag the listeners' calls are ignored, or the thumb would jump from the mouse to
    // the exact place of the line. Otherwise the position is stored even if the bar can't scroll,
    // but then nothing is drawn.
    if (isNotifying_ || std::exchange(position_, position) == position || !isScrollable_)
        return;
    placeThumb();
    repaint(getExtent(), false);
}

void xqScrollWidget::scrollTo(std::int64_t position)
{
    // Listeners hear about real changes only, and setPosition has stored the new value before they
    // do.
    if (position == position_)
        return;
    setPosition(position);
    broadcast(&xqWidgetListener::onScrolled, position);
}

void xqScrollWidget::onChildAction(xqWidget& child)
{
    // The limits are tested here, so an arrow held at either end no longer reports scrolling.
    if (&child == &upArrow_ && position_ > 0)
        scrollTo(position_ - 1);
    else if (&child == &downArrow_ && position_ < getLastTopLine())
        scrollTo(position_ + 1);
}

// The thumb follows the mouse, not the lines.
void xqScrollWidget::dragThumb(const xqMeasurement& by)
{
    const xqMeasurePoint origin = clampThumb(originOf(thumb_).y + by);
    // At either end of the track further dragging changes nothing.
    if (origin == originOf(thumb_))
        return;
    setChildOrigin(thumb_, origin);
    thumbChanged(ThumbChange::moved);
    repaint(getExtent(), false);

    // In half steps, which aren't rounded: there may be more of them than a length can tell apart.
    const xqMeasurement travel = getTrackHeight() - getThumbHeight();
    const double share
        = travel.getValue() > 0 ? MeasurementRatio(origin.y - getArrowHeight(), travel) : 0;
    const auto halfSteps
        = static_cast<std::int64_t>(share * 2 * static_cast<double>(lastLine_ + 1));
    const std::int64_t line = (halfSteps + 1) / 2;
    const std::int64_t position = line < firstLine_ ? firstLine_ : std::min(line, getLastTopLine());
    // The thumb has moved and been repainted by now, but within the same line there is nothing to
    // report.
    if (std::exchange(position_, position) == position)
        return;
    isNotifying_ = true;
    const AtEnd done([&] { isNotifying_ = false; });
    broadcast(&xqWidgetListener::onScrolled, position);
}

// So far that the line that is now at the top is at the bottom.
std::int64_t xqScrollWidget::findPageUp() const
{
    if (position_ <= firstLine_)
        return position_;
    xqMeasurement height = heightOf(position_);
    for (std::int64_t line = position_ - 1; line >= 0; --line) {
        if ((height += heightOf(line)) >= getViewHeight())
            return line
                + (position_ - line >= 2 && height - getViewHeight() > heightOf(position_) / 2);
    }
    return 0;
}

std::int64_t xqScrollWidget::findPageDown() const
{
    if (position_ >= getLastTopLine())
        return position_;
    const xqMeasurement view = getViewHeight();
    const xqMeasurement rest = measureLines(position_, lastLine_ + 1);
    xqMeasurement height;
    std::int64_t line = position_;
    for (; line <= lastLine_; ++line) {
        if ((height += heightOf(line)) >= view) {
            // The line cut off at the bottom becomes the top one, or the line before it if more
            // than half was hidden. A line taller than the view still gives way to the next.
            return std::max(line, position_ + 1)
                - (line - position_ >= 2 && height - view > heightOf(line) / 2);
        }
        // What follows this line fits into the view, so there is no need to go further.
        if (rest - height <= view)
            return line + 1;
    }
    return line;
}

bool xqScrollWidget::pressTrack(const xqMeasurePoint& point, bool isHeld)
{
    if (!containsPoint(point))
        return false;
    // Without a thumb there is no above or below to tell apart; the press is taken without
    // scrolling.
    if (!hasThumb())
        return true;
    // Set by a press and left alone by double and triple clicks, it keeps moves and the release
    // from the children.
    isPaging_ |= isHeld;
    const std::int64_t line = point.y < originOf(thumb_).y ? findPageUp() : findPageDown();
    scrollTo(line < firstLine_ ? firstLine_ : std::min(line, getLastTopLine()));
    return true;
}

bool xqScrollWidget::onMouseDown(const xqMeasurePoint& point, WidgetModifiers modifiers)
{
    // The arrows and the thumb come first, so what reaches the track was refused by them.
    return isScrollable_
        && (xqCompositeWidget::onMouseDown(point, modifiers) || pressTrack(point, true));
}

bool xqScrollWidget::onDoubleClick(const xqMeasurePoint& point, WidgetModifiers modifiers)
{
    return isScrollable_
        && (xqCompositeWidget::onDoubleClick(point, modifiers) || pressTrack(point, false));
}

bool xqScrollWidget::onTripleClick(const xqMeasurePoint& point, WidgetModifiers modifiers)
{
    return isScrollable_
        && (xqCompositeWidget::onTripleClick(point, modifiers) || pressTrack(point, false));
}

bool xqScrollWidget::onMouseMove(const xqMeasurePoint& point, WidgetModifiers modifiers)
{
    return isPaging_ || xqCompositeWidget::onMouseMove(point, modifiers);
}

bool xqScrollWidget::onMouseUp(const xqMeasurePoint& point, WidgetModifiers modifiers)
{
    // The release that ends paging goes no further, since no child took the press.
    return std::exchange(isPaging_, false) || xqCompositeWidget::onMouseUp(point, modifiers);
}

bool xqScrollWidget::activate(const xqWidgetActivation& activation)
{
    // Stops at the first child that refuses, so the ones after it aren't asked.
    return upArrow_.activate(activation) && downArrow_.activate(activation)
        && thumb_.activate(activation);
}

bool xqScrollWidget::deactivate(const xqWidgetActivation& activation)
{
    return upArrow_.deactivate(activation) && downArrow_.deactivate(activation)
        && thumb_.deactivate(activation);
}

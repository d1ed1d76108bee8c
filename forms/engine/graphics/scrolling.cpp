/*
 * Keeps content, the environments that show it and their scroll bars in step. The object owns one
 * record for each attached environment, and the record holds the positions and the offset at which
 * the content is drawn there. A move in positions is clamped, turned into a length by the object's
 * distance methods and handed to scrollBy, which shifts the offset and the pixels; the bars hear
 * of it last. Offsets run against positions: content shown from 280 on has an offset of -280. Bars
 * and records point at each other, so whichever goes first takes itself out of the other.
 */
#include "forms/engine/graphics/scrolling.h"

#include "forms/engine/base/exceptions.h"
#include "forms/engine/graphics/graphics_error_ids.h"

#include <algorithm>
#include <utility>

namespace {

const xqMeasurement zero;

bool isZero(const xqMeasurement& length)
{
    return length.getValue() == 0;
}

xqMeasurement absolute(xqMeasurement length)
{
    length.makeAbsolute();
    return length;
}

xqMeasurement half(const xqMeasurement& length)
{
    return length / 2;
}

// Only the sign of the delta counts: from 5 with a delta of 300 and a maximum of 10 the result is
// 6. At a bound the position stays.
std::int64_t step(
    std::int64_t position, std::int64_t delta, std::int64_t minimum, std::int64_t maximum)
{
    if (delta > 0)
        return position < maximum ? position + 1 : position;
    return delta < 0 && position > minimum ? position - 1 : position;
}

}

xqGfxScroller::~xqGfxScroller()
{
    // Records keep plain pointers to their bars, which would dangle after this.
    for (xqGfxScrollingEnv* record : records_)
        record->forgetScroller(*this);
}

void xqGfxScroller::attach(xqGfxScrollingEnv* record)
{
    if (!record)
        ThrowEngineError(GraphicsError::nothingToScroll);
    // Keeps a record from being listed twice and moves one attached again to the end, where
    // getRecord looks.
    detach(*record);
    records_.push_back(record);
}

void xqGfxScroller::detach(const xqGfxScrollingEnv& record)
{
    std::erase(records_, &record);
}

bool xqGfxScroller::hasOwnView() const
{
    return getRecord() && getRecord()->getObject().usesOwnView;
}

xqMeasureRect xqGfxScroller::barRect() const
{
    return {barOrigin_, barOrigin_ + xqMeasurePoint{barWidth_, barHeight_}};
}

// The bars of this system are as thin as can be: nothing gives them a thickness.
void xqGfxScroller::updateMetrics()
{
    const xqGfxScrollingEnv* record = getRecord();
    if (!record)
        return;
    // A shared bar follows the record attached last. Its place is remembered below, but only a bar
    // with its own view is really placed.
    xqGfxScrollingObj& object = record->getObject();
    const xqMeasureRect area = object.getScrollArea(record->getEnv(), object.getViewRect());
    if (orientation_ == Orientation::horizontal) {
        barOrigin_ = area.getBottomLeft();
        barWidth_ = area.getWidth();
        barHeight_ = zero;
    } else {
        barOrigin_ = area.getTopRight();
        barWidth_ = zero;
        barHeight_ = area.getHeight();
    }
    if (object.usesOwnView)
        placeBar(barOrigin_, barWidth_, barHeight_);
}

void xqGfxScroller::refreshIfTouched(const xqMeasureRect& changed, const xqMeasureRect& dirty)
{
    // A bar that also touches the changed area is left alone here.
    if (hasOwnView() && barRect().intersects(dirty) && !barRect().intersects(changed))
        updateMetrics();
}

void xqGfxScroller::moveBar(const xqMeasureRect& area, const xqMeasurePoint& by)
{
    if (!hasOwnView())
        return;
    // Has to be asked before the origin moves: a bar that leaves the area needs placing as much as
    // one that enters it.
    const bool wasTouched = barRect().intersects(area);
    barOrigin_ += by;
    if (wasTouched || barRect().intersects(area))
        placeBar(barOrigin_, barWidth_, barHeight_);
}

xqGfxScrollingObj::~xqGfxScrollingObj() = default;

std::size_t xqGfxScrollingObj::attachEnv(xqGfxEnv& env)
{
    // Runs on every call, even for an environment that is attached already.
    onAttach(env);
    if (findScrollingEnv(env))
        return records_.size();
    // The record sets up its bars while it is constructed, so findScrollingEnv doesn't find it yet
    // when getScrollArea is first called for it.
    records_.push_back(std::make_unique<xqGfxScrollingEnv>(env, *this));
    return records_.size() - 1;
}

void xqGfxScrollingObj::detachEnv(xqGfxEnv& env)
{
    const auto found = std::ranges::find_if(
        records_, [&](const auto& record) { return &record->getEnv() == &env; });
    if (found == records_.end())
        ThrowEngineError(GraphicsError::notAttached);
    // Taken out of the list before it is destroyed at the end of the scope, so the list never
    // holds a dying record.
    const std::unique_ptr<xqGfxScrollingEnv> record = std::move(*found);
    records_.erase(found);
}

xqGfxScrollingEnv* xqGfxScrollingObj::findScrollingEnv(const xqGfxEnv& env) const
{
    const auto found = std::ranges::find_if(
        records_, [&](const auto& record) { return &record->getEnv() == &env; });
    return found == records_.end() ? nullptr : found->get();
}

void xqGfxScrollingObj::moveBars(xqGfxEnv& env, const xqMeasureRect& area, const xqMeasurePoint& by)
{
    if (xqGfxScrollingEnv* record = findScrollingEnv(env))
        record->forEachBar([&](xqGfxScroller& bar) { bar.moveBar(area, by); });
}

void xqGfxScrollingObj::updateBars(xqGfxEnv& env)
{
    if (xqGfxScrollingEnv* record = findScrollingEnv(env))
        record->forEachBar([](xqGfxScroller& bar) { bar.updateMetrics(); });
}

void xqGfxScrollingObj::refreshBars(
    xqGfxEnv& env, const xqMeasureRect& changed, const xqMeasureRect& dirty)
{
    if (xqGfxScrollingEnv* record = findScrollingEnv(env))
        record->forEachBar([&](xqGfxScroller& bar) { bar.refreshIfTouched(changed, dirty); });
}

std::int64_t xqGfxScrollingObj::stepHorizontal(std::int64_t position, std::int64_t delta) const
{
    return step(position, delta, horizontal_.minimum, horizontal_.maximum);
}

std::int64_t xqGfxScrollingObj::stepVertical(std::int64_t position, std::int64_t delta) const
{
    return step(position, delta, vertical_.minimum, vertical_.maximum);
}

xqMeasureRect xqGfxScrollingObj::getViewIn(xqGfxEnv& env) const
{
    return usesOwnView ? viewRect_ : env.getDeviceRect();
}

void xqGfxScrollingObj::setViewRect(const xqMeasureRect& rect)
{
    viewRect_ = {zero, zero, rect.getWidth(), rect.getHeight()};
    for (const auto& record : records_)
        updateBars(record->getEnv());
}

void xqGfxScrollingObj::setHorizontalRange(std::int64_t minimum, std::int64_t maximum)
{
    // An axis that doesn't scroll keeps the range 0 to 0, which holds its position at 0 in
    // scrollByPositions.
    if (!scrollsHorizontally())
        return;
    // Positions aren't adapted here; reposition or the next scrollByPositions brings them into the
    // new range.
    horizontal_ = {minimum, maximum};
    for (const auto& record : records_) {
        if (xqGfxScroller* bar = record->horizontal_.scroller)
            bar->setRange(minimum, maximum);
    }
}

void xqGfxScrollingObj::setVerticalRange(std::int64_t minimum, std::int64_t maximum)
{
    if (!scrollsVertically())
        return;
    vertical_ = {minimum, maximum};
    for (const auto& record : records_) {
        if (xqGfxScroller* bar = record->vertical_.scroller)
            bar->setRange(minimum, maximum);
    }
}

bool xqGfxScrollingObj::isExcluded(xqGfxEnv& env) const
{
    return isInteractiveOnly && !xqGfxDrawing(env)->isInteractive();
}

void xqGfxScrollingObj::beginScrolledDraw(xqGfxEnv& env, xqMeasureRect& rect)
{
    // An environment without a record gets the clip but no origin, and the rectangle stays as it
    // is.
    if (xqGfxScrollingEnv* record = findScrollingEnv(env)) {
        record->clipToView(rect);
        record->enterView();
    } else if (isClipIncluded(env)) {
        env.requireDriver().pushClipRect(true, viewRect_);
    }
}

void xqGfxScrollingObj::endScrolledDraw(xqGfxEnv& env)
{
    // Takes the same branches as beginScrolledDraw. Attachment and clip settings must not change
    // in between, or pushes and pops no longer match.
    if (xqGfxScrollingEnv* record = findScrollingEnv(env))
        record->leaveView();
    else if (isClipIncluded(env))
        env.requireDriver().popClipRect();
}

void xqGfxScrollingObj::invalidateContent(const xqMeasureRect& rect, bool flag)
{
    for (const auto& record : records_)
        record->invalidateContent(rect, flag);
}

void xqGfxScrollingObj::invalidateContentIn(xqGfxEnv& env, const xqMeasureRect& rect, bool flag)
{
    if (xqGfxScrollingEnv* record = findScrollingEnv(env))
        record->invalidateContent(rect, flag);
}

void xqGfxScrollingObj::reposition(xqGfxEnv* env)
{
    for (const auto& record : records_) {
        if (!env || &record->getEnv() == env)
            record->reposition();
    }
}

bool xqGfxScrollingObj::makeRectVisible(
    xqGfxEnv& env, const xqMeasureRect& rect, const xqMeasurement& limit)
{
    xqGfxScrollingEnv* record = findScrollingEnv(env);
    if (!record)
        return false;
    env.updateViewExtent();
    // A view without width hasn't been set, so the record's own view counts.
    const xqMeasureRect view = isZero(viewRect_.getWidth()) ? record->getView() : viewRect_;
    const xqMeasureRect shown = OffsetRect(rect, record->getOffset());
    // Strict comparisons: a box that touches the edge of the view counts as not shown.
    const bool isWide = shown.x0() > view.x0() && shown.x1() < view.x1();
    const bool isHigh = shown.y0() > view.y0() && shown.y1() < view.y1();
    if (isWide && isHigh)
        return false;

    // What needn't move is asked for where it is.
    xqMeasurePoint target{-record->getOffset().x, -record->getOffset().y};
    if (!isWide) {
        // Puts the left edge of the box in the middle of the view, but doesn't show space past the
        // limit. With a view from 0 to 100, a box from 350 to 360 and a limit of 380, the target
        // 300 becomes 280.
        const xqMeasurement furthest = limit - view.getWidth();
        target.x = rect.x0() - half(view.x0() + view.x1());
        if (target.x > furthest && target.x < limit && rect.x1() <= limit)
            target.x = furthest;
    }
    if (!isHigh)
        target.y = rect.y0() - half(view.y0() + view.y1());
    // Gives only a direction to the step methods, so one call need not bring the box into view;
    // the result is true all the same.
    record->scrollToward(target);
    return true;
}

// The axes are read only now: an axis switched on later gets no bar in this record.
xqGfxScrollingEnv::xqGfxScrollingEnv(xqGfxEnv& env, xqGfxScrollingObj& object)
    : env_(env)
    , object_(object)
{
    if (object.scrollsHorizontally())
        attachScroller(horizontal_, env.horizontalScroller, object.horizontal_);
    if (object.scrollsVertically())
        attachScroller(vertical_, env.verticalScroller, object.vertical_);
}

xqGfxScrollingEnv::~xqGfxScrollingEnv()
{
    // Must come before the members go: a bar owned by this record would otherwise call
    // forgetScroller on it from its own destructor.
    forEachBar([this](xqGfxScroller& bar) { bar.detach(*this); });
}

void xqGfxScrollingEnv::forgetScroller(const xqGfxScroller& scroller)
{
    for (Axis* axis : {&horizontal_, &vertical_}) {
        if (axis->scroller == &scroller)
            axis->scroller = nullptr;
    }
}

void xqGfxScrollingEnv::attachScroller(
    Axis& axis, xqGfxScroller* shared, const xqGfxScrollingObj::Range& range)
{
    // With its own view the environment's bar serves only to create another one, which this record
    // owns. Otherwise the bar itself is used and shared.
    if (shared && object_.usesOwnView)
        axis.ownScroller = shared->createFor(env_, object_);
    axis.scroller = object_.usesOwnView ? axis.ownScroller.get() : shared;
    if (!axis.scroller)
        return;
    // Comes first because updateMetrics finds its object through the attached record and does
    // nothing without one.
    axis.scroller->attach(this);
    axis.scroller->setRange(range.minimum, range.maximum);
    axis.scroller->updateMetrics();
}

xqMeasureRect xqGfxScrollingEnv::getView() const
{
    return object_.getViewIn(env_);
}

void xqGfxScrollingEnv::enterView()
{
    const xqGfxDrawing drawing(env_);
    // The clip is pushed before the origin because the view isn't in scrolled coordinates;
    // leaveView pops them in reverse.
    if (object_.isClipIncluded(env_))
        drawing->pushClipRect(true, getView());
    drawing->pushOrigin(true, offset_ - object_.contentOrigin);
}

void xqGfxScrollingEnv::leaveView()
{
    const xqGfxDrawing drawing(env_);
    drawing->popOrigin();
    if (object_.isClipIncluded(env_))
        drawing->popClipRect();
}

void xqGfxScrollingEnv::clipToView(xqMeasureRect& rect) const
{
    // Asked before intersect changes the rectangle. One that is out of view isn't moved to content
    // coordinates. With an offset of -100 and no content origin, 20 in the view becomes 120.
    const bool isSeen = rect.intersects(getView());
    rect.intersect(getView());
    if (isSeen)
        rect.offsetBack(offset_ - object_.contentOrigin);
}

void xqGfxScrollingEnv::scrollBy(const xqMeasurement& dx, const xqMeasurement& dy)
{
    if (isZero(dx) && isZero(dy))
        return;
    xqMeasureRect area = object_.getScrollArea(env_, getView());
    // Leaves one pixel free at the left, top and bottom, but not at the right.
    if (object_.usesOwnView && !object_.hasNoPixelInset) {
        const xqMeasurement pixel(MeasureUnit::inch, 72000 / xqGfxDrawing(env_)->getResolutionX());
        area = {area.x0() + pixel, area.y0() + pixel, area.x1(), area.y1() - pixel};
    }
    // Goes through device units and back, so that the offset grows by whole ones and content drawn
    // later lines up with the pixels moved here. It changes first, so that whatever is drawn from
    // here on uses the new place.
    offset_.x += env_.fromDeviceWidth(env_.toDeviceWidth(dx));
    offset_.y += env_.fromDeviceHeight(env_.toDeviceHeight(dy));

    const bool isMoved = xqGfxDrawing(env_)->scrollContent(dx, dy, area);
    // When the way is as long as the area, nothing of the old picture is left to keep.
    if (!isMoved || absolute(dx) >= area.getWidth() || absolute(dy) >= area.getHeight())
        env_.invalidateRect(area, true);
    if (env_.isCaretShown())
        moveCaret({dx, dy}, area);
    object_.scrolled(env_, {dx, dy});
    env_.updateViewExtent();
}

// A caret that leaves the area is hidden by having no size; it gets it back with the content.
void xqGfxScrollingEnv::moveCaret(const xqMeasurePoint& by, const xqMeasureRect& area)
{
    // A height of zero means that the caret is hidden; the size remembered from before must
    // survive that.
    if (!isZero(env_.getCaretHeight())) {
        caretWidth_ = env_.getCaretWidth();
        caretHeight_ = env_.getCaretHeight();
    }
    const xqMeasurePoint position = env_.getCaretPos() + by;
    // The middle of the caret decides: one 20 high at 95 is hidden in an area that ends at 100,
    // since its middle is at 105.
    if (area.containsPoint(position + xqMeasurePoint{half(caretWidth_), half(caretHeight_)}))
        env_.setCaretSize(caretWidth_, caretHeight_);
    else
        env_.setCaretSize(zero, zero);
    // Moves a hidden caret too, so that it comes back at the right place in the content.
    env_.setCaretPos(position);
}

// How far the content moves when the position becomes the target: back for a later one.
xqMeasurement xqGfxScrollingEnv::distanceTo(
    std::int64_t target, std::int64_t position, Distance distance) const
{
    if (target == position)
        return zero;
    // The distance methods get the smaller position first. If 3 to 5 is a length of 400, going
    // there moves the content by -400 and coming back by 400.
    const xqMeasurement way
        = (object_.*distance)(std::min(target, position), std::max(target, position));
    return target > position ? -way : way;
}

void xqGfxScrollingEnv::scrollByPositions(std::int64_t dh, std::int64_t dv, bool tellsBars)
{
    const auto clamped = [](std::int64_t position, const xqGfxScrollingObj::Range& range) {
        // Unlike std::clamp, this is defined for a maximum below the minimum; the minimum wins.
        return std::max(range.minimum, std::min(position, range.maximum));
    };
    std::int64_t h = clamped(horizontal_.position + dh, object_.horizontal_);
    const std::int64_t v = clamped(vertical_.position + dv, object_.vertical_);
    // Whole device units, away from zero.
    if (const std::int64_t resolution = env_.getDevInfo().getResolution(); resolution > 0) {
        // Only horizontal positions are lengths, so only they are rounded. At a resolution of 600
        // the unit is 120: 130 becomes 240 and -130 becomes -240. The lower bound of 1 keeps a
        // resolution above 72000 from causing a division by zero.
        const std::int64_t unit = std::max<std::int64_t>(72000 / resolution, 1);
        h = (h + (h < 0 ? 1 - unit : unit - 1)) / unit * unit;
    }
    if (h == horizontal_.position && v == vertical_.position)
        return;

    // The positions are stored only after this, so the object's scrolled method sees the new
    // offset with the old positions.
    scrollBy(distanceTo(h, horizontal_.position, &xqGfxScrollingObj::horizontalDistance),
        distanceTo(v, vertical_.position, &xqGfxScrollingObj::verticalDistance));
    for (const auto& [axis, position] : {std::pair{&horizontal_, h}, {&vertical_, v}}) {
        // The exchange stands first so that the position is stored even when no bar is told; a bar
        // hears only of a change on its own axis.
        if (std::exchange(axis->position, position) != position && tellsBars && axis->scroller)
            axis->scroller->setPosition(position);
    }
}

void xqGfxScrollingEnv::scrollToPositions(std::int64_t horizontal, std::int64_t vertical)
{
    scrollByPositions(horizontal - horizontal_.position, vertical - vertical_.position, true);
}

void xqGfxScrollingEnv::scrollToward(const xqMeasurePoint& point)
{
    // The offset is minus the place shown now, so the sum is the way still to go: 280 with an
    // offset of -200 leaves 80.
    const xqMeasurePoint way = point + offset_;
    scrollToPositions(object_.stepHorizontal(horizontal_.position, way.x.getValue()),
        object_.stepVertical(vertical_.position, way.y.getValue()));
}

void xqGfxScrollingEnv::invalidateContent(const xqMeasureRect& rect, bool flag)
{
    xqMeasureRect shown = OffsetRect(rect, offset_ - object_.contentOrigin);
    if (!shown.intersects(getView()))
        return;
    shown.intersect(getView());
    object_.redrawArea(env_, shown, flag);
}

void xqGfxScrollingEnv::reset()
{
    // Just sets the state: nothing is scrolled or invalidated here.
    offset_ = {};
    for (const auto& [axis, range] :
        {std::pair{&horizontal_, object_.horizontal_}, {&vertical_, object_.vertical_}}) {
        axis->position = range.minimum;
        if (!axis->scroller)
            continue;
        axis->scroller->setRange(range.minimum, range.maximum);
        axis->scroller->setPosition(range.minimum);
        axis->scroller->updateMetrics();
    }
}

// Brings the position back to where the view is full, and returns how far the content must move.
xqMeasurement xqGfxScrollingEnv::repositionAxis(Axis& axis, const xqGfxScrollingObj::Range& range,
    Distance distance, const xqMeasurement& offset, const xqMeasurement& extent)
{
    if (!axis.scroller)
        return zero;
    const std::int64_t minimum = range.minimum;
    // The maximum is the end of the content, one past the last position. Keeping it above the
    // minimum gives clamp a valid range.
    const std::int64_t maximum = std::max(range.maximum, minimum + 1);
    const auto way = [&](std::int64_t to) { return (object_.*distance)(minimum, to); };

    std::int64_t position = std::clamp(axis.position, minimum, maximum - 1);
    // The furthest the content can move with its end still at the end of the view; zero when it
    // all fits.
    const xqMeasurement room = std::max(way(maximum) - extent, zero);
    if (way(position) > room) {
        // The distance grows with the position.
        std::int64_t tooFew = -1;
        std::int64_t enough = position - minimum;
        // Finds the first position at or past room; enough is always one that reaches it, tooFew
        // one that doesn't, with -1 standing before the minimum. For 10 lines of 100 and an extent
        // of 350, room is 650: from position 9 the search tries 4, 6 and 7 and ends at 7.
        while (enough - tooFew > 1) {
            const std::int64_t middle = tooFew + (enough - tooFew) / 2;
            (way(minimum + middle) >= room ? enough : tooFew) = middle;
        }
        position = minimum + enough;
    }
    axis.position = position;
    // Measured from the offset itself, so changed line heights are made up for too. In the example
    // above, -700 with an offset of -900 gives a move of 200.
    return -way(position) - offset;
}

void xqGfxScrollingEnv::reposition()
{
    const xqMeasureRect view = getView();
    const xqMeasurement dx = repositionAxis(horizontal_, object_.horizontal_,
        &xqGfxScrollingObj::horizontalDistance, offset_.x, view.getWidth());
    const xqMeasurement dy = repositionAxis(vertical_, object_.vertical_,
        &xqGfxScrollingObj::verticalDistance, offset_.y, view.getHeight());
    // One move for both axes. It does nothing if both are zero, but the bars below are updated
    // anyway, since range or view may have changed.
    scrollBy(dx, dy);
    for (const auto& [axis, range] :
        {std::pair{&horizontal_, object_.horizontal_}, {&vertical_, object_.vertical_}}) {
        if (!axis->scroller)
            continue;
        // The same widened maximum as in repositionAxis, so that bar and position agree.
        axis->scroller->setRange(range.minimum, std::max(range.maximum, range.minimum + 1));
        axis->scroller->setPosition(axis->position);
        axis->scroller->updateMetrics();
    }
}

/*
 * Translates mouse and key input into a selection among entries, where an entry's index is also
 * its line number in the attached region. Three values work together: the selected indexes, the
 * focus, which is the entry last moved to, and the anchor, from which ranges are drawn. A press
 * changes them and starts tracking, moves adjust them, and the release tells the listeners; keys
 * tell the listeners at once. Selecting needs just the entries, while finding, measuring and
 * scrolling ask the view for its display and give a neutral result when there is none.
 */
#include "forms/engine/widgets/list_widget.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/layout/display_streams.h"

#include <numeric>

xqListWidget::xqListWidget()
    : xqCompositeWidget(Type::list)
{
}

// A region that is still attached gets its overflow check back here.
xqListWidget::~xqListWidget()
{
    detach();
}

// Missing arguments leave the present attachment alone, as they are tested before detach.
void xqListWidget::attach(xqTextRegion* region, xqGfxEnv* env)
{
    if (!region || !env)
        return;
    detach();
    // This must follow detach, which turns the check on again: attaching the same region twice
    // would otherwise leave it on.
    region->setOverflowCheck(false);
    view_.attach(*region, *env);
    // Derived classes make their bar here, so that it is in place before the view sets up its
    // scrolling.
    createScrollBar();
    view_.setupScrolling(WidgetTextView::Orientation::vertical);
}

void xqListWidget::detach()
{
    // The region is asked for before the view lets go of it.
    if (xqTextRegion* region = view_.getRegion())
        region->setOverflowCheck(true);
    view_.detach();
}

xqTextDisplay* xqListWidget::getDisplay() const
{
    // Other methods here ask view_ directly and accept null; callers of this one get an exception
    // instead.
    if (!view_.getEnvironment())
        ThrowEngineError(EngineError::internal);
    return view_.getDisplay();
}

// An empty list is ignored; clear is the way to remove all entries. The selection is kept by
// index, not by text: when ten entries become four, a selection of 2 and 7 keeps 2. The anchor is
// dropped in any case.
void xqListWidget::setEntries(std::vector<xqString> entries)
{
    if (entries.empty())
        return;
    entries_ = std::move(entries);
    anchor_ = noEntry;
    // It looks at the new entries, so it may be used only after they have been moved in.
    const auto isGone = [&](std::int32_t index) { return !isEntry(index); };
    std::erase_if(selection_, isGone);
    // A drag can put indexes from the snapshot back into the selection, so it must not hold any
    // that are gone.
    if (tracking_)
        std::erase_if(tracking_->snapshot, isGone);
    if (isGone(focus_))
        focus_ = noEntry;
}

void xqListWidget::clear()
{
    entries_.clear();
    clearSelection();
    // Tracking itself goes on, so the release is still reported, but no old index can come back.
    if (tracking_)
        tracking_->snapshot.clear();
}

xqString xqListWidget::getEntryText(std::int32_t index) const
{
    return isEntry(index) ? entries_[index] : xqString();
}

// Adds to what is selected without clearing it, and skips indexes that are there already.
void xqListWidget::addToSelection(std::span<const std::int32_t> indexes)
{
    bool hasAny = false;
    for (const std::int32_t index : indexes) {
        // The entry test comes first, so that an invalid index doesn't use up the one place of a
        // single selection: of -1, 4 and 6 it takes 4.
        if (!isEntry(index) || (std::exchange(hasAny, true) && !isMultiple))
            continue;
        if (!isSelected(index))
            selection_.push_back(index);
    }
    // A valid index was either added or already present, so the selection has a first element
    // here. That is the oldest one selected, not necessarily one of those just given.
    if (hasAny)
        anchor_ = focus_ = selection_.front();
}

void xqListWidget::clearSelection()
{
    selection_.clear();
    anchor_ = focus_ = noEntry;
}

void xqListWidget::setFocus(std::int32_t focus, std::int32_t anchor)
{
    // Anything that isn't an entry becomes noEntry, for which the scrolling in showFocus does
    // nothing.
    focus_ = isEntry(focus) ? focus : noEntry;
    anchor_ = isEntry(anchor) ? anchor : noEntry;
    showFocus(true);
}

// The focus must be an entry; callers see to that, as it isn't tested here.
void xqListWidget::selectFocusAlone()
{
    selection_ = {focus_};
    anchor_ = focus_;
}

// Both ends must be entries, so callers replace a missing anchor first. The result ascends
// whichever end is higher: anchor 5 and focus 2 give 2, 3, 4, 5.
void xqListWidget::selectUpToFocus()
{
    selection_.resize(std::abs(focus_ - anchor_) + 1);
    std::iota(selection_.begin(), selection_.end(), std::min(anchor_, focus_));
}

void xqListWidget::toggleFocus()
{
    if (std::erase(selection_, focus_) == 0)
        selection_.push_back(focus_);
}

// The number of lines when the point is below them all.
std::int32_t xqListWidget::findLine(const xqMeasurePoint& point) const
{
    const xqTextDisplay* const display = view_.getDisplay();
    if (!display)
        return 0;
    // From the widget's coordinates to those of the text: getEntryRect adds the same two amounts
    // to go the other way.
    const xqMeasurement y = point.y - getContentRect().y0() - view_.getScrolling()->getOffset().y;
    std::size_t low = 0;
    for (std::size_t high = display->getLineCount(); low < high;) {
        const std::size_t middle = std::midpoint(low, high);
        if (display->getLineTop(middle) + display->getLinesExtent(middle, middle + 1) <= y)
            low = middle + 1;
        else
            high = middle;
    }
    return static_cast<std::int32_t>(low);
}

std::optional<xqString> xqListWidget::getEntryAtPoint(const xqMeasurePoint& point) const
{
    // Below the last line findLine gives a number that is no entry, so the test that follows turns
    // it into no result.
    const std::int32_t index = containsPoint(point) ? findLine(point) : noEntry;
    return isEntry(index) ? std::optional(entries_[index]) : std::nullopt;
}

xqMeasureRect xqListWidget::getEntryRect(std::int32_t index, bool excludesScrollBar) const
{
    const xqTextDisplay* const display = view_.getDisplay();
    if (!display || index < 0)
        return {};
    xqMeasureRect rect = getContentRect();
    rect.setTopAndHeight(
        rect.y0() + display->getLineTop(index) + view_.getScrolling()->getOffset().y,
        display->getLinesExtent(index, index + std::size_t{1}));
    if (!excludesScrollBar || !hasScrollBar())
        return rect;
    // The side is read from where the bar actually is. With a content width of 100 and a bar 12
    // wide, a bar at 0 leaves 12 to 100, and one at 88 leaves 0 to 88.
    if (const xqMeasurement x = originOf(*getScrollBar()).x; x.getValue() == 0)
        rect.setHorizontalRange(getScrollBarWidth(), rect.x1());
    else
        rect.setHorizontalRange(rect.x0(), x);
    return rect;
}

// As the caret would be, which a list doesn't show.
void xqListWidget::scrollToEntry(std::int32_t index)
{
    const xqTextDisplay* const display = view_.getDisplay();
    // As an unsigned number noEntry is larger than any line count, so this test stops it too.
    if (!display || static_cast<std::size_t>(index) >= display->getLineCount())
        return;
    const xqMeasurement height = display->getLinesExtent(index, index + std::size_t{1});
    // The point is halfway down the line, away from the edges it shares with its neighbours.
    if (xqTextPosnBase position(view_.getRegion());
        position.setFromPoint({{}, display->getLineTop(index) + height / 2}))
        position.placeCaret(view_.getEnvironment());
}

xqMeasurement xqListWidget::getScrollBarWidth() const
{
    return getScrollBar() ? getScrollBar()->getRect().getWidth() : xqMeasurement();
}

// Looks at the horizontal position alone, so the caller must know that the point is in the widget.
bool xqListWidget::isOverScrollBar(const xqMeasurePoint& point) const
{
    return hasScrollBar()
        && (isScrollBarAtLeft_ ? point.x < getScrollBarWidth()
                               : point.x > originOf(*getScrollBar()).x);
}

bool xqListWidget::activate(const xqWidgetActivation& activation)
{
    // The bar is activated by hand because the call below goes to xqWidget, past
    // xqCompositeWidget. Its answer doesn't affect the result.
    if (getScrollBar())
        getScrollBar()->activate(activation);
    return xqWidget::activate(activation);
}

bool xqListWidget::deactivate(const xqWidgetActivation& activation)
{
    if (getScrollBar())
        getScrollBar()->deactivate(activation);
    return xqWidget::deactivate(activation);
}

void xqListWidget::invalidateRect(const xqMeasureRect& rect)
{
    if (isActive())
        repaintOrCollect(rect, false);
}

void xqListWidget::showFocus(bool scrolls)
{
    // The whole widget is invalidated, since a new selection can change the look of entries far
    // from the focus.
    withOneRepaint([&] {
        invalidateRect(getExtent());
        if (scrolls)
            scrollToEntry(focus_);
    });
}

bool xqListWidget::onMouseDown(const xqMeasurePoint& point, WidgetModifiers modifiers)
{
    if (!isActive())
        return false;
    if (!skipsChildren && xqCompositeWidget::onMouseDown(point, modifiers))
        return true;
    // A press inside an empty list is taken without effect, while one outside is left to others.
    if (!containsPoint(point) || entries_.empty())
        return containsPoint(point);

    focus_ = std::min(findLine(point), getEntryCount() - 1);
    // Extending takes precedence over toggling, and without an anchor the range is the pressed
    // entry alone.
    if (isMultiple && modifiers & WidgetModifier::extend) {
        anchor_ = anchor_ == noEntry ? focus_ : anchor_;
        selectUpToFocus();
    } else if (isMultiple && modifiers & WidgetModifier::toggle) {
        anchor_ = focus_;
        toggleFocus();
    } else {
        selectFocusAlone();
    }
    // Recorded after the selection has changed, so toggleAdds tells whether the press left its
    // entry selected, and the snapshot is the state a drag starts from.
    tracking_ = {modifiers, isSelected(focus_), selection_};
    showFocus(true);
    return true;
}

void xqListWidget::dragSelection()
{
    anchor_ = anchor_ == noEntry ? focus_ : anchor_;
    selectUpToFocus();
    // Without the alternate modifier, or with extend, the plain range from anchor to focus is the
    // result.
    if (tracking_->modifiers & WidgetModifier::extend
        || !(tracking_->modifiers & WidgetModifier::alternate))
        return;
    // If the press deselected its entry, the drag deselects the whole range. With 1, 4 and 6 left
    // after a press on 3, dragging to 5 leaves 1 and 6; had the press selected 3, the result would
    // be 3 to 5 with 1 and 6.
    if (!tracking_->toggleAdds)
        selection_.clear();
    for (const std::int32_t index : tracking_->snapshot) {
        if (index < std::min(anchor_, focus_) || index > std::max(anchor_, focus_))
            selection_.push_back(index);
    }
}

bool xqListWidget::onMouseMove(const xqMeasurePoint& point, WidgetModifiers modifiers)
{
    if (!isActive())
        return false;
    if (xqCompositeWidget::onMouseMove(point, modifiers))
        return true;
    if ((!tracking_ && !isDropDown) || !containsPoint(point))
        return false;
    // Over the scroll bar the move is taken, but the focus stays.
    if (entries_.empty() || isOverScrollBar(point))
        return true;

    focus_ = std::min(findLine(point), getEntryCount() - 1);
    if (isMultiple && tracking_)
        dragSelection();
    else if (!isSelected(focus_))
        selectFocusAlone();
    // Scrolls during a press but not while a drop-down list merely follows the mouse.
    showFocus(tracking_.has_value());
    return true;
}

bool xqListWidget::onMouseUp(const xqMeasurePoint& point, WidgetModifiers modifiers)
{
    if (!tracking_)
        return xqCompositeWidget::onMouseUp(point, modifiers);
    // Tracking ends before the listeners are called, so they find the press finished. The release
    // point doesn't matter: letting go outside the list also counts.
    tracking_.reset();
    broadcast(&xqWidgetListener::onSelectionChanged);
    broadcast(&xqWidgetListener::onAction);
    return true;
}

std::int32_t xqListWidget::findTyped(WidgetKey key)
{
    if (GetTypedText(key).isEmpty())
        return noEntry;
    // The highest selected index is given to the search as its reference point.
    const std::int32_t selected = selection_.empty() ? noEntry : std::ranges::max(selection_);
    return typeAhead_.find(key, getEntryCount(), selected, [this](std::int32_t index) {
        // Each reader keeps its own position and refers to the stored string, so the entries must
        // stay unchanged while the search runs.
        return [&entry = entries_[index], position = std::size_t{}]() mutable {
            return entry.nextCodePoint(position);
        };
    });
}

bool xqListWidget::handleKey(WidgetKey key, WidgetModifiers modifiers)
{
    // With the alternate modifier in a multiple selection, keys move the focus and leave the
    // selection as it is. Typed characters switch this off again.
    bool movesAlone = isMultiple && modifiers & WidgetModifier::alternate;
    std::int32_t target = noEntry;
    if (key < WidgetKeys::space)
        typeAhead_.end();
    switch (key) {
    case WidgetKeys::enter:
    case WidgetKeys::tab:
    case WidgetKeys::returnKey:
    case WidgetKeys::escape:
        return false;
    case WidgetKeys::up:
        // From the first entry this gives -1, which is no entry: the key is taken and nothing
        // moves. Down needs no special case, since noEntry plus one is 0.
        target = focus_ == noEntry ? 0 : focus_ - 1;
        break;
    case WidgetKeys::down:
        target = focus_ + 1;
        break;
    case WidgetKeys::home:
        target = 0;
        break;
    case WidgetKeys::end:
        target = getEntryCount() - 1;
        break;
    case WidgetKeys::space:
        // A space belongs to the word being typed, if there is one. Otherwise it acts on the
        // focused entry, and the target stays noEntry so that nothing moves below.
        if (typeAhead_.isTyping()) {
            target = findTyped(key);
            movesAlone = false;
        } else if (isMultiple) {
            focus_ = std::max(focus_, 0);
            movesAlone ? toggleFocus() : selectFocusAlone();
            anchor_ = focus_;
        }
        break;
    default:
        target = findTyped(key);
        movesAlone = false;
        // A key that matches nothing is given back, so that someone else may use it.
        if (target == noEntry)
            return false;
    }
    if (!isEntry(target))
        return true;

    focus_ = target;
    if (!movesAlone && isMultiple && modifiers & WidgetModifier::extend) {
        // A range without an anchor starts at the first entry.
        anchor_ = std::max(anchor_, 0);
        selectUpToFocus();
    } else if (!movesAlone) {
        selectFocusAlone();
    }
    scrollToEntry(target);
    return true;
}

bool xqListWidget::onKeyDown(WidgetKey key, WidgetModifiers modifiers)
{
    if (!isActive() || entries_.empty())
        return false;
    const bool isTaken = withOneRepaint([&] {
        invalidateRect(getExtent());
        return handleKey(key, modifiers);
    });
    // Listeners are told about each key that was taken, even when it left the selection as it was.
    if (isTaken)
        broadcast(&xqWidgetListener::onSelectionChanged);
    return isTaken;
}

bool xqListWidget::moveFocusByArrow(WidgetKey key)
{
    if (entries_.empty() || (key != WidgetKeys::up && key != WidgetKeys::down))
        return !entries_.empty();
    typeAhead_.end();
    // Without a focus both arrows end at entry 0: up gives -2 and down gives 0 before the limits
    // apply.
    focus_ = std::clamp(focus_ + (key == WidgetKeys::up ? -1 : 1), 0, getEntryCount() - 1);
    selectFocusAlone();
    broadcast(&xqWidgetListener::onSelectionChanged);
    return true;
}

bool xqListWidget::selectTyped(WidgetKey key)
{
    const std::int32_t found = findTyped(key);
    if (found == noEntry)
        return false;
    focus_ = found;
    selectFocusAlone();
    broadcast(&xqWidgetListener::onSelectionChanged);
    return true;
}

/*
 * Passes events down to child widgets and their notifications back up. Going down, a point is
 * shifted by the child's origin and offered in the order the children were added; a child that
 * takes the mouse down and was added with capturesMouse then gets the moves and the release
 * wherever they fall. Going up, the composite listens to each child and broadcasts to its own
 * listeners, shifting repaint areas back. Children are not owned, so they must be removed before
 * they are destroyed.
 */
#include "forms/engine/widgets/composite.h"

auto xqCompositeWidget::findChild(const xqWidget* child) const -> const Child*
{
    // The result points into children_ and is good only until a child is added or removed. A null
    // argument finds nothing, which onMouseDown relies on.
    const auto found = std::ranges::find(children_, child, &Child::widget);
    return found == children_.end() ? nullptr : &*found;
}

bool xqCompositeWidget::addChild(xqWidget& child, bool capturesMouse, const xqMeasurePoint& origin)
{
    // A second entry would deliver events twice, so a repeated child is refused and keeps its
    // first origin.
    if (findChild(&child))
        return false;
    children_.push_back({&child, capturesMouse, origin});
    child.addListener(*this);
    return true;
}

bool xqCompositeWidget::removeChild(xqWidget& child)
{
    if (std::erase_if(children_, [&](const Child& c) { return c.widget == &child; }) == 0)
        return false;
    // Otherwise the next mouse move would go to a widget that may no longer exist.
    if (captured_ == &child)
        captured_ = nullptr;
    child.removeListener(*this);
    return true;
}

std::optional<xqMeasurePoint> xqCompositeWidget::getChildOrigin(const xqWidget& child) const
{
    const Child* found = findChild(&child);
    return found ? std::optional(found->origin) : std::nullopt;
}

xqMeasurePoint xqCompositeWidget::originOf(const xqWidget& child) const
{
    return getChildOrigin(child).value_or(xqMeasurePoint());
}

void xqCompositeWidget::setChildOrigin(const xqWidget& child, const xqMeasurePoint& origin)
{
    // findChild gives a const entry, so its distance from the start serves as index to the
    // writable one.
    if (const Child* found = findChild(&child))
        children_[found - children_.data()].origin = origin;
}

xqWidget* xqCompositeWidget::getChild(std::size_t index, xqMeasurePoint* origin) const
{
    if (index >= children_.size())
        return nullptr;
    if (origin)
        *origin = children_[index].origin;
    return children_[index].widget;
}

xqMeasureRect xqCompositeWidget::getRect() const
{
    xqMeasureRect rect = getExtent();
    // With an extent 100 wide and 20 high, a child of 100 by 50 at (0, 20) makes the result 100 by
    // 70.
    for (const Child& child : children_)
        rect.unionWith(OffsetRect(child.widget->getRect(), child.origin));
    return rect;
}

// The first child that takes it. One may be removed on the way, by whoever hears of the event.
xqWidget* xqCompositeWidget::offer(
    MouseEvent event, const xqMeasurePoint& point, WidgetModifiers modifiers, bool toAll)
{
    // Walks a copy, because a handler may change children_ and break the iteration. Each child is
    // looked up again before its call, so one removed meanwhile is skipped. With toAll the walk
    // goes on after a taker and the result is null.
    for (const Child& child : std::vector(children_)) {
        if (findChild(child.widget) && (child.widget->*event)(point - child.origin, modifiers)
            && !toAll)
            return child.widget;
    }
    return nullptr;
}

bool xqCompositeWidget::onMouseDown(const xqMeasurePoint& point, WidgetModifiers modifiers)
{
    xqWidget* const taker = offer(&xqWidget::onMouseDown, point, modifiers);
    // Looked up after the call: a child that was removed while handling the press must not capture
    // the mouse.
    if (const Child* child = findChild(taker); child && child->capturesMouse)
        captured_ = taker;
    return taker;
}

bool xqCompositeWidget::onMouseMove(const xqMeasurePoint& point, WidgetModifiers modifiers)
{
    // Every child hears an uncaptured move, but the result is false whatever they answer, since
    // offer returns null with toAll.
    if (!captured_)
        return offer(&xqWidget::onMouseMove, point, modifiers, true);
    captured_->onMouseMove(point - originOf(*captured_), modifiers);
    return true;
}

void xqCompositeWidget::onMouseStillDown(const xqMeasurePoint& point, WidgetModifiers modifiers)
{
    if (captured_)
        captured_->onMouseStillDown(point - originOf(*captured_), modifiers);
}

bool xqCompositeWidget::onMouseUp(const xqMeasurePoint& point, WidgetModifiers modifiers)
{
    // Cleared before the child is told, so its handler already runs without a capture.
    xqWidget* const captured = std::exchange(captured_, nullptr);
    if (!captured)
        return offer(&xqWidget::onMouseUp, point, modifiers, true);
    captured->onMouseUp(point - originOf(*captured), modifiers);
    return true;
}

bool xqCompositeWidget::onDoubleClick(const xqMeasurePoint& point, WidgetModifiers modifiers)
{
    return offer(&xqWidget::onDoubleClick, point, modifiers);
}

bool xqCompositeWidget::onTripleClick(const xqMeasurePoint& point, WidgetModifiers modifiers)
{
    return offer(&xqWidget::onTripleClick, point, modifiers);
}

void xqCompositeWidget::beginDeferredInvalidation()
{
    // Pairs don't nest: a second begin keeps what is gathered so far, and the first end repaints
    // it.
    if (!deferred_)
        deferred_.emplace();
}

void xqCompositeWidget::endDeferredInvalidation()
{
    const CollectedRepaint collected = deferred_.value_or(CollectedRepaint());
    deferred_.reset();
    // Nothing is repainted if no request came in or no begin went before.
    if (!collected.rect.isEmpty())
        repaint(collected.rect, collected.erase);
}

void xqCompositeWidget::repaintOrCollect(const xqMeasureRect& rect, bool erase)
{
    if (!deferred_)
        return repaint(rect, erase);
    deferred_->add(rect);
    // One request to erase makes the whole gathered area erase, even if the others didn't ask for
    // it.
    deferred_->erase |= erase;
}

void xqCompositeWidget::onChildInvalidate(
    xqWidget& child, const xqMeasureRect& rect, bool erase, bool)
{
    // The child reports in its own coordinates: with the child at (0, 20), an area starting at (5,
    // 3) is repainted from (5, 23).
    if (isActive())
        repaintOrCollect(OffsetRect(rect, originOf(child)), erase);
}

void xqCompositeWidget::onChildNavigate(xqWidget&, bool forward, WidgetKey key, bool notAlternate)
{
    broadcast(&xqWidgetListener::onNavigate, forward, key, notAlternate);
}

bool xqCompositeWidget::onChildTextWillChange(xqWidget&, xqWidgetTextChange& change)
{
    // The listeners' answer goes back to the child that is about to change its text.
    return broadcastTextWillChange(change);
}

void xqCompositeWidget::onChildTextStreamChanged(xqWidget&, xqWidgetTextChange& change)
{
    broadcast(&xqWidgetListener::onTextStreamChanged, change);
}

void xqCompositeWidget::onChildSelectionChanged(xqWidget&)
{
    broadcast(&xqWidgetListener::onSelectionChanged);
}

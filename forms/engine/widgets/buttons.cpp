/*
 * Turns mouse and key events into onAction broadcasts. A button's press is kept in two members:
 * isPressed_ tells that the mouse went down on it and awaits release, state_ tells how it looks
 * now, and the two part when the mouse is dragged off. Derived widgets steer the shared handlers
 * through hitTest and acceptsSpace. An image acts on mouse down and keeps no press, while a link
 * tests points against the rectangles that setLink gathers for its current anchor.
 */
#include "forms/engine/widgets/buttons.h"

#include "forms/engine/text/styles/styles.h"

namespace {

bool isReturn(WidgetKey key)
{
    return key == WidgetKeys::enter || key == WidgetKeys::returnKey;
}

}

bool xqButtonWidget::onMouseDown(const xqMeasurePoint& point, WidgetModifiers)
{
    if (!isActive() || !hitTest(point))
        return false;
    isPressed_ = true;
    state_ = State::pressed;
    showPressed(true);
    return true;
}

bool xqButtonWidget::onMouseMove(const xqMeasurePoint& point, WidgetModifiers)
{
    if (!isActive())
        return false;
    const bool isInside = hitTest(point);
    if (!isPressed_) {
        state_ = isInside ? State::hover : State::normal;
        return false;
    }
    // True only when the mouse crosses the edge, so a drag doesn't repaint at every move. Dragging
    // off gives false != true and shows the button released; the next move outside gives false !=
    // false and does nothing.
    if (isInside != (state_ == State::pressed)) {
        state_ = isInside ? State::pressed : State::normal;
        showPressed(isInside);
    }
    return true;
}

bool xqButtonWidget::onMouseUp(const xqMeasurePoint& point, WidgetModifiers)
{
    if (!isActive() || !isPressed_)
        return false;
    isPressed_ = false;
    const bool isInside = hitTest(point);
    // Also outside, when no move has come first: a button that looks pressed takes no keys.
    if (state_ == State::pressed) {
        state_ = isInside ? State::hover : State::normal;
        showPressed(false);
    }
    // Comes after the press is cleared, so a listener of onAction finds the button already
    // released.
    if (isInside)
        click(point);
    return true;
}

bool xqButtonWidget::onKeyDown(WidgetKey key, WidgetModifiers)
{
    // A key during a visible press is refused, so one press can't act twice. Space on a button
    // whose acceptsSpace is false is still taken, but broadcasts nothing.
    if (!isActive() || state_ == State::pressed || (!isReturn(key) && key != WidgetKeys::space))
        return false;
    if (isReturn(key) || acceptsSpace())
        broadcast(&xqWidgetListener::onAction);
    return true;
}

bool xqButtonWidget::onRightMouseDown(const xqMeasurePoint& point, WidgetModifiers)
{
    return isActive() && hitTest(point);
}

bool xqButtonWidget::onRightMouseUp(const xqMeasurePoint& point, WidgetModifiers)
{
    return isActive() && hitTest(point);
}

bool xqRadioWidget::onKeyDown(WidgetKey key, WidgetModifiers modifiers)
{
    // The range test relies on the four arrow codes lying together, with left lowest and down
    // highest.
    if (!isActive() || key < WidgetKeys::left || key > WidgetKeys::down)
        return xqButtonWidget::onKeyDown(key, modifiers);
    broadcast(&xqWidgetListener::onNavigate, key == WidgetKeys::right || key == WidgetKeys::down,
        key, !(modifiers & WidgetModifier::alternate));
    return true;
}

bool xqImageWidget::onMouseDown(const xqMeasurePoint& point, WidgetModifiers)
{
    // Acts on the press itself because the image ignores moves and releases.
    if (!containsPoint(point))
        return false;
    broadcast(&xqWidgetListener::onAction);
    return true;
}

bool xqImageWidget::onKeyDown(WidgetKey key, WidgetModifiers)
{
    if (!isActive() || !isReturn(key))
        return isActive() && key == WidgetKeys::space;
    broadcast(&xqWidgetListener::onAction);
    return true;
}

bool xqImageWidget::onRightMouseDown(const xqMeasurePoint& point, WidgetModifiers)
{
    return isActive() && containsPoint(point);
}

bool xqImageWidget::onRightMouseUp(const xqMeasurePoint& point, WidgetModifiers)
{
    return isActive() && containsPoint(point);
}

xqLinkWidget::xqLinkWidget()
    : xqButtonWidget(Type::link)
{
}

xqLinkWidget::~xqLinkWidget() = default;

void xqLinkWidget::setLinkSource(xqTextStream* stream)
{
    // The old anchor and its rectangles belong to the former text. Until setLink fills rects_
    // again, hitTest fails everywhere.
    link_ = nullptr;
    rects_.clear();
    source_.attach(stream);
}

void xqLinkWidget::setLink(xqStyleAnchor* link)
{
    if (!link)
        return;
    link_ = link;
    rects_.clear();
    GetAnchorRange(link).getSelectionRects(rects_);
    repaint(getExtent(), true);
}

xqString xqLinkWidget::getLinkTarget() const
{
    return link_ ? link_->getHref() : xqString::getEmpty();
}

bool xqLinkWidget::moveToNeighbour(WidgetModifiers modifiers)
{
    if (!source_)
        return false;
    // Extend searches backwards from the current link. With no neighbour the link stays and the
    // result is false, so the caller can use the Tab key to leave the widget.
    xqStyleAnchor* const link = modifiers & WidgetModifier::extend
        ? FindPreviousAnchor(*source_.getStream(), link_.get())
        : FindNextAnchor(*source_.getStream(), link_.get());
    if (link)
        setLink(link);
    return link;
}

bool xqLinkWidget::onKeyDown(WidgetKey key, WidgetModifiers modifiers)
{
    if (!isActive() || !isReturn(key))
        return isActive() && key == WidgetKeys::tab && moveToNeighbour(modifiers);
    broadcast(&xqWidgetListener::onAction);
    return true;
}

bool xqLinkWidget::activate(const xqWidgetActivation& activation)
{
    if (!source_)
        return false;
    // The result is ignored: the widget is activated even if Tab finds no further link. Likewise,
    // a mouse position without an anchor keeps the previous link.
    if (activation.kind == xqWidgetActivation::keyboard && activation.key == WidgetKeys::tab)
        moveToNeighbour(activation.modifiers);
    else if (activation.kind == xqWidgetActivation::mouse)
        setLink(FindAnchorAtPoint(*source_.getStream(), activation.position));
    return xqWidget::activate(activation);
}

bool xqLinkWidget::hitTest(const xqMeasurePoint& point) const
{
    return std::ranges::any_of(
        rects_, [&](const xqMeasureRect& rect) { return rect.containsPoint(point); });
}

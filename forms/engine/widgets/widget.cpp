/*
 * Keeps what widgets share: their rectangles, whether they are active, and the listeners that hear
 * of their changes. Changes of state are recorded first and then broadcast, so a listener that
 * asks sees the new state. Repaints also go out as broadcasts, and the widget draws nothing here.
 */
#include "forms/engine/widgets/widget.h"

#include "forms/engine/base/xml_text.h"

xqString GetTypedText(WidgetKey key)
{
    return IsXMLChar(key) ? xqString().appendCodePoint(key) : xqString();
}

void xqWidget::setSize(const xqMeasurement& width, const xqMeasurement& height)
{
    // Drops an earlier content rectangle, so setContentRect has to come after this.
    contentRect_ = extent_ = {{}, {}, width, height};
}

void xqWidget::setContentRect(const xqMeasureRect& rect)
{
    // The content never reaches outside the widget.
    contentRect_ = IntersectRects(rect, extent_);
}

xqMeasurePoint xqWidget::toDeviceCoords(const xqMeasurePoint& inContent) const
{
    // With the content at (20, 30), the point (5, 2) becomes (25, 32).
    return inContent + contentRect_.getTopLeft();
}

bool xqWidget::activate(const xqWidgetActivation&)
{
    isActive_ = true;
    broadcast(&xqWidgetListener::onActivate);
    repaint(getRect(), false);
    return true;
}

bool xqWidget::deactivate(const xqWidgetActivation&)
{
    isActive_ = false;
    broadcast(&xqWidgetListener::onDeactivate);
    broadcast(&xqWidgetListener::onInvalidate, getRect(), true, false);
    return true;
}

bool xqWidget::addListener(xqWidgetListener& listener)
{
    // A listener added twice would hear everything twice. The list doesn't own its listeners, so
    // each must be removed before it is destroyed.
    if (std::ranges::count(listeners_, &listener) > 0)
        return false;
    listeners_.push_back(&listener);
    return true;
}

bool xqWidget::removeListener(xqWidgetListener& listener)
{
    return std::erase(listeners_, &listener) > 0;
}

bool xqWidget::broadcastTextWillChange(xqWidgetTextChange& change)
{
    // Every listener is asked, but the last one's answer counts. Without listeners the change may
    // go ahead.
    bool answer = true;
    forEachListener(
        [&](xqWidgetListener& listener) { answer = listener.onTextWillChange(*this, change); });
    return answer;
}

void xqWidget::repaint(const xqMeasureRect& rect, bool erase)
{
    broadcast(&xqWidgetListener::onInvalidate, rect, erase, true);
}

const xqMeasurePoint& GetWidgetFarPoint()
{
    static constexpr xqMeasurement far{MeasureUnit::inch, INT64_MAX};
    static constexpr xqMeasurePoint point{far, far};
    return point;
}

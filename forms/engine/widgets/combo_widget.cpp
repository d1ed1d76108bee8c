/*
 * Joins a text box and a list into one control and decides which of them gets each event. Mouse
 * presses go through press, which toggles the list for the button and then lets the composite
 * offer the event to the children; keys go through handleKey, which chooses by whether the list is
 * open and the text editable. A focus change in the list comes back through
 * onChildSelectionChanged and is copied into the text. Before the list opens, listeners of
 * onPrepareList may fill it or suppress the opening. activate must succeed first, as it checks
 * that both parts exist.
 */
#include "forms/engine/widgets/combo_widget.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"

namespace {

xqWidgetActivation pressAt(const xqMeasurePoint& point)
{
    return {.kind = xqWidgetActivation::mouse, .flags = 1, .position = point};
}

}

xqComboWidget::xqComboWidget()
    : xqTextWidgetBase(Type::combo)
{
}

// Each part detaches itself as it goes, and has nobody left to tell.
xqComboWidget::~xqComboWidget()
{
    // Must happen in this body: owned_ is destroyed after it, and a part sending an event from its
    // destructor would otherwise reach a combo that is partly gone.
    for (const auto& child : owned_)
        removeChild(*child);
}

void xqComboWidget::addPart(
    std::unique_ptr<xqWidget> child, bool capturesMouse, const xqMeasurePoint& origin)
{
    // A later text box or list doesn't replace the first. The child must not be null, since it is
    // dereferenced below.
    if (!text_)
        text_ = dynamic_cast<xqTextWidget*>(child.get());
    if (!list_ && (list_ = dynamic_cast<xqListWidget*>(child.get())))
        list_->isDropDown = true;
    // owned_ keeps the widget alive, while the composite stores just its address and listens to
    // it.
    addChild(*owned_.emplace_back(std::move(child)), capturesMouse, origin);
}

xqWidget* xqComboWidget::getPart(Type type) const
{
    if (type == Type::text)
        return text_;
    return type == Type::list ? list_ : nullptr;
}

void xqComboWidget::setListTop(const xqMeasurement& y)
{
    if (list_)
        setChildOrigin(*list_, {originOf(*list_).x, y});
}

void xqComboWidget::setMirrored(bool on)
{
    isMirrored_ = on;
    if (list_)
        list_->setScrollBarAtLeft(on);
}

xqMeasureRect xqComboWidget::getRect() const
{
    // While closed, the list's area doesn't count, so press refuses points there and repaints
    // leave it out.
    return isListOpen() ? xqCompositeWidget::getRect() : getExtent();
}

xqMeasurePoint xqComboWidget::toDeviceCoords(const xqMeasurePoint& inContent) const
{
    const xqMeasurePoint point = xqWidget::toDeviceCoords(inContent);
    // With the text part at (20, 0), a base result of (5, 3) becomes (25, 3) when mirrored.
    return text_ && isMirrored_ && !takesNoKeys_ ? point + originOf(*text_) : point;
}

bool xqComboWidget::isInList(const xqMeasurePoint& point) const
{
    // The list expects points relative to its own origin: with the list at (0, 20), the point (5,
    // 32) is tested as (5, 12).
    return isListOpen() && list_->containsPoint(point - originOf(*list_));
}

auto xqComboWidget::zoneOf(const xqMeasurePoint& point) const -> Zone
{
    // The button comes first, so it wins where it overlaps the text.
    if (buttonRect.containsPoint(point))
        return Zone::button;
    if (text_->containsPoint(point))
        return Zone::text;
    return isInList(point) ? Zone::list : Zone::none;
}

std::optional<xqString> xqComboWidget::getEntryAtPoint(const xqMeasurePoint& point) const
{
    return isInList(point) ? list_->getEntryAtPoint(point - originOf(*list_)) : std::nullopt;
}

bool xqComboWidget::activate(const xqWidgetActivation& activation)
{
    // The key and mouse handlers use text_ and list_ without checking them, relying on this test.
    if (!text_ || !list_)
        ThrowEngineError(EngineError::internal);
    lastActivation_ = activation;
    text_->activate(activation);
    if (activation.opensList)
        openList(activation);
    return xqWidget::activate(activation);
}

bool xqComboWidget::deactivate(const xqWidgetActivation& activation)
{
    // The parts go before the combo itself, because onChildInvalidate drops their repaint requests
    // once the combo is inactive.
    if (text_ && text_->isActive())
        text_->deactivate(activation);
    if (isListOpen())
        toggleList(activation);
    return xqWidget::deactivate(activation);
}

void xqComboWidget::openList(const xqWidgetActivation& activation)
{
    if (list_ && !isListOpen())
        toggleList(activation);
}

// False when it stays closed.
bool xqComboWidget::toggleList(const xqWidgetActivation& activation, bool repaints)
{
    if (isListOpen()) {
        list_->deactivate(activation);
    } else {
        broadcast(&xqWidgetListener::onPrepareList);
        // Read after the broadcast, since a listener may just have filled the list or called
        // setSuppress. The exchange stands first so that the suppression is used up by this
        // attempt, even if the list is empty too.
        const bool isRefused = std::exchange(isSuppressed_, false) || list_->getEntryCount() == 0;
        if (!RunThen([&] { return !isRefused && list_->activate(activation); },
                [&] { broadcast(&xqWidgetListener::onPrepareListEnd); }))
            return false;
    }
    // Names the composite's version on purpose: after closing, the combo's own getRect leaves out
    // the list, and the area it covered would not be repainted.
    if (repaints)
        repaintOrCollect(xqCompositeWidget::getRect(), true);
    return true;
}

template <class Route> bool xqComboWidget::press(const xqMeasurePoint& point, Route route)
{
    if (!isActive() || !getRect().containsPoint(point))
        return false;
    // Toggles before routing, so the children get the event with the list already in its new
    // state. A button press that no child takes still counts as handled if it lies within the
    // combo itself.
    if (zoneOf(point) == Zone::button)
        toggleList(pressAt(point));
    if (route())
        return true;
    if (!containsPoint(point))
        return false;
    repaint(getRect(), false);
    return true;
}

bool xqComboWidget::onMouseDown(const xqMeasurePoint& point, WidgetModifiers modifiers)
{
    if (!press(point, [&] { return xqCompositeWidget::onMouseDown(point, modifiers); }))
        return false;
    isPressed_ = true;
    return true;
}

bool xqComboWidget::onDoubleClick(const xqMeasurePoint& point, WidgetModifiers modifiers)
{
    return press(point, [&] { return xqCompositeWidget::onDoubleClick(point, modifiers); });
}

bool xqComboWidget::onTripleClick(const xqMeasurePoint& point, WidgetModifiers modifiers)
{
    return press(point, [&] { return xqCompositeWidget::onTripleClick(point, modifiers); });
}

bool xqComboWidget::onMouseMove(const xqMeasurePoint& point, WidgetModifiers modifiers)
{
    // The composite answers true only while a child holds the mouse. Otherwise the answer comes
    // from the open list under the point.
    return xqCompositeWidget::onMouseMove(point, modifiers)
        || (isInList(point) && list_->onMouseMove(point - originOf(*list_), modifiers));
}

bool xqComboWidget::onMouseUp(const xqMeasurePoint& point, WidgetModifiers modifiers)
{
    if (!std::exchange(isPressed_, false))
        return false;
    // Both values must be read before the composite's onMouseUp, which clears the capture. If the
    // list has a captured child of its own, the release ends a scroll and must not close the list.
    const xqWidget* const captured = getCapturedChild();
    const bool isForScrollBar = captured == list_ && list_->getCapturedChild();
    xqCompositeWidget::onMouseUp(point, modifiers);
    // A release over the list closes it if a child held the mouse. After a press that no child
    // captured, the list stays open.
    if (captured && !isForScrollBar && zoneOf(point) == Zone::list)
        toggleList(pressAt(point));
    return true;
}

void xqComboWidget::onChildSelectionChanged(xqWidget& child)
{
    if (&child == text_)
        broadcast(&xqWidgetListener::onSelectionChanged);
    // An unset focus leaves the text as it is, so clearing the list's choice doesn't wipe what was
    // typed.
    if (&child != list_ || !text_ || list_->getFocus() == xqListWidget::noEntry)
        return;
    text_->setText(list_->getEntryText(list_->getFocus()));
    if (text_->canSelectAll())
        text_->selectAll();
}

bool xqComboWidget::onKeyDown(WidgetKey key, WidgetModifiers modifiers)
{
    return isActive() && !takesNoKeys_ && withOneRepaint([&] { return handleKey(key, modifiers); });
}

bool xqComboWidget::handleKey(WidgetKey key, WidgetModifiers modifiers)
{
    using namespace WidgetKeys;
    const bool isUpOrDown = key == up || key == down;
    if (!isListOpen()) {
        if (isUpOrDown && !(modifiers & WidgetModifier::alternate)) {
            // The key is taken even if the list refuses to open.
            toggleList({.kind = xqWidgetActivation::keyboard, .key = key});
            return true;
        }
        // Even with the list closed, the key may pick an entry below, so listeners get the chance
        // to fill the list or suppress the key.
        broadcast(&xqWidgetListener::onPrepareList);
    }
    if (std::exchange(isSuppressed_, false))
        return true;
    // Editable text gets these keys even while the list is open; up and down always stay with the
    // list.
    if (!isUpOrDown && text_->isEditable())
        return text_->onKeyDown(key, modifiers);
    // Up and down get here with the list closed only if alternate is held. They move the focus
    // without opening the list.
    if (!isListOpen())
        return isUpOrDown ? list_->moveFocusByArrow(key) : list_->selectTyped(key);
    // Left and right act as up and down. If left, up, right and down were 1 to 4, the offset would
    // be 1, turning 1 into 2 and 3 into 4.
    return list_->onKeyDown(key == left || key == right ? key + (up - left) : key, modifiers);
}

const xqTextRange& xqComboWidget::getSelection() const
{
    // Returns a reference, so there is no empty value to fall back on as in the calls through ask.
    if (!text_)
        ThrowEngineError(EngineError::internal);
    return text_->getSelection();
}

void xqComboWidget::copySelectionToStream(xqTextStream& target) const
{
    ask(&xqTextWidget::copySelectionToStream, target);
}

void xqComboWidget::setSelection(std::size_t anchor, std::size_t focus)
{
    ask(&xqTextWidget::setSelection, anchor, focus);
}

void xqComboWidget::insertText(const xqString& text)
{
    // Text that isn't editable takes no insertion, whereas setText makes no such check.
    if (isEditable())
        ask(&xqTextWidget::insertText, text);
}

void xqComboWidget::getSelectionAttr(xqTextAttr& out) const
{
    ask(&xqTextWidget::getSelectionAttr, out);
}

void xqComboWidget::setSelectionAttr(TextChangeKind kind, const xqTextAttr& attr)
{
    ask(&xqTextWidget::setSelectionAttr, kind, attr);
}

bool xqComboWidget::getWordAtPoint(
    const xqMeasurePoint& point, xqString& word, xqTextRange& range) const
{
    // Without a text part the result is false, and word and range keep what the caller put in
    // them.
    return ask(&xqTextWidget::getWordAtPoint, point, word, range);
}

xqTextRange xqComboWidget::getWordRangeAt(std::size_t index) const
{
    return ask(&xqTextWidget::getWordRangeAt, index);
}

xqTextRange xqComboWidget::getLineRangeAt(std::size_t index) const
{
    return ask(&xqTextWidget::getLineRangeAt, index);
}

xqTextRange xqComboWidget::getParagraphRangeAt(std::size_t index) const
{
    return ask(&xqTextWidget::getParagraphRangeAt, index);
}

xqTextPosn xqComboWidget::getPositionAt(std::size_t index) const
{
    return ask(&xqTextWidget::getPositionAt, index);
}

/*
 * Leads mouse, keyboard and script activations to the widget of the focused field, and fires the
 * form events that go with them. acceptsEvent decides whether a node may be entered; activate then
 * creates the widget or takes the existing one, fits it to the node and replays the activation in
 * it. Later presses and keys reach it only while this is the active editor. Page points become
 * widget points on the way in, and areas to repaint become page areas on the way out. The flags
 * for mouse, key and running script are put back after each call, as calls can nest.
 */
#include "forms/document/xfa_form/editors/client_editor.h"

#include "forms/document/xfa_form/display/xfa_display.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/mirror/field_mirror.h"
#include "forms/engine/base/at_end.h"
#include "forms/engine/text/styles/styles.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/box/content_box.h"
#include "forms/xfa/template/containers/container.h"
#include "forms/xfa/template/queries/display_state.h"

namespace {

bool isOneOf(XFAAccess access, std::initializer_list<XFAAccess> kinds)
{
    return std::ranges::count(kinds, access) > 0;
}

// What the access of a field allows whoever comes in that way. Requests of scripts pass.
bool admits(XFAAccess access, const xqWidgetActivation& activation, bool allowsReadOnlyPress)
{
    // Tested ahead of the pass for scripts, so even they can't enter such a field.
    if (access == XFAAccess::nonInteractive)
        return false;
    if (activation.kind == xqWidgetActivation::other)
        return true;
    // Tab stops at a read-only field but not at a protected one. The other keys are refused by
    // both.
    if (activation.kind == xqWidgetActivation::keyboard && activation.key == WidgetKeys::tab)
        return access != XFAAccess::protected_;
    if (activation.kind == xqWidgetActivation::mouse && allowsReadOnlyPress)
        return true;
    return !isOneOf(access, {XFAAccess::protected_, XFAAccess::readOnly});
}

}

// A script of it runs. These nest.
class XFAClientEditor::Busy {
public:
    // Keeps the former value instead of assuming false: when an inner one ends, the editor must
    // stay busy for the outer one.
    explicit Busy(XFAClientEditor& editor)
        : editor_(editor)
        , was_(std::exchange(editor.isBusy_, true))
    {
    }
    ~Busy() { editor_.isBusy_ = was_; }
    Busy(const Busy&) = delete;

private:
    XFAClientEditor& editor_;
    bool was_;
};

XFAClientEditor::XFAClientEditor(XFAClientManager& manager, Changes changes)
    : manager_(manager)
    , changes_(changes)
{
}

XFAClientEditor::~XFAClientEditor() = default;

bool XFAClientEditor::acceptsEvent(const XFALayoutNode& node, const xqWidgetActivation& activation)
{
    // The cheap test by kind and access comes first; only a mouse press needs its place checked as
    // well.
    if (!handlesNode(node) || !isInteractive(node, activation))
        return false;
    if (activation.kind == xqWidgetActivation::mouse)
        return hitTestNode(activation.position, node);
    if (activation.kind != xqWidgetActivation::keyboard)
        return true;
    switch (activation.key) {
    case WidgetKeys::tab:
    case WidgetKeys::enter:
    case WidgetKeys::returnKey:
        return true;
    // Arrows enter only the editors that say so; keys not named here enter none.
    case WidgetKeys::up:
    case WidgetKeys::down:
        return isEnteredByArrow();
    default:
        return false;
    }
}

bool XFAClientEditor::isInteractive(
    const XFALayoutNode& node, const xqWidgetActivation& activation) const
{
    const XFANode field = node ? node->getFormNode() : nullptr;
    const bool isField = IsXFAKindOf(field, classFormField);
    if (GetXFATag(field) == XFATag::draw && !editsDraws())
        return false;
    if (isField && !admits(GetXFAEffectiveAccess(*field), activation, allowsReadOnlyPress()))
        return false;
    // A hidden field, or one meant only for print, can't be entered, not even by a script.
    if ((isField || GetXFATag(field) == XFATag::draw)
        && (GetXFAEffectivePresence(*field) != XFAPresence::visible
            || GetInheritedPrintRelevance(field) == XFAPrintRelevance::printedOnly))
        return false;
    if (GetXFATag(GetUIWidget(node)) == XFATag::signature && !IsExportableSignatureField(node))
        return false;
    // An editor that changes nothing also works in a form that can't be filled in.
    return changes_ == Changes::nothing || manager_.canFillIn();
}

bool XFAClientEditor::activate(const XFALayoutNode&, const xqWidgetActivation& activation)
{
    // Created at the first activation and kept for later ones, so the listener is added just once.
    if (!widget_) {
        widget_ = createWidget();
        widget_->addListener(*this);
    }
    // Repeated each time, because one widget serves whichever node has the focus. The manager must
    // know that node by now, as setups such as the button's read it from there.
    if (!setupWidget(*widget_))
        return false;
    replayActivationEvent(*widget_, activation);
    return true;
}

void XFAClientEditor::replayActivationEvent(xqWidget& widget, const xqWidgetActivation& activation)
{
    // A copy is changed, so the caller's activation keeps its page position. For the mouse, the
    // key, modifiers and wish to open a list are cleared; other kinds go through as they are.
    xqWidgetActivation inWidget = activation;
    if (activation.kind == xqWidgetActivation::mouse) {
        inWidget.position = pageToWidgetPoint(activation.position);
        inWidget.key = noWidgetKey;
        inWidget.modifiers = 0;
        inWidget.opensList = false;
    }
    widget.activate(inWidget);
}

bool XFAClientEditor::deactivate(const xqWidgetActivation& activation, bool)
{
    // Before the first activation there is no widget, and the answer is false.
    return widget_ && widget_->deactivate(activation);
}

WidgetModifiers XFAClientEditor::getModifierFlags() const
{
    WidgetModifiers flags = 0;
    if (manager_.isShiftDown())
        flags |= WidgetModifier::extend;
    // One key sets two flags, since its meaning depends on what the widget does with the press.
    // With Shift held too, extend joins them.
    if (manager_.isModifierDown())
        flags |= WidgetModifier::follow | WidgetModifier::alternate;
    if (manager_.isThirdModifierDown())
        flags |= WidgetModifier::toggle;
    return flags;
}

xqMeasurePoint XFAClientEditor::toWidgetPoint(const XFAPagePoint& at) const
{
    // The same coordinates on another page would look like a hit, so such a point is moved far
    // away from the widget.
    return at.page == manager_.getFocusPageIndex() ? pageToWidgetPoint(at.point)
                                                   : GetWidgetFarPoint();
}

bool XFAClientEditor::forward(WidgetPress press, const XFAPagePoint& at)
{
    // Puts back the former value and not false, since a press may arrive while another is being
    // handled.
    const AtEnd end([this, was = isInMouse_] { isInMouse_ = was; });
    isInMouse_ = true;
    return isActiveEditor() && widget_
        && (widget_.get()->*press)(toWidgetPoint(at), getModifierFlags());
}

bool XFAClientEditor::mouseDown(const XFAPagePoint& at, const XFALayoutNode& node)
{
    // The press that gives the field its focus is left out here. The event goes before the
    // widget's own handling, and forward asks again whether the editor is active, as the script
    // may have ended that.
    if (isActiveEditor() && node == manager_.getFocusLayoutNode() && !isActivatingPress_
        && hitTest(at))
        fireEvent(XFAActivityCode::mouseDown);
    return forward(&xqWidget::onMouseDown, at);
}

bool XFAClientEditor::mouseUp(const XFAPagePoint& at, const XFALayoutNode&)
{
    const bool result = forward(&xqWidget::onMouseUp, at);
    // The widget has had the release already and may have given up the focus, so this is asked
    // afterwards. A release outside the field fires nothing.
    if (isActiveEditor() && hitTest(at) && IsXFAKindOf(getField(), classFormField)) {
        // forward has reset the flag on its return, so it is set again for the scripts of both
        // events.
        const AtEnd end([this, was = isInMouse_] { isInMouse_ = was; });
        isInMouse_ = true;
        const XFAEventInfo event = manager_.newEvent(XFAActivityCode::mouseUp, getField());
        fireEvent(event);
        // The click is a copy of the mouseUp event under another name, and always follows it.
        XFAEventInfo click = event;
        click.name = XFAActivityCode::click;
        fireEvent(click);
    }
    return result;
}

bool XFAClientEditor::mouseDoubleClick(const XFAPagePoint& at, const XFALayoutNode& node)
{
    if (!isActiveEditor())
        return false;
    // Handled as a further press and release. The release is left out if the press wasn't taken,
    // but the double click counts as handled all the same.
    if (mouseDown(at, node))
        mouseUp(at, node);
    return true;
}

bool XFAClientEditor::mouseTripleClick(const XFAPagePoint& at, const XFALayoutNode& node)
{
    // Named with its class, so a subclass that overrides the double click doesn't change the
    // triple one.
    return XFAClientEditor::mouseDoubleClick(at, node);
}

bool XFAClientEditor::rightMouseDown(const XFAPagePoint& at, const XFALayoutNode&)
{
    // The right button goes to the widget alone; no form event is fired for it.
    return forward(&xqWidget::onRightMouseDown, at);
}

bool XFAClientEditor::rightMouseUp(const XFAPagePoint& at, const XFALayoutNode&)
{
    return forward(&xqWidget::onRightMouseUp, at);
}

bool XFAClientEditor::rightMouseDoubleClick(const XFAPagePoint& at, const XFALayoutNode& node)
{
    if (!isActiveEditor())
        return false;
    if (rightMouseDown(at, node))
        rightMouseUp(at, node);
    return true;
}

bool XFAClientEditor::rightMouseTripleClick(const XFAPagePoint& at, const XFALayoutNode& node)
{
    return XFAClientEditor::rightMouseDoubleClick(at, node);
}

void XFAClientEditor::mouseDrag(const XFAPagePoint& at)
{
    if (isActiveEditor() && widget_)
        widget_->onMouseStillDown(toWidgetPoint(at), getModifierFlags());
}

bool XFAClientEditor::mouseMove(const XFAPagePoint& at, const XFALayoutNode& node)
{
    // An active editor leaves moves to its widget and shows no link tips; those are for fields at
    // rest.
    if (isActiveEditor())
        return manager_.isEventInFocusView() && widget_
            && widget_->onMouseMove(toWidgetPoint(at), getModifierFlags());
    if (!hasLinkText(node))
        return false;
    if (const xqStyleAnchor* const link = findLink(node, at.point))
        manager_.setToolTip(formatToolTip(link->getHref()), link);
    else
        manager_.clearToolTip();
    return true;
}

bool XFAClientEditor::adjustCursor(const XFAPagePoint& at, const XFALayoutNode& node)
{
    // A made-up press asks whether a real one would be taken here, by the same tests as in
    // acceptsEvent. Nothing is activated.
    const xqWidgetActivation press{
        .kind = xqWidgetActivation::mouse, .flags = 1, .position = at.point, .key = noWidgetKey};
    if (!node || !handlesNode(node) || !isInteractive(node, press) || !hitTestNode(at.point, node))
        return false;
    setCursor();
    return true;
}

void XFAClientEditor::fireMouseEnter(const XFALayoutNode& node)
{
    // The event is for the node under the pointer, which needn't be the one with the focus.
    if (node)
        fireEvent(manager_.newEvent(XFAActivityCode::mouseEnter, node->getFormNode()));
}

void XFAClientEditor::fireMouseExit(const XFALayoutNode& node)
{
    if (node)
        fireEvent(manager_.newEvent(XFAActivityCode::mouseExit, node->getFormNode()));
}

bool XFAClientEditor::keyDown(WidgetKey key, WidgetModifiers modifiers)
{
    // While this is set, onAction of a button knows that a key caused it and fires the click.
    const AtEnd end([this, was = isInKey_] { isInKey_ = was; });
    isInKey_ = true;
    return isActiveEditor() && widget_ && widget_->onKeyDown(key, modifiers);
}

XFAEventInfo XFAClientEditor::fireEvent(const XFAEventInfo& event)
{
    const Busy busy(*this);
    // An editor that fires no events gives back the event unchanged, so callers can read the
    // result either way.
    return firesEvents() ? manager_.fireEvent(event) : event;
}

void XFAClientEditor::fireEvent(XFAActivityCode name)
{
    if (const XFANode field = getField())
        fireEvent(manager_.newEvent(name, field));
}

void XFAClientEditor::commitPending()
{
    const Busy busy(*this);
    // While the focus is still moving, the value stays pending.
    if (manager_.isFocusSettled())
        manager_.commitPendingValue();
}

bool XFAClientEditor::mayOverrideCalculation()
{
    const XFANode field = getField();
    // Without a field the answer is no, so callers needn't test for one first.
    return field && manager_.getDisplay().getForm().fields().confirmCalculateOverride(field);
}

void XFAClientEditor::onInvalidate(xqWidget& widget, const xqMeasureRect& rect, bool, bool)
{
    // The rectangle is in the widget's coordinates, and only the focus node gives it a place on
    // the page.
    if (manager_.getFocusLayoutNode())
        manager_.invalidateArea(widgetToPageRect(rect), &widget);
}

xqTextRegion* XFAClientEditor::getContentText(const XFALayoutNode& node) const
{
    // Null for a node whose box holds no content of this kind, which callers take as having no
    // text.
    auto* const box = node ? node->getBoxModel().as<XFABoxModelContentImpl>() : nullptr;
    return box ? box->getTextRegion() : nullptr;
}

bool XFAClientEditor::hasLinkText(const XFALayoutNode& node) const
{
    xqTextRegion* const text = node ? getLinkTextSource(node) : nullptr;
    return text && StreamHasAnchor(*text);
}

xqStyleAnchor* XFAClientEditor::findLink(
    const XFALayoutNode& node, const xqMeasurePoint& point) const
{
    xqTextRegion* const text = node ? getLinkTextSource(node) : nullptr;
    if (!text)
        return nullptr;
    xqMeasurePoint inText = nodePointToWidgetPoint(node, point);
    // Here the point still counts from the node's corner, while the text begins at the content's.
    // With the content at 5, 3, the point 12, 10 becomes 7, 7.
    if (getActiveArea(node) == XFAHitArea::widget)
        inText -= ComputeContentRect(node).getTopLeft();
    return FindAnchorAtPoint(*text, inText);
}

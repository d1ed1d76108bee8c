/*
 * Runs push buttons, and check boxes outside an exclusion group, while they have the focus. A key
 * press can end in onAction, which fires the click event; for the mouse that event comes from
 * mouseUp in the base class. A check box first changes the field's value, commits it and fires a
 * change event, then goes on to the button's onAction. Hovering and pressing can also swap a
 * button's caption: entering and leaving ask for a repaint, and buildStateNode lays out the copy
 * that shows the other text.
 */
#include "forms/document/xfa_form/editors/button_editors.h"

#include "forms/document/xfa_form/editors/field_editors.h"
#include "forms/document/xfa_form/mirror/value_bridge.h"
#include "forms/engine/widgets/buttons.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/nodes/form_field.h"
#include "forms/xfa/layout/box/box_model.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/queries/captions.h"
#include "forms/xfa/template/queries/widget_queries.h"

bool XFAButtonEditor::handlesNode(const XFALayoutNode& node) const
{
    return GetXFATag(GetUIWidget(node)) == XFATag::button;
}

std::unique_ptr<xqWidget> XFAButtonEditor::createWidget()
{
    return std::make_unique<xqButtonWidget>();
}

bool XFAButtonEditor::setupWidget(xqWidget& widget)
{
    using Highlight = xqButtonWidget::Highlight;
    XFANodeImpl* const element = GetUIWidget(getManager().getFocusLayoutNode());
    const auto highlight
        = element ? element->getEnum<XFAHighlight>(XFATag::highlight) : XFAHighlight::none;
    // The cast holds because createWidget makes an xqButtonWidget here. A subclass that creates
    // another widget has to replace this method too, as XFACheckEditor does.
    static_cast<xqButtonWidget&>(widget).highlight = highlight == XFAHighlight::inverted
        ? Highlight::inverted
        : highlight == XFAHighlight::push    ? Highlight::push
        : highlight == XFAHighlight::outline ? Highlight::outline
                                             : Highlight::none;
    return setUpWidgetGeometry();
}

void XFAButtonEditor::setCursor()
{
    SetXFAEditCursor();
}

void XFAButtonEditor::onAction(xqWidget&)
{
    // After a release of the mouse, mouseUp fires the click itself; firing here as well would run
    // the script twice.
    if (isInKey())
        fireEvent(XFAActivityCode::click);
}

xqString XFAButtonEditor::getValueText() const
{
    // The group goes first, so a radio button reports the choice made in its group and not its own
    // value.
    const XFANode field = getField(), group = GetRadioGroup(field);
    return group ? GetXFARawValueText(*group) : field ? GetXFARawValueText(*field) : xqString();
}

void XFAButtonEditor::fireChange(const xqString& former)
{
    const XFANode field = getField();
    if (!field)
        return;
    XFAEventInfo event = getManager().newEvent(XFAActivityCode::change, field);
    event.prevText = former;
    // The value is replaced as a whole, so the changed part and the full text are the same. It is
    // read at this point, which is why callers must set the new value first.
    event.change = event.newText = event.fullText = getValueText();
    fireEvent(event);
}

// With the border, as far as that lies outside.
void XFAButtonEditor::onInvalidate(
    xqWidget& widget, const xqMeasureRect& rect, bool erase, bool update)
{
    const XFALayoutNode& node = getManager().getFocusLayoutNode();
    if (!node)
        return;
    const XFABorderThicknesses border = GetBorderEdgeThicknesses(node->getFormNode());
    const auto& [top, right, bottom, left] = border.edges;
    XFAClientEditor::onInvalidate(widget,
        {rect.x0() - left, rect.y0() - top, rect.x1() + right, rect.y1() + bottom}, erase, update);
}

void XFAButtonEditor::redraw(const XFALayoutNode& node)
{
    // Without texts for other states the button looks the same wherever the pointer is, and a
    // repaint would be wasted.
    if (IsLayoutNodeLive(node) && GetButtonStateCaptions(node->getFormNode()))
        getManager().invalidateNode(node);
}

void XFAButtonEditor::fireMouseEnter(const XFALayoutNode& node)
{
    XFAClientEditor::fireMouseEnter(node);
    redraw(node);
}

void XFAButtonEditor::fireMouseExit(const XFALayoutNode& node)
{
    XFAClientEditor::fireMouseExit(node);
    redraw(node);
}

// A copy of the button, with the text that it shows while it is pressed or touched.
XFALayoutNode XFAButtonEditor::buildStateNode(const XFALayoutNode& node)
{
    using State = xqButtonWidget::State;
    if (!IsLayoutNodeLive(node) || !GetButtonStateCaptions(node->getFormNode()))
        return nullptr;
    State state = node == getManager().getHoverLayoutNode() ? State::hover : State::normal;
    // The widget belongs to the focus node alone, so its state counts only there. If it says
    // normal, a hover found above still stands.
    if (isActiveEditor() && node == getManager().getFocusLayoutNode())
        if (const auto* const button = dynamic_cast<const xqButtonWidget*>(getWidget());
            button && button->getState() != State::normal)
            state = button->getState();
    if (state == State::normal)
        return nullptr;
    // The text is swapped in a deep clone, so the form's own button keeps its caption.
    const XFANode copy = node->getFormNode()->clone(XFADepth::deep);
    const XFAButtonStateCaptions captions = GetButtonStateCaptions(copy);
    // A pressed button without a down text shows the rollover text. A hovering one never shows the
    // down text; if it has just that, the result is null.
    const std::optional<XFAItemText>& text
        = state == State::pressed && captions.down ? captions.down : captions.rollover;
    XFANodeImpl* const value = PeekXFAPath(copy, {XFATag::caption, XFATag::value});
    if (!text || !value)
        return nullptr;
    value->setOneOfChild(text->node->clone(XFADepth::deep).get());
    XFALayoutEnv& env = getManager().getLayout().getLayoutEnv();
    return new XFALayoutNodeImpl(*copy, CreateXFABoxModel(*copy, env, false));
}

bool XFACheckEditor::handlesNode(const XFALayoutNode& node) const
{
    // A check button within an exclusion group is left to another editor, since its value depends
    // on its neighbours.
    return GetXFATag(GetUIWidget(node)) == XFATag::checkButton
        && GetXFATag(node->getFormNode()->getParent()) != XFATag::exclGroup;
}

std::unique_ptr<xqWidget> XFACheckEditor::createWidget()
{
    return std::make_unique<xqCheckWidget>();
}

std::vector<XFAClientEditor::LivePart> XFACheckEditor::getLiveParts() const
{
    return {{.node = getManager().getFocusLayoutNode(),
        .origin = getManager().getFocusPosition(),
        .widget = getWidget(),
        .drawsBorder = true}};
}

namespace {

// Off, on and off again; with a neutral state, that comes first. What it doesn't know turns it on.
// A box may allow that state and have no value for it.
xqString nextValue(XFAFieldImpl& field, bool isThreeState)
{
    const xqString now = field.getItemValue();
    const xqString on = field.getOnValue().value_or(xqString::getEmpty());
    const xqString off = field.getOffValue().value_or(xqString::getEmpty());
    const std::optional<xqString> neutral = field.getNeutralValue();
    const auto is = [&](const xqString& value) { return now.compareNoCase(value) == 0; };
    // With on 1, off 0 and neutral 2, a three-state box goes from 1 to 0, from 0 to 2 and from 2
    // to 1. With two states, 1 and 0 just alternate. A stray 7 goes to 1 either way.
    if (is(on))
        return off;
    // A neutral value equal to the off value is passed over; otherwise the box would stay at off
    // for good.
    if (isThreeState && neutral && is(off) && !is(*neutral))
        return *neutral;
    return on;
}

}

void XFACheckEditor::onAction(xqWidget& widget)
{
    const XFANode field = getField();
    auto* const formField = castObject<XFAFormFieldImpl>(field.get());
    // If the user keeps the calculated value, nothing more happens, not even the click event.
    if (!formField || !mayOverrideCalculation())
        return;
    // A box that isn't open keeps its value, but a key still fires its click below.
    if (GetXFAEffectiveAccess(*formField) == XFAAccess::open) {
        XFANodeImpl* const element = PeekXFAChoice(field, XFATag::ui);
        const xqString next
            = nextValue(*formField, element && element->getFlag(XFATag::allowNeutral));
        // Taken before the value is set, as the change event needs both.
        const xqString former = getValueText();
        MarkXFAEntry(*formField);
        formField->setRawValue(next);
        // Committed ahead of the change event, so that its script runs after the new value has
        // been handed on.
        commitPending();
        onInvalidate(widget, widget.getRect(), false, true);
        fireChange(former);
    }
    XFAButtonEditor::onAction(widget);
}

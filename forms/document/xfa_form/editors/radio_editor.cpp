/*
 * Turns on the buttons of an exclusion group, by click or by arrow key. A click arrives in
 * onAction and an arrow in onNavigate, which first looks for the next usable button of the group.
 * Both go through select, which asks whether calculated values may be overridden, changes the
 * group and commits. The former text has to be read before that, for the change event that
 * follows.
 */
#include "forms/document/xfa_form/editors/radio_editor.h"

#include "forms/document/xfa_form/display/xfa_display.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/mirror/field_mirror.h"
#include "forms/document/xfa_form/mirror/value_bridge.h"
#include "forms/engine/widgets/buttons.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/nodes/form_excl_group.h"
#include "forms/xfa/template/fields/field.h"

bool XFARadioEditor::handlesNode(const XFALayoutNode& node) const
{
    return node && GetRadioGroup(node->getFormNode());
}

bool XFARadioEditor::acceptsEvent(const XFALayoutNode& node, const xqWidgetActivation& activation)
{
    // The comparison relies on the codes of the four arrow keys following one another, from left
    // to down.
    const bool isArrow = activation.kind == xqWidgetActivation::keyboard
        && activation.key >= WidgetKeys::left && activation.key <= WidgetKeys::down;
    return isArrow ? handlesNode(node) : XFAButtonEditor::acceptsEvent(node, activation);
}

std::unique_ptr<xqWidget> XFARadioEditor::createWidget()
{
    return std::make_unique<xqRadioWidget>();
}

std::vector<XFAClientEditor::LivePart> XFARadioEditor::getLiveParts() const
{
    return {{.node = getManager().getFocusLayoutNode(),
        .origin = getManager().getFocusPosition(),
        .widget = getWidget(),
        .drawsBorder = true}};
}

bool XFARadioEditor::mayOverrideCalculation()
{
    // The group and each member can be calculated, so all are asked, up to the first refusal. A
    // button without a group has nothing to protect here.
    const XFANode node = GetRadioGroup(getField());
    auto* const group = castObject<XFAExclGroupImpl>(node.get());
    XFAFieldMirror& fields = getManager().getDisplay().getForm().fields();
    return !group
        || (fields.confirmCalculateOverride(node)
            && std::ranges::all_of(group->getMembers(),
                [&](const XFAField& field) { return fields.confirmCalculateOverride(field); }));
}

bool XFARadioEditor::select(XFANodeImpl& button)
{
    const XFANode node = GetRadioGroup(&button);
    auto* const group = castObject<XFAFormExclGroupImpl>(node.get());
    auto* const field = castObject<XFAFieldImpl>(&button);
    // Whether the button is on already is asked first, so pressing it again brings up no question
    // about calculations.
    if (!group || group->isSelected(*field) || !mayOverrideCalculation())
        return false;
    // All members are marked as entered, not just this one, because turning it on also changes the
    // one that was on.
    for (const XFAField& member : group->getMembers())
        MarkXFAEntry(*member);
    group->select(*field);
    commitPending();
    return true;
}

void XFARadioEditor::onAction(xqWidget& widget)
{
    const XFANode field = getField();
    if (!IsXFAKindOf(field, classFormField))
        return;
    const xqString former = getValueText();
    if (GetXFAEffectiveAccess(*field) == XFAAccess::open && select(*field))
        fireChange(former);
    XFAButtonEditor::onAction(widget);
}

// The next one that the person may use.
XFALayoutNode XFARadioEditor::findNeighbour(bool forward)
{
    XFAClientManager& manager = getManager();
    const XFANode group = GetRadioGroup(getField());
    std::optional<std::size_t> place = manager.getTraversalOrder().find(getField());
    const XFALayoutNodeList& order = manager.getTraversalOrder().getNodes();
    // The walk covers the whole form's order and steps over whatever is not in the group, hidden
    // or locked. With members at 2 and 5, going forward from 2 passes 3 and 4. It ends at either
    // end of the order without wrapping round.
    while (place && (forward ? *place + 1 < order.size() : *place > 0)) {
        forward ? ++*place : --*place;
        const XFANode& node = order[*place]->getFormNode();
        if (GetRadioGroup(node) == group && GetXFAEffectivePresence(*node) == XFAPresence::visible
            && GetXFAEffectiveAccess(*node) == XFAAccess::open)
            return order[*place];
    }
    return nullptr;
}

void XFARadioEditor::onNavigate(xqWidget&, bool forward, WidgetKey key, bool selects)
{
    XFALayoutNode neighbour;
    if (IsLayoutNodeLive(getManager().getFocusLayoutNode()))
        try {
            neighbour = findNeighbour(forward);
        } catch (const xqException&) { // of a script that tells the order
        }
    if (!neighbour)
        return;
    const XFANode button = neighbour->getFormNode();
    const xqString former = getValueText();
    // This comes before the focus moves, as the question about calculations goes by the field that
    // is being edited.
    if (selects)
        select(*button);
    getManager().setFocus(neighbour, {.kind = xqWidgetActivation::keyboard, .key = key});
    fireChange(former);
    fireEvent(XFAActivityCode::click);
}

#include "forms/document/xfa_form/display/xfa_display.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/editors/client_editor.h"
#include "forms/document/xfa_form/editors/client_manager.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/engine/base/at_end.h"
#include "forms/fields/support/edit_keys.h"
#include "forms/host/preferences/forms_preferences.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/layout_queries.h"
#include "forms/xfa/layout/nodes/hits.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "forms/xfa/layout/traversal/traversal_order.h"
#include "forms/xfa/template/barcodes/barcode_resolver.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/queries/captions.h"
#include "forms/xfa/template/queries/display_state.h"
#include "forms/xfa/template/queries/widget_queries.h"

namespace {

constexpr xqWidgetActivation byTab(WidgetModifiers modifiers)
{
    return {.kind = xqWidgetActivation::keyboard, .key = WidgetKeys::tab, .modifiers = modifiers};
}

bool isShownOnScreen(const XFANode& node)
{
    return GetXFAEffectivePresence(*node) == XFAPresence::visible
        && GetInheritedPrintRelevance(node) != XFAPrintRelevance::printedOnly;
}

bool isOpenOnScreen(const XFALayoutNode& node)
{
    return IsLayoutNodeLive(node) && isShownOnScreen(node->getFormNode())
        && GetXFAEffectiveAccess(*node->getFormNode()) == XFAAccess::open;
}

bool takesFocus(const XFANode& node)
{
    const XFAAccess access = GetXFAEffectiveAccess(*node);
    return isShownOnScreen(node) && access != XFAAccess::protected_
        && access != XFAAccess::nonInteractive;
}

bool canBeHit(const XFANode& node)
{
    return (IsXFAKindOf(node, classFormField) || GetXFATag(node) == XFATag::draw)
        && isShownOnScreen(node);
}

}

XFALayoutNode XFAClientManager::hitTest(const XFAPagePoint& at) const
{
    XFALayoutHitTest test;
    for (const xqAtom group :
        {"contentArea"_xa, "pageArea"_xa, "subform"_xa, "exclGroup"_xa, "area"_xa})
        test.setClassFilter(group, false);
    if (at.page >= layout_.getPageCount() || !layout_.findNodesAtPoint(at.page, at.point, test))
        return nullptr;
    const bool isOnFocus = std::ranges::any_of(
        test.hits(), [&](const auto& hit) { return focus_.node && hit.node == focus_.node; });
    if (isOnFocus && canBeHit(focus_.node->getFormNode()))
        return focus_.node;
    XFALayoutNode draw;
    for (auto hit = test.hits().rbegin(); hit != test.hits().rend(); ++hit) {
        const XFANode& node = hit->node->getFormNode();
        if (!canBeHit(node))
            continue;
        if (GetXFATag(node) != XFATag::draw)
            return hit->node;
        if (!draw)
            draw = hit->node;
    }
    return draw;
}

bool XFAClientManager::press(
    const XFAPagePoint& at, EditorEvent event, bool isPrimary, bool isSingle)
{
    const XFALayoutNode node = hitTest(at);
    if (activeEditor_) {
        if (isSingle && !hasLiveFocus())
            return false;
        if ((activeEditor_->*event)(at, node))
            return true;
    }
    setFocus(node,
        {.kind = xqWidgetActivation::mouse,
            .flags = isPrimary ? isSingle ? 1U : 2U : 0U,
            .position = at.point,
            .key = noWidgetKey});
    if (activeEditor_) {
        const XFAClientEditor::ActivatingPress scope(*activeEditor_, isPrimary && isSingle);
        if ((activeEditor_->*event)(at, focus_.node))
            return true;
    }
    // Where the scripts of the field that was left have taken the other one away, Tab goes on from
    // the field that was left.
    if (isSingle && !activeEditor_ && (!node || isOpenOnScreen(node)))
        clearFocus(false);
    return false;
}

bool XFAClientManager::mouseDown(const XFAPagePoint& at)
{
    return press(at, &XFAClientEditor::mouseDown, true, true);
}

bool XFAClientManager::mouseDoubleClick(const XFAPagePoint& at)
{
    return press(at, &XFAClientEditor::mouseDoubleClick, true, false);
}

bool XFAClientManager::mouseTripleClick(const XFAPagePoint& at)
{
    return press(at, &XFAClientEditor::mouseTripleClick, true, false);
}

bool XFAClientManager::rightMouseDown(const XFAPagePoint& at)
{
    return press(at, &XFAClientEditor::rightMouseDown, false, true);
}

bool XFAClientManager::rightMouseDoubleClick(const XFAPagePoint& at)
{
    return press(at, &XFAClientEditor::rightMouseDoubleClick, false, false);
}

bool XFAClientManager::rightMouseTripleClick(const XFAPagePoint& at)
{
    return press(at, &XFAClientEditor::rightMouseTripleClick, false, false);
}

void XFAClientManager::mouseDrag(const XFAPagePoint& at)
{
    if (activeEditor_ && hasLiveFocus())
        activeEditor_->mouseDrag(at);
}

bool XFAClientManager::mouseUp(const XFAPagePoint& at)
{
    const XFALayoutNode node = hitTest(at);
    if (activeEditor_) {
        if (!hasLiveFocus())
            return false;
        if (activeEditor_->mouseUp(at, node))
            return true;
    }
    if (!node)
        return true;
    XFAClientEditor* const editor = activeEditor_ ? nullptr : findEditorForNode(node);
    if (editor)
        editor->mouseUp(at, node);
    return editor;
}

bool XFAClientManager::rightMouseUp(const XFAPagePoint& at)
{
    const XFALayoutNode node = hitTest(at);
    if (activeEditor_) {
        if (!hasLiveFocus())
            return false;
        activeEditor_->rightMouseUp(at, node);
        if (activeEditor_)
            return true;
    }
    XFAClientEditor* const editor = findEditorForNode(node);
    if (editor)
        editor->rightMouseUp(at, node);
    return editor;
}

bool XFAClientManager::contextClick(const XFAPagePoint& at)
{
    const XFALayoutNode node = hitTest(at);
    if (activeEditor_) {
        if (!hasLiveFocus())
            return false;
        if (activeEditor_->contextClick(at, node))
            return true;
    }
    return std::ranges::any_of(editors_, [&](const auto& editor) {
        return editor->handlesNode(node) && editor->contextClick(at, node);
    });
}

bool XFAClientManager::adjustCursor(const XFAPagePoint& at)
{
    const XFALayoutNode node = hitTest(at);
    if (activeEditor_) {
        if (!hasLiveFocus())
            return false;
        if (activeEditor_->adjustCursor(at, node))
            return true;
    }
    return std::ranges::any_of(
        editors_, [&](const auto& editor) { return editor->adjustCursor(at, node); });
}

void XFAClientManager::mouseMove(const XFAPagePoint& at)
{
    const XFALayoutNode node = hitTest(at);
    if (activeEditor_ && isEventInFocusView()
        && (!hasLiveFocus() || activeEditor_->mouseMove(at, node)))
        return;
    updateHover(node);
    if (IsLayoutNodeLive(node))
        std::ranges::any_of(editors_, [&](const auto& editor) {
            return editor->handlesNode(node) && editor->mouseMove(at, node);
        });
    if (!IsLayoutNodeLive(hover_.node))
        return;
    const XFALayoutNode hovered = hover_.node;
    const bool isInside = HitTestLayoutNode(at.point, hovered, XFAHitArea::widget);
    if (std::exchange(isInsideHover_, isInside) != isInside)
        isInside ? highlight(hovered) : endHighlight();
}

void XFAClientManager::updateHover(const XFALayoutNode& node)
{
    if (node == hover_.node)
        return;
    leaveHover();
    if (!IsLayoutNodeLive(node) || GetXFAEffectiveAccess(*node->getFormNode()) != XFAAccess::open)
        return;
    hover_ = placeOf(node);
    isInsideHover_ = false;
    if (toolTip_.isEmpty() && !toolTipSource_)
        showHoverToolTip();
    if (XFAClientEditor* const editor = findEditorForNode(node))
        editor->fireMouseEnter(node);
}

void XFAClientManager::leaveHover()
{
    if (!hover_.node)
        return;
    const XFALayoutNode left = std::exchange(hover_, {}).node;
    if (std::exchange(isInsideHover_, false))
        endHighlight();
    hideToolTip();
    toolTip_ = {};
    toolTipSource_ = nullptr;
    if (XFAClientEditor* const editor = IsLayoutNodeLive(left) ? findEditorForNode(left) : nullptr)
        editor->fireMouseExit(left);
}

bool XFAClientManager::canBeHighlighted(const XFALayoutNode& node) const
{
    const XFAClientEditor* const editor = IsLayoutNodeLive(node) && node != getFocusLayoutNode()
        ? findEditorForNode(node)
        : nullptr;
    return editor && IsFormFieldLayoutNode(node) && !IsButtonField(node->getFormNode())
        && editor->isInteractive(node, activationByProgram)
        && GetFormsBoolPreference(FormsPreference::RuntimeHighlight);
}

void XFAClientManager::highlight(const XFALayoutNode& node)
{
    if (canBeHighlighted(node))
        highlighted_ = node;
    invalidateNode(highlighted_);
}

void XFAClientManager::endHighlight()
{
    invalidateNode(highlighted_);
    highlighted_ = nullptr;
}

void XFAClientManager::showHoverToolTip()
{
    const XFANode assist = PeekXFAPath(hover_.node->getFormNode(), {XFATag::assist});
    const std::optional<xqString> text = GetAssistText(assist, XFATag::toolTip);
    if (text && !text->isEmpty())
        showToolTip(*text);
}

bool XFAClientManager::keyDown(WidgetKey key, WidgetModifiers modifiers)
{
    display_.followLayout();
    if (key == WidgetKeys::escape && PeluView.isEscapeReserved())
        return false;
    if (activeEditor_ && !hasLiveFocus())
        return false;
    if (activeEditor_ && activeEditor_->offerKeyToChoices(key, modifiers))
        return true;
    switch (key) {
    case WidgetKeys::enter:
    case WidgetKeys::returnKey:
        if (!activeEditor_ && lastFocus_.node)
            return enterLastFocus(key);
        break;
    case WidgetKeys::up:
    case WidgetKeys::down:
        // The field gets the arrow, too.
        if (!activeEditor_ && lastFocus_.node && !enterLastFocus(key))
            return false;
        break;
    case WidgetKeys::tab:
        if (!(modifiers & WidgetModifier::alternate))
            return handleTab(modifiers);
        break;
    case WidgetKeys::escape:
        if (!activeEditor_)
            return false;
        deactivateEditor({.kind = xqWidgetActivation::keyboard, .key = key}, false, false);
        return true;
    }
    if (!activeEditor_ && BeginsEdit(key, static_cast<std::int16_t>(modifiers))) {
        revalidateLastFocus();
        const XFAClientEditor* const editor = findEditorForNode(lastFocus_.node);
        if (editor && editor->isEnteredByTyping() && enterLastFocus(WidgetKeys::returnKey)
            && activeEditor_)
            activeEditor_->goBehindText();
    }
    if (!activeEditor_ && !lastFocus_.node)
        return false;
    // The key ends here. Who types a text into a check box, say, hears that it went nowhere.
    const bool isLetter = key > WidgetKeys::space && key != WidgetKeys::forwardDelete;
    if (!(activeEditor_ && activeEditor_->keyDown(key, modifiers)) && isLetter)
        PeluView.beep(0);
    return true;
}

bool XFAClientManager::enterLastFocus(WidgetKey key)
{
    revalidateLastFocus();
    return lastFocus_.node
        && setFocus(lastFocus_.node, {.kind = xqWidgetActivation::keyboard, .key = key});
}

bool XFAClientManager::handleTab(WidgetModifiers modifiers)
{
    const xqWidgetActivation activation = byTab(modifiers);
    XFANode start;
    if (activeEditor_) {
        if (activeEditor_->keyDown(WidgetKeys::tab, modifiers))
            return true;
        if (!activeEditor_ || !hasLiveFocus()) // a script of that key has left the field
            return true;
        if (XFAClientEditor* const other = findOtherArea(focus_.node, activeEditor_, activation)) {
            const AtEnd end([this] { preferredEditor_ = nullptr; });
            preferredEditor_ = other;
            return setFocus(focus_.node, activation);
        }
        start = getFocusFormNode();
    } else {
        revalidateLastFocus();
        if (lastFocus_.node)
            start = lastFocus_.node->getFormNode();
    }
    const bool forward = !(modifiers & WidgetModifier::extend);
    XFALayoutNode stop = findNextTabStop(start, forward);
    if (activeEditor_ && stop && stop != focus_.node) {
        const std::optional<XFALayoutNode> found = leaveForTabStop(stop, activation);
        if (!found)
            return false;
        stop = *found;
    }
    return setFocus(stop, activation) && stop;
}

// The next stop once the scripts of the field that is left have run: they show, hide, lock, add and
// remove others, and perhaps itself. Nothing when that field keeps the focus.
std::optional<XFALayoutNode> XFAClientManager::leaveForTabStop(
    const XFALayoutNode& stop, const xqWidgetActivation& activation)
{
    const bool forward = !(activation.modifiers & WidgetModifier::extend);
    const Place left = focus_, next = placeOf(stop);
    const XFALayoutNodeList order = order_.getNodes();
    const std::optional<std::size_t> from = order_.find(left.node->getFormNode());
    if (!deactivateEditor(activation, true, false))
        return std::nullopt;
    if (pendingFocus_ || hasEnded_)
        return stop;
    display_.getForm().rendering().rerender();

    const auto isThere
        = [this](const XFALayoutNode& node) { return node && order_.find(node->getFormNode()); };
    XFALayoutNode start = findAgain(left);
    // Without it, the way goes on from the nearest one behind it that is still there.
    for (std::size_t step = 1; from && !isThere(start) && step < order.size(); ++step) {
        const std::size_t place = *from + (forward ? step : order.size() - step);
        const XFALayoutNode& node = order[place % order.size()];
        start = node == stop ? findAgain(next) : node;
        if (isThere(start) && isTabStop(start, nullptr))
            return start;
    }
    return isThere(start) ? findNextTabStop(start->getFormNode(), forward) : nullptr;
}

// Once around, where the form lets Tab go on at its other end. The field that it starts from is
// given only when nothing else is left.
XFALayoutNode XFAClientManager::findNextTabStop(const XFANode& start, bool forward)
{
    const XFALayoutNodeList* order = nullptr;
    std::optional<std::size_t> from;
    std::optional<std::size_t> gap; // where somebody stood whose field has gone
    try {
        order = &order_.getNodes();
        from = order_.find(start);
        gap = from ? std::nullopt : order_.findKeptPlace();
    } catch (const xqException&) { // of a script that tells the order
        return nullptr;
    }
    const std::size_t count = order->size();
    const XFANode startGroup = GetRadioGroup(start);
    // How many stops there are before the end, and how many when the order starts anew.
    const std::size_t ahead = from ? (forward ? count - *from - 1 : *from)
        : gap                      ? (forward ? count - *gap : *gap)
                                   : count;
    const std::size_t total = canWrapTabOrder() ? ahead + count : ahead;
    for (std::size_t step = 0; step < total; ++step) {
        const std::size_t fromEdge = step < ahead ? count - ahead + step : step - ahead;
        const XFALayoutNode& node = (*order)[forward ? fromEdge : count - 1 - fromEdge];
        if (node->getFormNode() == start || isTabStop(node, startGroup))
            return node;
    }
    return nullptr;
}

bool XFAClientManager::canWrapTabOrder() const
{
    const ViewDoc view = PeluView.findViewDoc(display_.getForm().getDocument());
    return !view || !PeluView.isViewDocExternal(view);
}

bool XFAClientManager::isTabStop(const XFALayoutNode& node, const XFANode& startGroup)
{
    const XFANode& field = node->getFormNode();
    if (!takesFocus(field))
        return false;
    if (GetXFATag(field) == XFATag::draw)
        return defaultEditor_ && defaultEditor_->handlesNode(node)
            && defaultEditor_->acceptsEvent(node, byTab(0));

    XFANodeImpl* const widget = PeekXFAChoice(field, XFATag::ui);
    if (GetXFATag(widget) == XFATag::signature && !IsExportableSignatureField(node))
        return false;
    if (GetXFATag(widget) == XFATag::barcode && barcodeResolver
        && barcodeResolver->isNonLinearType(widget->getText(XFATag::type)))
        return false; // nobody can type into it

    // A group is one stop: its button that is on, or the first that takes the focus.
    const XFANode group = GetRadioGroup(field);
    if (!group)
        return true;
    if (group == startGroup)
        return false;
    XFAFieldImpl* const selected = castObject<XFAExclGroupImpl>(group.get())->getSelectedMember();
    return !selected || selected == field.get() || !takesFocus(selected);
}

// A field may have one editor for its caption and one for the rest. Tab goes through both, the
// caption first.
XFAClientEditor* XFAClientManager::findOtherArea(const XFALayoutNode& node,
    const XFAClientEditor* current, const xqWidgetActivation& activation) const
{
    if (activation.kind != xqWidgetActivation::keyboard || activation.key != WidgetKeys::tab
        || !IsFormFieldLayoutNode(node))
        return nullptr;
    const bool forward = !(activation.modifiers & WidgetModifier::extend);
    XFAHitArea wanted = forward ? XFAHitArea::caption : XFAHitArea::widget;
    if (current) {
        if (current->getActiveArea(node) != wanted)
            return nullptr;
        wanted = forward ? XFAHitArea::widget : XFAHitArea::caption;
    }
    for (const auto& editor : editors_)
        if (editor.get() != current && editor->handlesNode(node)
            && editor->getActiveArea(node) == wanted)
            return editor->acceptsEvent(node, activation) ? editor.get() : nullptr;
    return nullptr;
}

/*
 * Moves the keyboard focus between the fields of a laid-out form and hands each edit to one editor
 * from a registered set. setFocus ends the running edit through deactivateEditor, looks for its
 * target again in case scripts have rebuilt the layout, and starts the next edit through
 * activateEditor. Requests that come at a bad moment wait in pendingFocus_ for an idle procedure.
 * The focus is kept as a Place, so that onRelayout can find the field again after a new layout or
 * merge. Once endForGood has run, no edit starts any more.
 */
#include "forms/document/xfa_form/editors/client_manager.h"

#include "forms/document/xfa_form/display/xfa_display.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/editors/client_editor.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/engine/base/at_end.h"
#include "forms/engine/widgets/combo_widget.h"
#include "forms/fields/above/workflow.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/form_field.h"
#include "forms/xfa/layout/layout_queries.h"
#include "forms/xfa/layout/pass/form_layout.h"
#include "forms/xfa/layout/traversal/traversal_order.h"
#include "forms/xfa/template/queries/display_state.h"

namespace {

// Enter, Return and the arrows lead back to a field that was left so.
bool isRemembering(const xqWidgetActivation& activation)
{
    // Tells clearFocus what to keep when an edit ends: after a click, Return or Escape the field
    // stays in lastFocus_ and remains the form's focus field, while Tab forgets both.
    switch (activation.kind) {
    case xqWidgetActivation::none:
    case xqWidgetActivation::mouse:
        return true;
    case xqWidgetActivation::keyboard:
        return activation.key == WidgetKeys::enter || activation.key == WidgetKeys::returnKey
            || activation.key == WidgetKeys::escape;
    default:
        return false;
    }
}

std::int32_t commitKeyOf(const xqWidgetActivation& activation)
{
    // The order gives the numbers that the exit event carries as commitKey: 0 for none, 1 for the
    // pointer, 2 for Enter or Return, 3 for Tab. Escape falls through to 0.
    enum { none, pointer, enter, tab };
    if (activation.kind == xqWidgetActivation::mouse)
        return pointer;
    if (activation.kind != xqWidgetActivation::keyboard)
        return none;
    return activation.key == WidgetKeys::tab                                             ? tab
        : activation.key == WidgetKeys::enter || activation.key == WidgetKeys::returnKey ? enter
                                                                                         : none;
}

xqString rawValueOf(const XFANode& node)
{
    XFAFieldImpl* const field = AsXFAField(node);
    return field ? field->getRawValueText() : xqString();
}

}

// Null unless both hold: the field's ui is a check button, and its direct parent is an exclusion
// group. A lone check box gives null, and so does a text field inside a group.
XFANode GetRadioGroup(const XFANode& node)
{
    if (!IsXFAKindOf(node, classFormField)
        || GetXFATag(PeekXFAChoice(node, XFATag::ui)) != XFATag::checkButton)
        return nullptr;
    XFANodeImpl* parent = node->getParent();
    return IsXFAKindOf(parent, classExclGroup) ? parent : nullptr;
}

XFAClientManager::XFAClientManager(piXFADisplay& display)
    : display_(display)
    , layout_(display.getLayout())
    , order_(*display.getForm().rendering().getTraversalOrder())
{
}

XFAClientManager::~XFAClientManager()
{
    endForGood();
    // Both idle procedures carry this manager as a bare pointer, so neither may stay registered
    // beyond it.
    PeluView.unregisterIdleProc(hostCallback<applyPendingFocus>(), this);
    PeluView.unregisterIdleProc(hostCallback<releaseFocus>(), this);
    focus_ = {}; // what the editors put away now is drawn nowhere any more
    // Editors refer back to the manager, so they go while it is still whole, the last one added
    // first.
    while (!editors_.empty())
        editors_.pop_back();
}

void XFAClientManager::addEditor(std::unique_ptr<XFAClientEditor> editor, bool isDefault)
{
    if (isDefault)
        defaultEditor_ = editor.get();
    editors_.push_back(std::move(editor));
}

// The first editor that handles the node wins here, whereas chooseEditor takes the last one that
// accepts the event. The order of addEditor calls matters to both.
XFAClientEditor* XFAClientManager::findEditorForNode(const XFALayoutNode& node) const
{
    for (const auto& editor : editors_)
        if (editor->handlesNode(node))
            return editor.get();
    return nullptr;
}

bool XFAClientManager::isActiveEditorBusy() const
{
    return activeEditor_ && activeEditor_->isBusy();
}

// The widget belongs to the editor for this kind of field, which may be editing another field just
// now, or none.
const xqWidget* XFAClientManager::findWidget(XFALayoutNodeImpl& node) const
{
    const XFAClientEditor* const editor = findEditorForNode(&node);
    return editor ? editor->getWidget() : nullptr;
}

bool XFAClientManager::isNavigatingList() const
{
    return activeEditor_ && activeEditor_->isNavigatingList();
}

XFAFormModelImpl* XFAClientManager::getFormModel() const
{
    return GetXFAFormModel(display_.getForm().getAppModel());
}

// Expression and root are noted while the node is still in place, because findAgain can't ask a
// replaced node for them.
auto XFAClientManager::placeOf(const XFALayoutNode& node) const -> Place
{
    if (!node)
        return {};
    XFAFormModelImpl* const form = getFormModel();
    return {node, node->getFormNode()->getSOMExpression(), form ? form->getFormRoot() : nullptr};
}

XFALayoutNode XFAClientManager::findAgain(const Place& place) const
{
    // Rows may have come or gone above it, so that its expression is another's now. It tells of
    // itself only in the form of a new merge.
    if (place.node && IsNodeInModel(place.node->getFormNode()))
        return FindLayoutNode(layout_, place.node->getFormNode());
    // With the root unchanged there was no merge, and the field itself is gone. If row[2] was
    // deleted, that expression may now name the former row[3], so the answer is null; only under
    // another root is the expression looked up.
    XFAFormModelImpl* const form = getFormModel();
    if (!form || form->getFormRoot() == place.root.get())
        return nullptr;
    return FindLayoutNodeBySOM(layout_, getFormModel(), place.expression);
}

XFANode XFAClientManager::getFocusFormNode() const
{
    return focus_.node ? focus_.node->getFormNode() : nullptr;
}

XFALayoutNode XFAClientManager::getLastFocusLayoutNode()
{
    revalidateLastFocus();
    return lastFocus_.node;
}

bool XFAClientManager::hasLiveFocus() const
{
    return IsLayoutNodeLive(focus_.node);
}

// False means that the running edit would not end or the new one could not start. True doesn't
// promise an active editor: the target may have vanished, or another focus may be pending.
bool XFAClientManager::setFocus(XFALayoutNode node, const xqWidgetActivation& activation)
{
    if (node == focus_.node) {
        if (!node && lastFocus_.node && !isRemembering(activation))
            clearFocus(false);
        // A click on the field that already has the focus goes on below, and so ends its edit and
        // starts it again; so does any activation while an editor is preferred.
        if (activation.kind != xqWidgetActivation::mouse && !preferredEditor_) {
            openList(activation);
            return true;
        }
    }
    // Must be taken before the old edit ends, since its commit and exit scripts may replace the
    // node.
    const Place next = placeOf(node);
    if (activeEditor_ && !deactivateEditor(activation, true, false))
        return false;
    // A script of the ending edit may have asked for a focus of its own; that wish goes before
    // this target, and applyPendingFocus carries it out.
    if (pendingFocus_) {
        openList(activation);
        return true;
    }
    if (!IsLayoutNodeLive(node)) // also when the scripts of "exit" had the form laid out anew
        node = findAgain(next);
    if (!node)
        return true;
    if (activation.kind == xqWidgetActivation::keyboard
        || activation.kind == xqWidgetActivation::other)
        scrollIntoView(node);
    return activateEditor(node, activation);
}

// Takes up the edit of the remembered field again without mouseDown or enter events, as isGoingOn_
// holds them back. The value noted at the end lets deactivateEditor see whether anything has
// changed since.
bool XFAClientManager::goOn()
{
    const XFALayoutNode node = getLastFocusLayoutNode();
    const AtEnd end([this] { isGoingOn_ = false; });
    isGoingOn_ = true;
    if (focus_.node || !node || !setFocus(node, {}) || !activeEditor_)
        return false;
    heardValue_ = rawValueOf(getFocusFormNode());
    return true;
}

// Goes to the accessibility tagger alone, so no script runs. Needs an active editor, which is used
// without a test.
void XFAClientManager::tellEdit(const xqString& shown)
{
    XFAEventInfo event = newEvent(XFAActivityCode::change, getFocusFormNode());
    event.prevText = event.newText = event.fullText = event.change = shown;
    piXFAAccessibilityTagger* const tagger = display_.getAccessibilityTagger();
    ReportXFAFieldEvent(tagger, *this, XFAActivity::change, event);
    const auto* const combo = dynamic_cast<const xqComboWidget*>(activeEditor_->getWidget());
    if (combo && combo->isListOpen())
        ReportXFAFieldEvent(tagger, *this, XFAActivity::postOpen, event);
}

bool XFAClientManager::setFocusToFormNode(XFANode node, const xqWidgetActivation& activation)
{
    // A group is stood for by the first item in its node list.
    if (GetXFATag(node) == XFATag::exclGroup) {
        const xqRef<XFATreeListImpl> members = node->getNodes();
        node = members->getLength() > 0 ? castObject<XFANodeImpl>(members->getItem(0)) : nullptr;
    }
    const XFALayoutNode place = FindLayoutNode(layout_, node);
    return place && setFocus(place, activation);
}

bool XFAClientManager::requestFocus(const XFANode& node, bool opensList)
{
    if (!node)
        return false;
    const XFALayoutNode place = FindLayoutNode(getLayout(), node);
    // The focus is set at once only if nothing else is pending, the field's layout is live and
    // clean, no field has the focus and no edit is just ending. In all other cases it waits for
    // idle time. True means the wish was taken up, not that the field got the focus.
    if (!pendingFocus_ && IsLayoutNodeLive(place) && !place->isDirty(false) && !getFocusLayoutNode()
        && !isDeactivating()) {
        xqWidgetActivation request = activationByRequest;
        request.opensList = opensList;
        setFocusToFormNode(node, request);
        return true;
    }
    // Two wishes in a row, A and then B, share one idle procedure, and only B gets the focus.
    const bool isScheduled = pendingFocus_ != nullptr;
    pendingFocus_ = node; // the last wish counts
    opensPendingList_ = opensList;
    if (!isScheduled)
        PeluView.registerIdleProc(hostCallback<applyPendingFocus>(), this, 1);
    return true;
}

// Holds back what is typed while a focus is still on its way, so that applyPendingFocus can give
// it to the new field. False leaves the key to the caller, also when the pending field is the one
// already focused.
bool XFAClientManager::passKeyOn(char16_t key)
{
    if (!pendingFocus_ || pendingFocus_ == getFocusFormNode())
        return false;
    passedKeys_ += key;
    return true;
}

void XFAClientManager::applyPendingFocus(void* self)
{
    auto& manager = *static_cast<XFAClientManager*>(self);
    const std::shared_ptr<piXFADisplay> held = manager.display_.shared_from_this();
    PeluView.unregisterIdleProc(hostCallback<applyPendingFocus>(), self);
    xqWidgetActivation request = activationByRequest;
    request.opensList = manager.opensPendingList_;
    const XFAClientEditor* const editor = manager.getActiveEditor();
    // A busy editor isn't interrupted: the wish and the held keys stay as they are, and the
    // procedure is registered for another try.
    if (editor && !editor->isIdle(request, true)) {
        PeluView.registerIdleProc(hostCallback<applyPendingFocus>(), self, 2);
        return;
    }
    const std::u16string keys = std::exchange(manager.passedKeys_, {});
    // Has to be emptied before the call, because setFocus stops early while pendingFocus_ is set.
    // A script may also make a new wish meanwhile, which then isn't overwritten.
    if (const XFANode node = std::exchange(manager.pendingFocus_, nullptr))
        tryHost([&] {
            try {
                manager.setFocusToFormNode(node, request);
            } catch (const xqException&) {
            }
        });
    // The view is looked up anew for each key, as the one before may have closed it.
    for (const char16_t key : keys) // whose scripts may close the document
        if (const ViewDoc view
            = manager.hasEnded_ ? nullptr : PeluView.findViewDoc(held->getForm().getDocument()))
            PeluView.handleKeyDown(PeluView.getPageView(view), key, 0, 0);
}

void XFAClientManager::openList(const xqWidgetActivation& activation)
{
    xqWidget* const widget = activeEditor_ ? activeEditor_->getWidget() : nullptr;
    auto* const combo = dynamic_cast<xqComboWidget*>(widget);
    if (activation.opensList && combo && !combo->isListOpen())
        combo->openList(activation);
}

XFAClientEditor* XFAClientManager::chooseEditor(
    const XFALayoutNode& node, const xqWidgetActivation& activation)
{
    if (preferredEditor_ && preferredEditor_->acceptsEvent(node, activation))
        return preferredEditor_;
    if (!preferredEditor_)
        if (XFAClientEditor* const editor = findOtherArea(node, nullptr, activation))
            return editor;
    XFAClientEditor* last = nullptr;
    // There is no early end to the loop: if the first and third editors accept, the third gets the
    // field, so editors added later override earlier ones.
    for (const auto& editor : editors_)
        if (editor->acceptsEvent(node, activation))
            last = editor.get();
    return last;
}

bool XFAClientManager::activateEditor(XFALayoutNode node, xqWidgetActivation activation)
{
    // An edit that still runs must be ended by the caller first, as setFocus does.
    if (activeEditor_ || hasEnded_ || !IsLayoutNodeLive(node))
        return false;
    focusPosition_ = node->getAbsolutePosition();
    XFAClientEditor* editor = chooseEditor(node, activation);
    if (!editor)
        return false;
    // The focus is set before the events, so their scripts already find this field as the form's
    // focus field. activeEditor_ stays null until the widget has been activated.
    setFocusNode(node);
    const XFANode field = node->getFormNode();
    if (editor->firesEvents() && !isGoingOn_) {
        XFAEventInfo event = newEvent(XFAActivityCode::mouseDown, field);
        event.reenter = isFocusPreset_;
        if (activation.kind == xqWidgetActivation::mouse)
            fireEvent(event);
        event.name = XFAActivityCode::enter;
        fireEvent(event);
    }

    if (!hasLiveFocus()) {
        // The scripts had the form laid out anew, and may have led the focus elsewhere.
        XFAFormModelImpl* const form = getFormModel();
        // A field that the scripts have made the model's focus field goes before the one first
        // asked for; only without one is the old place searched for.
        XFANodeImpl* const chosen = form ? form->getFocusField() : nullptr;
        node = chosen ? FindLayoutNode(layout_, chosen) : findAgain(focus_);
        if (IsLayoutNodeLive(node)) {
            setFocusNode(node);
            focusPosition_ = node->getAbsolutePosition();
            if (node->getFormNode() != field || !editor->handlesNode(node)) {
                activation = activationByRequest; // the press lay on the other one
                editor = chooseEditor(node, activation);
            }
        } else {
            editor = nullptr;
        }
    }
    activation.context = getFocusWidgetHandle();
    bool isActivated = false;
    {
        // Also runs when activate throws, so that no focus stays behind without an editor.
        const AtEnd end([&] {
            if (!isActivated) // by whatever it has failed
                clearFocus(false);
        });
        isActivated = editor && !hasEnded_ && editor->activate(node, activation);
    }
    if (isActivated) {
        activeEditor_ = editor;
        display_.registerWindowEvents();
        if (const ViewDoc view = PeluView.findViewDoc(display_.getForm().getDocument()))
            NoteFieldFocus(view);
    }
    return isActivated;
}

bool XFAClientManager::deactivateEditor(
    const xqWidgetActivation& activation, bool commits, bool isForced)
{
    if (isDeactivating_ || !activeEditor_)
        return false;
    // Stands after the test above, so that a nested call, which is refused there, can't reset the
    // flag of the outer one.
    const AtEnd end([this] { isDeactivating_ = false; });
    isDeactivating_ = true;
    XFAClientEditor& editor = *activeEditor_;
    // A forced end doesn't ask whether the editor is idle.
    if (!isForced && !editor.isIdle(activation, commits))
        return false;
    display_.unregisterWindowEvents();
    const bool firesEvents = editor.firesEvents();
    const XFANode edited = getFocusFormNode();
    // A field that has left the form model gets no commit, though its edit still ends.
    if (!editor.deactivate(activation, commits && edited && IsNodeInModel(edited.get())))
        return false;

    // Read again, because the commit may have caused a new layout that moved or dropped the focus.
    const XFANode left = getFocusFormNode();
    const std::optional<xqString> heard = std::exchange(heardValue_, std::nullopt);
    // Cleared before the exit event, so its scripts find no active editor, while isDeactivating_
    // still makes requestFocus put off their wishes.
    activeEditor_ = nullptr;
    clearFocus(isRemembering(activation));
    if (!focus_.node)
        display_.focusPageView = nullptr;
    if (left && !commits && activation.key == WidgetKeys::escape)
        droppedEdit_.takeBack(display_.getForm(), left);
    droppedEdit_.forget();
    if (left && firesEvents) {
        XFAEventInfo event = newEvent(XFAActivityCode::exit, left);
        event.commitKey = commits ? commitKeyOf(activation) : 0;
        // After goOn, an edit that leaves the raw value as it was fires no exit scripts: with "5"
        // noted and "5" still there, only the tagger hears of it. The note is used up by the
        // exchange above, so it counts for one edit.
        if (!heard || *heard != rawValueOf(left))
            fireEvent(event);
        else if (!hasEnded_) // who can't see hears it all the same
            ReportXFAFieldEvent(display_.getAccessibilityTagger(), *this, XFAActivity::exit, event);
    }
    return true;
}

bool XFAClientManager::commitAndDeactivate(const xqWidgetActivation& activation)
{
    return deactivateEditor(activation, true, false);
}

// What hasn't been committed is given up.
void XFAClientManager::forceDeactivate()
{
    deactivateEditor(activationByProgram, false, true);
}

void XFAClientManager::endForGood()
{
    // The flag is set before the edit is forced to end, so that no script of that end can start
    // another one. Later calls, such as the destructor's, do nothing.
    if (std::exchange(hasEnded_, true))
        return;
    isFocusSettled_ = false;
    pendingFocus_ = nullptr;
    forceDeactivate();
    hover_ = lastFocus_ = {};
}

void XFAClientManager::setFocusNode(const XFALayoutNode& node)
{
    if (node == highlighted_) // what is edited needs no frame
        endHighlight();
    focus_ = placeOf(node);
    focusPageIndex_ = layout_.getPageIndex(*node).value_or(focusPageIndex_);
    const XFANode& field = node->getFormNode();
    order_.keepPlace(field);
    isFocusPreset_ = false;
    if (XFAFormModelImpl* const form = XFAFormModelImpl::of(field.get())) {
        auto* const formField = castObject<XFAFormFieldImpl>(field.get());
        // Must be asked before setFocusField, after which it would hold for each field. It is true
        // on return to a field left with Return, and becomes the enter event's reenter; after Tab
        // it is false, since clearFocus has emptied the model's focus field.
        isFocusPreset_ = formField && form->getFocusField() == formField;
        formField ? form->setFocusField(formField) : form->clearFocusField();
    }
    lastFocus_ = {};
    display_.focusPageView = display_.getPageView();
}

void XFAClientManager::clearFocus(bool isRemembered)
{
    if (!isRemembered && focus_.node)
        if (XFAFormModelImpl* const form = XFAFormModelImpl::of(focus_.node->getFormNode().get()))
            form->clearFocusField();
    // lastFocus_ takes its copy before focus_ is emptied.
    lastFocus_ = isRemembered ? focus_ : Place();
    focus_ = {};
    focusPageIndex_ = 0;
}

void XFAClientManager::onRelayout()
{
    order_.forgetScripts();
    if (!activeEditor_)
        revalidateLastFocus();
    else if (focus_.node)
        keepFocusInNewLayout();
    revalidateHover();
}

void XFAClientManager::keepFocusInNewLayout()
{
    // A live node isn't enough: the new layout may have given the field another kind of widget or
    // made it read-only, and the running editor must still suit it.
    const auto isStillEdited = [&](const XFALayoutNode& node) {
        return IsLayoutNodeLive(node) && activeEditor_->handlesNode(node)
            && activeEditor_->isInteractive(node, activationByProgram);
    };
    const XFALayoutNode node = hasLiveFocus() ? focus_.node : findAgain(focus_);
    if (node == focus_.node) {
        if (!isStillEdited(node))
            return dropFocus();
    } else {
        const AtEnd end([this, was = isFocusSettled_] { isFocusSettled_ = was; });
        isFocusSettled_ = false;
        if (!isStillEdited(node))
            return dropFocus();
        // The same editor goes on with the replaced node, so neither exit nor enter is fired.
        setFocusNode(node);
    }
    focusPosition_ = node->getAbsolutePosition();
    focusPageIndex_ = layout_.getPageIndex(*node).value_or(focusPageIndex_);
    scrollIntoView(node);
}

void XFAClientManager::dropFocus()
{
    // Outside a dispatch the edit ends in the usual way, with commit and exit event. During one,
    // the focus is emptied at once and releaseFocus ends the editor later; with no field left by
    // then, there is neither commit nor exit event.
    if (!isDispatching_) {
        setFocus(nullptr, activationByProgram);
        return;
    }
    clearFocus(false);
    activeEditor_->onFocusDropped();
    PeluView.registerIdleProc(hostCallback<releaseFocus>(), this, 0);
}

void XFAClientManager::releaseFocus(void* self)
{
    auto& manager = *static_cast<XFAClientManager*>(self);
    // Keeps the display alive until the end of the call, whatever ending the edit sets off.
    const std::shared_ptr<piXFADisplay> held = manager.display_.shared_from_this();
    PeluView.unregisterIdleProc(hostCallback<releaseFocus>(), self);
    manager.forceDeactivate();
}

// Follows the remembered field into a new layout, or forgets it when it can't be found.
void XFAClientManager::revalidateLastFocus()
{
    if (!lastFocus_.node || IsLayoutNodeLive(lastFocus_.node))
        return;
    const XFALayoutNode found = findAgain(lastFocus_);
    lastFocus_ = placeOf(IsLayoutNodeLive(found) ? found : nullptr);
    auto* const field
        = lastFocus_.node ? castObject<XFAFormFieldImpl>(found->getFormNode().get()) : nullptr;
    // Marks the field in the model again, so that coming back to it still counts as reentering.
    if (XFAFormModelImpl* const form = XFAFormModelImpl::of(field))
        form->setFocusField(field);
}

// Like revalidateLastFocus, but the form model isn't told, since hovering is no focus.
void XFAClientManager::revalidateHover()
{
    if (!hover_.node || IsLayoutNodeLive(hover_.node))
        return;
    const XFALayoutNode found = findAgain(hover_);
    hover_ = placeOf(IsLayoutNodeLive(found) ? found : nullptr);
}

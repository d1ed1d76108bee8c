/*
 * Carries out what a page view asks of a widget: to take or lose the focus, act on a key, accept a
 * press, or suspend and end its edit. WidgetHandlerPerformOp finds the widget's target and hands
 * it to the function for the operation. Scripts can run in between and delete the widget, so the
 * functions hold on to the annotation and look the widget up again with FindLiveWidget. Pages that
 * an XFA form lays out itself decline nearly all of the focus and key work; interactive XFA forms
 * get XFA events, and other forms run the widget's trigger actions.
 */
#include "forms/document/pageview/above/fields_panel.h"
#include "forms/document/pageview/handler_slots.h"
#include "forms/document/pageview/widget_target.h"
#include "forms/document/pageview/widget_texts.h"
#include "forms/document/pageview/widget_triggers.h"
#include "forms/document/pageview/xfa_events.h"
#include "forms/document/xfa_form/editors/client_manager.h"
#include "forms/document/xfa_form/events/event_dispatch.h"
#include "forms/document/xfa_form/form_nodes.h"
#include "forms/document/xfa_form/mirror/image_button.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/document/xfa_form/xfa_entries.h"
#include "forms/fields/above/workflow.h"
#include "forms/fields/access/widget_access.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_edit_handler.h"
#include "forms/fields/support/edit_keys.h"
#include "forms/fields/textedit/services/interactive_context.h"
#include "forms/fields/textedit/text_edit.h"
#include "forms/fields/undo/value_steps.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/screen/page_view_watcher.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/traversal/traversal_order.h"
#include "pellumo/api/pelu_view_user_interface.h"

namespace {

// Without a record the focus doesn't count as coming from the pointer, so callers may read x and y
// once this is true.
bool isFromPointer(const FocusRecord* focus)
{
    return focus && focus->origin == FocusRecord::pointer;
}

void refreshPanels(const WidgetTarget& target)
{
    UpdateFieldsPanel(target.view);
    if (target.type != "Sig"_atom)
        return;
    // There may be no such panel, and then nobody has to be told.
    if (const Panel panel = PeluViewUserInterface.getPanel(target.view, "Signatures"))
        PeluViewUserInterface.notifyPanel(panel);
}

// Of widgets on pages that an XFA form lays out itself, signatures alone take the focus.
bool focusLaidOutField(const WidgetTarget& target, PDAnnot annotation)
{
    // For other types the form stays null, and with it the node and the manager, so one test below
    // covers every reason to decline. A node that has the focus already is declined too.
    piDocumentContext* form
        = target.type == "Sig"_atom ? FindDocumentContext(target.document, true) : nullptr;
    const XFANode node = form ? FindXFANodeForAnnot(form, annotation) : XFANode();
    XFAClientManager* manager = node ? form->rendering().getClientManager() : nullptr;
    if (!manager || manager->isDeactivating() || manager->getFocusFormNode() == node)
        return false;
    manager->setFocusToFormNode(node, activationByProgram);
    return true;
}

// False when the widget has gone.
bool fireFocusEvent(const WidgetTarget& target, piDocumentContext* form, PDAnnot annotation)
{
    // Made before scripts run, while target.field is sure to exist, and kept to the end of the
    // function, so that it spans the scripts of either branch.
    const ValueStep step{target.view, ValueStep::entering, *target.field};
    if (!form || !form->isInteractiveForm())
        return RunWidgetTriggerAction(
            target.view, FindLiveWidget(target.view, annotation), "Fo"_atom, "Focus"_atom, true);
    const XFANode node = FindXFANodeForAnnot(form, annotation);
    if (XFATraversalOrder* order = form->rendering().getTraversalOrder())
        order->keepPlace(node);
    if (node) {
        SetXFAFocusNode(*form, node);
        // loseFocus leaves out the exit event under the same flag, so a focus that the page view
        // moves by itself fires neither of the two.
        if (!form->focusFromPageView)
            form->events().fireEnterEvent(node, false);
    }
    // The enter event may have deleted the widget.
    return FindLiveWidget(target.view, annotation);
}

// A drop-down list, or another field that was pressed, goes on where it was when the form's pages
// were drawn anew.
void resumeEdit(
    const WidgetTarget& target, piDocumentContext& form, PDAnnot annotation, PageView pageView)
{
    if (!form.isApplyingDeferredFocus) {
        if (target.type == "ComboBox"_atom && form.focusFromPageView && form.comboBoxEditing)
            BeginComboEditing(target.view, annotation);
    } else if (isFromPointer(form.deferredFocusRecord) && target.handler->mouseDown) {
        // The record can't be null here, as isFromPointer has said yes. The press is repeated at
        // its old place as a single click without modifiers.
        const FocusRecord& press = *form.deferredFocusRecord;
        target.handler->mouseDown(annotation, pageView, press.x, press.y, 0, 1);
    }
}

// Read-only text takes part, too: it can still be selected.
bool canBeginEdit(CWidget* widget, Atom type)
{
    // A read-only combo box or plain text passes, a read-only check box or paper barcode doesn't.
    // The widget must not be null.
    CPDField* field = widget->getField();
    return !(field->getFlags() & flagReadOnly) || type == "ComboBox"_atom
        || (type == "Tx"_atom && !IsPaperBarcodeTextField(field, widget->getAnnot()));
}

// Once past the layout test the result is true however early the function ends: the focus was
// taken, even if a script has since moved it on or deleted the widget. Every step that can run
// scripts is followed by a new look at what is left.
bool gainFocus(
    const WidgetTarget& target, PDAnnot annotation, PageView pageView, const FocusRecord* focus)
{
    if (XFAUsesZazoFormLayout(target.document))
        return focusLaidOutField(target, annotation);
    refreshPanels(target);
    // Sets pageView to null when the page view is destroyed. isThere captures it by reference and
    // so sees that.
    const PageViewDestroyWatcher watcher{pageView};
    const auto isThere = [&] { return pageView && FindLiveWidget(target.view, annotation); };
    piDocumentContext* form = FindDocumentContextForView(target.view);
    if (!fireFocusEvent(target, form, annotation) || !isThere()
        || !PeluView.isFocusAnnot(pageView, annotation)) // scripts may have moved it on
        return true;
    if (form && form->focusFromPageView
        && (target.type == "ComboBox"_atom || target.type == "ListBox"_atom
            || form->isCommittingEdit))
        return true;

    const FieldEditHandler* handler = target.handler;
    if (handler && handler->focusChanged)
        handler->focusChanged(annotation, pageView, true);
    // focusChanged can run scripts as well, so the widget is looked for again before canBeginEdit
    // uses it.
    if (!isThere() || !canBeginEdit(FindLiveWidget(target.view, annotation), target.type))
        return true;
    InvokeBeginEdit(handler, annotation, PeluView.getPageView(target.view), focus);
    if (target.type != "Sig"_atom)
        NoteFieldFocus(target.view);
    // Text is left out because its edit has already begun at the point in focus, and resuming
    // would press there a second time.
    if (handler && target.type != "Tx"_atom && form && isThere())
        resumeEdit(target, *form, annotation, pageView);
    if (CWidget* widget = FindLiveWidget(target.view, annotation))
        ReportWidgetAccessibleChange(widget->getField(), annotation);
    return true;
}

bool loseFocus(const WidgetTarget& target, PDAnnot annotation, PageView pageView)
{
    if (XFAUsesZazoFormLayout(target.document))
        return false;
    piDocumentContext* form = FindInteractiveXFAForm(target.view);
    // Looked up before the handler commits: afterwards the annotation may be gone and could no
    // longer lead to the node.
    const XFANode node
        = form && !form->focusFromPageView ? FindXFANodeForAnnot(form, annotation) : XFANode();
    const ValueStep step{target.view, ValueStep::leaving, *target.field};
    // Their edits fire the event themselves, when they commit.
    const bool firesExit = target.type != "Tx"_atom && target.type != "ComboBox"_atom;

    // The handler goes first, so that Blur or the exit event comes after its commit.
    if (target.handler && target.handler->focusChanged)
        target.handler->focusChanged(annotation, pageView, false);
    if (!form) {
        CWidget* widget = FindLiveWidget(target.view, annotation);
        if (widget && !RunWidgetTriggerAction(target.view, widget, "Bl"_atom, "Blur"_atom, true))
            return true;
    } else if (node) {
        // The focus node is cleared for text and combo boxes, too, though their exit event isn't
        // fired here, and before the event for the others.
        SetXFAFocusNode(*form, {});
        if (firesExit)
            form->events().fireExitEvent(node);
    }
    SetLastEditKey(0);
    refreshPanels(target);
    return true;
}

// A key does what a click does. Some programs put a button's action on the first half of it.
bool activate(const WidgetTarget& target, PDAnnot annotation, PageView pageView)
{
    if (XFAUsesZazoFormLayout(target.document))
        return false;
    const ValueStep step{target.view, ValueStep::gesture};
    // An error ends the steps but not the operation: the code that tryHost returns is dropped,
    // where a press can show it, and the key still counts as used. A return inside leaves just
    // these steps.
    tryHost([&] {
        if (!FindInteractiveXFAForm(target.view)
            && !RunWidgetTriggerAction(target.view, FindLiveWidget(target.view, annotation),
                "D"_atom, "Mouse Down"_atom, false))
            return;
        // Read-only widgets keep their value, but their actions still run. The field can be used
        // here because D returns false, and ends the steps, when it has deleted the widget.
        if (!IsReadOnlyWidget(target.field, annotation) && target.handler
            && target.handler->activate)
            target.handler->activate(annotation, pageView);
        // The handler may have run scripts that deleted the widget, and then neither U nor click
        // is fired. For a check box that stays, the order is D, activate, U.
        CWidget* widget = FindLiveWidget(target.view, annotation);
        if (!widget)
            return;
        ReportWidgetAccessibleChange(widget->getField(), annotation);
        piDocumentContext* form = FindInteractiveXFAForm(target.view);
        if (!form) {
            RunWidgetTriggerAction(target.view, widget, "U"_atom, "Mouse Up"_atom, false);
        } else if (const XFANode node = FindXFANodeForAnnot(form, annotation)) {
            // The image is picked before the click event, so that the event's script comes after
            // the choice.
            PickImageForXFAButton(target.view, node, widget->getField());
            FireXFAEvent(*form, XFAActivityCode::click, node);
        }
    });
    return true;
}

void setTextControlActive(const WidgetTarget& target, PDAnnot annotation, PageView pageView,
    const FocusRecord* focus, bool active)
{
    // The handler goes first and the text context is looked up after it, so that one it has opened
    // is made active as well. Stopping skips the handler and just makes the context inactive.
    if (active && target.handler && target.handler->reactivate)
        target.handler->reactivate(annotation, pageView, focus);
    if (PLTSInteractiveContext* edit = FindActiveTextContext(target.view))
        edit->setActive(active);
}

// Ending the edit can run scripts that destroy the page view or move the focus. The watcher then
// makes pageView null, and the focus is cleared only where this widget still has it.
void endEditing(const WidgetTarget& target, PDAnnot annotation, PageView pageView)
{
    const PageViewDestroyWatcher watcher{pageView};
    if (IsAnnotInActiveEdit(target.view, annotation))
        PeluView.clearSelection(target.view, true);
    if (pageView && PeluView.isFocusAnnot(pageView, annotation))
        PeluView.clearFocusAnnot(pageView);
}

}

bool WidgetHandlerPerformOp(ViewAnnotHandler* handler, PDAnnot annotation, PageView pageView,
    std::uint16_t operation, const FocusRecord* focus)
{
    const WidgetTarget target = FindWidgetTarget(pageView, annotation);
    // Declines annotations without a field and widgets that their field no longer lists, so the
    // functions above can rely on target.field at their start.
    if (!target.field || !target.field->findWidget(annotation))
        return false;
    switch (operation) {
    case ViewAnnotHandler::takeFocus:
        return gainFocus(target, annotation, pageView, focus);
    case ViewAnnotHandler::loseFocus:
        return loseFocus(target, annotation, pageView);
    case ViewAnnotHandler::activate:
        return activate(target, annotation, pageView);
    case ViewAnnotHandler::press:
        // A press needs a place, so without a record it is declined. It counts as one click with
        // no modifiers.
        return focus
            && WidgetHandlerEditClick(handler, annotation, pageView, focus->x, focus->y, 0, 1);
    case ViewAnnotHandler::stopTextControl:
    case ViewAnnotHandler::startTextControl:
        setTextControlActive(
            target, annotation, pageView, focus, operation == ViewAnnotHandler::startTextControl);
        return true;
    case ViewAnnotHandler::endEditing:
        endEditing(target, annotation, pageView);
        return true;
    default:
        return false;
    }
}

/*
 * Takes the person out of the field being edited in a view and later puts him back. EditPause and
 * the host's two notifications both go through onEditPauses() and onEditGoesOn(), so nested pauses
 * of either sort share one count per view. The outermost pause fills a PausedEdit, through
 * endLiveEdit() for a form that lays out its own pages and through endWidgetEdit() for others. The
 * end that brings the count to zero hands this record to goOn(), which restores focus, text and
 * selection if the place can still be found.
 */
#include "forms/document/pageview/edit_pause.h"

#include "forms/document/pageview/annot_focus.h"
#include "forms/document/pageview/widget_target.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/editors/client_editor.h"
#include "forms/document/xfa_form/mirror/field_mirror.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/engine/widgets/text_widget_base.h"
#include "forms/fields/access/widget_access.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_edit_handler.h"
#include "forms/fields/base/in_place_edit.h"
#include "forms/fields/base/widget_registry.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/kinds/combo_box/combo_drop_down.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/screen/error_reports.h"
#include "pellumo/api/edit_pauses.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <optional>
#include <unordered_map>

namespace {

// Where a person was. Without a text he was in a field that takes none.
struct PausedEdit {
    // Pauses of this view that have not ended. With one inside another it runs 1, 2, 1, 0; only
    // the first step records and only the last restores.
    int depth = 0;
    // Character offsets of the selection. They are cut to the length of the text on return, which
    // may have become shorter.
    std::uint32_t anchor = 0, focus = 0;

    // In a form that lays out its own pages
    bool isLive = false;
    std::optional<XFAClientEditor::TypedText> typedLive;
    std::optional<XFAClientEditor::ChoicePlace> choiceLive;

    // In any other
    PDAnnot annotation = nullptr;
    XFANode node; // that the field shows, and by which it is found on pages that were written anew
    FormString name; // of the field, for other forms
    // Which of the field's widgets had the focus, for when its annotation has been replaced.
    std::uint32_t index = 0;
    std::optional<PeluTextEditCtrl::TypedText> typed;
    // Read after the edit has ended. If the field has another value on return, something has
    // changed it since, and the typed text is not put back over it.
    FormString value; // that the field made of it
    std::optional<DropDownPlace> dropDown;
};

// Allocated once and not destroyed, so it stays usable while the program shuts down. References to
// its records survive the insertion of other views, which onEditPauses() relies on while it holds
// one.
std::unordered_map<ViewDoc, PausedEdit>& pausedEdits()
{
    static auto& all = *new std::unordered_map<ViewDoc, PausedEdit>;
    return all;
}

// Null for a form whose fields are those of the document.
XFAClientManager* findLiveFields(ViewDoc view)
{
    const piDocumentContext* const form
        = PeluView.isViewDocDead(view) ? nullptr : FindDocumentContextForView(view);
    return form && form->usesZazoFormLayout() ? form->rendering().getClientManager() : nullptr;
}

xqTextWidgetBase* findLiveText(const XFAClientManager& fields)
{
    XFAClientEditor* const editor = fields.getActiveEditor();
    return editor ? dynamic_cast<xqTextWidgetBase*>(editor->getWidget()) : nullptr;
}

// An editor that is already closing is left alone. The record then has neither isLive nor an
// annotation, and goOn() finds nothing to restore.
void endLiveEdit(ViewDoc view, const XFAClientManager& fields, PausedEdit& paused)
{
    const XFAClientEditor* const editor = fields.getActiveEditor();
    if (!editor || fields.isDeactivating())
        return;
    paused.isLive = true;
    if (const xqTextWidgetBase* const text = findLiveText(fields)) {
        const xqTextRange& selection = text->getSelection();
        paused.anchor = static_cast<std::uint32_t>(CountCharsBefore(selection.getAnchor()));
        paused.focus = static_cast<std::uint32_t>(CountCharsBefore(selection.getFocus()));
    }
    paused.typedLive = editor->getTypedText();
    paused.choiceLive = editor->getChoicePlace();
    const xqRef form{FindDocumentContextForView(view)};
    // Comes last, since everything above is read from the editor that this call ends.
    form->rendering().endFieldEditing();
}

// Looks by form node, then by the old annotation, then by name. A node decides alone: if it has
// lost its model or has no widget, the result is null and the other ways are not tried.
CPDField* findFieldAgain(ViewDoc view, const PausedEdit& paused)
{
    if (paused.node) { // its widget may show another row by now
        const piDocumentContext* const form
            = paused.node->getModel() ? FindDocumentContextForView(view) : nullptr;
        const CWidget* const widget
            = form ? form->fields().findWidgetForFormNode(paused.node) : nullptr;
        return widget ? widget->getField() : nullptr;
    }
    if (PDModel.isAnnotValid(paused.annotation))
        return GetFieldFromAnnot(paused.annotation);
    CPDFieldTree* const tree = GetAllFields(PeluView.getPDFDocument(view), false);
    return tree ? FindFieldByName(tree, paused.name) : nullptr;
}

// Gives the recorded annotation unchanged, even null, when the view is dead or no field was
// recorded. Otherwise the result is null once the field can't be found.
PDAnnot findAgain(ViewDoc view, const PausedEdit& paused)
{
    if (PeluView.isViewDocDead(view) || paused.name.isEmpty())
        return paused.annotation;
    CPDField* const field = findFieldAgain(view, paused);
    // On pages that were written anew, the field has another one.
    if (const CWidget* const known = FindWidgetOfAnnot(paused.annotation);
        field && known && known->getField() == field && PDModel.isAnnotValid(paused.annotation))
        return paused.annotation;
    const CWidget* const widget = field ? field->getWidget(paused.index) : nullptr;
    return widget ? widget->getAnnot() : nullptr;
}

FormString valueOf(PDAnnot annotation)
{
    CPDField* const field
        = PDModel.isAnnotValid(annotation) ? GetFieldFromAnnot(annotation) : nullptr;
    return field ? field->getValueString(FormString::utf16) : FormString();
}

void endWidgetEdit(ViewDoc view, PausedEdit& paused)
{
    const PageView pageView = PeluView.getPageView(view);
    // Kept even when it turns out to belong to no field, so that the focus alone can return to it.
    paused.annotation = pageView ? PeluView.getFocusAnnot(pageView) : nullptr;
    CPDField* const field = paused.annotation ? GetFieldFromAnnot(paused.annotation) : nullptr;
    const CWidget* const widget = field ? field->findWidget(paused.annotation) : nullptr;
    if (!widget)
        return;
    paused.name = field->getFullName();
    paused.index = widget->getIndex();
    paused.node = field->getXFANode(true);
    // Looked up at each use, because flushing the typed text may end the edit.
    const auto edit = [&] { return FindInPlaceEdit(pageView, paused.annotation); };
    if (edit())
        edit()->flushTypedText();
    PeluTextEditCtrl* const ending = edit();
    if (!ending) {
        // What a tick costs may only be known once its box is left.
        if (dynamic_cast<CChkBxBasedField*>(field))
            PeluView.clearFocusAnnot(pageView);
        return;
    }
    ending->getAnchorAndFocus(paused.anchor, paused.focus);
    // Needs a statement of its own: the initializers below run in the order written, and there
    // getText() would come before it.
    CAS::Text suggested = ending->dropSuggestion();
    paused.typed = {.text = ending->getText(),
        .isOffered = true,
        .suggested = std::move(suggested),
        .steps = ending->getUndoSteps()};
    paused.dropDown = FindDropDownPlace(pageView);
    // Ends the edit, so text, undo steps and list place have to be collected before it.
    PeluView.clearSelection(view, true);
    // Searched for again, as ending the edit may have led to new pages and another annotation.
    paused.value = valueOf(findAgain(view, paused));
}

void goOnLive(XFAClientManager& fields, const PausedEdit& paused)
{
    if (!fields.goOn())
        return;
    if (paused.typedLive)
        fields.getActiveEditor()->putBack(*paused.typedLive);
    // Follows putBack(), so that the limit is the length of the restored text: an anchor of 12 in
    // a text of 8 characters becomes 8.
    if (xqTextWidgetBase* const text = findLiveText(fields)) {
        const std::size_t end = text->getCharCount();
        text->setSelection(
            std::min<std::size_t>(paused.anchor, end), std::min<std::size_t>(paused.focus, end));
    }
    if (paused.choiceLive)
        fields.getActiveEditor()->goTo(*paused.choiceLive);
    if (const xqTextWidgetBase* const text = findLiveText(fields))
        fields.tellEdit(text->getText());
}

void goOnInWidget(ViewDoc view, const PausedEdit& paused)
{
    const PageView pageView = PeluView.getPageView(view);
    const PDAnnot annotation = findAgain(view, paused);
    // A focus that has meanwhile gone to another annotation is respected.
    if (!pageView || !PDModel.isAnnotValid(annotation)
        || (PeluView.getFocusAnnot(pageView) && !PeluView.isFocusAnnot(pageView, annotation)))
        return;
    if (!PeluView.isFocusAnnot(pageView, annotation))
        PeluView.setFocusAnnot(pageView, annotation, nullptr);
    // Without typed text, getting the focus back was all there was to do. The focus is tested
    // again because setting it may not have succeeded.
    if (!paused.typed || !PeluView.isFocusAnnot(pageView, annotation))
        return;
    if (!CanWidgetTakeFocus(annotation)) { // by what the text has led to
        PeluView.clearFocusAnnot(pageView);
        return;
    }
    const auto edit = [&] { return FindInPlaceEdit(pageView, annotation); };
    // The focus may have begun an edit already; a second one is not started.
    if (!edit())
        InvokeBeginEdit(
            FindWidgetTarget(pageView, annotation).handler, annotation, pageView, nullptr);
    // What the field has refused may become right by what comes next.
    if (edit() && valueOf(annotation) == paused.value)
        edit()->putBack(*paused.typed);
    if (edit() && paused.dropDown)
        ReopenDropDown(pageView, annotation, *paused.dropDown);
    if (edit()) {
        const std::uint32_t end = edit()->getTextLength();
        edit()->select(std::min(paused.anchor, end), std::min(paused.focus, end));
    }
}

void goOn(ViewDoc view, const PausedEdit& paused)
{
    if (PeluView.isViewDocDead(view))
        return;
    if (const PDAnnot next = GetAnnotToShow(view); next && next != findAgain(view, paused))
        return; // it gets the focus soon
    // What is still scheduled here can only be the paused place itself, which gets its focus
    // below.
    CancelShowAnnot(view);
    // An edit goes on only in the kind of form in which it was paused.
    if (paused.isLive) {
        if (XFAClientManager* const fields = findLiveFields(view))
            goOnLive(*fields, paused);
    } else if (paused.annotation) {
        goOnInWidget(view, paused);
    }
}

void onEditPauses(ViewDoc view, void*)
{
    // Creates the record even if nothing is being edited, so that isOn() is true and the ends are
    // counted.
    PausedEdit& paused = pausedEdits()[view];
    if (++paused.depth > 1)
        return;
    tryHost([&] {
        ReportingEngineErrors([&] {
            if (const XFAClientManager* const fields = findLiveFields(view))
                endLiveEdit(view, *fields, paused);
            else
                endWidgetEdit(view, paused);
        });
    });
    // Apart from the block above, so that an error there doesn't keep the list box from being
    // committed.
    tryHost([&] { CommitListBoxEdit(view); });
}

void onEditGoesOn(ViewDoc view, void*)
{
    const auto found = pausedEdits().find(view);
    // An end without a beginning is ignored.
    if (found == pausedEdits().end() || --found->second.depth > 0)
        return;
    // Taken out before goOn() runs: isOn() is false by then, and a pause that begins during it
    // gets a fresh record instead of changing this one.
    const PausedEdit paused = std::move(found->second);
    pausedEdits().erase(found);
    tryHost([&] { ReportingEngineErrors([&] { goOn(view, paused); }); });
}

}

EditPause::EditPause(ViewDoc view)
    : view_(view)
{
    if (view_)
        onEditPauses(view_, nullptr);
}

EditPause::~EditPause()
{
    if (view_)
        onEditGoesOn(view_, nullptr);
}

bool EditPause::isOn(ViewDoc view)
{
    return pausedEdits().contains(view);
}

void ListenToEditPauses()
{
    PeluView.registerNotification(editPauses, extensionID, hostCallback<onEditPauses>(), nullptr);
    PeluView.registerNotification(editGoesOn, extensionID, hostCallback<onEditGoesOn>(), nullptr);
}

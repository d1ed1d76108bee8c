/*
 * Interrupts editing in a view and resumes it later. Pauses are counted per view: the first one
 * records the focus, text and caret, and the end of the last one takes the record out of the map
 * and restores from it. EditPause objects and the host's own notifications go through the same two
 * functions, so they may overlap freely. A form that lays out its own pages is restored through
 * its client manager, other forms through the annotation and its in-place edit.
 */
#include "forms/plugin/lifecycle/edit_pause.h"

#include "forms/document/pageview/annot_focus.h"
#include "forms/document/pageview/widget_target.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/editors/client_editor.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/engine/widgets/text_widget_base.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_edit_handler.h"
#include "forms/fields/base/in_place_edit.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/screen/error_reports.h"
#include "pellumo/api/edit_pauses.h"
#include "pellumo/api/keys.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <optional>
#include <unordered_map>

namespace {

// Where a person was. Without a text he was in a field that takes none.
struct PausedEdit {
    // Pauses begun and not yet ended; it is 0 only in a record that has just been made.
    int depth = 0;
    bool isLive = false; // in a form that lays out its own pages
    // May have become invalid when editing goes on, so it is checked before use.
    PDAnnot annotation = nullptr;
    FormString name; // of its field, by which it is found on pages that were written anew meanwhile
    // Which widget of the named field it was, since one field may have several.
    std::uint32_t index = 0;
    std::optional<CAS::Text> text;
    FormString value; // of the field, before it took the text
    std::uint32_t anchor = 0, focus = 0;
};

std::unordered_map<ViewDoc, PausedEdit>& pausedEdits()
{
    // Allocated once and not destroyed, so it can still be used while the program shuts down.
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

void remember(ViewDoc view, PausedEdit& paused)
{
    if (const XFAClientManager* const fields = findLiveFields(view)) {
        // Without a focused node the record is not live, and the annotation, if there is one, is
        // restored instead.
        paused.isLive = fields->getFocusLayoutNode() != nullptr;
        if (const xqTextWidgetBase* const text = findLiveText(*fields)) {
            const xqTextRange& selection = text->getSelection();
            paused.anchor = static_cast<std::uint32_t>(CountCharsBefore(selection.getAnchor()));
            paused.focus = static_cast<std::uint32_t>(CountCharsBefore(selection.getFocus()));
        }
    }
    const PageView pageView = PeluView.getPageView(view);
    paused.annotation = pageView ? PeluView.getFocusAnnot(pageView) : nullptr;
    CPDField* const field = paused.annotation ? GetFieldFromAnnot(paused.annotation) : nullptr;
    // Without a widget the name stays empty, and findAgain() falls back on the annotation itself.
    if (const CWidget* const widget = field ? field->findWidget(paused.annotation) : nullptr) {
        paused.name = field->getFullName();
        paused.index = widget->getIndex();
    }
    PeluTextEditCtrl* const edit = field ? FindInPlaceEdit(pageView, paused.annotation) : nullptr;
    if (!edit)
        return;
    edit->flushTypedText();
    // Flushing may end the edit, so it is looked up anew. If it is gone, no text is recorded and
    // only the focus comes back.
    if (PeluTextEditCtrl* const still = FindInPlaceEdit(pageView, paused.annotation)) {
        paused.text = still->getText();
        paused.value = field->getValueString(FormString::utf16);
        still->getAnchorAndFocus(paused.anchor, paused.focus);
    }
}

void goOnLive(XFAClientManager& fields, const PausedEdit& paused)
{
    // A focus that something else has set meanwhile is left alone, and nothing is selected if the
    // old node refuses it.
    if (fields.getFocusLayoutNode() || !fields.setFocus(fields.getLastFocusLayoutNode(), {}))
        return;
    if (xqTextWidgetBase* const text = findLiveText(fields)) {
        // The text may have become shorter: an anchor of 7 in a text of 4 characters becomes 4.
        const std::size_t end = text->getCharCount();
        text->setSelection(
            std::min<std::size_t>(paused.anchor, end), std::min<std::size_t>(paused.focus, end));
    }
}

PDAnnot findAgain(ViewDoc view, const PausedEdit& paused)
{
    if (paused.name.isEmpty())
        return paused.annotation;
    CPDFieldTree* const tree = GetAllFields(PeluView.getPDFDocument(view), false);
    CPDField* const field = tree ? FindFieldByName(tree, paused.name) : nullptr;
    const CWidget* const widget = field ? field->getWidget(paused.index) : nullptr;
    return widget ? widget->getAnnot() : nullptr;
}

void goOnInWidget(ViewDoc view, const PausedEdit& paused)
{
    const PageView pageView = PeluView.getPageView(view);
    const PDAnnot annotation = findAgain(view, paused);
    // Gives up if the widget is gone or another annotation has taken the focus.
    if (!pageView || !PDModel.isAnnotValid(annotation)
        || (PeluView.getFocusAnnot(pageView) && !PeluView.isFocusAnnot(pageView, annotation)))
        return;
    if (!PeluView.isFocusAnnot(pageView, annotation))
        PeluView.setFocusAnnot(pageView, annotation, nullptr);
    // Looks the edit up at each use, because every step below may open, replace or end it.
    const auto edit = [&] { return FindInPlaceEdit(pageView, annotation); };
    if (!paused.text || !PeluView.isFocusAnnot(pageView, annotation))
        return;
    const FieldEditHandler* const handler = FindWidgetTarget(pageView, annotation).handler;
    // Focus alone may open no edit; a Return key passed to the field's handler is used to open
    // one.
    if (!edit() && handler && handler->keyDown)
        handler->keyDown(annotation, pageView, returnKey, 0);
    // What the field has refused so far may become right by what comes next.
    if (edit() && GetFieldFromAnnot(annotation)->getValueString(FormString::utf16) == paused.value
        && edit()->getText().units() != paused.text->units())
        edit()->setText(*paused.text);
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
    CancelShowAnnot(view);
    if (paused.isLive) {
        if (XFAClientManager* const fields = findLiveFields(view))
            goOnLive(*fields, paused);
    } else if (paused.annotation) {
        goOnInWidget(view, paused);
    }
}

void onEditPauses(ViewDoc view, void*)
{
    PausedEdit& paused = pausedEdits()[view];
    // Only the outermost pause records: a nested one would find the edit already committed. The
    // count is raised outside tryHost, so it matches its end even if recording fails.
    if (++paused.depth == 1)
        tryHost([&] {
            // Has to precede the commit, which may end the very edit that is to be recorded.
            remember(view, paused);
            CommitListBoxEdit(view);
        });
}

void onEditGoesOn(ViewDoc view, void*)
{
    const auto found = pausedEdits().find(view);
    // An end without a beginning is ignored, and with two pauses the first end only lowers the
    // count from 2 to 1.
    if (found == pausedEdits().end() || --found->second.depth > 0)
        return;
    // Taken out of the map before anything is restored, so that a pause that begins during goOn()
    // starts a record of its own.
    const PausedEdit paused = std::move(found->second);
    pausedEdits().erase(found);
    tryHost([&] { ReportingEngineErrors([&] { goOn(view, paused); }); });
}

}

EditPause::EditPause(ViewDoc view)
    : view_(view)
{
    onEditPauses(view, nullptr);
}

EditPause::~EditPause()
{
    onEditGoesOn(view_, nullptr);
}

void ListenToEditPauses()
{
    PeluView.registerNotification(editPauses, extensionID, hostCallback<onEditPauses>(), nullptr);
    PeluView.registerNotification(editGoesOn, extensionID, hostCallback<onEditGoesOn>(), nullptr);
}

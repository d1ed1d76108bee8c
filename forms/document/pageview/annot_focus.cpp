/*
 * Brings annotations into view with the focus, and ends edits on request. ScheduleShowAnnot notes
 * one request for each view and registers onIdle, which takes the request out, shows the
 * annotation and then replays the keys that PassKeyOn has gathered in the meantime. Requests and
 * keys live in two maps by view; CancelShowAnnot clears both, and the closing of a view does so
 * too.
 */
#include "forms/document/pageview/annot_focus.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/mirror/field_mirror.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/fields/above/passed_keys.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_edit_handler.h"
#include "forms/fields/base/in_place_edit.h"
#include "forms/fields/base/widget.h"
#include "forms/fields/textedit/text_edit.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

#include <map>
#include <string>
#include <utility>

namespace {

// When the pages of an XFA form are written anew meanwhile, another annotation shows its field.
struct Request {
    PDAnnot annotation{};
    XFANode field;
};

std::map<ViewDoc, Request>& pendingRequests()
{
    static std::map<ViewDoc, Request> requests;
    return requests;
}

XFANode findXFAField(ViewDoc document, PDAnnot annotation)
{
    const piDocumentContext* form = FindDocumentContextForView(document);
    return form && PDModel.isAnnotValid(annotation)
        ? form->fields().findFormFieldForWidget(annotation, false)
        : nullptr;
}

// Typed meanwhile, for what is to be shown.
std::map<ViewDoc, std::u16string>& passedKeys()
{
    static std::map<ViewDoc, std::u16string> keys;
    return keys;
}

void showAnnot(ViewDoc document, PDAnnot annotation)
{
    const PageView pageView = PeluView.getPageView(document);
    if (!pageView)
        return;
    // Comes before the edit is ended, while there is still one to ask.
    if (PeluTextEditCtrl* const edit = FindInPlaceEdit(pageView, PeluView.getFocusAnnot(pageView)))
        edit->dropSuggestion();
    if (!PeluView.endAnnotEdit(pageView, annotation))
        PeluView.clearSelection(document, true);
    // Looked up only after the edit has ended. Without a widget nothing scrolls, but the edit
    // before is over all the same.
    CWidget* widget = GetWidgetFromAnnot(annotation, PeluView.getPDFDocument(document));
    if (!widget)
        return;
    const int page = widget->getPageIndex();
    PeluView.goToPage(pageView, page);
    PeluView.setPageViewPageNum(pageView, page);
    PeluView.scrollAnnotIntoView(pageView, annotation);
    const FocusRecord request; // what is typed next takes the place of the text
    PeluView.setFocusAnnot(pageView, annotation, &request);
}

void onIdle(void* clientData)
{
    const auto document = static_cast<ViewDoc>(clientData);
    // Annotation and keys are read before CancelShowAnnot erases them. The cancelling in turn
    // comes before the showing: a request that is scheduled while this one is shown would
    // otherwise be wiped out with it.
    const PDAnnot annotation = GetAnnotToShow(document);
    const std::u16string keys = std::exchange(passedKeys()[document], {});
    CancelShowAnnot(document);
    showAnnot(document, annotation);
    for (const char16_t key : keys)
        if (const PageView pageView = PeluView.getPageView(document))
            PeluView.handleKeyDown(pageView, key, 0, 0);
}

void onViewDocWillGo(ViewDoc document, void*)
{
    // Otherwise the idle call would come with a view that is gone, and the maps would keep its
    // entries.
    CancelShowAnnot(document);
}

PDAnnot focusedWidget(PageView pageView)
{
    const PDAnnot annotation = pageView ? PeluView.getFocusAnnot(pageView) : nullptr;
    return annotation && PDModel.getAnnotType(annotation) == "Widget"_atom ? annotation : nullptr;
}

}

void ScheduleShowAnnot(ViewDoc document, PDAnnot annotation)
{
    // Registered once, with the first request of the session.
    static const bool isWatching = [] {
        PeluView.registerNotification(HostNotification::didCloseViewDoc, extensionID,
            hostCallback<onViewDocWillGo>(), nullptr);
        return true;
    }();
    static_cast<void>(isWatching);
    // CancelShowAnnot erases the keys, so they are set aside: what was typed for an earlier
    // request goes to the one that replaces it. The cancelling is still needed, as it takes back
    // the idle call that is registered again below.
    const std::u16string keys = std::exchange(passedKeys()[document], {});
    CancelShowAnnot(document);
    passedKeys()[document] = keys;
    pendingRequests()[document] = {annotation, findXFAField(document, annotation)};
    PeluView.registerIdleProc(hostCallback<onIdle>(), document, 0);
}

void CancelShowAnnot(ViewDoc document)
{
    passedKeys().erase(document);
    if (pendingRequests().erase(document) > 0)
        PeluView.unregisterIdleProc(hostCallback<onIdle>(), document);
}

PDAnnot GetAnnotToShow(ViewDoc document)
{
    const auto found = pendingRequests().find(document);
    if (found == pendingRequests().end())
        return nullptr;
    const auto& [annotation, field] = found->second;
    // The annotation itself will do if it belongs to no XFA field, if the field has left its
    // model, or if it still leads to the same field. Otherwise the field's present widget is
    // looked up, and the old annotation is the last resort.
    if (!field || !field->getModel() || findXFAField(document, annotation) == field)
        return annotation;
    const piDocumentContext* form = FindDocumentContextForView(document);
    const CWidget* widget = form ? form->fields().findWidgetForFormNode(field) : nullptr;
    return widget ? widget->getAnnot() : annotation;
}

void PassKeyOn(ViewDoc document, char16_t key)
{
    // Without a waiting request the key is dropped.
    if (GetAnnotToShow(document))
        passedKeys()[document] += key;
}

bool IsKeyPassedOn(ViewDoc document)
{
    const auto keys = passedKeys().find(document);
    // An entry may well be empty: ScheduleShowAnnot makes one even when nothing has been typed.
    return keys != passedKeys().end() && !keys->second.empty();
}

bool HasFieldFocus(ViewDoc document)
{
    return PeluView.getSelectionType(document) == GetTextSelectionType()
        || focusedWidget(PeluView.getPageView(document));
}

bool CommitFocusedField(ViewDoc document, Atom fieldType)
{
    const PageView pageView = PeluView.getPageView(document);
    // A focused widget settles the answer alone: if its type differs or its handler refuses, the
    // result is false and the XFA form below isn't tried. Without such a widget, the form's own
    // editing is ended whatever fieldType says.
    if (const PDAnnot annotation = focusedWidget(pageView)) {
        CPDField* field = GetFieldFromAnnot(annotation);
        const FieldEditHandler* handler = FindFieldEditHandler(fieldType);
        return field && field->findWidget(annotation) && field->getType() == fieldType
            && IsWidgetFocused(handler, annotation, pageView) && handler->focusChanged
            && handler->focusChanged(annotation, pageView, false);
    }
    piDocumentContext* context = FindDocumentContextForView(document);
    if (!context || !context->usesZazoFormLayout())
        return false;
    context->rendering().endFieldEditing();
    return true;
}

void CommitFocusedListBox(ViewDoc document)
{
    // The result doesn't matter here. Any field that has the focus now, a list box or not, loses
    // it through the clearing of the selection, and a text field takes over what was typed by
    // that.
    CommitFocusedField(document, "ListBox"_atom);
    if (HasFieldFocus(document))
        PeluView.clearSelection(document, true);
}

/*
 * Stands in for the host's two print routines, so that a form can prepare for printing or prevent
 * it. Both replacements ask mayPrint, which ends editing, runs the checks and the prePrint event
 * and draws the form anew; then they call the routine they replaced. firePostPrint closes the
 * round, called by the didPrint notification, or directly when a script cancels or printViewDoc
 * fails. Scripts may close the document on the way, so it is looked at again after the steps that
 * run them.
 */
#include "forms/plugin/lifecycle/printing.h"

#include "forms/document/formdata/signed_changes.h"
#include "forms/document/pageview/drawing/missing_appearances.h"
#include "forms/document/pageview/edit_pause.h"
#include "forms/document/xfa_form/above/cut_texts.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/events/event_dispatch.h"
#include "forms/document/xfa_form/events/host_checks.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/document/xfa_form/rendering/paper_pages.h"
#include "forms/document/xfa_form/rendering/signed_pages.h"
#include "forms/fields/textedit/text_edit.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/screen/error_reports.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"

namespace {

constexpr std::uint32_t docModified = 1;

void tellOfPaper(PDDoc document)
{
    MakeMissingAppearances(document); // of pages that were never on the screen
    if (PDModel.getDocFlags(document) & docModified)
        TellOfReplacedSignedEntries(document);
    TellOfCutTexts(document, TextsOn::paper);
}

xqRef<piDocumentContext> formOf(ViewDoc view)
{
    return FindDocumentContext(PeluView.getPDFDocument(view), true);
}

void firePostPrint(ViewDoc view, void*)
{
    if (const xqRef form = formOf(view))
        ReportingEngineErrors([&] {
            form->events().fireDocumentEvent(XFAActivity::postPrint);
            if (form->getDocument()) // the host looks at once at what has become of the entries
                form->rendering().regenerate(false);
        });
}

// False means that the caller must not print. A document without an XFA form is never refused.
bool mayPrint(ViewDoc view)
{
    const xqRef form = formOf(view);
    if (!form) {
        if (const PDDoc document = PeluView.getPDFDocument(view))
            tellOfPaper(document);
        return true;
    }
    // What is being typed counts as it does on saving, and before any script looks at the form.
    ReportingEngineErrors([&] { form->rendering().endFieldEditing(); });
    if (!form->getDocument())
        return false;
    // Starts as true, so a check that breaks off with an engine error doesn't prevent printing,
    // while one that answers no does.
    bool isValid = true;
    ReportingEngineErrors([&] { isValid = form->checks().prePrint(); });
    if (!isValid)
        return false;
    bool isCancelled = false;
    ReportingEngineErrors([&] {
        form->events().fireDocumentEvent(XFAActivity::prePrint);
        // Read before recalculating, which needs the document to be still open. If the event
        // breaks off with an error, this stays false and printing goes on.
        isCancelled = form->events().isActionCancelled("print"_xa);
        if (form->getDocument())
            form->events().recalculate();
    });
    if (!form->getDocument()) // a script has closed it
        return false;
    if (isCancelled) {
        // The prePrint event has run, so postPrint follows although nothing is printed; a form can
        // then undo what it changed for paper.
        firePostPrint(view, nullptr);
        return false;
    }
    form->rendering().regenerate(false); // the host wouldn't wait until there is time for it
    if (form->getDocument())
        ReportingEngineErrors([&] {
            tellOfPaper(form->getDocument());
            TellOfXFATextsOnPaper(*form);
        });
    return form->getDocument() != nullptr;
}

// The hook must be the same callback that was given to replace, as the host finds the former
// routine by it. Calling the table entry itself would lead back into the hook.
template <class Entry> typename Entry::Routine originalOf(const Entry&, HostCallback<void()> hook)
{
    return reinterpret_cast<typename Entry::Routine>(
        PeluSupport.getReplacedEntry(PeluViewTable::routines, Entry::number, hook));
}

template <class Entry> void replace(const Entry&, HostCallback<void()> hook)
{
    PeluSupport.replaceTableEntry(PeluViewTable::routines, Entry::number, hook, extensionID, 1);
}

void printViewDoc(ViewDoc view)
{
    const EditPause pause(view);
    if (PeluView.getSelectionType(view) == GetTextSelectionType())
        PeluView.clearSelection(view, true); // what is being edited counts
    if (!mayPrint(view))
        return;
    // Made after mayPrint, which regenerates the form, and alive until this function ends, so it
    // covers the whole print. It gets null when the document has no XFA form.
    const XFAPaperPages paper(formOf(view));
    const auto print = originalOf(PeluView.printViewDoc, hostCallback<printViewDoc>());
    // The error is held back until postPrint has run, then passed on to the caller; 0 means that
    // the print went through.
    if (const std::int32_t error = tryHost([&] { print(view); })) {
        firePostPrint(view, nullptr);
        raiseHostError(error);
    }
}

void printViewDocWithParams(ViewDoc view, PrintParams* params)
{
    if (!mayPrint(view))
        return;
    const XFAPaperPages paper(formOf(view));
    originalOf(PeluView.printViewDocWithParams, hostCallback<printViewDocWithParams>())(
        view, params);
}

}

void ListenToPrinting()
{
    replace(PeluView.printViewDoc, hostCallback<printViewDoc>());
    replace(PeluView.printViewDocWithParams, hostCallback<printViewDocWithParams>());
    PeluView.registerNotification(
        HostNotification::didPrint, extensionID, hostCallback<firePostPrint>(), nullptr);
}

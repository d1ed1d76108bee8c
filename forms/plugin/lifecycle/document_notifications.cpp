/*
 * Ties the host's document notifications to the XFA form of each document. Opening sets flags on
 * the form's loading state and calls load(), first for the document and again for its view, so
 * loading has to cope with being asked more than once. Saving is a pair: the will-save handler
 * ends editing, runs preSave and recalculation and shows pages for the save, and the did-save
 * handler takes that back. Closing drops what is kept for the document, after which handlers that
 * only look a form up find none.
 */
#include "forms/document/net/host_protocol.h"
#include "forms/document/xfa_form/display/page_text.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/events/event_dispatch.h"
#include "forms/document/xfa_form/events/host_checks.h"
#include "forms/document/xfa_form/events/signing_and_mail.h"
#include "forms/document/xfa_form/exports/packet_analysis.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/document/xfa_form/mirror/field_mirror.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/document/xfa_form/saving/transient_objects.h"
#include "forms/document/xfa_scripts/javascript/escript_handler.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_services.h"
#include "forms/plugin/lifecycle/auto_save.h"
#include "forms/plugin/lifecycle/permission_handler.h"
#include "forms/plugin/lifecycle/print_hooks.h"
#include "forms/util/screen/error_reports.h"
#include "forms/xfa/form/model/form_model.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/pd_model.h"

namespace {

// An engine error raised by an event ends in ReportingEngineErrors, so the handler that fired the
// event goes on with its next step.
void fire(piDocumentContext& form, XFAActivity activity)
{
    ReportingEngineErrors([&] { form.events().fireDocumentEvent(activity); });
}

void OnPDDocOpened(PDDoc document, void*)
{
    if (const xqRef form{GetOrCreateDocumentContext(document)}) {
        form->loading().isDocumentOpen = true;
        form->loading().load();
    }
}

// The form of such a document waits for a window.
void OnDocumentOpenDeferred(PDDoc document, void*)
{
    if (const xqRef form{GetOrCreateDocumentContext(document)})
        form->loading().isDeferred = true;
}

void OnViewDocumentOpened(ViewDoc view, std::int32_t error, void*)
{
    // With an error the view is not asked for its document; the null document then leaves the form
    // null too, and nothing is loaded.
    const PDDoc document = error ? nullptr : PeluView.getPDFDocument(view);
    const xqRef form{document ? GetOrCreateDocumentContext(document) : nullptr};
    if (!form)
        return;
    XFAFormLoading& loading = form->loading();
    // Some documents come from no file, and are never announced without their view.
    loading.isDocumentOpen = loading.isViewOpen = loading.isViewAttached = true;
    loading.isDeferred = false;
    // Both are needed for docReady: load() has to succeed and the form has to be marked as loaded.
    const bool isReady = loading.load() && form->isLoaded;
    PublishAutoSaveSetting(document);
    if (isReady && !form->getAnalysis().isScriptModelNone)
        fire(*form, XFAActivity::docReady);
    // Comes last, so that changes made by load() and by docReady are covered as well.
    form->loading().forgetOwnChanges();
}

void OnViewDocumentActivated(ViewDoc view, void*)
{
    // Looks up only: bringing a view to the front creates no context.
    if (const xqRef form{FindDocumentContext(PeluView.getPDFDocument(view), true)})
        form->rendering().refreshAccessibility();
}

// What is raised here ends the save: the file would have new fields beside old data.
void OnDocumentWillSave(PDDoc document, SaveParams*, void*)
{
    const xqRef form{FindDocumentContext(document, true, nullptr, true)};
    if (!form || form->isSavingInternally)
        return;
    if (form->usesZazoFormLayout())
        form->rendering().endFieldEditing();
    form->loading().noticeChanges();
    if (!form->isTemporary)
        fire(*form, XFAActivity::preSave);
    // The event may have taken the document from the form, so this is asked again before the form
    // is used further.
    if (!form->getDocument())
        return;
    // Follows preSave, so that values changed by the event enter the totals before they are
    // checked and the pages are shown.
    form->events().recalculate();
    form->checks().preSave(true);
    form->rendering().showPagesForSave();
}

void OnDocumentDidSave(PDDoc document, void*)
{
    const xqRef form{FindDocumentContext(document, true)};
    if (!form || form->isSavingInternally)
        return;
    // Stands before the model is looked up, so that the pages shown for the save are ended even
    // when there is no model.
    form->rendering().endPagesForSave();
    const XFAFormModel model = GetXFAFormModel(form->getAppModel());
    if (!model)
        return;
    fire(*form, XFAActivity::postSave);
    form->events().recalculate();
    // After postSave and recalculation, so that what these change does not leave the model marked
    // as modified.
    model->clearModified();
}

void OnDocumentClosed(PDDoc document, void*)
{
    ForgetXFAPacketAnalysis(document);
    UnregisterDocumentContext(document);
}

// The routine is a template argument, which gives each handler its own host callback; the client
// data is null, so handlers leave it unnamed.
template <auto routine> void listen(HostNotification notification)
{
    PeluView.registerNotification(notification, extensionID, hostCallback<routine>(), nullptr);
}

}

bool RegisterXFADocumentHandlers()
{
    GetHostProtocol();
    RegisterXFAPermissionHandler();
    InstallXFAPrintHooks();
    listen<OnViewDocumentOpened>(HostNotification::didOpenViewDoc);
    listen<OnDocumentOpenDeferred>(HostNotification::didOpenWithoutWindow);
    listen<OnPDDocOpened>(HostNotification::didOpenDoc);
    listen<OnDocumentWillSave>(HostNotification::willWriteDoc);
    listen<OnDocumentDidSave>(HostNotification::didSaveDoc);
    listen<OnDocumentClosed>(HostNotification::docGoesAway);
    listen<OnViewDocumentActivated>(HostNotification::didActivateViewDoc);
    ListenToSigningAndMail();
    RegisterXFAFieldListeners();
    RegisterXFAScripting();
    CoreTool.registerPageTextProvider(hostCallback<ProvideXFAPageText>(), 0);
    // The second manager is created only if the first one was; false tells the caller that one of
    // them is lacking.
    return CreateAutoSaveManager() && CreateTransientObjectManager();
}

void FireDocCloseEvent(PDDoc document)
{
    if (const xqRef form{FindDocumentContext(document, true)})
        fire(*form, XFAActivity::docClose);
}

void DetachDocumentContext(PDDoc document)
{
    if (const xqRef form{FindDocumentContext(document)})
        ReportingEngineErrors([&] { form->releaseFromDocument(); });
}

void XFAConvertDocumentForm(PDDoc document, std::int32_t mode)
{
    constexpr std::int32_t underLockdown = 3;
    // In mode 3 no context is even created, and the function does nothing.
    const xqRef form{mode == underLockdown ? nullptr : GetOrCreateDocumentContext(document)};
    if (!form)
        return;
    form->loading().isViewOpen = true;
    form->loading().isDeferred = false;
    form->loading().load();
}

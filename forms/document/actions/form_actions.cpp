/*
 * Connects the form actions to the host at the start and takes them down at the end. Handlers that
 * need the internet are registered only if the host offers web links, and two parts wait for a
 * named notification that says their partner is ready. Notifications about documents keep the
 * per-document records from outliving their documents.
 */
#include "forms/document/actions/form_actions.h"

#include "forms/document/actions/action_handlers.h"
#include "forms/document/actions/http/efs_request.h"
#include "forms/document/actions/receive/browser_data.h"
#include "forms/document/actions/receive/closing_documents.h"
#include "forms/document/actions/receive/expected_forms.h"
#include "forms/document/actions/receive/portfolio_routes.h"
#include "forms/document/actions/receive/web_capture.h"
#include "forms/document/actions/submit/file_sizes.h"
#include "forms/document/datafiles/data_errors.h"
#include "forms/document/datafiles/envelope.h"
#include "forms/document/formdata/import/waiting_imports.h"
#include "forms/document/formdata/open/data_file_opening.h"
#include "forms/document/net/internet_session.h"
#include "forms/host/tables/host_callback.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/pelu_view_user_interface.h"
#include "pellumo/api/web_link.h"

namespace {

constexpr char internetIsReady[] = "EFS";
constexpr char webCaptureIsReady[] = "Ded2IVU:Handler";

// Withdraws itself before the routine runs, so a later notification of that name doesn't run it
// again. Name and routine are template arguments, so each pair has its own callback, the same one
// for registering and withdrawing.
template <const char* name, void (*routine)()> void runOnce(void*, void*)
{
    PeluView.unregisterNamedNotification(name, hostCallback<runOnce<name, routine>>(), nullptr);
    routine();
}

template <const char* name, void (*routine)()> void onFirstNotification()
{
    PeluView.registerNamedNotification(name, hostCallback<runOnce<name, routine>>(), nullptr);
}

void stopTransfers(void*)
{
    // Requests go before the session is closed, since they may still be using the internet.
    DestroyAllEFSRequests();
    EndAllWebCaptureConversions();
    CloseFormsInternetSession();
}

// The records are keyed by the document's handle, which means nothing once the document is gone.
void ForgetClosedDocument(PDDoc document, void*)
{
    ForgetDocumentFileSize(document);
    ForgetPendingImports(document);
    WatchedDocument::forget(document);
    ClearClosingDocument(document);
}

void onDocumentOpened(PDDoc document, void*)
{
    // A mark left over on this handle would keep data from being imported into a document that is
    // about to be shown.
    ClearClosingDocument(document);
}

template <auto routine> auto handler()
{
    return hostCallback<routine>();
}

}

bool RegisterFormActionHandlers()
{
    if (WebLink)
        RegisterSubmitFormAction();
    RegisterResetFormAction();
    RegisterImportDataAction();
    if (WebLink)
        RegisterFDFDataHandler();
    InstallOpenDocHook();

    constexpr std::int32_t beforeOthers = -100;
    PeluView.registerNotification(
        HostNotification::willUnloadPlugins, extensionID, handler<stopTransfers>(), nullptr);
    PeluView.registerNotification(
        HostNotification::docGoesAway, extensionID, handler<ForgetClosedDocument>(), nullptr);
    PeluViewUserInterface.registerNotification(InterfaceNotification::willShowDoc, extensionID,
        handler<onDocumentOpened>(), nullptr, beforeOthers);
    onFirstNotification<internetIsReady, OpenFormsInternetSession>();
    onFirstNotification<webCaptureIsReady, RegisterWebCaptureHandlers>();

    RegisterFormDataErrors();
    return true;
}

void TerminateFormActionHandlers()
{
    ForgetAllExpectedForms();
    DeleteDeferredTempFiles();
    // The unloading notification runs this too, so each of its steps has to bear a second call.
    stopTransfers(nullptr);
    ForgetAllPortfolioRoutes();
    RememberEnvelopePassword({});
}

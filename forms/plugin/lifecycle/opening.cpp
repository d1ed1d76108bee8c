#include "forms/plugin/lifecycle/opening.h"

#include "forms/document/actions/form_actions.h"
#include "forms/document/formdata/first_values.h"
#include "forms/document/formdata/old_totals.h"
#include "forms/document/formdata/shown_ticks.h"
#include "forms/document/formdata/signed_changes.h"
#include "forms/document/pageview/documents/form_conversion.h"
#include "forms/document/pageview/documents/named_copies.h"
#include "forms/document/pageview/documents/readable_fields.h"
#include "forms/document/pageview/drawing/missing_appearances.h"
#include "forms/document/pageview/widget_texts.h"
#include "forms/document/scripts/events/calculations.h"
#include "forms/document/workflow/datasets/form_file.h"
#include "forms/document/workflow/datasets/signed_totals.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/editors/client_manager.h"
#include "forms/document/xfa_form/events/event_dispatch.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/document/xfa_form/saving/transient_objects.h"
#include "forms/document/xfa_scripts/security/signatures.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/access/signature_locks.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/screen/error_reports.h"
#include "forms/xfa/config/settings/configuration_model.h"
#include "forms/xfa/config/settings/viewer_settings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "pellumo/api/access.h"
#include "pellumo/api/dig_sig_priv.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/packed_data.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"
#include "pellumo/api/xfa.h"
#include "system/work_limit.h"

// In the order in which the host calls it.

namespace {

// 1. The document is there.
void OnPDDocOpened(PDDoc document, void*)
{
    if (const xqRef form{GetOrCreateDocumentContext(document)}) {
        form->loading().isDocumentOpen = true;
        form->loading().load();
    }
}

// 2. It gets no window for now, and its form waits for one.
void OnDocumentOpenDeferred(PDDoc document, void*)
{
    if (const xqRef form{GetOrCreateDocumentContext(document)})
        form->loading().isDeferred = true;
}

// 3. Or it is about to get one.

// The host keeps their addresses.
std::int32_t normalConversion = 1;
std::int32_t lockdownConversion = 3;

// What was sent is shown as it was sent. The document's own state is examined once it has opened.
bool isSentAnswer(PDDoc document)
{
    return XFA.isXFADocument(document) && IsAsSent(DocFormState{document, true});
}

void OnFormConversionRequest(PDDoc document, void* clientData)
{
    if (!document)
        return;
    const std::int32_t mode = *static_cast<const std::int32_t*>(clientData);
    if (tryHost([&] { RequireReadableFields(document, SharedLists::areFine); })
        == errDecodesTooLarge)
        return os::WorkLimit{}.failOuter(); // by which the host closes it again
    if (const xqRef form{isSentAnswer(document) ? GetOrCreateDocumentContext(document) : nullptr})
        form->loading().keepsAnswers = true;
    XFA.convertDocumentForm(document, mode);
    if (mode != normalConversion)
        return;
    tryHost([&] { NameCopiesApart(document); }); // before anybody looks for fields
    tryHost([&] { WatchEntriesWhileOpening(document, IsAsSent(DocFormState{document, true})); });
    tryHost([&] {
        // What somebody has signed is no longer unfinished, and an XFA form draws its own fields.
        const piDocumentContext* const form = FindDocumentContext(document);
        if (FormNeedsAppearances(PDModel.getCosDoc(document)) && !HasSignedField(document)
            && !(form && form->isInteractiveForm()))
            return CompleteForm(document);
        WatchSignedForm(document);
        ForgetLooksBehindSignature(document);
        WatchSignedTotals(document);
        CompleteCalcOrder(document);
        // Who fills in a signed form with another program may leave it to viewers to draw that.
        if (FormNeedsAppearances(PDModel.getCosDoc(document)) && HasSignedField(document))
            MakeMissingAppearances(document);
    });
    tryHost([&] { WatchBarcodes(document); });
}

// 4. It has a window. The fields and the workflow hear of it first.
void OnFormsViewDocumentOpened(ViewDoc view, std::int32_t error, void*)
{
    if (error || !PeluView.getPDFDocument(view))
        return;
    WF_FormDidOpen(view);
    if (DocFormState* state = GetOpenDocuments().getDocStateForView(view))
        state->handleDocumentOpen();
}

bool greetOpenView(ViewDoc view, void*)
{
    OnFormsViewDocumentOpened(view, 0, nullptr);
    return true;
}

// Whether the form wants the viewer to save by itself.
bool wantsAutoSave(PDDoc document)
{
    const piDocumentContext* const form = FindDocumentContext(document);
    XFAConfigurationModelImpl* const config
        = form && form->getAppModel() ? GetXFAConfigurationModel(*form->getAppModel()) : nullptr;
    const auto setting
        = config ? ReadViewerSetting(*config->getXMLElement(), {"autoSave"}) : std::nullopt;
    return setting && setting->compareNoCase("enabled") == 0;
}

void OnViewDocumentOpened(ViewDoc view, std::int32_t error, void*)
{
    const PDDoc document = error ? nullptr : PeluView.getPDFDocument(view);
    const xqRef form{document ? GetOrCreateDocumentContext(document) : nullptr};
    if (document && !form) {
        tryHost([&] { TellIfScriptsAreLeftOut(document); });
        tryHost([&] { TellOfUnreadNumbers(document); });
        tryHost([&] { TellOfUncertainAmounts(document); });
        tryHost([&] { TellOfShownTicks(document); });
        tryHost([&] { WatchOldTotals(document); });
    }
    if (!form)
        return;
    XFAFormLoading& loading = form->loading();
    // Some documents come from no file, and are never announced without their view.
    loading.isDocumentOpen = loading.isViewOpen = loading.isViewAttached = true;
    loading.isDeferred = false;
    loading.keepsAnswers = isSentAnswer(document);
    const bool isReady = loading.load() && form->isLoaded;
    if (const ViewDoc shown = PeluView.findViewDoc(document))
        PeluViewUserInterface.setDocAutoSave(shown, wantsAutoSave(document));
    const bool keepsAnswers = std::exchange(loading.keepsAnswers, false); // the person may go on
    if (isReady && !form->getAnalysis().isScriptModelNone)
        ReportingEngineErrors([&] { form->events().fireDocumentEvent(XFAActivity::docReady); });
    if (isReady && form->getDocument())
        ReportingEngineErrors([&] { loading.tellOfReplacedEntries(); });
    if (isReady && form->getDocument())
        tryHost([&] { TellOfTextsOnNotice(document); });
    if (isReady && form->getDocument())
        ReportingEngineErrors([&] { TellOfChangedSignedData(*form); });
    if (isReady && keepsAnswers && form->getDocument())
        ReportingEngineErrors([&] { loading.keepSentAnswers(); });
    form->loading().forgetOwnChanges();
}

// A screen reader that has just been started, or comes from another document, learns where the
// focus is.
void reportFocus(ViewDoc view, const piDocumentContext* form)
{
    static ViewDoc reported = nullptr;
    if (!PeluSupport.isTableAvailable(AccessTable::routines)
        || std::exchange(reported, view) == view)
        return;
    if (const XFAClientManager* manager = form ? form->rendering().getClientManager() : nullptr)
        return manager->reportFocus();
    const PDAnnot annotation = PeluView.getFocusAnnot(PeluView.getPageView(view));
    if (CPDField* field = annotation ? GetFieldFromAnnot(annotation) : nullptr)
        ReportWidgetAccessibleChange(field, annotation);
}

// 5. It comes to the front, now and whenever the person goes back to it.
void OnViewDocumentActivated(ViewDoc view, void*)
{
    const xqRef form{FindDocumentContext(PeluView.getPDFDocument(view), true)};
    if (form)
        form->rendering().refreshAccessibility();
    reportFocus(view, form.get());
}

}

void XFAConvertDocumentForm(PDDoc document, std::int32_t mode)
{
    const xqRef form{mode == lockdownConversion ? nullptr : GetOrCreateDocumentContext(document)};
    if (!form)
        return;
    // One in which nothing runs is only read.
    if (DigSigPrivHFT && DigSigPrivHFT.isDynamicContentSuppressed(document))
        form->loading().isWatched = false;
    form->loading().isViewOpen = true;
    form->loading().isDeferred = false;
    form->loading().load();
}

void ListenToOpening()
{
    const auto listen = [](std::int32_t& mode) {
        PeluViewUserInterface.registerNotification(InterfaceNotification::willShowDoc, extensionID,
            hostCallback<OnFormConversionRequest>(), &mode, mode);
    };
    listen(normalConversion);
    if (IsTrustLockdownActive())
        listen(lockdownConversion);
    PeluView.registerNotification(HostNotification::didOpenViewDoc, extensionID,
        hostCallback<OnFormsViewDocumentOpened>(), nullptr);
    PeluView.enumViewDocs(hostCallback<greetOpenView>(), nullptr);
}

void ListenToOpeningOfXFAForms()
{
    const auto listen = [](HostNotification notification, auto routine) {
        PeluView.registerNotification(notification, extensionID, routine, nullptr);
    };
    listen(HostNotification::didOpenDoc, hostCallback<OnPDDocOpened>());
    listen(HostNotification::didOpenWithoutWindow, hostCallback<OnDocumentOpenDeferred>());
    listen(HostNotification::didOpenViewDoc, hostCallback<OnViewDocumentOpened>());
    listen(HostNotification::didActivateViewDoc, hostCallback<OnViewDocumentActivated>());
}

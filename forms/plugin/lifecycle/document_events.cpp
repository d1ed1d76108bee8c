#include "forms/plugin/lifecycle/document_events.h"

#include "forms/document/actions/form_actions.h"
#include "forms/document/pageview/documents/form_conversion.h"
#include "forms/document/pageview/documents/password_fields.h"
#include "forms/document/pageview/drawing/missing_appearances.h"
#include "forms/document/scripts/field_scripts.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/fields/autofill/auto_fill.h"
#include "forms/fields/base/field_edit_handler.h"
#include "forms/fields/textedit/text_edit.h"
#include "forms/fields/tree/doc_script_state.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/host_callback.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/forms.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"
#include "pellumo/api/xfa.h"

namespace {

// The host keeps their addresses.
std::int32_t normalConversion = 1;
std::int32_t lockdownConversion = 3;

void OnFormConversionRequest(PDDoc document, void* clientData)
{
    if (!document)
        return;
    const std::int32_t mode = *static_cast<const std::int32_t*>(clientData);
    if (mode == normalConversion && FormNeedsAppearances(PDModel.getCosDoc(document)))
        tryHost([&] { CompleteForm(document); });
    XFA.convertDocumentForm(document, mode);
}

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

// The save goes on whatever happens here, so no step that fails may keep the passwords in.
void OnDocumentWillSaveForms(PDDoc document, SaveParams* params, void*)
{
    if (!document)
        return;
    tryHost([&] {
        constexpr std::uint32_t editGoesOn = 0x800;
        const ViewDoc view = PeluView.findViewDoc(document);
        if (view && !(params->secondFlags & editGoesOn))
            PeluView.clearSelection(view, true);
        TrackDocumentFileSize(document, *params);
    });
    tryHost([&] {
        if (!Forms.hasZazoForm(document))
            return;
        tryHost([&] { SaveCalcOrderBeforeSave(document); });
        // What is being typed would else come into the form when its passwords have gone.
        if (const xqRef form{FindDocumentContext(document, true)})
            form->rendering().endFieldEditing();
        ClearPasswordFields(document);
        MakeMissingAppearances(document);
    });
}

bool isStillOpen(ViewDoc view)
{
    ViewDoc missing = view;
    PeluView.enumViewDocs(hostCallback<[](ViewDoc open, void* wanted) {
        ViewDoc& sought = *static_cast<ViewDoc*>(wanted);
        if (open == sought)
            sought = nullptr;
        return sought != nullptr;
    }>(),
        &missing);
    return !missing;
}

void OnViewDocumentClosing(ViewDoc view, void*)
{
    const PDDoc document = isStillOpen(view) ? PeluView.getPDFDocument(view) : nullptr;
    if (!document)
        return;
    ForgetExpectedFormsOfViewDoc(view);
    if (DocFormState* state = GetOpenDocuments().getDocStateForView(view))
        state->onViewClosing();
    EndAutoFillForDocument(view);
    EndListBoxEdit(view); // left over when its widget was deleted under it
    if (piDocumentContext* context = FindDocumentContext(document))
        context->rendering().detachDisplayView();
}

void OnDocumentWillCloseForms(PDDoc document, void*)
{
    FireDocCloseEvent(document); // its scripts need the document
    DetachDocumentContext(document);
    ReleaseDocScriptState(document, false);
    if (CPDFieldTree* tree = GetAllFields(document, false)) {
        SetClosingDocument(document);
        tree->disable();
    }
}

void OnDocumentClosedForms(PDDoc document, void*)
{
    if (!document)
        return;
    RemoveDocumentTextContext(document);
    GetOpenDocuments().releaseDocStateForDocument(document);
}

template <auto routine> auto handler()
{
    return hostCallback<routine>();
}

}

void RegisterFieldMappingHandlers()
{
    PeluViewUserInterface.registerNotification(InterfaceNotification::willShowDoc, extensionID,
        handler<OnFormConversionRequest>(), &normalConversion, normalConversion);
    if (IsTrustLockdownActive())
        PeluViewUserInterface.registerNotification(InterfaceNotification::willShowDoc, extensionID,
            handler<OnFormConversionRequest>(), &lockdownConversion, lockdownConversion);
    PeluView.registerNotification(HostNotification::didOpenViewDoc, extensionID,
        handler<OnFormsViewDocumentOpened>(), nullptr);
    PeluView.enumViewDocs(hostCallback<greetOpenView>(), nullptr);
    PeluView.registerNotification(
        HostNotification::willWriteDoc, extensionID, handler<OnDocumentWillSaveForms>(), nullptr);
    PeluViewUserInterface.registerNotification(InterfaceNotification::willCloseViewDoc, extensionID,
        handler<OnViewDocumentClosing>(), nullptr, 1);
    PeluView.registerNotification(
        HostNotification::willCloseDoc, extensionID, handler<OnDocumentWillCloseForms>(), nullptr);
    CoreTool.registerNotification(CoreToolNotification::didCloseDoc, extensionID,
        handler<OnDocumentClosedForms>(), nullptr, 0);
}

#include "forms/plugin/lifecycle/closing.h"

#include "forms/document/actions/form_actions.h"
#include "forms/document/workflow/open_documents.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/events/event_dispatch.h"
#include "forms/document/xfa_form/exports/packet_analysis.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/fields/autofill/auto_fill.h"
#include "forms/fields/base/field_edit_handler.h"
#include "forms/fields/textedit/text_edit.h"
#include "forms/fields/tree/doc_script_state.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/screen/error_reports.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/notifications.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"

// In the order in which the host calls it.

namespace {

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

// 1. Its window goes.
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

// 2. The document is about to close.
void OnDocumentWillCloseForms(PDDoc document, void*)
{
    if (const xqRef form{FindDocumentContext(document, true)}) // its scripts need the document
        ReportingEngineErrors([&] { form->events().fireDocumentEvent(XFAActivity::docClose); });
    DetachDocumentContext(document);
    ReleaseDocScriptState(document, false);
    if (CPDFieldTree* tree = GetAllFields(document, false)) {
        SetClosingDocument(document);
        tree->disable();
    }
}

// 3. It has closed; its objects go next.
void OnDocumentClosedForms(PDDoc document, void*)
{
    if (!document)
        return;
    RemoveDocumentTextContext(document);
    GetOpenDocuments().releaseDocStateForDocument(document);
}

// 4. Another may get its handle.
void OnDocumentClosed(PDDoc document, void*)
{
    ForgetXFAPacketAnalysis(document);
    UnregisterDocumentContext(document);
}

}

void DetachDocumentContext(PDDoc document)
{
    if (const xqRef form{FindDocumentContext(document)})
        ReportingEngineErrors([&] { form->releaseFromDocument(); });
}

void ListenToClosing()
{
    PeluViewUserInterface.registerNotification(InterfaceNotification::willCloseViewDoc, extensionID,
        hostCallback<OnViewDocumentClosing>(), nullptr, 1);
    PeluView.registerNotification(HostNotification::willCloseDoc, extensionID,
        hostCallback<OnDocumentWillCloseForms>(), nullptr);
    CoreTool.registerNotification(CoreToolNotification::didCloseDoc, extensionID,
        hostCallback<OnDocumentClosedForms>(), nullptr, 0);
}

void ListenToClosingOfXFAForms()
{
    PeluView.registerNotification(
        HostNotification::docGoesAway, extensionID, hostCallback<OnDocumentClosed>(), nullptr);
}

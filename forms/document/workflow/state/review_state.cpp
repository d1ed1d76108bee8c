/*
 * Covers three moments of an open form: the warning that it can't be saved, the end of typing
 * before its values are used, and the reopening of a tracked form. What has been shown already is
 * remembered in DocFormState, so the reset at reopening has to carry that over.
 */
#include "forms/document/workflow/state/review_state.h"

#include "forms/document/workflow/above/tools.h"
#include "forms/document/workflow/doc_form_state.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/workflow_store.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/rendering/form_rendering.h"
#include "forms/host/preferences/remembered_alerts.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/screen/alerts.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

void MaybeShowSaveWarning(DocFormState& state)
{
    constexpr std::int32_t saveFilledForm = 19;
    const int kind = state.refreshState();
    if (state.hasShownSaveWarning || (kind != FormKind::pdfForm && kind != FormKind::xfaForm))
        return;
    // The containing document is asked, not the form itself. A zero result counts as leave to
    // save, and then there is nothing to warn about.
    const PDDoc portfolio = CoreTool.getParentDocument(state.getPDDoc());
    if (!portfolio
        || PDModel.checkDocPermission(portfolio, permissionDocument, saveFilledForm, nullptr) == 0)
        return;
    // Set before the warning runs, so that a call made meanwhile returns above.
    state.hasShownSaveWarning = true;
    RunNoSaveWarning(state,
        CoreTool.isDocInPortfolio(state.getPDDoc()) ? NoSaveWarning::inPortfolio
                                                    : NoSaveWarning::inAttachment);
}

void CommitPendingEdits(ViewDoc view)
{
    const PageView pageView = view ? PeluView.getPageView(view) : nullptr;
    if (!pageView)
        return;
    // Only a form field loses the focus here; another kind of annotation keeps it.
    if (const PDAnnot focused = PeluView.getFocusAnnot(pageView);
        focused && PDModel.getAnnotType(focused) == "Widget"_atom)
        PeluView.clearFocusAnnot(pageView);
    PeluView.clearSelection(view, true);
    if (piDocumentContext* form = FindDocumentContext(PeluView.getPDFDocument(view)))
        form->rendering().endFieldEditing();
}

void DocFormState::onTrackedFormReopened()
{
    const int kind = refreshState();
    if (kind != FormKind::pdfForm && kind != FormKind::xfaForm)
        return;
    const CAS::Text workflowId = getWorkflowText("workflowId");
    if (getWorkflowState() == WorkflowState::distributedForm && !workflowId.isEmpty()) {
        WorkflowStore& workflows = GetWorkflowStore();
        const CAS::Cab record = workflows.findWorkflowRecord(MakeRecipientWorkflowId(workflowId));
        // The exchange stands last, so the note is used up only when a record without
        // submitHistory has been found.
        if (record.handle() && !record.hasKey("submitHistory")
            && !std::exchange(hasToldToReturn, true))
            ShowNoteWithDontShowAgainById(getViewDoc(), IDS_SHAREDWF_FORM_NOT_SUBMITTED_BEFORE,
                "PeluForm:formNotSubmittedBefore", noteIcon, false);
        workflows.noteReceivedFormOpened(*this);
    }
    // Kept across reset(), so that a warning already given doesn't come again.
    const bool hasWarned = hasShownSaveWarning;
    reset();
    hasShownSaveWarning = hasWarned;
    messageBar.scheduleRefresh();
}

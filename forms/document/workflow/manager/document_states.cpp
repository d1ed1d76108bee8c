/*
 * Keeps one DocFormState for each document and hands it out to the rest of the program. A state is
 * made when it is first asked for and stays in documents_ until it is released, so a pointer to it
 * is good only until then. Requests by view are turned into requests by document. Searches,
 * settings for all documents and the steps around a submission work on the same list.
 */
#include "forms/document/workflow/workflow_manager.h"

#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/state/review_state.h"
#include "forms/fields/above/submit_request.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <algorithm>

DocFormState* CFormWorkFlowMgr::getDocState(PDDoc document, bool isInWindow)
{
    if (!document)
        return nullptr;
    // A known state is returned as it is, so isInWindow counts only for the first request about a
    // document.
    if (const auto known = std::ranges::find(documents_, document, &DocFormState::getPDDoc);
        known != documents_.end())
        return known->get();
    // If the construction fails inside tryHost, this stays null: nothing is added to the list and
    // the caller gets null. A later request tries again.
    std::unique_ptr<DocFormState> state;
    tryHost([&] { state = std::make_unique<DocFormState>(document, isInWindow); });
    return state ? documents_.emplace_back(std::move(state)).get() : nullptr;
}

DocFormState* CFormWorkFlowMgr::getDocStateForView(ViewDoc view)
{
    return view ? getDocState(PeluView.getPDFDocument(view), true) : nullptr;
}

DocFormState* CFormWorkFlowMgr::getDocStateForDocument(PDDoc document)
{
    return getDocState(document, false);
}

void CFormWorkFlowMgr::releaseDocStateForView(ViewDoc view)
{
    releaseDocStateForDocument(PeluView.getPDFDocument(view));
}

void CFormWorkFlowMgr::releaseDocStateForDocument(PDDoc document)
{
    const auto gone = std::ranges::find(documents_, document, &DocFormState::getPDDoc);
    if (gone == documents_.end())
        return;
    // What ends with it may ask for other states.
    const std::unique_ptr<DocFormState> state = std::move(*gone);
    // The entry leaves the list before the state is destroyed at the end of the function.
    // Otherwise a search made during the destruction would meet an entry that has been moved from.
    documents_.erase(gone);
}

DocFormState* CFormWorkFlowMgr::findOpenDocState(const CAS::Text& workflowId, std::uint32_t state)
{
    // The id asked for is brought to its plain form once, while the stored one is compared as it
    // stands. Documents without a view are passed over even if their id and state match.
    const std::string id = GetPlainWorkflowId(workflowId).utf8();
    for (const auto& document : documents_)
        if (document->getWorkflowState() == state && document->getViewDoc()
            && document->getWorkflowText("workflowId").utf8() == id)
            return document.get();
    return nullptr;
}

bool CFormWorkFlowMgr::hasDocumentInState(std::uint32_t state) const
{
    return std::ranges::any_of(
        documents_, [&](const auto& document) { return document->getWorkflowState() == state; });
}

void CFormWorkFlowMgr::setFieldHighlightForAll(bool on)
{
    for (const auto& document : documents_) {
        document->setRuntimeHighlight(on);
        document->setRequiredHighlight(on);
    }
}

void CFormWorkFlowMgr::setMessageBarStateForAll(bool shown)
{
    for (const auto& document : documents_)
        if (const ViewDoc view = document->getViewDoc()) {
            PeluViewUserInterface.setDocMessageBarState(view, shown, shown);
            PeluViewUserInterface.updateDocumentUI(view, false);
        }
}

// The submission is never stopped here, as the answer is true in every case. isWorkflowMail is
// written only when there is a state, so the caller has to give it a starting value.
bool CFormWorkFlowMgr::beforeSubmit(const SubmitRequest& request, bool& isWorkflowMail)
{
    const ViewDoc view = request.viewDoc ? request.viewDoc : PeluView.getActiveViewDoc();
    if (DocFormState* state = getDocStateForView(view))
        isWorkflowMail = state->checkEmailSubmit(request);
    return true;
}

void CFormWorkFlowMgr::afterSubmit(const SubmitRequest& request)
{
    // Falls back to the active view just as beforeSubmit does, so that a request without a view is
    // recorded with the document that was checked, provided the same view is still active.
    const ViewDoc view = request.viewDoc ? request.viewDoc : PeluView.getActiveViewDoc();
    if (DocFormState* state = getDocStateForView(view))
        state->recordSubmission(request);
}

FormInWorkflow* GetFormInWorkflow(ViewDoc view)
{
    return GetFormWorkFlowMgr()->getDocStateForView(view);
}

FormInWorkflow* GetFormInWorkflow(PDDoc document)
{
    return GetFormWorkFlowMgr()->getDocStateForDocument(document);
}

void NoteFieldFocus(ViewDoc view)
{
    if (DocFormState* state = GetFormWorkFlowMgr()->getDocStateForView(view))
        MaybeShowSaveWarning(*state);
}

#include "forms/document/workflow/open_documents.h"

#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/document/workflow/state/review_state.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <algorithm>

DocFormState* OpenDocuments::getDocState(PDDoc document, bool isInWindow)
{
    if (!document)
        return nullptr;
    if (const auto known = std::ranges::find(documents_, document, &DocFormState::getPDDoc);
        known != documents_.end())
        return known->get();
    std::unique_ptr<DocFormState> state;
    tryHost([&] { state = std::make_unique<DocFormState>(document, isInWindow); });
    return state ? documents_.emplace_back(std::move(state)).get() : nullptr;
}

DocFormState* OpenDocuments::getDocStateForView(ViewDoc view)
{
    return view ? getDocState(PeluView.getPDFDocument(view), true) : nullptr;
}

DocFormState* OpenDocuments::getDocStateForDocument(PDDoc document)
{
    return getDocState(document, false);
}

void OpenDocuments::releaseDocStateForView(ViewDoc view)
{
    releaseDocStateForDocument(PeluView.getPDFDocument(view));
}

void OpenDocuments::releaseDocStateForDocument(PDDoc document)
{
    const auto gone = std::ranges::find(documents_, document, &DocFormState::getPDDoc);
    if (gone == documents_.end())
        return;
    // What ends with it may ask for other states.
    const std::unique_ptr<DocFormState> state = std::move(*gone);
    documents_.erase(gone);
}

void OpenDocuments::releaseAll()
{
    while (!documents_.empty())
        releaseDocStateForDocument(documents_.back()->getPDDoc());
}

DocFormState* OpenDocuments::findOpenDocState(const CAS::Text& workflowId, std::uint32_t state)
{
    const std::string id = GetPlainWorkflowId(workflowId).utf8();
    for (const auto& document : documents_)
        if (document->getWorkflowState() == state && document->getViewDoc()
            && document->getWorkflowText("workflowId").utf8() == id)
            return document.get();
    return nullptr;
}

void OpenDocuments::setFieldHighlightForAll(bool on)
{
    for (const auto& document : documents_) {
        document->colours.setRuntimeHighlight(on);
        document->colours.setRequiredHighlight(on);
    }
}

void OpenDocuments::setMessageBarStateForAll(bool shown)
{
    for (const auto& document : documents_)
        if (const ViewDoc view = document->getViewDoc()) {
            PeluViewUserInterface.setDocMessageBarState(view, shown, shown);
            PeluViewUserInterface.updateDocumentUI(view, false);
        }
}

FormInWorkflow* GetFormInWorkflow(ViewDoc view)
{
    return GetOpenDocuments().getDocStateForView(view);
}

FormInWorkflow* GetFormInWorkflow(PDDoc document)
{
    return GetOpenDocuments().getDocStateForDocument(document);
}

void NoteFieldFocus(ViewDoc view)
{
    if (DocFormState* state = GetOpenDocuments().getDocStateForView(view))
        MaybeShowSaveWarning(*state);
}

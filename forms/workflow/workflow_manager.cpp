#include "forms/workflow/workflow_manager.h"

#include "forms/fields/access/form_permissions.h"
#include "forms/pageview/drawing/font_check.h"
#include "forms/xfa/client/document_context.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <map>

namespace {

std::map<PDDoc, DocFormState> states;

}

DocFormState::DocFormState(PDDoc document)
    : document_{document}
{
}

DocFormState::~DocFormState() = default;

void DocFormState::onViewClosing()
{
    if (fieldNamePopup)
        fieldNamePopup->close();
}

ViewDoc DocFormState::getViewDoc() const
{
    return PeluView.findViewDoc(document_);
}

DocFormState* CFormWorkFlowMgr::getDocStateForAVDoc(ViewDoc view)
{
    return view ? getDocStateForPDDoc(PeluView.getPDFDocument(view)) : nullptr;
}

DocFormState* CFormWorkFlowMgr::getDocStateForPDDoc(PDDoc document)
{
    return document ? &states.try_emplace(document, document).first->second : nullptr;
}

void CFormWorkFlowMgr::releaseDocStateForAVDoc(ViewDoc view)
{
    states.erase(PeluView.getPDFDocument(view));
}

void CFormWorkFlowMgr::releaseDocStateForPDDoc(PDDoc document)
{
    states.erase(document);
}

CFormWorkFlowMgr* GetFormWorkFlowMgr()
{
    static CFormWorkFlowMgr manager;
    return &manager;
}

void DestroyFormWorkFlowMgr()
{
    states.clear();
}

bool DocumentHasFormFields(PDDoc document)
{
    if (bool hasFields = false; HasZazoFormFields(document, hasFields) && hasFields)
        return true;
    const piDocumentContext* form = FindDocumentContext(document, true);
    return form && form->needsDynamicRender(true);
}

bool CanEnterFormEditing(ViewDoc view)
{
    constexpr int xfaForm = 3;
    constexpr std::int32_t modifyOperation = 4;
    DocFormState* state = GetFormWorkFlowMgr()->getDocStateForAVDoc(view);
    if (!state)
        return false;
    const int kind = state->refreshState();
    const std::uint32_t workflow = state->getWorkflowState();
    if (state->isAuthoringBlocked() || workflow == 2 || workflow == 5 || workflow == 6
        || !CanEditFormFields(nullptr, view) || kind == xfaForm)
        return false;
    return PeluViewUserInterface.checkDocPermission(view, permissionDocument, modifyOperation);
}

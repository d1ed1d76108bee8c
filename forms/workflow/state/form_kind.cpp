#include "forms/fields/access/form_permissions.h"
#include "forms/pageview/drawing/font_check.h"
#include "forms/workflow/workflow_manager.h"
#include "forms/xfa/client/document_context.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view_user_interface.h"

bool DocumentHasFormFields(PDDoc document)
{
    if (bool hasFields = false; HasZazoFormFields(document, hasFields) && hasFields)
        return true;
    const piDocumentContext* form = FindDocumentContext(document, true);
    return form && form->needsDynamicRender(true);
}

bool CanEnterFormEditing(ViewDoc view)
{
    constexpr std::int32_t modifyOperation = 4;
    DocFormState* state = GetFormWorkFlowMgr()->getDocStateForAVDoc(view);
    if (!state)
        return false;
    const int kind = state->refreshState();
    const std::uint32_t workflow = state->getWorkflowState();
    if (workflow == WorkflowState::dataSet || workflow == WorkflowState::keptResponse
        || workflow == WorkflowState::archive || !CanEditFormFields(nullptr, view)
        || kind == FormKind::xfaForm)
        return false;
    return PeluViewUserInterface.checkDocPermission(view, permissionDocument, modifyOperation);
}

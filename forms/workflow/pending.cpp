#include "forms/workflow/online_service.h"
#include "forms/workflow/workflow_manager.h"

std::string ServiceApplicationName;

// No form is distributed or tracked yet, so no document has a state here.

int DocFormState::refreshState()
{
    return 0;
}
std::uint32_t DocFormState::getWorkflowState() const
{
    return 0;
}
void DocFormState::setWorkflowState(std::uint32_t) { }
void DocFormState::setFieldsDetected(bool) { }
void DocFormState::handleDocumentOpen(bool) { }
void DocFormState::onViewClosing() { }
void DocFormState::onToolChanged(Tool, Tool) { }
void DocFormState::onPageViewShown(PageView) { }
bool DocFormState::describeSubmitButton(CPDField*, CAS::Text&) const
{
    return false;
}
void DocFormState::setRuntimeHighlight(bool) { }
void DocFormState::setRequiredHighlight(bool) { }
bool DocFormState::isHighlightFieldsOn() const
{
    return false;
}
bool DocFormState::isHighlightRequiredOn() const
{
    return false;
}
DocFormState* CFormWorkFlowMgr::getDocStateForAVDoc(ViewDoc)
{
    return nullptr;
}
DocFormState* CFormWorkFlowMgr::getDocStateForPDDoc(PDDoc)
{
    return nullptr;
}
void CFormWorkFlowMgr::noteFieldFocus(ViewDoc) { }
void CFormWorkFlowMgr::openTracker() { }
void CFormWorkFlowMgr::showTracker() { }

CFormWorkFlowMgr* GetFormWorkFlowMgr()
{
    static CFormWorkFlowMgr manager;
    return &manager;
}
void DestroyFormWorkFlowMgr() { }
bool IsEditableWorkflowDocument(ViewDoc)
{
    return false;
}
bool CanEditFormDocument(ViewDoc)
{
    return false;
}
bool ClearFormAllowed(DocFormState*, PDDoc)
{
    return false;
}
void ShowCirrovaneFormwrightWarning() { }
void OnTrackerPanelShowing(void*, void*) { }
void OnTrackerPanelDestroying(void*, void*) { }
void DistributeFormCommand(void*) { }
bool DistributeFormEnabled(void*)
{
    return false;
}
void ToggleHighlightFieldsCommand(void*) { }
bool HighlightFieldsEnabled(void*)
{
    return false;
}
bool HighlightFieldsMarked(void*)
{
    return false;
}

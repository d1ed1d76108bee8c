#include "forms/actions/submit/mailto.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/cab.h"
#include "forms/ui/textedit/commands/list_type_dialog.h"
#include "forms/workflow/data_sets.h"
#include "forms/workflow/envelopes.h"
#include "forms/workflow/online_service.h"
#include "forms/workflow/respondents.h"
#include "forms/workflow/workflow_cabinet.h"
#include "forms/workflow/workflow_manager.h"
#include "pellumo/api/errors.h"

std::string ServiceApplicationName;

// No form is distributed or tracked yet, so every document has the plain state.

int DocFormState::refreshState()
{
    return 0;
}
void DocFormState::setStateCode(int) { }
std::uint32_t DocFormState::getWorkflowState() const
{
    return 0;
}
void DocFormState::setWorkflowState(std::uint32_t) { }
void DocFormState::setFieldsDetected(bool) { }
void DocFormState::handleDocumentOpen(bool) { }
bool DocFormState::isAuthoringBlocked() const
{
    return false;
}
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
void CFormWorkFlowMgr::noteFieldFocus(ViewDoc) { }
bool CFormWorkFlowMgr::findDesktopApp(CAS::Text&)
{
    return false;
}
void CFormWorkFlowMgr::launchDesktopApp(const CAS::Text&) { }
void CFormWorkFlowMgr::openTracker() { }
void CFormWorkFlowMgr::showTracker() { }
void CFormWorkFlowMgr::setFieldHighlightForAll(bool) { }
void CFormWorkFlowMgr::setMessageBarStateForAll(bool) { }

CAS::Text GetWorkflowCabinetText(PDDoc, const char*)
{
    return {};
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

// No document has a record of a workflow, nor a bar.

std::int32_t DocFormState::getWorkflowType() const
{
    return 0;
}
CAS::Text DocFormState::getWorkflowText(const char*) const
{
    return {};
}
bool DocFormState::getWorkflowBool(const char*) const
{
    return false;
}
CAS::Cab DocFormState::copyWorkflowRecord() const
{
    return {};
}
void DocFormState::attachView(ViewDoc, bool) { }
void DocFormState::scheduleRefresh() { }
MailFields DocFormState::getMailFields() const
{
    return {};
}
bool DocFormState::isMessageBarActive()
{
    return false;
}
Atom DocFormState::getMessageBarToolbar()
{
    return Atom::none;
}
HostImageRecord* DocFormState::getMessageBarIcon()
{
    return nullptr;
}
CAS::Text DocFormState::getMessageBarInstructions()
{
    return {};
}
CAS::Text DocFormState::getMessageBarDescription()
{
    return {};
}
std::int32_t DocFormState::getMessageBarPriority()
{
    return 0;
}
bool CFormWorkFlowMgr::isOwnWorkflow(const CAS::Text&) const
{
    return false;
}
bool CFormWorkFlowMgr::beforeSubmit(const SubmitRequest&, bool&)
{
    return true;
}
void CFormWorkFlowMgr::afterSubmit(const SubmitRequest&) { }

// So none can be returned.

void DocFormState::storeWorkflowRecord(const CAS::Cab&, bool)
{
    raiseHostError(errNotSupported);
}
void DocFormState::submitToCollection(CAS::File&, const CAS::Text&, const CAS::Text&)
{
    raiseHostError(errNotSupported);
}
CEVE2AskUserIdentityDlg::CEVE2AskUserIdentityDlg(ViewDoc) { }
ItemId CEVE2AskUserIdentityDlg::run()
{
    raiseHostError(errNotSupported);
}
CAS::Text BuildFormsMetadataBlock(
    PDDoc, const CAS::Text&, const CAS::Text&, const CAS::Text&, const CAS::Text&)
{
    raiseHostError(errNotSupported);
}

// Nor is any file a data set or an archive.

void AddReturnedFormsToDataSet(PDDoc, const std::vector<CAS::Path>&, const CAS::Text&)
{
    raiseHostError(errNotSupported);
}
CAS::Cab GetArchiveHistory(DocFormState&)
{
    return {};
}
bool ValidateArchiveFile(const CAS::Path&, PDDoc*)
{
    return false;
}

// As if the person had cancelled.
void RunListTypeSelectionDialog(TextFormatToolbar&, ListFormat, std::int32_t, bool) { }
void MarkAsWorkflowEnvelope(PDDoc) { }

// No document is an envelope.
PDDoc OpenEnvelopeForm(PDDoc)
{
    return nullptr;
}

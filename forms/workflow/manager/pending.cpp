#include "forms/ui/textedit/commands/list_type_dialog.h"
#include "forms/workflow/manager/dialogs/distribution_start.h"
#include "forms/workflow/online_service.h"
#include "forms/workflow/workflow_manager.h"

std::string ServiceApplicationName;

// There is nothing to show or to open yet.

void CFormWorkFlowMgr::openTracker(const CAS::Text&) { }

bool CFormWorkFlowMgr::sendReminder(const CAS::Text&, bool)
{
    return false;
}
bool CFormWorkFlowMgr::emailInitiator(const CAS::Text&)
{
    return false;
}
bool CFormWorkFlowMgr::inviteRecipients(const CAS::Text&)
{
    return false;
}
bool CFormWorkFlowMgr::verifyFormFile(const CAS::Path&, const CAS::Text&, PDDoc*)
{
    return false;
}
bool CFormWorkFlowMgr::openWorkflowForm(const CAS::Text&)
{
    return false;
}
CFormWorkFlowMgr::OpenResult CFormWorkFlowMgr::openDataSet(const CAS::Text&)
{
    return OpenResult::failed;
}
bool CFormWorkFlowMgr::moveDataSet(const CAS::Text&)
{
    return false;
}
bool CFormWorkFlowMgr::confirmWorkflowDeletion(const CAS::Text&, std::int32_t)
{
    return false;
}
bool CFormWorkFlowMgr::showRespondentData(const CAS::Text&, const CAS::Text&)
{
    return false;
}

// No workflow has a server, nor the person the desktop application.

void CFormWorkFlowMgr::attachWorkflowStores() { }
bool CFormWorkFlowMgr::connectServerWorkflow(CAS::Cab&)
{
    return false;
}
bool CFormWorkFlowMgr::refreshWorkflow(const CAS::Text&)
{
    return false;
}
bool CFormWorkFlowMgr::queueSubmission(const CAS::Text&, CAS::File&, const CAS::Text&)
{
    return false;
}
bool CFormWorkFlowMgr::findDesktopApp(CAS::Text&)
{
    return false;
}
void CFormWorkFlowMgr::launchDesktopApp(const CAS::Text&) { }

// Mail is the only way that forms can go.
DistributionStart RunDistributionStartDialog(ViewDoc)
{
    return {.choice = DistributionStart::email};
}

// As if the person had cancelled.
void RunListTypeSelectionDialog(TextFormatToolbar&, ListFormat, std::int32_t, bool) { }
void ShowCirrovaneFormwrightWarning() { }

#include "forms/ui/textedit/commands/list_type_dialog.h"
#include "forms/workflow/manager/dialogs/distribution_start.h"
#include "forms/workflow/online_service.h"
#include "forms/workflow/workflow_manager.h"

std::string ServiceApplicationName;

// There is no tracker yet.

void CFormWorkFlowMgr::openTracker(const CAS::Text&) { }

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

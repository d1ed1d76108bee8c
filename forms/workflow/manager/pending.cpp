#include "forms/ui/textedit/commands/list_type_dialog.h"
#include "forms/workflow/manager/dialogs/distribution_start.h"
#include "forms/workflow/workflow_manager.h"

// The person doesn't have the desktop application.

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

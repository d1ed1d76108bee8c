#include "forms/workflow/workflow_manager.h"

// The person doesn't have the desktop application.

bool CFormWorkFlowMgr::findDesktopApp(CAS::Text&)
{
    return false;
}
void CFormWorkFlowMgr::launchDesktopApp(const CAS::Text&) { }

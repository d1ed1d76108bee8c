#include "forms/workflow/workflow_manager.h"

// There is no tracker yet.
void OnTrackerPanelShowing(void*, void*) { }
void OnTrackerPanelDestroying(void*, void*) { }

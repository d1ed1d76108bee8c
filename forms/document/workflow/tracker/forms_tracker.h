#pragma once

#include "forms/host/values/text.h"

// The viewer's tracker, as far as it shows forms.

void OpenTracker(const CAS::Text& workflowId = CAS::Text{}); // where that is selected

// Handlers of the tracker panel's notifications
void OnTrackerPanelShowing(void* data, void* clientData);
void OnTrackerPanelDestroying(void* data, void* clientData);

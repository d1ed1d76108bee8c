#pragma once

#include "pellumo/api/types.h"

// Handlers of the host's numbered notifications.

// 26: the document's views start anew.
void OnViewDocReset(PDDoc document, void* clientData);
// 117: another tool is active.
void OnToolChanged(ViewDoc view, Tool previous, Tool now, void* clientData);

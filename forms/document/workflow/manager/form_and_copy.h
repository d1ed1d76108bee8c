#pragma once

#include "pellumo/api/types.h"

// A form that is about to be distributed, and the prepared copy that goes out. The copy lies in a
// temporary folder of its own. There is one such pair at a time.

// The copy of an earlier pair is released, and its form forgotten. The person may want the copy
// cleared.
void SetPendingWorkflowDocs(PDDoc form, PDDoc copy, bool isCleared);
PDDoc GetPendingForm(); // the form; null when there is none
PDDoc GetPendingCopy(); // the copy
bool IsPendingCopyCleared();
// Forgets both. A form that no window shows is closed all the same.
void ReleasePendingWorkflowDocs(bool closeForm);

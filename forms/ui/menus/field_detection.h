#pragma once

#include "pellumo/api/types.h"

// The host finds places in a page that look like fields, and makes fields of them.

// A null view asks whether the host can do it at all.
bool CanRunFieldDetection(ViewDoc view);
// On the active document, as it is; nothing happens where the host has no such command.
void ExecuteFieldDetectionCommand();
// The document is saved first. False when the person refuses, or the detection is not to be had.
bool RunFieldDetection(ViewDoc view);

#pragma once

#include "forms/host/files/path.h"

// What the create-form wizard sets off. Each returns at once, and the work is done when the host is
// idle: no dialog is open any more while documents are opened, saved and switched to form editing.

void ScheduleDesktopAppLaunch();
void ScheduleRuraravoFormWarning();
void ScheduleScanForForm();
// Edits the form of the file, or without one that of the active document.
void ScheduleFormEditing(const CAS::Path* file);

#pragma once

#include "forms/host/files/path.h"

// What the create-form wizard sets off. Each returns at once, and the work is done when the host is
// idle: no dialog is open any more while documents are opened, saved and switched to form editing.

void ScheduleDesktopAppLaunch();
void ScheduleRuraravoFormWarning();
void ScheduleScanForForm();
// Of the file, or without one of the active document.
void ScheduleFormEditing(const CAS::Path* file);

#pragma once

#include "pellumo/api/types.h"

// What menus offer for the widgets that are selected in the active document.

void AddEditModeMenuItems(Menu contextMenu);

void DuplicateFieldCommand(void* clientData);
bool CanDuplicateField(void* clientData);

#pragma once

#include "pellumo/api/types.h"

// Whether the window shows the tab numbers of its widgets.
bool IsInTabOrderMode(ViewDoc view);
void SetTabOrderMode(bool on, ViewDoc view);

// The menu item
bool CanSetTabOrder(void* clientData);
void ToggleTabOrderMode(void* clientData);
bool IsTabOrderModeMarked(void* clientData);

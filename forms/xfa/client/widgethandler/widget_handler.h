#pragma once

#include "pellumo/api/types.h"

// The handler through which the host's page views reach every widget: pointer, clicks, keys, focus,
// drawing.

bool RegisterWidgetEventHandler(); // false ends the plug-in's start
void UnregisterWidgetEventHandler();

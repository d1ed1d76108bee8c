#pragma once

#include "pellumo/api/types.h"

// The handler through which the host's page views reach every widget: pointer, clicks, keys, focus,
// drawing.

bool RegisterWidgetEventHandler(); // false ends the plug-in's start
void UnregisterWidgetEventHandler();

// Centres it along an axis where it is smaller than what the page view shows.
void ScrollAnnotIntoView(PageView pageView, PDAnnot annotation);

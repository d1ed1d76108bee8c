#pragma once

#include "forms/ui/authoring/field_edit_undo.h"
#include "pellumo/api/types.h"

// The fields panel and the properties of widgets.

bool RegisterFieldsPanelNotifications(); // false ends the plug-in's start
void RegisterFieldsPanelViewNotifications();
void UnregisterFieldsPanelViewNotifications();
void InitWidgetPropertyHandler();
void ReleaseWidgetPropertyHandler();
void RefreshFieldsPanel(ViewDoc view);

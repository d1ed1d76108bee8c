#pragma once

#include "forms/util/values/cagg.h"

// The handlers through which the host's documents reach widget annotations and form actions.

// What the handler of widgets hands out as a copy: the properties of the field and of the widget.
struct WidgetCopyData {
    CAgg field;
    CAgg widget;
};

void InstallWidgetAnnotHandler();
void RemoveWidgetAnnotHandler();
void InstallFormActionHandlers();

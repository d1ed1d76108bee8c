#pragma once

#include "forms/util/values/cagg.h"

// The handlers through which the host's documents reach widget annotations and form actions.

// What the handler of widgets hands out as a copy: the properties of the field and of the widget.
// Of a button, also whether it was on, and on by default, and in which document.
struct WidgetCopyData {
    CAgg field;
    CAgg widget;
    PDDoc document = nullptr;
    bool isOn = false;
    bool isOnByDefault = false;
};

void InstallWidgetAnnotHandler();
void RemoveWidgetAnnotHandler();
void InstallFormActionHandlers();

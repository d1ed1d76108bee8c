#pragma once

// The handlers through which the host's documents reach widget annotations and form actions.

void InstallWidgetAnnotHandler();
void RemoveWidgetAnnotHandler();
void InstallFormActionHandlers();

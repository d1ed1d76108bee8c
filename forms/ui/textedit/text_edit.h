#pragma once

#include "pellumo/api/table.h"

// In-place editing of text and the table that offers it to other plug-ins.

void RegisterTextEditPanels();
void ReleaseTextEditSelectionServer();
void EndTextEditSelectionMode(ViewDoc view);
HostTable BuildTextServicesTable(ExtensionID extension);

#pragma once

#include "pellumo/api/types.h"

// In-place editing of text.

void RegisterTextEditPanels();
void ReleaseTextEditSelectionServer();
void EndTextEditSelectionMode(ViewDoc view);

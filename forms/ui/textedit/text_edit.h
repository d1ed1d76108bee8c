#pragma once

#include "pellumo/api/types.h"

// In-place editing of text.

void RegisterTextEditPanels();
void ReleaseTextEditSelectionServer();
void EndTextEditSelectionMode(ViewDoc view);
// What a document's selection is while text is edited in a field.
Atom GetTextSelectionType();

#pragma once

#include "pellumo/api/types.h"

// In-place editing of text.

void RegisterTextEditPanels();
void ReleaseTextEditSelectionServer();
void EndTextEditSelectionMode(ViewDoc view);
// What a document's selection is while text is edited in a field.
Atom GetTextSelectionType();

// The edit under way in a document on screen.
class PLTSInteractiveContext;
PLTSInteractiveContext* FindActiveTextContext(ViewDoc view); // null when there is none
bool IsAnnotInActiveEdit(ViewDoc view, PDAnnot annotation); // an edit of the widget's own field

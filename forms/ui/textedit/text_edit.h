#pragma once

#include "pellumo/api/types.h"

#include <memory>

class PLTSInteractiveContext;
class PLTSPeluInteractiveContext;
class PeluTextEditClient;
struct TextEditParams;

// In-place editing of text. A document on screen has at most one edit under way, which is the
// document's selection: taking the selection away ends the edit.

void InitTextSelectionServer();
void TerminateTextSelectionServer();
void RegisterTextEditPanels();
void RemoveDocumentTextContext(PDDoc document); // what its texts shared; it has closed
// What a document's selection is while text is edited in a field.
Atom GetTextSelectionType();
void ClearTextSelection(ViewDoc view); // other selections stay

// Opens an edit over the widget; an earlier one in the document ends. The context is the
// document's, and gone once its edit has ended. Raises host errors.
PLTSPeluInteractiveContext* CreateInPlaceEdit(const TextEditParams& params, PageView pageView,
    std::unique_ptr<PeluTextEditClient> client, PDAnnot annotation);

// The edit under way. The document may be null.
PLTSInteractiveContext* FindActiveTextContext(ViewDoc view); // null when there is none
bool IsAnnotInActiveEdit(ViewDoc view, PDAnnot annotation); // an edit of the widget's own field

// An edit that ends: its client may still be at work.
PLTSInteractiveContext* FindEndingTextContext(ViewDoc view);
bool IsAnnotInEndingEdit(ViewDoc view, PDAnnot annotation);

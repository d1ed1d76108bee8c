#pragma once

#include "pellumo/api/types.h"

#include <memory>

class PLTSInteractiveContext;
class PLTSPeluInteractiveContext;
class PeluTextEditClient;
class xqTextContext;
struct TextEditParams;

// In-place editing of text. A document on screen has at most one edit under way, which is the
// document's selection: taking the selection away ends the edit.

void InitTextSelectionServer();
void TerminateTextSelectionServer();

// What a document's selection is while text is edited in a field; Atom::none before the start.
Atom GetTextSelectionType();
bool SetTextSelection(ViewDoc view, PLTSInteractiveContext* context, bool highlight);
void ClearTextSelection(ViewDoc view); // other selections stay
void NotifyTextSelectionChanged(ViewDoc view); // the attributes of the selected text

// Opens an edit over the widget; an earlier one in the document ends. The context is the
// document's, and gone once its edit has ended. One that is driven externally gets clicks and is
// drawn through its client alone. Raises host errors.
PLTSPeluInteractiveContext* CreateInPlaceEdit(const TextEditParams& params, PageView pageView,
    std::unique_ptr<PeluTextEditClient> client, PDAnnot annotation, bool externallyDriven,
    bool xfaDocument);

// The edit under way. The document may be null.
PLTSInteractiveContext* FindActiveTextContext(ViewDoc view); // null when there is none
bool IsAnnotInActiveEdit(ViewDoc view, PDAnnot annotation); // an edit of the widget's own field
// For contexts of other kinds too. One that is registered already stays.
void RegisterActiveTextContext(ViewDoc view, PLTSInteractiveContext* context);
void UnregisterActiveTextContext(ViewDoc view, PLTSInteractiveContext* context);

// An edit that ends: its client may still be at work.
PLTSInteractiveContext* FindEndingTextContext(ViewDoc view);
bool IsAnnotInEndingEdit(ViewDoc view, PDAnnot annotation);

// What all texts of a document share; null for no document.
xqTextContext* GetDocumentTextContext(PDDoc document);
void RemoveDocumentTextContext(PDDoc document); // it has closed

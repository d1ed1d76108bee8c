#pragma once

#include "pellumo/api/pelu_view_user_interface.h"
#include "pellumo/api/undo.h"
#include "pellumo/core/tables.h"

#include <string>

// Each document's list of what can be undone and redone.

namespace pellumo::view {

// See entries/PeluView.def.
void addUndo(ViewDoc document, const UndoHandler* handler, void* data);
void* getUndoData(UndoRecord record);
void beginUndoGroup(ViewDoc document);
void endUndoGroup(ViewDoc document, HostText undoTitle, HostText redoTitle);

enum class UndoWay { undo, redo };

// The two commands of the Edit menu.
bool canTakeStep(ViewDoc document, UndoWay way);
bool takeStep(ViewDoc document, UndoWay way); // false unless all of it was done
std::string titleOfStep(ViewDoc document, UndoWay way); // "Undo" or "Redo" when there is none

// Whether the person has done something since the last save that can be undone, whatever a script
// says of the document.
bool hasUnsavedSteps(ViewDoc document);
void noteStepsSaved(ViewDoc document);
void noteLastingEntry(ViewDoc document); // of which there is no step

// Frees all records. They hold page numbers and objects of the document.
void clearUndoList(ViewDoc document);

void addUndoEntries(TableBuilder<PeluViewTable>& table);
void addUndoEntries(TableBuilder<PeluViewUserInterfaceTable>& table);

}

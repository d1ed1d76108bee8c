#pragma once

#include "pellumo/api/dialog_pages.h"
#include "pellumo/core/tables.h"

// The properties of what is selected: a window of tabs and a bar for each handler.

namespace pellumo::ui {

// Whether some handler has tabs for what the document has selected.
bool hasPropertiesToShow(ViewDoc document);
void closePropertyContainers();

// What the handlers show may be out of date, after undo and redo for one. They are asked from the
// event loop, and not for what a page changes itself.
void refreshProperties();

// Deletes the pages and bars, and forgets the handlers.
void endPropertyHandlers();

void addPropertyEntries(TableBuilder<PeluViewUserInterfaceTable>& table);

}

#pragma once

#include "pellumo/api/authoring.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/core/tables.h"

// Form-edit mode, which each document enters and leaves on its own. In its layout fields are drawn
// and arranged; its preview shows them as people fill them in.

namespace pellumo::ui {

bool isInLayout(ViewDoc document);

// Tells the views that lie over the pages, which may close then.
void announceViewEvent(ViewEvent::Kind kind);

// What was typed over the pages, and what plug-ins have put off, gets into the document.
void finishPendingWork(ViewDoc document);

// Pages that are ordered by rows or columns list their annotations so. Those where annotations have
// come or moved are sorted from the event loop, or at once by this.
void sortChangedPages(ViewDoc document);

void addAuthoringEntries(TableBuilder<PeluViewUserInterfaceTable>& table);
void addAuthoringEntries(TableBuilder<PeluViewTable>& table);
void addAuthoringEntries(TableBuilder<CoreToolTable>& table);

}

#pragma once

#include "pellumo/api/types.h"

#include <vector>

// The panel that lists the fields of a document beside its layout. Where a window has none, nothing
// happens.

void ExportFieldsPanelEntries();
bool RegisterFieldsPanelNotifications(); // false ends the plug-in's start
void InitFieldsPanel();
void TermFieldsPanel();

// The nodes of the selected widgets become the selected ones, and come into sight.
void SyncFieldsPanelWithSelection(ViewDoc view);

// Of the selected nodes: how many are fields or widgets, and all widgets that they stand for.
std::int32_t CountSelectedFieldItems(ViewDoc view);
std::vector<PDAnnot> CollectSelectedWidgetAnnots(ViewDoc view);

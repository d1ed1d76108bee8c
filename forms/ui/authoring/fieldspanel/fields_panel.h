#pragma once

#include "forms/util/strings/form_string.h"

#include <vector>

// The panel that lists the fields of a document beside its layout. Where a window has none, nothing
// happens.

void ExportFieldsPanelEntries();
bool RegisterFieldsPanelNotifications(); // false ends the plug-in's start
void InitFieldsPanel();
void TermFieldsPanel();

// The order of some page's annotations has changed: tab numbers and panel follow.
void UpdateFieldsPanel(ViewDoc view);
// The nodes of the selected widgets become the selected ones, and come into sight.
void SyncFieldsPanelWithSelection(ViewDoc view);

// Of the selected nodes: how many are fields or widgets, and all widgets that they stand for.
std::int32_t CountSelectedFieldItems(ViewDoc view);
std::vector<PDAnnot> CollectSelectedWidgetAnnots(ViewDoc view);

// For scripts. All answer false without a panel.
bool FieldsPanelExists(ViewDoc view);
bool FieldsPanelGetSortBy(ViewDoc view, FormString& mode); // "alphabetic" or "tab"
bool FieldsPanelSetSortBy(ViewDoc view, bool byTabOrder);
bool FieldsPanelGetTabOrder(ViewDoc view, Atom& order); // that of the first page
bool FieldsPanelSetTabOrder(ViewDoc view, Atom order); // for all pages
bool FieldsPanelGetLabels(ViewDoc view, std::vector<FormString>& labels); // depth first

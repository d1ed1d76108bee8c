#pragma once

#include "forms/util/strings/form_string.h"
#include "pellumo/api/types.h"

#include <vector>

// What page views and scripts ask of the panel that lists a document's fields.
// forms/tools/authoring/fieldspanel/ answers.

// The order of some page's annotations has changed: tab numbers and panel follow.
void UpdateFieldsPanel(ViewDoc view);

// All answer false without a panel.
bool FieldsPanelExists(ViewDoc view);
bool FieldsPanelGetSortBy(ViewDoc view, FormString& mode); // "alphabetic" or "tab"
bool FieldsPanelSetSortBy(ViewDoc view, bool byTabOrder);
bool FieldsPanelGetTabOrder(ViewDoc view, Atom& order); // that of the first page
bool FieldsPanelSetTabOrder(ViewDoc view, Atom order); // for all pages
bool FieldsPanelGetLabels(ViewDoc view, std::vector<FormString>& labels); // depth first

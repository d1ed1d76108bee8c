#pragma once

#include "forms/util/strings/form_string.h"

#include <vector>

// What scripts ask of a window's fields panel. All answer false when it has none.

bool FieldsPanelExists(ViewDoc view);
bool FieldsPanelGetSortBy(ViewDoc view, FormString& mode); // "alphabetic" or "tab"
bool FieldsPanelSetSortBy(ViewDoc view, bool byTabOrder);
bool FieldsPanelGetTabOrder(ViewDoc view, Atom& order); // that of the first page
bool FieldsPanelSetTabOrder(ViewDoc view, Atom order); // for all pages
bool FieldsPanelGetLabels(ViewDoc view, std::vector<FormString>& labels); // depth first

#pragma once

#include "pellumo/api/soap.h"
#include "pellumo/core/tables.h"

#include <string>

// The window that shows the feeds as a tree, and beside it a page about what is selected there.

namespace pellumo::tracker {

// With a feed, its item is selected.
void showPanel(const std::string& feed = {}, const std::string& item = {});
void feedsHaveChanged();
// Before plug-ins unload, which keep their feeds until then, whether the window is closed or not.
void endTracker();

void setPanelEntries(TableBuilder<SOAPTable>& table);

}

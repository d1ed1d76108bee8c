#pragma once

#include "pellumo/api/types.h"

#include <string>

// What the window of a document shows beside its pages, for tests and the program.

namespace pellumo::ui {

// The name of the embedded file that a data set shows; empty for none.
std::string shownDataSetEntry(ViewDoc document);

// The bar above the document's pages: its text, and its buttons below that. Empty while it is
// hidden.
bool showsMessageBar(ViewDoc document);
std::string describeMessageBar(ViewDoc document);
Toolbar getMessageBarToolbar(ViewDoc document); // null when it has none, or is hidden

// Empty when no tooltip is on the screen.
std::string shownTooltip();

}

#pragma once

#include "pellumo/api/types.h"

#include <string>
#include <vector>

// What the window of a document shows beside its pages, for tests and the program.

namespace pellumo::ui {

// What the person clicks in form-edit mode.
void selectAnnots(ViewDoc document, std::vector<PDAnnot> annotations);

// Whether the inspector with the properties of the selection is open.
bool isInspectorOpen(ViewDoc document);

// The name of the embedded file that a data set shows; empty for none.
std::string shownDataSetEntry(ViewDoc document);

// Empty when no tooltip is on the screen.
std::string shownTooltip();

}

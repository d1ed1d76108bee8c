#pragma once

#include "pellumo/api/types.h"

#include <span>
#include <string>
#include <vector>

// What the window of a document shows beside its pages, for tests and the program.

namespace pellumo::ui {

// What the person clicks in form-edit mode.
void selectAnnots(ViewDoc document, std::vector<PDAnnot> annotations);
std::span<const PDAnnot> annotsSelectedIn(ViewDoc document);

// The name of the embedded file that a data set shows; empty for none.
std::string shownDataSetEntry(ViewDoc document);

// Empty when no tooltip is on the screen.
std::string shownTooltip();

}

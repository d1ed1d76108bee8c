#pragma once

#include "pellumo/app/words/field_tables.h"
#include "pellumo/app/words/page_lines.h"

#include <vector>

namespace pellumo {

// Captions may end in line, each right before its field, and begin anywhere. All of a column then
// begin where the longest does, or the heading above them, as they do on most forms.
void beginCaptionsInLine(PageTexts& texts, const std::vector<TabStop>& stops);

}

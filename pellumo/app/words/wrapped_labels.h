#pragma once

#include "pellumo/app/words/field_tables.h"
#include "pellumo/app/words/page_lines.h"

#include <vector>

namespace pellumo {

// Labels of several lines reach above and below their field, where they stand on its left in cells
// that are centred, or push it below those of their row, where they stand above it. They are put
// into one line, and such fields where those of their row are.
void straightenLabels(PageTexts& texts, std::vector<TabStop>& stops, bool isAboveTable);

}

#pragma once

#include "system/reading/field_tables.h"
#include "system/reading/page_lines.h"

#include <vector>

namespace os {

// Labels of several lines reach above and below their field, where they stand on its left in cells
// that are centred, or push it below those of their row, where they stand above it. They are put
// into one line, and such fields where those of their row are.
void straightenLabels(PageTexts& texts, std::vector<TabStop>& stops, bool isAboveTable);

}

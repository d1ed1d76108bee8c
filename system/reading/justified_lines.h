#pragma once

#include "system/reading/field_tables.h"
#include "system/reading/page_lines.h"

#include <vector>

namespace os {

// Lines that reach from margin to margin may have blanks as wide as the gaps between two columns.
// Closes them.
void closeJustifiedLines(PageTexts& texts, const std::vector<TabStop>& stops);

}

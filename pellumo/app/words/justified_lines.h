#pragma once

#include "pellumo/app/words/field_tables.h"
#include "pellumo/app/words/page_lines.h"

#include <vector>

namespace pellumo {

// Lines that reach from margin to margin may have blanks as wide as the gaps between two columns.
// Closes them.
void closeJustifiedLines(PageTexts& texts, const std::vector<TabStop>& stops);

}

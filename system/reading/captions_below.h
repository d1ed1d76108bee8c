#pragma once

#include "system/reading/field_tables.h"
#include "system/reading/page_lines.h"

#include <vector>

namespace os {

// Captions in small letters, in parentheses or in the last row may stand right below their fields,
// and as near to others. All of one size that follow each other stand on the same side of their
// fields, unless a frame tells whose they are. Those below are put into the places of these, as
// their first words.
void raiseCaptionsBelow(PageTexts& texts, std::vector<TabStop>& stops);

}

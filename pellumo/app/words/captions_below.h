#pragma once

#include "pellumo/app/words/field_tables.h"
#include "pellumo/app/words/page_lines.h"

#include <vector>

namespace pellumo {

// Captions in small letters, in parentheses or in the last row may stand right below their fields,
// and as near to others. All of one size that follow each other stand on the same side of their
// fields, unless a frame tells whose they are. Those below are put into the places of these, as
// their first words.
void raiseCaptionsBelow(PageTexts& texts, std::vector<TabStop>& stops);

}

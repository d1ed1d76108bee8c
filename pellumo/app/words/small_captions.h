#pragma once

#include "pellumo/app/words/field_tables.h"
#include "pellumo/app/words/page_lines.h"

#include <vector>

namespace pellumo {

// Captions in small letters, or in parentheses, may stand right below their fields, and as near to
// the next ones. All of one size that follow each other stand on the same side of their fields.
// Those below are put into the places of these, as their first words.
void raiseSmallCaptions(PageTexts& texts, std::vector<TabStop>& stops);

}

#pragma once

#include "pellumo/app/words/field_tables.h"
#include "pellumo/app/words/page_lines.h"

#include <vector>

namespace pellumo {

// Boxes may follow each other in a paragraph, or in a cell, each with its caption behind it. A line
// of it may begin with the caption of the last box above, or the rest of that, or with the field
// that it asks for. These are put together, within the places that their texts have.
void joinWrappedCaptions(PageTexts& texts, std::vector<TabStop>& stops);

}

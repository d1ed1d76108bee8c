#pragma once

#include "system/reading/field_tables.h"
#include "system/reading/page_lines.h"

#include <vector>

namespace os {

// Boxes may follow each other in a paragraph, or in a cell, each with its caption behind it. A line
// of it may begin with the caption of the last box above, or the rest of that, or with the field
// that it asks for. These are put together, within the places that their texts have.
void joinWrappedCaptions(PageTexts& texts, std::vector<TabStop>& stops);

}

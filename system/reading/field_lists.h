#pragma once

#include "system/reading/field_tables.h"
#include "system/reading/page_lines.h"

#include <vector>

namespace os {

// Lists may have the fields of all rows in front of what these are for, as "Chair" and "Deputy", or
// "Rye bread" with its price, also several beside each other, of which some may be shorter. Puts
// the fields behind that, as others have them, but not behind what goes on as a sentence.
void moveFieldsBehindLabels(PageTexts& texts, std::vector<TabStop>& stops);

}

#pragma once

#include "pellumo/app/words/field_tables.h"
#include "pellumo/app/words/page_lines.h"

#include <vector>

namespace pellumo {

// Labels to the left of a field may take several lines, which reach above and below it where the
// cells of a table are centred. They are put into one line beside their field.
void straightenLabels(PageTexts& texts, const std::vector<TabStop>& stops);

}

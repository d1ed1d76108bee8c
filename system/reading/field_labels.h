#pragma once

#include "system/reading/page_lines.h"

#include <vector>

namespace os {

// Tells each line which field it is the label of, as people see it: fields have their labels on the
// left, above or below, and boxes on the right or left. Each field has one, and no two have the
// same: where a text is nearer to another field than to its own, the others tell. More fields may
// follow, unless it is the end of the page.
void findLabels(std::vector<PageLine>& lines, const std::vector<TabStop>& stops, bool isEndOfPage);

}

#pragma once

#include "system/reading/page_lines.h"

#include <vector>

namespace os {

// What stands above two columns of fields, as "Old address" and "New address", is the label of none
// of them where each row has a caption on its left.
void findColumnHeads(std::vector<PageLine>& lines, const std::vector<TabStop>& stops);

}

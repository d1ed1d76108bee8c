#pragma once

#include "system/reading/field_tables.h"
#include "system/reading/page_lines.h"

#include <vector>

namespace os {

// What two parties are asked stands side by side, with a heading for each, and may be more for one
// of them. Returns the places of such blocks, from the left: they are told one after the other.
std::vector<std::vector<FixedRect>> findHeadedBlocks(
    const PageTexts& texts, const std::vector<TabStop>& stops);

}

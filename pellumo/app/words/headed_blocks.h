#pragma once

#include "pellumo/app/words/field_tables.h"
#include "pellumo/app/words/page_lines.h"

#include <vector>

namespace pellumo {

// What two parties are asked stands side by side, with a heading for each, and may be more for one
// of them. Returns the places of such blocks, from the left: they are told one after the other.
std::vector<std::vector<FixedRect>> findHeadedBlocks(
    const PageTexts& texts, const std::vector<TabStop>& stops);

}

#pragma once

#include "system/reading/field_tables.h"

#include <vector>

namespace os {

// Two parts of a page, beside each other with a blank strip between them.
struct SideBlocks {
    FixedRect left, right;
    double strip = 0; // how wide it is, up to four lines
    double space = 0; // above and below them
};

std::vector<SideBlocks> findSideBlocks(const PageTexts& texts, const std::vector<TabStop>& stops);

}

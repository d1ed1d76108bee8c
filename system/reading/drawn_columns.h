#pragma once

#include "system/reading/field_tables.h"
#include "system/reading/page_lines.h"

#include <vector>

namespace os {

// The columns of a page, or the cells of a row, which a program has drawn one after the other, each
// from its top. They are told so where each has the captions of its own fields. The first field of
// a column may have its own at the end of the column before.
std::vector<std::vector<FixedRect>> findDrawnColumns(
    const PageTexts& texts, const std::vector<TabStop>& stops);

// What people put on a page by hand may be drawn in any order, which then tells nothing of columns.
void forgetDrawingByChance(PageTexts& texts);

}

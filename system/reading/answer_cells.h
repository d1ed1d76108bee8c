#pragma once

#include "system/reading/field_tables.h"
#include "system/reading/page_lines.h"

#include <vector>

namespace os {

// Cells with a border that have texts and fields, and answers of several lines, some of which have
// a field in their words, as "other: [   ]" below "music", each behind its box.
std::vector<FixedRect> findAnswerCells(const PageTexts& texts, const std::vector<TabStop>& stops);

}

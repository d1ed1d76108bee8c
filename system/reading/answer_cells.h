#pragma once

#include "system/reading/field_tables.h"
#include "system/reading/page_lines.h"

#include <vector>

namespace os {

// Answers of several lines, some of which have a field in their words, as "other: [   ]" below
// "music". They may stand in a cell with a border, or below each other, each behind its box.
std::vector<FixedRect> findAnswerCells(const PageTexts& texts, const std::vector<TabStop>& stops);

}

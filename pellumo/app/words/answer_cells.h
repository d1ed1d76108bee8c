#pragma once

#include "pellumo/app/words/field_tables.h"
#include "pellumo/app/words/page_lines.h"

#include <vector>

namespace pellumo {

// Answers of several lines, some of which have a field in their words, as "other: [   ]" below
// "music". They may stand in a cell with a border, or below each other, each behind its box.
std::vector<FixedRect> findAnswerCells(const PageTexts& texts, const std::vector<TabStop>& stops);

}

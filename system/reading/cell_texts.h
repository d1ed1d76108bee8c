#pragma once

#include "system/reading/field_tables.h"
#include "system/reading/page_lines.h"

#include <vector>

namespace os {

// What a row of a table is for may have several lines, as an article and its number. Puts them into
// one, beside the fields of their row.
void joinLinesOfCells(PageTexts& texts, const std::vector<TabStop>& stops);

// The head of one of two blocks beside each other may have more lines than that of the other. Puts
// both into one line above their captions.
void joinLinesOfHeads(PageTexts& texts, const std::vector<TabStop>& stops);

// A caption may stand at the top of its frame, and the field at the bottom, nearer to the caption
// in the next frame. Puts each right above its own.
void lowerCaptionsOfCells(PageTexts& texts, const std::vector<TabStop>& stops);

}

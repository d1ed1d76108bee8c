#pragma once

#include "system/reading/field_tables.h"
#include "system/reading/page_lines.h"

#include <vector>

namespace os {

// Captions may end in line, each right before its field, and begin anywhere. All of a column then
// begin where the longest does, or the heading above them, as they do on most forms.
void beginCaptionsInLine(PageTexts& texts, const std::vector<TabStop>& stops);

}

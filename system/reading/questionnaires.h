#pragma once

#include "system/reading/field_tables.h"
#include "system/reading/page_lines.h"

#include <vector>

namespace os {

// Questions with the same answers, as "yes" and "no", below each other. They may have several
// lines, of which any is beside the boxes, or stand behind these, as a single one may, too. Puts
// each into one line right before its own answers.
void gatherQuestions(PageTexts& texts, const std::vector<TabStop>& stops);

}

#pragma once

#include "pellumo/app/words/field_tables.h"
#include "pellumo/app/words/page_lines.h"

#include <vector>

namespace pellumo {

// Boxes may follow each other in a paragraph, each with its caption behind it. What begins one of
// its lines is the caption, or the rest of it, of the last box of the line above, and is put there.
void joinWrappedCaptions(PageTexts& texts, const std::vector<TabStop>& stops);

}

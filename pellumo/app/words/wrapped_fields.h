#pragma once

#include "pellumo/app/words/field_tables.h"
#include "pellumo/app/words/page_lines.h"

#include <vector>

namespace pellumo {

// Fields that are too wide for one line stand below each other, and the captions of all of them in
// one line below the last. Puts each above its own.
void spreadWrappedFields(const PageTexts& texts, std::vector<TabStop>& stops);

}

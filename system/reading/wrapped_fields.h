#pragma once

#include "system/reading/field_tables.h"
#include "system/reading/page_lines.h"

#include <vector>

namespace os {

// Fields that are too wide for one line stand below each other, and the captions of all of them in
// one line below the last. Puts each above its own.
void spreadWrappedFields(const PageTexts& texts, std::vector<TabStop>& stops);

}

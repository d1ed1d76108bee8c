#pragma once

#include "pellumo/app/words/field_tables.h"
#include "pellumo/app/words/page_lines.h"

#include <vector>

namespace pellumo {

// Text that runs in columns may leave a caption at the end of one, and its field at the top of the
// next. That is put beside its caption.
void joinColumnBreaks(const PageTexts& texts, std::vector<TabStop>& stops);

}

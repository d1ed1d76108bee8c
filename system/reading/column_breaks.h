#pragma once

#include "system/reading/field_tables.h"
#include "system/reading/page_lines.h"

#include <vector>

namespace os {

// Text that runs in columns may leave a caption at the end of one, and its field at the top of the
// next. That is put beside its caption.
void joinColumnBreaks(const PageTexts& texts, std::vector<TabStop>& stops);

}

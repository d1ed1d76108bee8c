#pragma once

#include "system/reading/field_tables.h"
#include "system/reading/page_lines.h"

#include <vector>

namespace os {

// Where captions and fields follow each other as words do, a caption may end a line, and its field
// begin the next. That is put right behind its caption.
void joinLineBreaks(const PageTexts& texts, std::vector<TabStop>& stops);

}

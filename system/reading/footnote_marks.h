#pragma once

#include "system/reading/field_tables.h"

namespace os {

// The small raised number or sign behind a text, as in "Postcode¹", belongs to its line. Puts each
// where other words of it would be.
void lowerFootnoteMarks(PageTexts& texts);

}

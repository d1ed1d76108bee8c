#pragma once

#include "system/reading/field_tables.h"
#include "system/reading/reading_order.h"
#include "system/reading/told_order.h"

#include <vector>

namespace os {

struct ReadPage {
    std::vector<PageLine> lines;
    std::vector<TextPlace> places; // where each of them is heard
};

// Puts the stops of a page, which are numbered from 0, in the order in which people read them.
ReadPage readPage(const PageTexts& texts, std::vector<TabStop>& stops);
// All that is told then. Heads of columns may be told again.
std::vector<ToldItem> tellAll(const ReadPage& read, const std::vector<TabStop>& stops);

}

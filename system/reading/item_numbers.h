#pragma once

#include "system/reading/field_tables.h"
#include "system/reading/page_lines.h"

#include <cstddef>
#include <vector>

namespace os {

// "1.", or "3a", in the margin beside what it is the number of. It may have left its words to that.
struct ItemNumber {
    std::size_t number = 0, text = 0; // their places among the texts
};

// None of a table that has a head above them.
std::vector<ItemNumber> findItemNumbers(const PageTexts& texts, const std::vector<TabStop>& stops);

}

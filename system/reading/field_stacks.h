#pragma once

#include "system/reading/field_tables.h"
#include "system/reading/page_lines.h"

#include <cstddef>
#include <vector>

namespace os {

// An address may have several lines of fields under one caption, or none, beside lines that have
// captions of their own. They are read one after the other.
struct FieldStack {
    std::vector<std::size_t> fields; // their numbers, from the top
    std::size_t nearest = 0; // to the caption, if there is one
};

std::vector<FieldStack> findFieldStacks(const PageTexts& texts, const std::vector<TabStop>& stops);

}

#pragma once

#include "pellumo/app/words/field_tables.h"
#include "pellumo/app/words/page_lines.h"

#include <vector>

namespace pellumo {

// Where a form asks two people the same beside each other, as tenant and landlord: the part of the
// page that is about each, with its heading.
std::vector<FixedRect> findTwinBlocks(const PageTexts& texts, const std::vector<TabStop>& stops);

}

#pragma once

#include "system/reading/field_tables.h"
#include "system/reading/page_lines.h"

#include <vector>

namespace os {

// Where a form asks two people the same beside each other, as tenant and landlord: the part of the
// page that is about each, with its heading.
std::vector<FixedRect> findTwinBlocks(const PageTexts& texts, const std::vector<TabStop>& stops);

}

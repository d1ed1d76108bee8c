#pragma once

#include "system/reading/box_words.h"
#include "system/reading/field_tables.h"
#include "system/reading/page_lines.h"

#include <cstddef>
#include <vector>

namespace os {

// A check box or radio button in a row of several, and what its column says, as the marks of a
// school report above them, or the numbers of a scale below.
struct BoxHead {
    std::size_t stop = 0; // its place among the stops
    std::vector<std::size_t> texts; // from the top
};

// None of a row in which some have no column of their own, or all have their words beside them.
std::vector<BoxHead> findHeadsOfBoxes(
    const PageTexts& texts, const std::vector<TabStop>& stops, const std::vector<BoxWords>& beside);

}

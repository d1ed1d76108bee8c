#pragma once

#include "system/reading/page_lines.h"

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace os {

// What a page says, and links in that, which have no words. All places are as it is seen, and from
// left to right.
struct PageTexts {
    std::vector<FixedRect> places;
    std::vector<std::uint32_t> drawn; // in which order; 0 where nobody knows
    std::vector<std::string> words;
    std::vector<FixedRect> frames = {}; // that are drawn around some
};

// Rows of fields, or boxes, below the heads of their columns. Nothing else stands beside them but
// what the rows are for.
struct FieldTable {
    struct Cell {
        std::vector<std::size_t> texts; // from the top, and from the left
        std::optional<std::size_t> stop; // instead
    };
    double top = 0, bottom = 0;
    std::vector<Cell> cells; // as people read them: all heads, and then each row
};

// From the top of the page.
std::vector<FieldTable> findFieldTables(const PageTexts& texts, const std::vector<TabStop>& stops);

}

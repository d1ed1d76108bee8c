#pragma once

#include "pellumo/api/types.h"
#include "pellumo/app/words/page_lines.h"

#include <compare>
#include <cstddef>
#include <cstdint>
#include <tuple>
#include <vector>

namespace pellumo {

// When a text of the page is heard: before a stop, or behind it. Behind the last stop for the
// others.
struct TextPlace {
    std::size_t stop = 0; // as they are read
    bool isAfter = false;
    bool isLabel = false; // next to the stop, and no part of a longer text

    friend auto operator<=>(const TextPlace& one, const TextPlace& other)
    {
        const auto order = [](const TextPlace& place) {
            return std::tuple{place.stop, place.isAfter, place.isAfter != place.isLabel};
        };
        return order(one) <=> order(other);
    }
};

// Puts the stops of a page in the order in which they are read: column by column, as the lines are,
// and there as Tab goes, but each row from its left. All places are as the page is seen, and from
// left to right.
void arrangeStops(std::vector<TabStop>& stops, const std::vector<PageLine>& lines);

// Finds for each line what it belongs to, as people see it: fields have their labels on the left,
// above, or, on all of a row, below, and boxes on the right.
std::vector<TextPlace> placeTexts(
    const std::vector<TabStop>& stops, const std::vector<PageLine>& lines);

}

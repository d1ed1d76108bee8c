#pragma once

#include "pellumo/api/types.h"
#include "pellumo/app/words/page_lines.h"

#include <compare>
#include <cstddef>
#include <cstdint>
#include <tuple>
#include <vector>

namespace pellumo {

// A field on a page.
struct TabStop {
    enum class Kind : std::uint8_t { field, box, button }; // a box is checked
    std::size_t number = 0; // in the order of Tab
    Kind kind = Kind::field;
    FixedRect place;
};

// When a text of the page is heard: before a stop, or behind it. Behind the last stop for the
// others.
struct TextPlace {
    std::size_t stop = 0;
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

// Finds for each line what it belongs to, as people see it: fields have their labels on the left,
// above, or, on all of a row, below, and boxes on the right. All places are as the page is seen,
// and from left to right.
std::vector<TextPlace> placeTexts(
    const std::vector<TabStop>& stops, const std::vector<PageLine>& lines);

}

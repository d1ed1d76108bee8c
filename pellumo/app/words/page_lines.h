#pragma once

#include "pellumo/api/types.h"

#include <cstddef>
#include <string>
#include <vector>

namespace pellumo {

inline double heightOf(const FixedRect& rect)
{
    return double{rect.top} - rect.bottom;
}

inline double middleOf(const FixedRect& rect)
{
    return rect.bottom + heightOf(rect) / 2;
}

inline bool isAboveOrBelow(const FixedRect& one, const FixedRect& other)
{
    return one.left < other.right && other.left < one.right;
}

// Texts of a page that stand on one line without a gap, and links between them.
struct PageLine {
    FixedRect place;
    std::vector<std::size_t> texts; // their numbers, from the left
    std::size_t row = 0; // the same for the parts of a table's row, and for no others
};

// The lines of a page in the order in which people read them. What stands side by side is read row
// by row, as tables are. But where texts begin beside others that go on from line to line, these
// are columns, and each is read to its end. All places are as the page is seen, and from left to
// right.
std::vector<PageLine> readLines(
    const std::vector<FixedRect>& places, const std::vector<std::string>& texts);

}

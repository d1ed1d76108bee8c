#pragma once

#include "pellumo/api/types.h"
#include "system/reading/field_tables.h"
#include "system/reading/page_lines.h"

#include <compare>
#include <cstddef>
#include <string>
#include <tuple>
#include <vector>

namespace os {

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

// To be called for each line before they are read, with the words of all texts of the page.
void noteWords(PageLine& line, const std::vector<std::string>& wordsOfTexts);
// All lines of the page with that, in no order or from the top.
std::vector<PageLine> joinNotedTexts(const PageTexts& texts, const std::vector<TabStop>& stops);
std::vector<PageLine> joinTextsFromTop(const PageTexts& texts, const std::vector<TabStop>& stops);

// Puts the lines and the stops of a page, which are numbered from 0, in the order in which people
// read them: row by row, each from its left, within the columns that the lines are in. Only what
// belongs together is kept so: a text of several lines, the labels above or below a row of fields,
// and questions beside each other with the boxes below them. All places are as the page is seen,
// and from left to right. Returns where each line is heard.
std::vector<TextPlace> arrangePage(
    std::vector<TabStop>& stops, std::vector<PageLine>& lines, bool isAboveTable);

}

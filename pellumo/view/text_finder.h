#pragma once

#include "pellumo/api/core_tool.h"
#include "pellumo/core/tables.h"

#include <string>
#include <vector>

namespace pellumo::view {

struct FoundText {
    std::int32_t page = 0; // from 0
    FixedRect place; // in page space
};

// Where the pages say this, whatever the case of its letters, and however its words are spaced or
// spread over lines. The fields are part of their page, as people see them.
std::vector<FoundText> findText(PDDoc document, const std::string& text);

// What each page says in these places of it, from the first one on; each place is made of
// rectangles in page space. One line, without the blanks around it; nothing on a page that a
// plug-in draws, or that can't be read.
std::vector<std::vector<std::string>> readTextsAt(
    PDDoc document, const std::vector<std::vector<std::vector<FixedRect>>>& places);

// A line, or what stands between two wide gaps of one.
struct ShownText {
    FixedRect place; // in page space
    std::string text;
    std::uint32_t mark = 0; // of a tagged document, as `colourOfMark` has it; each has its own text
    bool goesOnInWord = false; // that the text before begins
    CosObj picture = nullptr; // the tag which describes one with this text; null for others
    std::uint32_t drawn = 0; // its place in the order of drawing; 0 where nobody knows
};
inline constexpr const char* unreadPage = "What this page says cannot be read";
// What the pages say beside their fields, also below these, from the first one on. Without what
// stands in these places of each. One that is a picture without text has that at its upper edge,
// without a word, and one that takes too much to be read has `unreadPage` there.
std::vector<std::vector<ShownText>> readTextsBeside(
    PDDoc document, const std::vector<std::vector<FixedRect>>& places);

void addFinderEntries(TableBuilder<CoreToolTable>& table);

}

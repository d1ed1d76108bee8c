#pragma once

#include "pellumo/api/types.h"
#include "pellumo/view/accessibility.h"

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

namespace pellumo {

// Of a cell that heads its row, as Microsoft Active Accessibility has it. No plug-in describes one.
inline constexpr std::uint32_t rowHeaderRole = 26;

// Something that stands on a page.
struct PagePart {
    view::AccessibleItem item;
    FixedRect place; // as the page is seen
    CosObj source = nullptr; // the annotation, or the tag of a picture; null for texts
    CosObj labelled = nullptr; // the annotation that it says something of; null for most
    bool isBehindLabelled = false;
    // Of a text:
    std::uint32_t mark = 0; // as `colourOfMark` has it
    std::size_t number = 0; // among those of its page
    bool goesOnInWord = false; // that the text before begins

    std::size_t frame = 0; // as that of its line or stop
    FixedRect firstLine = {}; // of a text that may have several; `place` is that of the last one
    std::string headAgain = {}; // of a field: the text, told before, that is its column's head
    std::uint32_t markOfHead = 0;
};

bool hasToolTip(CosObj widget); // that says more than the name of the field

// Arranges what the pages have to tell as the document's tags do: in their order, with tables,
// lists and headings. Each page comes in the order in which it is read without tags, and what they
// leave out stays behind what is before it there. So does a field without a tool tip that they part
// from its label.
std::vector<std::vector<view::AccessibleItem>> arrangeByTags(
    PDDoc document, std::vector<std::vector<PagePart>> pages);

}

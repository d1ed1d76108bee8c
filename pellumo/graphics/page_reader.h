#pragma once

#include "pellumo/graphics/pdf_content.h"

#include <chrono>
#include <span>
#include <string>
#include <vector>

namespace pellumo::graphics {

// Characters in the order in which they are read, and where each of them stands: in points from the
// left top corner of the page as it is seen. Lines end with a line feed.
struct PageText {
    struct Box {
        double left = 0, top = 0, right = 0, bottom = 0;
        std::uint32_t colour = 0; // as `colourMarks` has made it; 0 when nobody has asked
    };
    std::u32string characters;
    std::vector<Box> boxes;
    bool isPicture = false; // as of a scanner, which covers most of the page
    bool isUnread = false; // it takes too much time or memory, or its process has failed
};

// What these pages say on the screen, with their annotations but for these. Text that is drawn
// invisibly, as over the picture of a scanned page, counts. A page that can't be read keeps no
// other one from that. Raises errMissingLibrary without poppler.
std::vector<PageText> readPages(CosDoc document, std::span<const std::int32_t> pages,
    const std::vector<CosObj>& without, Medium medium = Medium::reader);
// Which read pages, among others: how much of the processor they have had.
std::chrono::milliseconds timeOfEndedProcesses();
void requireRead(const std::vector<PageText>& pages); // raises an error if one is unread

}

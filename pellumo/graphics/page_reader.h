#pragma once

#include <string>
#include <vector>

namespace pellumo::graphics {

// Characters in the order in which they are read, and where each of them stands: in points from the
// left top corner of the page as it is seen. Lines end with a line feed.
struct PageText {
    struct Box {
        double left = 0, top = 0, right = 0, bottom = 0;
    };
    std::u32string characters;
    std::vector<Box> boxes;
};

// What the page content of a PDF file says, page by page. Raises errMissingLibrary without poppler.
std::vector<PageText> readPDFText(const std::string& file);

}

#pragma once

#include "pellumo/graphics/pdf_content.h"
#include "pellumo/graphics/port/ink.h"

#include "pellumo/api/types.h"

#include <optional>
#include <span>
#include <string>

namespace pellumo::graphics {

struct PrintedPage {
    std::int32_t index = 0;
    double unit = 1; // how many points on paper one of the page is long
    // In place of what the file has for the page, in points from its left top corner.
    std::optional<std::vector<Kept<Ink>>> content;
    PlacedAnnotations annotations; // that stand elsewhere than the file says
    bool hasContentAlone = false; // it is of the page's size, and shows nothing else of that
};

// The bytes of a PDF file with what these pages show on paper. Annotations are on top of them.
// Raises errMissingLibrary without Cairo and poppler.
std::string paintPDF(CosDoc document, std::span<const PrintedPage> pages);

}

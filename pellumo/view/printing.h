#pragma once

#include "pellumo/api/types.h"
#include "pellumo/graphics/pdf_content.h"

#include <span>
#include <string>

namespace pellumo::view {

// The bytes of a PDF file with these pages as a printer would get them, or as the window shows
// them.
std::string paintPages(
    PDDoc document, std::span<const std::int32_t> pages, graphics::Medium medium);

}

#pragma once

#include "pellumo/api/types.h"

#include <span>
#include <string>

namespace pellumo::view {

// The bytes of a PDF file with these pages as a printer would get them.
std::string paintPages(PDDoc document, std::span<const std::int32_t> pages);

}

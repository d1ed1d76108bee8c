#pragma once

#include "pellumo/api/types.h"

#include <vector>

namespace pellumo {

// The rectangles that a page shows, in page space: filled, or with lines around them. None of a
// page with very many, as large tables and drawings have them.
std::vector<FixedRect> findFrames(PDPage page);

}

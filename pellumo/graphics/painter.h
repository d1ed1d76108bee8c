#pragma once

#include "pellumo/graphics/draw_list.h"

namespace pellumo::graphics {

// The bytes of a PNG file that shows that part of what was drawn, but for icons. Raises
// errMissingLibrary without Cairo and poppler, and errBadParameter for a size that no picture has.
std::string paintPNG(const DrawList& calls, const DeviceRect& area);

}

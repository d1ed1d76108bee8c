#pragma once

#include "pellumo/graphics/port/ink.h"

#include <string>
#include <vector>

namespace pellumo::graphics {

// What each glyph of a painted text says. One that goes on with what another says, says nothing.
std::vector<std::u32string> readGlyphs(const Ink& text);

}

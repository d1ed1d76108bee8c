#pragma once

#include "pellumo/fonts/installed_fonts.h"

#include <string>

namespace pellumo::fonts {

// The font file, a single font of a collection included; with `subset` only the glyphs for the
// characters of the Windows code pages, in which form fields are filled. Empty when it can't be
// read.
std::string fontProgram(const InstalledFont& font, bool subset);

}

#pragma once

#include "pellumo/api/glyph_paths.h"
#include "pellumo/fonts/engine/engine_font.h"

namespace pellumo::fonts {

// Raises for a glyph that the font hasn't or can't read.
std::vector<TpxPathStep> readGlyphOutline(
    EngineFont& font, TpxGlyphID glyph, const TpxMatrix& matrix);

}

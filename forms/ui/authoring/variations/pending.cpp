#include "forms/ui/authoring/variations/variation_tile.h"

// There is no graphics port yet that glyphs could be drawn with: a tile shows only its frame.

void DrawVariationText(DrawContext, const CVariation&, std::int32_t) { }

#pragma once

#include "pellumo/fonts/engine/engine_encoding.h"
#include "pellumo/fonts/engine/engine_font.h"

namespace pellumo::fonts {

// A font at a size, whose text comes in one encoding.
struct EngineInstance final : TpxInstanceRecord {
    static EngineInstance& of(TpxInstance instance)
    {
        return *static_cast<EngineInstance*>(instance);
    }

    // Takes the first character off the bytes.
    TpxGlyphID takeGlyph(std::string_view& bytes, bool withVariations = false);
    float advance(TpxGlyphID glyph);
    TpxBox box(TpxGlyphID glyph); // growing downwards

    Counted<EngineFont> font;
    TpxMatrix matrix;
    TpxDirection direction;
    Counted<EngineEncoding> encoding;
};

}

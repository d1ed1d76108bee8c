/*
 * Takes glyphs off the front of a text by the instance's encoding, and scales the font's measures
 * by its matrix.
 */
#include "pellumo/fonts/engine/engine_instance.h"

namespace pellumo::fonts {

TpxGlyphID EngineInstance::takeGlyph(std::string_view& bytes, bool withVariations)
{
    if (bytes.empty())
        return 0;
    const auto [value, length] = encoding->read(bytes);
    // Unreadable bytes are removed too, so a caller's loop moves on.
    bytes.remove_prefix(length);
    if (!value)
        return 0;
    if (!encoding->hasCharacters()) {
        const auto code = static_cast<std::uint8_t>(*value);
        const auto& subtable = encoding->subtable;
        return subtable ? font->glyphOfSubtableCode(subtable->platform, subtable->encoding, code)
                        : font->glyphOfOwnCode(code);
    }
    if (withVariations && !bytes.empty()) {
        const EngineEncoding::Code selector = encoding->read(bytes);
        // The selector is used up only when the font has a glyph for the pair; otherwise it stays
        // for the next call.
        if (const TpxGlyphID glyph = font->glyphOfVariation(*value, selector.value.value_or(0))) {
            bytes.remove_prefix(selector.length);
            return glyph;
        }
    }
    return font->glyphOfCharacter(*value);
}

float EngineInstance::advance(TpxGlyphID glyph)
{
    const double size = direction == TpxDirection::vertical ? matrix.d : matrix.a;
    return static_cast<float>(font->advance(glyph, direction) * size / font->unitsPerEm());
}

TpxBox EngineInstance::box(TpxGlyphID glyph)
{
    const TpxBox units = font->box(glyph);
    const auto em = static_cast<float>(font->unitsPerEm());
    // Turned to grow downwards: 700 and -200 in an em of 1000, with d of 10, become -7 and 2.
    return {units.x0 * matrix.a / em, -units.y1 * matrix.d / em, units.x1 * matrix.a / em,
        -units.y0 * matrix.d / em};
}

}

#pragma once

#include "forms/engine/fonts/font_engine.h"

#include <optional>
#include <string>
#include <vector>

// A character with or without a variation selector behind it, in one font.
struct CVariation {
    std::u16string fontName;
    std::u16string sequence;

    // Also how the preferences hold it.
    std::u16string getKey() const { return fontName + u'+' + sequence; }
    static CVariation fromKey(std::u16string_view key);
    bool isPlain() const; // without a selector
};

std::u16string MakeVariationSequence(char32_t base, char32_t selector = 0);

// By its PostScript name or that of its family. Null when it isn't installed.
TpxRef<TpxFont> FindVariationFont(std::u16string_view name);
// These take a null font for one without variations.
bool FontHasVariationSequences(TpxFont font);
std::vector<std::u16string> ListVariationSequences(TpxFont font, char32_t base);

// The one glyph of a variation sequence at a size; nothing when the font can't be had.
struct CVariationGlyph {
    TpxRef<TpxText> text;
    std::int32_t advance = 0; // whole points
    TpxBox box; // growing downwards
};
std::optional<CVariationGlyph> GetVariationGlyph(const CVariation& variation, float size);

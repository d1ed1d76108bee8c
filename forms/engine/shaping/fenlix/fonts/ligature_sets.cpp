/*
 * Holds a font's ligatures in sorted tables, each for one mode, script and language. A table gets
 * its entries from build(), which sorts them and fills a bit filter of second components; until
 * then its searches find nothing.
 */
#include "forms/engine/shaping/fenlix/fonts/ligature_sets.h"

#include <algorithm>

namespace shaping {

namespace {

// Groups entries by first component, which the binary searches in startingWith() rely on, and puts
// three components before two so that a scan meets the longest match first.
bool compareLigatureRecords(const LigatureEntry& a, const LigatureEntry& b)
{
    if (a.components[0] != b.components[0])
        return a.components[0] < b.components[0];
    if (a.components.size() != b.components.size())
        return a.components.size() > b.components.size();
    return a.components != b.components ? a.components < b.components : a.glyph < b.glyph;
}

}

LigatureSet::LigatureSet(LigatureMode mode, ScriptCode script, LanguageCode language,
    std::span<const CodeRange> characters)
    : mode_(mode)
    , script_(script)
    , language_(language)
    , characters_(characters)
{
}

bool LigatureSet::serves(LigatureMode mode, ScriptCode script, LanguageCode language) const
{
    return mode_ == mode && (script_ == script || script_ == anyScript)
        && (language_ == language || language_ == anyLanguage);
}

void LigatureSet::build(std::vector<LigatureEntry> entries)
{
    entries_ = std::move(entries);
    std::ranges::sort(entries_, compareLigatureRecords);
    // Glyphs share bits modulo 4096: 5000 sets bit 904, so 904 passes too and a hit still has to
    // be checked.
    for (const LigatureEntry& entry : entries_)
        secondGlyphs_[entry.components[1] % secondGlyphs_.size()] = true;
    isBuilt_ = true;
}

std::span<const LigatureEntry> LigatureSet::startingWith(GlyphID glyph) const
{
    const auto first = [](const LigatureEntry& entry) { return entry.components[0]; };
    return {std::ranges::lower_bound(entries_, glyph, {}, first),
        std::ranges::upper_bound(entries_, glyph, {}, first)};
}

LigatureSet* FenlixFontLigSets::findLigatureSet(
    LigatureMode mode, ScriptCode script, LanguageCode language)
{
    // An earlier set for any script wins over a narrower one behind it.
    for (LigatureSet& set : sets_) {
        if (set.serves(mode, script, language))
            return &set;
    }
    return nullptr;
}

}

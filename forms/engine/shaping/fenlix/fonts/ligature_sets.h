#pragma once

#include "forms/engine/shaping/types.h"

#include <bitset>
#include <deque>
#include <span>
#include <vector>

namespace shaping {

enum class LigatureMode { required, standard, discretionary };

struct LigatureEntry {
    std::vector<GlyphID> components; // at least two
    bool skipsMarks;
    GlyphID glyph;
};

// The ligatures that a font has as characters of their own.
class LigatureSet {
public:
    static constexpr ScriptCode anyScript = ScriptCode::unknown;
    static constexpr LanguageCode anyLanguage = 0;

    LigatureSet(LigatureMode mode, ScriptCode script, LanguageCode language,
        std::span<const CodeRange> characters = {});

    bool serves(LigatureMode mode, ScriptCode script, LanguageCode language) const;
    // What it is built from.
    std::span<const CodeRange> characters() const { return characters_; }
    bool isBuilt() const { return isBuilt_; }
    void build(std::vector<LigatureEntry> entries);
    // False for most glyphs that are the second component of no ligature.
    bool mayHaveSecond(GlyphID glyph) const { return secondGlyphs_[glyph % secondGlyphs_.size()]; }
    // The longest first.
    std::span<const LigatureEntry> startingWith(GlyphID glyph) const;

private:
    LigatureMode mode_;
    ScriptCode script_;
    LanguageCode language_;
    std::span<const CodeRange> characters_;
    bool isBuilt_ = false;
    std::vector<LigatureEntry> entries_;
    std::bitset<4096> secondGlyphs_;
};

class FenlixFontLigSets {
public:
    // The first that serves, or null.
    LigatureSet* findLigatureSet(LigatureMode mode, ScriptCode script, LanguageCode language);
    LigatureSet& appendLigatureSet(LigatureSet set) { return sets_.emplace_back(std::move(set)); }

private:
    std::deque<LigatureSet> sets_;
};

}

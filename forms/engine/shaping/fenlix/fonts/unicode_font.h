#pragma once

#include "forms/engine/shaping/fenlix/fonts/font.h"

namespace shaping {

// A font with a Unicode cmap. Its joining forms and ligatures are the presentation forms and
// precomposed letters that it has.
class FenlixFontUC : public FenlixFont {
public:
    using FenlixFont::FenlixFont;

    bool readMetrics(FontID id) override;
    const LigatureSet* findLigatureSet(LigatureMode, ScriptCode, LanguageCode) override;

protected:
    void lookupCharGlyphs(CodeInfo&) override;
    // By the cmap alone.
    std::optional<GlyphID> mapCharacter(char32_t);
    // For a character that the cmap lacks: a look-alike, or a faked mark.
    void findStandIn(CodeInfo&);

private:
    bool substituteChar(CodeInfo&);
    void classifyMarks();
    std::optional<LigatureEntry> makeLigatureEntry(
        char32_t ligature, GlyphID glyph, std::u32string_view letters);

    bool isSymbolFont_ = false;
    bool hasHebrew_ = false;
};

}

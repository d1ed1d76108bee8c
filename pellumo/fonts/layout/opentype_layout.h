#pragma once

#include "pellumo/api/opentype_layout.h"

#include <memory>
#include <string>
#include <vector>

namespace pellumo::fonts {

// The OpenType layout tables of one font. They may be absent, cut or hostile: what is malformed is
// left out. Device tables and variations are ignored.
class OpenTypeLayout {
public:
    struct Tables {
        std::string gdef;
        std::string gsub;
        std::string gpos;
    };

    OpenTypeLayout(Tables tables, int unitsPerEm, int glyphCount);
    ~OpenTypeLayout();

    // Runs each lookup of the request's features once, in the font's order. A missing language
    // falls back to the script's default, and a missing script to "DFLT". False when the font has
    // none of the features there.
    bool layOut(const TpxLayoutRequest& request, TpxLayoutCallbacks& run);

    // These two are exact about script and language, and look at both tables.
    bool hasFeature(OpenTypeTag feature, OpenTypeTag script, OpenTypeTag language) const;
    std::vector<OpenTypeTag> featureTags(OpenTypeTag script, OpenTypeTag language) const; // sorted

    bool hasGlyphClasses() const;
    TpxGlyphClassValue glyphClass(std::uint32_t glyph) const;

    // What a feature makes of a glyph that stands alone; the glyph itself unless that is one glyph.
    std::uint32_t substituteGlyph(
        std::uint32_t glyph, OpenTypeTag feature, OpenTypeTag script, OpenTypeTag language);

    // The glyphs in whose place it can stand, as the parts of a ligature; empty when there are
    // none.
    const std::vector<std::uint32_t>& originsOf(std::uint32_t glyph);

private:
    struct State;
    std::unique_ptr<State> state_;
};

}

#pragma once

#include "pellumo/api/types.h"
#include "pellumo/fonts/code_space.h"
#include "pellumo/fonts/standard_fonts.h"

#include <cstdint>
#include <string_view>
#include <vector>

// What a font dictionary of a PDF document says of its font.

namespace pellumo::fonts {

bool isFontDictionary(CosObj object);

// The CIDFont under a composite font; else the null object.
CosObj descendantFont(CosObj font);

// The descriptor of the font or of its descendant; the null object when it has none.
CosObj fontDescriptor(CosObj font);

bool isFontProgramEmbedded(CosObj font);

// The PostScript name without the tag that marks a subset.
std::string_view baseFontName(CosObj font);

// The standard font that stands in for one that is neither described nor embedded: the one of that
// name, or what comes nearest by the words in it.
const StandardFont& standardFontLike(std::string_view name);

// Where a character collection is for a CJK script: Japan1, CNS1, GB1 or Korea1; else empty.
std::string_view cjkOrdering(CosObj font);

// The writing script of such a collection, as text encodings are numbered; 0, Roman, for any other.
std::int32_t scriptOfOrdering(std::string_view ordering);

// The glyph names of a simple font, by code.
std::vector<std::string_view> glyphNamesOf(CosObj font);

// The widths of a font by its codes, at size 1.
class WidthReader {
public:
    // Raises when the object is no font dictionary.
    explicit WidthReader(CosObj font);

    Fixed widthOf(std::string_view bytes) const;
    // The width of a code of a simple font, in thousandths.
    Fixed widthOfCode(std::uint8_t code) const;

private:
    enum class CodeKind { singleByte, cid, unicode, legacyCjk };
    struct Range {
        std::int32_t first, last;
        Fixed width;
    };

    Fixed widthOfOne(std::string_view code) const;
    Fixed widthOfCid(std::int32_t cid) const;
    void readCidWidths(CosObj array);

    CosObj font_;
    CodeKind codes_ = CodeKind::singleByte;
    const CodeSpace* codeSpace_ = nullptr; // of a composite font
    Fixed defaultWidth_ = 0;
    std::vector<Range> ranges_; // by their first
    // For a simple font without widths of its own.
    const StandardFont* standard_ = nullptr;
    std::vector<std::string_view> glyphNames_; // by code
};

}

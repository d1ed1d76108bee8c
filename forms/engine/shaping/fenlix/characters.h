#pragma once

#include "forms/engine/shaping/fenlix/record_buffer.h"
#include "forms/engine/shaping/types.h"

namespace shaping {

// In place of a width: the glyph's own.
inline constexpr float naturalAdvance = 1e21f;

enum class GlyphKind : std::uint8_t {
    base,
    mark,
    wordSpace,
    tab,
    rightTab, // to the measure
    typedKashida,
    flushSpace, // takes all that is left of the line
    marker, // was held out of shaping
    indent,
    formerMark, // substitution made a spacing glyph of it
};

// The rule by which the client wants a character drawn.
enum class SpecialKind : std::uint8_t {
    ordinary,
    marker, // takes no room and disturbs no neighbour
    clientGlyph,
    clientGlyphAndWidth,
    wordSpace,
    flushSpace,
    tab,
    rightTab,
    replacedByText,
    object, // the client is asked for its width
    indent,
    spaceIfMissing,
};

struct SpecialChar {
    SpecialKind kind = SpecialKind::ordinary;
    GlyphID glyph = noGlyph;
    float width = naturalAdvance;
};

// Of the client's flags, the highest goes to a character's last glyph and the others to its first.
enum CharFlag : std::uint8_t { breakBefore = 4, breakAfter = 0x80 };

struct FenlixChar {
    Style style = nullptr;
    char32_t code = 0;
    std::uint8_t level = 0;
    std::uint8_t charFlags = 0;
    GlyphKind firstGlyphKind = GlyphKind::base;
    std::uint8_t joiningClass = 0;
    SpecialChar special;

    bool isDigit() const
    {
        constexpr CodeRange digits[] = {{'0', '9'}, {0x0660, 0x0669}, {0x06F0, 0x06F9}};
        return isInRanges(code, digits);
    }
};

using CharBuffer = RecordBuffer<FenlixChar>;

}

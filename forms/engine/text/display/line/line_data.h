#pragma once

#include "forms/engine/graphics/clusters.h"
#include "forms/engine/text/display/line/range_list.h"
#include "forms/engine/text/display/line/run.h"
#include "forms/engine/text/model/position.h"
#include "forms/engine/text/unicode/char_properties.h"

#include <string>

// A line counts in three ways: the characters of streams, the characters that it displays, and its
// glyphs. The map ties the first two together, and clusters the last two.

inline constexpr std::size_t noLineIndex = ~std::size_t{0};

// Where displayed characters come from. It stays in front of what is inserted at it.
class xqTextDispPosn : public xqTextPosn {
public:
    xqTextDispPosn() { setAffinity(true); }
    explicit xqTextDispPosn(const xqTextPosnBase& position);
    xqTextDispPosn(xqTextStream* stream, std::size_t index);

    // How many characters of the stream they stand for; 0 when they are those themselves.
    std::size_t streamLength = 0;
    // They stand for none: the marker of a list item, or the room of an empty field.
    bool objectMark = false;
};

using xqTextDispPosnItem = xqTextDispMapItem<xqTextDispPosn>;

enum class xqTextMapKind { object, plain, manyToOne, oneToMany, other };
xqTextMapKind GetMapKind(const xqTextDispPosnItem& item);
std::size_t CountStreamChars(const xqTextDispPosnItem& item);
// The places for a caret in front of and inside each of its displayed characters.
std::size_t CountSubPositions(const xqTextDispPosnItem& item);

struct xqTextDispGlyph {
    static constexpr TpxGlyphID empty = ~TpxGlyphID{0}; // is never drawn

    TpxGlyphID id = 0;
    float x0 = 0;
    float x1 = 0;
    float extraSpacing = 0; // the letter and word spacing in its advance
    bool isRightToLeft = false;
    bool followsWidenedSpace = false;
    bool isInCombCell = false;
    bool isOneOfSeveral = false; // that were made of one glyph
    bool standsForSeveral = false; // characters of the stream, through one displayed character
    xqTextOrientation orientation = xqTextOrientation::none;
    std::size_t placementIndex = noLineIndex;
    std::size_t clusterIndex = noLineIndex;

    float getAdvance() const { return x1 - x0; }
};

struct xqTextDispGlyphPlacement {
    float xOffset = 0;
    float yOffset = 0;
    float adjustedWidth = 0;
    // A glyph that runs right to left is drawn that far from the right end of its adjusted width.
    float naturalWidth = 0;
    std::uint64_t groupId = 0; // glyphs of one group share a cell of a comb
};

struct xqTextDispLineData {
    void clear(); // and keeps its memory

    std::u32string characters;
    std::vector<xqCharProps> classWords; // of each character
    xqTextDispRangeList<xqRef<xqTextDispObjWrapper>> objects; // of one character each
    xqTextDispRangeList<xqTextDispPosn> mapItems;
    xqTextDispRangeList<xqTextDispRun> runs;

    std::vector<xqTextDispGlyph> glyphs; // of a display line in visual order
    std::vector<xqTextDispGlyphPlacement> placements;
    // Both are empty when glyph i is that of character i.
    xqGfxClusterList clusters;
    std::vector<std::size_t> charClusters;

    // For each character: of simple text that was measured on its own,
    std::vector<float> advances;
    std::vector<float> extraSpacings;
    // and of other text the bidirectional level.
    std::vector<std::uint8_t> levels;
};

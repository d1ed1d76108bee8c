#pragma once

#include "forms/engine/shaping/fenlix/characters.h"

#include <optional>
#include <span>

namespace shaping {

// 0 is the style's own font, 1 its fall-back, and a negative one the default font of a script.
using FontChoice = std::int8_t;

struct RunInfo {
    Style style = nullptr;
    float sizeScale = 1;
    ScriptCode script = ScriptCode::roman;
    LanguageCode language = 0;
    std::uint8_t level = 0;
    FontChoice fontChoice = 0;

    bool isRightToLeft() const { return level & 1; }
    bool operator==(const RunInfo&) const = default;
};

// What the last layout request did to a glyph.
enum class SubstState : std::uint8_t {
    untouched = 0,
    substituted = 1,
    multiplied = 2,
    ligated = 16,
    positioned = 64,
    attached = 128, // to a mark that stands where it stood
};

// How a glyph hangs on the one before it. Joins are stretched in the order 4, 2, 1.
enum class GlyphProps : std::uint8_t {
    none,
    joined,
    joinedToSeen,
    joinedClosely,
    joinedToKashida,
    unstretchable, // also the later glyphs that one became
    mark,
};

enum GlyphFlag : std::uint8_t {
    noKashidaBefore = 1,
    joinerGlyph = 2,
    hasSyntheticForms = 4,
    invisibleGlyph = 8,
    hangingGlyph = 0x10,
    dependentGlyph = 0x20, // does not stand alone
    markOfSecondPart = 0x40, // of a ligature
};

inline constexpr int noSegment = -1;

// What kerning did to a mark, in ems, kept for the pass that places marks.
struct LineExtra {
    float dx = 0, dy = 0;
    SubstState flag = SubstState::untouched;
};

// A glyph of the line. Lengths are in points, but inside a layout request the offsets are in ems.
struct FenlixStrike {
    RunInfo runInfo;
    GlyphID glyph = noGlyph;
    GlyphKind glyphKind = GlyphKind::base;
    SubstState substState = SubstState::untouched;
    TpxGlyphClassValue glyphClass = TpxGlyphClassValue::none;
    GlyphProps glyphProps = GlyphProps::none;
    int segment = noSegment;
    std::uint8_t glyphFlags = 0;
    std::uint8_t charFlags = 0;
    std::uint8_t markFlags = 0; // bit 0: a vowel mark, which the style may raise
    float x = 0, y = 0;
    float xOffset = 0, yOffset = 0;
    float xLogical = 0; // where it belongs once the line is filled
    float advanceAdjust = 0; // once it is placed, its natural advance
    float fixedAdvance = naturalAdvance;
    float pendingAdvance = 0; // see StrikeBuffer::adjustPosition
    Style endStyle = nullptr; // of its last character
    float fontSize = 0;
    float spaceWidth = 0;
    GlyphID kashidaGlyph = noGlyph;
    float kashidaAdvance = 0;
    LineExtra lineExtras;

    bool isMark() const { return glyphKind == GlyphKind::mark; }
    bool isSpace() const
    {
        return glyphKind == GlyphKind::wordSpace || glyphKind == GlyphKind::flushSpace;
    }
    bool isBlank() const { return isSpace() || glyphFlags & (invisibleGlyph | hangingGlyph); }
    bool endsTabSegment() const
    {
        return glyphKind == GlyphKind::tab || glyphKind == GlyphKind::rightTab
            || glyphKind == GlyphKind::indent;
    }
    bool takesLetterSpace() const
    {
        return (glyphKind == GlyphKind::base || glyphKind == GlyphKind::typedKashida || isSpace())
            && !(glyphFlags & dependentGlyph);
    }
    bool isStretchableJoin() const
    {
        return glyphProps >= GlyphProps::joined && glyphProps <= GlyphProps::joinedToKashida;
    }
    bool isInsertedKashida() const
    {
        return glyph == kashidaGlyph && glyphKind != GlyphKind::typedKashida;
    }
    bool hasFixedAdvance() const { return fixedAdvance > -1e20f && fixedAdvance < 1e20f; }
};

class StrikeBuffer : public RecordBuffer<FenlixStrike> {
public:
    void clearXY(int start, int count);
    void clearOffsets(int start, int count);
    void clearSubstState(int start, int count);

    void substitute(int index, GlyphID glyph);
    Result multiply(int index, std::span<const GlyphID> glyphs);
    // These give the number of marks that the ligature ends with, or nothing for a bad index.
    std::optional<int> ligate(int start, GlyphID glyph, int count);
    std::optional<int> ligateIndexed(int base, std::span<const int> positions, GlyphID glyph);

    // Amounts and anchors have y upwards. A changed advance moves all later glyphs of the run,
    // which their offsets show only after `settleAdvances`.
    void adjustPosition(
        int index, bool rightToLeft, bool fromBase, Offset placement, float advance);
    void attach(int base, bool chained, int index, bool relative, bool apply, Offset baseAnchor,
        Offset anchor);
    void settleAdvances(int start, int count);

    // For extensions, which write their glyphs one after the other. The edit point stays behind
    // what is inserted or removed before it, until `closeGap` puts it at the end.
    void setEditPoint(int index) { editPoint_ = index; }
    int getEditPoint() const { return editPoint_; }
    void openGap(int index, int count);
    void removeRange(int index, int count);
    FenlixStrike& insertAtEditPoint(int segment);
    void closeGap() { editPoint_ = getCount(); }

    float xAt(int index) const { return index < 0 ? 0 : index < getCount() ? at(index).x : width; }
    float xLogicalAt(int index) const
    {
        return index < getCount() ? at(index).xLogical : xLogicalEnd;
    }
    float widthWithoutTrailing() const { return width - trailing; }
    void moveAdvanceAdjust(int index);
    // These move the glyphs from that one on, and the end of the line.
    void shiftX(int from, float distance);
    void shiftXLogical(int from, float distance);
    void shiftXBoth(int from, float distance);
    // Takes the glyphs from that one on back from an earlier copy of this buffer.
    void restoreStrikes(const StrikeBuffer& saved, int from);

    float width = 0;
    float xLogicalEnd = 0;
    float trailing = 0;

private:
    template <class PositionOf> int makeLigature(GlyphID glyph, int count, PositionOf positionOf);

    int editPoint_ = 0;
};

// Glyphs that are shaped together.
struct FenlixGlyphRun {
    int first = 0;
    int count = 0;
    RunInfo runInfo;
    int segment = noSegment;

    int end() const { return first + count; }
};

}

#pragma once

#include "forms/engine/shaping/fenlix/characters.h"

#include <cstddef>
#include <span>

namespace shaping {

struct FenlixStrike;

enum class Capitalization { none, smallCaps, allCaps, allSmallCaps, lowerCase, titleCase };
enum class ScriptPosition { normal, superscript, subscript };

// The answer for an attribute that is there but has no value.
inline constexpr float unsetAttribute = 1e8f;

struct SizedFont {
    FontID font = nullptr;
    PointSize size;
};

struct StyleFeature {
    Tag tag;
    int value;
};

// Answers all that depends on the text's styles. A style may be null.
class FenlixStyleClientControl {
public:
    virtual ~FenlixStyleClientControl() = default;

    virtual bool isSameStyle(Style, Style) = 0;
    virtual bool isSameStyleForRun(Style a, Style b) { return isSameStyle(a, b); }
    virtual bool isSameStyleForFont(Style, Style) = 0;
    virtual bool canMergeStyles(Style, Style) = 0;
    virtual SizedFont getStyleFont(Style) = 0;
    virtual SizedFont getFallbackFont(Style) = 0;
    virtual LanguageCode getLanguageCode(Style) = 0;
    virtual int getFeatureCount(Style) = 0;
    virtual StyleFeature getFeature(Style, int index) = 0;
    virtual float getTracking(Style) = 0; // in ems
    // Whether the font kerns. Where it doesn't, `kernPair` is asked, in points.
    virtual bool allowsKerning(Style, FontID) = 0;
    virtual Offset kernPair(
        Style left, GlyphID leftGlyph, Style right, GlyphID rightGlyph, bool rightToLeft, FontID)
        = 0;
    virtual std::uint32_t getDefaultSpvd(Style) = 0; // of PlacementFlag
    virtual bool mirrorsCharacters(Style) = 0;
    virtual DigitSet getDigitSet(Style) = 0;
    virtual bool allowsLigatures(Style) = 0;
    virtual bool allowsKashida(Style) = 0;
    virtual Capitalization getCapitalization(Style) = 0;
    virtual ScriptPosition getScriptPosition(Style) = 0;
    virtual Offset getMarkOffsets(Style) = 0; // in thousandths of the em
    // Glyph and width stay as they are given unless the client has something to say.
    virtual SpecialKind classifyChar(Style, char32_t, GlyphID& glyph, float& width) = 0;
    // Gives the length, also when the buffer is too short for it.
    virtual int getReplacementText(Style, int index, std::span<char32_t> buffer) = 0;
    // The width of an object, in points. It is named by its place in the client's text.
    virtual float getGlyphWidth(Style, int position) = 0;
    virtual float getStartSideBearing(Style, GlyphID, const FenlixStrike&) = 0;
    virtual float getEndSideBearing(Style, GlyphID, const FenlixStrike&) = 0;
    virtual float getSlant(Style) = 0; // in degrees
    // Not 0 when it has written a value of that size.
    virtual int queryAttribute(Tag domain, Tag key, Style, void* value, std::size_t size) = 0;
    // The stage is 0 while the text is cut into runs for mapping.
    virtual bool needsBreak(std::uint32_t stage, Style, Style) = 0;
};

// How marks are placed without the font's help.
enum PlacementFlag : std::uint32_t { markGapRow = 3, unlessFontPlaces = 0x40, placeMarks = 0x80 };

}

/*
 * Declares the client that answers the shaping engine's questions about styles, where a style is
 * no object of its own but the address of a text run. Many answers are constants fixed here: no
 * kerning pairs, mark offsets, side bearings or slant, and a single feature per style. The others,
 * such as fonts, language and tracking, take the style handle and are only declared.
 */
#pragma once

#include "forms/engine/shaping/fenlix/client_control.h"

class xqTextDispRun;

namespace shaping {

// A style is a run of a line.
inline Style StyleOf(const xqTextDispRun& run)
{
    // The handle is the run's address, so it owns nothing and holds only while the run lives at
    // that place. Two runs with equal attributes still give different handles.
    return reinterpret_cast<Style>(&run);
}

// Answers from the runs of the text engine and their attributes.
class OMRAClientControl final : public FenlixStyleClientControl {
public:
    static OMRAClientControl& shared();

    bool isSameStyle(Style, Style) override;
    // Fonts get no looser test of their own, so a change to isSameStyle changes this answer too.
    bool isSameStyleForFont(Style a, Style b) override { return isSameStyle(a, b); }
    bool canMergeStyles(Style, Style) override { return true; }
    bool needsBreak(std::uint32_t stage, Style, Style) override;
    SizedFont getStyleFont(Style) override;
    SizedFont getFallbackFont(Style) override;
    LanguageCode getLanguageCode(Style) override;
    // With a count of 1, index 0 is the one valid index for getFeature.
    int getFeatureCount(Style) override { return 1; }
    StyleFeature getFeature(Style, int index) override;
    float getTracking(Style) override;
    bool allowsKerning(Style, FontID) override;
    Offset kernPair(Style, GlyphID, Style, GlyphID, bool, FontID) override { return {}; }
    std::uint32_t getDefaultSpvd(Style) override { return placeMarks | unlessFontPlaces | 2; }
    bool mirrorsCharacters(Style) override { return true; }
    DigitSet getDigitSet(Style) override;
    bool allowsLigatures(Style) override;
    bool allowsKashida(Style) override { return true; }
    Capitalization getCapitalization(Style) override { return Capitalization::none; }
    ScriptPosition getScriptPosition(Style) override { return ScriptPosition::normal; }
    Offset getMarkOffsets(Style) override { return {}; }
    SpecialKind classifyChar(Style, char32_t, GlyphID& glyph, float& width) override;
    int getReplacementText(Style, int index, std::span<char32_t> buffer) override;
    float getGlyphWidth(Style, int position) override;
    float getStartSideBearing(Style, GlyphID, const FenlixStrike&) override { return 0; }
    float getEndSideBearing(Style, GlyphID, const FenlixStrike&) override { return 0; }
    float getSlant(Style) override { return 0; }
    int queryAttribute(Tag domain, Tag key, Style, void* value, std::size_t size) override;
};

}

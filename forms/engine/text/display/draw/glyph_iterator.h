#pragma once

#include "forms/engine/text/display/draw/background_spans.h"
#include "forms/engine/text/display/draw/decorations.h"

// What a driver's getTextMode asks to be told of each batch of glyphs.
inline constexpr std::int32_t clusterTextMode = 1;
inline constexpr std::int32_t rangeTextMode = 2;

// By how many points a glyph may pass the end of a selection and still be drawn.
inline constexpr float selectionOverhang = 0.5f;

// What the driver must be set to for a glyph.
struct xqTextDrawState {
    const xqTextAttr* attr = nullptr;
    xqGfxTextAttr graphics;
    xqFontInstance font; // the attribute's, or its Unicode companion
    xqMeasurement letterSpacing;
    xqMeasurement wordSpacing;
    xqTextOrientation orientation = xqTextOrientation::none;
    std::optional<xqMeasureRect> passClip;
};

struct xqTextDispGlyphInfo {
    TpxGlyphID glyphId = 0;
    char32_t character = 0; // 0 when it must be drawn by its id
    std::size_t glyphIndex = 0;
    std::size_t clusterIndex = 0;
    std::size_t displayIndex = 0; // of its cluster's first character
    xqMeasurement baseline;
    bool startsBatch = false;
    bool endsBatch = false;
    bool isStateChanged = true; // until whoever draws has taken note
};

// Paints what lies behind the glyphs of a line, hands them out one by one, and then draws the
// strokes of their decorations.
//
// On a screen a glyph takes the colour of the span that it lies in. One that reaches into the next
// span comes again, to be drawn inside a clip.
class xqTextDispGlyphRunIterator {
public:
    xqTextDispGlyphRunIterator(const xqTextDispLine& line, const xqTextDrawRequest& request);
    xqTextDispGlyphRunIterator(const xqTextDispGlyphRunIterator&) = delete;

    void drawBackgrounds();
    bool next(xqTextDispGlyphInfo& info);
    const xqTextDrawState& getState() const { return state_; } // of that glyph
    void drawDecorations();

private:
    void feedDecorations(std::size_t glyph);
    bool isLeftOut(std::size_t glyph, const xqTextDecoration::Glyph& extent) const;
    bool advance(xqTextDispGlyphInfo& info);
    void nextPass();
    std::pair<float, float> getGlyphExtent(std::size_t glyph) const;
    void describe(xqTextDispGlyphInfo& info);
    bool takeState(const xqTextDispRun& run, const xqTextDispGlyphInfo& info);

    const xqTextDispLine& line_;
    const xqTextDrawRequest& request_;
    xqGfxDriver& driver_;
    const bool drawsInPasses_;
    xqTextBackgroundSpans spans_;
    xqTextDecorationSegments segments_;
    xqTextUnderline underline_;
    xqTextLineThrough lineThrough_;
    xqTextOverline overline_;
    const xqTextAttr* decoratedAttr_ = nullptr;
    xqTextDrawState state_;
    const xqTextDispRun* stateRun_ = nullptr; // which it was taken from, in this pass
    bool isStateByGlyph_ = false;
    xqMeasurement baseline_;
    bool isRightToLeft_ = false;
    std::size_t nextGlyph_ = 0;
    std::size_t pass_ = 0;
    std::optional<std::size_t> resumeGlyph_; // the first that reaches beyond the span of this pass
    std::optional<std::size_t> lastDisplayIndex_;
};

/*
 * Splits the use of a font in two: one wrapper for what holds at any size, and one for a single
 * size, which the first makes on request. The second has the first as its delegate and holds its
 * own font instance for measuring and mapping. The first keeps a bare pointer to the font, which
 * must therefore live as long as the wrapper is used.
 */
#pragma once

#include "forms/engine/fonts/font_instance.h"
#include "forms/engine/text/display/wrappers/wrapper.h"

// A font of no particular size, stretched by a horizontal and a vertical scale. It doesn't own the
// font, and may have none.
class xqTextDispFontWrapper final : public xqTextDispWrapper {
public:
    // With no font, createInstance() gives the default wrapper and mapChar() answers
    // `unsupported`.
    xqTextDispFontWrapper() = default;
    xqTextDispFontWrapper(xqFontItem* font, double horizontalScale, double verticalScale)
        : font_(font)
        , horizontalScale_(horizontalScale)
        , verticalScale_(verticalScale)
    {
    }

    xqFontItem* getFont() const { return font_; }
    double getVerticalScale() const { return verticalScale_; }

    TpxFont getEngineFont() const override;
    // Give the result back with releaseInstance() and don't delete it, as it may be the default
    // wrapper.
    xqTextDispWrapper* createInstance(const TpxMatrix& size) override;
    Status mapChar(char32_t character, TpxGlyphID& glyph) const override;
    // Makes an instance and releases it again in each call.
    Status mapTextUnscaled(std::u16string_view, std::span<TpxRunGlyph>, std::size_t&) override;
    Status getGlyphClasses(
        std::span<const TpxGlyphID>, std::span<TpxGlyphClassValue>) const override;
    bool getFamilyName(std::span<char> buffer) const override;
    bool getFontName(std::span<char> buffer) const override;
    bool getFullName(std::span<char> buffer) const override;
    bool getStyleName(std::span<char> buffer) const override;
    std::int32_t getWritingScript() const override;
    std::int32_t getFontTechnology() const override;
    std::size_t getCodePageCount() const override;
    std::int32_t getCodePage(std::size_t index) const override;
    TpxGlyphID getNotdefGlyph() const override;
    bool hasFeature(OpenTypeTag feature, OpenTypeTag script, OpenTypeTag language) const override;
    Status getFeatures(
        OpenTypeTag, std::span<OpenTypeTag>, std::size_t&, OpenTypeTag, OpenTypeTag) const override;
    TpxHorizontalMetrics getHorizontalMetrics() const override;
    TpxRef<TpxTranslator> createTranslator(TpxEncoding encoding) const override;
    std::uint32_t getGlyphCount() const override;

private:
    // Changes `glyph` only when the font has one for the pair.
    bool mapPair(std::u32string_view pair, TpxGlyphID& glyph) const override;

    xqFontItem* font_ = nullptr;
    // Multiplied by the ratio of the matrix in createInstance(); the vertical scale goes in
    // unchanged.
    double horizontalScale_ = 1;
    double verticalScale_ = 1;
};

// The font of a font wrapper at one size.
class xqTextDispInstWrapper final : public xqTextDispWrapper {
public:
    xqTextDispInstWrapper(xqTextDispFontWrapper& font, xqFontInstance instance)
        : xqTextDispWrapper(&font)
        , instance_(std::move(instance))
    {
    }

    // The instance must come from `new`, as in createInstance(), and is gone after this call.
    void releaseInstance() override { delete this; }
    float getGlyphAdvance(TpxGlyphID glyph) const override;
    TpxBox getGlyphBounds(TpxGlyphID glyph) const override;
    Status positionGlyphs(
        std::span<TpxRunGlyph>, const TpxLayoutRequest&, TpxLayoutCallbacks&) override;
    Status mapText(std::u16string_view, std::span<TpxRunGlyph>, std::size_t&) const override;

private:
    xqFontInstance instance_;
};

#pragma once

#include "forms/engine/fonts/font_engine.h"
#include "forms/engine/shaping/glue/layout_context.h"

#include <stdexcept>

class OMRAWRSControl;
class xqTextDispFontCache;
class xqTextDispWrapper;

namespace shaping {

// The host lacks an interface.
struct ZUDException : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// The id of a font is its display wrapper.
inline FontID FontIDOf(const xqTextDispWrapper* wrapper)
{
    return reinterpret_cast<FontID>(wrapper);
}

// Answers from the display wrappers of the text engine and the host's font engine. The fonts of its
// list become wrappers in its font table, by way of the font service of the control's table.
class OMRAFontAccess final : public IWRFontAccess {
public:
    OMRAFontAccess(OMRAWRSControl& control, xqTextDispFontCache& fontTable)
        : control_(control)
        , fontTable_(fontTable)
    {
    }

    FontInstance createFontInstance(FontID, PointSize, CMap) override;
    void releaseFontInstance(FontInstance) override;
    float getGlyphAdvance(FontInstance, GlyphID) override;
    GlyphBox getGlyphBounds(FontInstance, GlyphID) override;
    FontMetrics getFontMetrics(FontID) override;
    GlyphID getFontMissingGlyph(FontID) override;
    std::string getFontName(FontID) override;
    std::string getFontKeyName(FontID) override;
    std::string getFontFullName(FontID) override;
    std::string getFontStyleName(FontID) override;
    std::string getFontNameAnsi(FontID) override;
    std::optional<ScriptCode> getFontNameCode(FontID) override;
    ScriptCode getFontScriptCode(FontID) override;
    int getFontTechnology(FontID) override;
    int getFontCodePageCount(FontID) override;
    int getFontCodePage(FontID, int index) override;
    std::uint32_t getFontGlyphCount(FontID) override;
    // Passes on the host's errors, and throws ZUDException when the host has no outlines at all.
    bool getGlyphOutline(FontID, GlyphID, const OutlineCallback&) override;

    FontList getFontList() override;
    void releaseFontList(FontList) override;
    int getItemCount(FontList) override;
    FontListItem getItem(FontList, int index) override;
    void releaseItem(FontListItem) override;
    int countItemFonts(FontListItem) override;
    FontID getFontForItem(FontListItem, int index) override;

    Result mapChars16(
        FontID, std::string_view bytes, CMap, std::span<GlyphID>, int& count) override;
    Result mapChars32(
        FontID, std::u32string_view text, CMap, std::span<GlyphID>, int& count) override;
    Result applyLayout(
        FontInstance, StrikeBuffer&, int first, int& count, const LayoutRequest&) override;
    Result getGlyphClasses(
        FontID, std::span<const GlyphID>, std::span<TpxGlyphClassValue>) override;
    bool hasFeature(FontID, Tag feature, Tag script, Tag language) override;
    std::vector<Tag> getFeatureTags(FontID, Tag script, Tag language) override;

    CMap getCMap(int id) override;
    CMap getCMapForEncoding(FontID, Encoding) override;
    void releaseCMap(CMap) override;
    Encoding getDefaultEncoding() override;
    Encoding getEncoding(int codePage) override;
    void releaseEncoding(Encoding) override;
    std::uint32_t mapCodes(CMap, std::uint32_t code) override;
    Result convertText(CMap from, std::string_view text, std::size_t& read, CMap to,
        std::span<char> output, std::size_t& written) override;

private:
    bool isOfControl() const;

    OMRAWRSControl& control_;
    xqTextDispFontCache& fontTable_;
    // Fonts keep these two without ever releasing them, so they are only lent.
    TpxRef<TpxEncoding> unicodeCMap_, singleByteCMap_;
    std::optional<OMRATipoxaContext> layoutContext_;
};

}

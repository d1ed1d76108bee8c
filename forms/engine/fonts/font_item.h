#pragma once

#include "forms/engine/fonts/character_table.h"
#include "forms/engine/fonts/font_encodings.h"
#include "forms/engine/fonts/font_info.h"
#include "forms/engine/fonts/font_instance.h"

#include <map>
#include <set>
#include <string>
#include <tuple>
#include <unordered_map>

enum class EmbedMode : std::uint32_t { referenced, whole, subset, rasterized };

// The advance of a code of a font's encoding, in thousandths of the em.
struct xqCodeWidth {
    std::uint64_t code;
    double width;
};

// How the glyphs of a text object follow each other. Any other number goes downwards too.
enum class TextObjectMode : std::int32_t { horizontal = 0, vertical = 4, rotated = 5 };

// An open font in one encoding. It belongs to its service, and lives as long.
//
// `horizontal` is true for all but vertical writing.
class xqFontItem : public xqFontInfo {
public:
    // The request counts only with keepRequestedNames: the item then bears its names and style.
    // With checkGlyphWidths, a glyph without an advance is none.
    xqFontItem(const xqFontInfo& request, xqFontService* service, TpxFont font,
        FontEncodingId encodingId, EmbedMode embedMode, bool checkGlyphWidths,
        bool keepRequestedNames);
    xqFontItem(const xqFontItem&) = delete;
    xqFontItem& operator=(const xqFontItem&) = delete;
    ~xqFontItem() override;

    xqFontService* getService() const { return service_; }
    TpxFont getFont() const { return font_; } // lent
    bool keepsRequestedNames() const { return keepRequestedNames_; }
    const xqString& getUniqueKey(); // "Arial_Bold_Normal_ISO-8859-1"
    const xqString& getResourceTag();
    void setResourceTag(const xqString& tag) { resourceTag_ = tag; }
    bool isOpenType() const;
    bool hasWindowsUnicodeCmap() const;

    const xqFontEncoding* getEncoding() const { return encoding_; } // may be null
    FontEncodingId getEncodingId() const { return GetFontEncodingId(encoding_); }
    xqString getEncodingName() const { return encoding_ ? encoding_->name : xqString(); }
    FontEncodingId getNativeEncodingId() const { return nativeEncodingId_; }
    bool isCJK() const { return IsCJKFontEncoding(getEncodingId()); }
    // In which the item's text is written: UTF-16 where a CMap serves it. May be null.
    const xqCharConverter* getConverter() const;
    TpxTranslator getUnicodeTranslator(); // lent
    // The same font in UTF-16, which may be this item; null when the service doesn't allow it.
    xqFontItem* getFallbackItem();

    // In ems, all positive.
    double getAscent() const { return ascent_; }
    double getDescent() const { return descent_; }
    double getLineHeight() const { return lineHeight_; }
    double getDefaultLineGap() const { return defaultLineGap_; }
    double getFontAscent() const { return fontAscent_; }
    double getLineGap() const { return lineGap_; }
    double getDefaultWidth() const { return horizontalPart_.defaultWidth; }
    void setMetrics(double ascent, double descent, double lineGap);
    // Whether layout makes the font's lines at least an em high.
    bool hasEmMinimum() const { return hasEmMinimum_; }
    void setEmMinimum(bool on) { hasEmMinimum_ = on; }

    xqFontInstance getFontInstance(const xqMeasurement& size, bool horizontal = true);
    xqFontInstance getScaledFontInstance(
        const xqMeasurement& size, bool horizontal, double horizontalScale, double verticalScale);

    // Empty when the encoding lacks the character, or "?".
    std::string encodeChar(char32_t character) const;
    TpxGlyphID getNotdefGlyph() const { return notdefGlyph_; }
    bool isValidGlyph(TpxGlyphID glyph, char32_t character) const;
    // Nothing when there is none. Control characters have one, if only the missing glyph.
    std::optional<TpxGlyphID> getGlyphID(
        char32_t character, bool horizontal = true, bool useFallback = false);
    // Nor when a font map gives that character of the typeface to another font.
    std::optional<TpxGlyphID> getGlyphIDChecked(
        char32_t character, bool horizontal, const xqString& typeface, bool useFallback);
    // The one glyph of two characters, such as a letter and its variation selector.
    std::optional<TpxGlyphID> getGlyphIDForPair(
        std::u32string_view characters, bool horizontal = true);
    bool supportsText(const xqString& text);
    // The bracket that a glyph shows, for items that check their glyphs' widths.
    std::optional<char32_t> getBracketChar(TpxGlyphID glyph);

    // In thousandths of the em; nothing for a character without a glyph.
    std::optional<double> getGlyphWidth(char32_t character, bool horizontal = true)
    {
        const xqGlyphWidthCache& widths = getPart(horizontal).widths;
        const float width = widths.get(character);
        return width != widths.getUnset() ? width : measureCharacter(character, horizontal);
    }
    // In ems, growing downwards.
    std::optional<TpxBox> getGlyphBox(TpxGlyphID glyph, bool horizontal = true);
    // From then on the item knows only the characters that it has been asked for or given.
    void presetWidths(std::span<const xqCodeWidth> widths);

    // Nothing, or null, for an item without a font.
    std::optional<std::vector<TpxGlyphID>> getGlyphIDs(const xqString& text) const;
    // A text object of the text, or of the glyphs when it is empty.
    TpxRef<TpxText> makeTextObject(const xqString& text, TextObjectMode mode,
        std::span<const TpxGlyphID> glyphs, double size, double horizontalScale = 1,
        double verticalScale = 1) const;

    EmbedMode getEmbedMode() const { return embedMode_; }
    // Decides anew, after the service's settings have changed.
    void recomputeEmbedMode();
    // By its licence: strictly means for editing, else for printing.
    bool canEmbed(bool strict) const { return permissions_ & (strict ? tpxMayEdit : tpxMayPrint); }
    // Character 0 is an unknown one. With lookUp the glyph is that of the character, and the answer
    // whether it has one. False for control characters.
    bool markGlyphUsed(TpxGlyphID glyph, char32_t character, bool lookUp);
    bool isUsed() const { return isUsed_; }
    // Kept for subsets alone.
    const std::set<std::pair<TpxGlyphID, char32_t>>& getUsedGlyphs() const { return usedGlyphs_; }
    void resetUsage();

private:
    friend class xqFontInstanceImpl;

    struct DirectionPart {
        void open(TpxFont font, TpxEncoding encoding, TpxDirection direction);

        TpxRef<TpxInstance> instance; // with an em of 1000
        xqGlyphWidthCache widths{-1};
        std::unordered_map<TpxGlyphID, TpxBox> boxes;
        // By thousandths of a point, and the bits of both scales in single precision.
        std::map<std::tuple<std::int64_t, std::uint32_t, std::uint32_t>, xqFontInstance> instances;
        double defaultWidth = 0;
    };

    DirectionPart& getPart(bool horizontal) { return horizontal ? horizontalPart_ : verticalPart_; }
    void readMetrics();
    TpxRef<TpxEncoding> setUpEncoding();
    TpxRef<TpxEncoding> setUpCMap(TpxRef<TpxEncoding> encoding);
    bool isPiFont() const { return engineFontName_ == tpxPiFontName; }
    bool isInCMap(char32_t character) const;
    std::optional<TpxGlyphID> findOwnGlyph(char32_t character, bool horizontal);
    std::optional<double> measureCharacter(char32_t character, bool horizontal);
    std::vector<TpxRunGlyph> makeGlyphRun(TpxInstance instance, const xqString& text) const;

    std::shared_ptr<xqFontItem*> self_; // by which instances learn of the item's end
    xqFontService* service_;
    TpxRef<TpxFont> font_;
    xqString engineFontName_;
    xqString uniqueKey_;
    xqString resourceTag_;
    bool checkGlyphWidths_;
    bool keepRequestedNames_;

    const xqFontEncoding* encoding_ = nullptr;
    FontEncodingId nativeEncodingId_ = FontEncodingId::unknown;
    TpxRef<TpxEncoding> cmapEncoding_;
    TpxRef<TpxTranslator> cmapTranslator_;
    TpxRef<TpxTranslator> unicodeTranslator_;
    xqFontItem* fallbackItem_ = nullptr;
    bool usesProportionalWidths_ = false;

    double ascent_ = 0, descent_ = 0, lineHeight_ = 0, defaultLineGap_ = 0;
    double fontAscent_ = 0, lineGap_ = 0;
    bool hasEmMinimum_ = false;

    DirectionPart horizontalPart_, verticalPart_;
    TpxGlyphID notdefGlyph_ = 0;
    xqCharacterTable<TpxGlyphID> glyphPages_{~TpxGlyphID{}};
    bool glyphsPreset_ = false;
    std::map<TpxGlyphID, char32_t> bracketGlyphs_;

    EmbedMode embedMode_;
    std::uint32_t permissions_ = 0;
    bool isUsed_ = false;
    std::set<std::pair<TpxGlyphID, char32_t>> usedGlyphs_;
};

#pragma once

#include "forms/engine/shaping/fenlix/feature_ranges.h"
#include "forms/engine/shaping/fenlix/strikes.h"
#include "forms/engine/shaping/fonts/font_context.h"

#include <array>
#include <functional>
#include <string>
#include <string_view>

namespace shaping {

// Hears of the edits of a layout request. Indices count in the whole strike buffer.
class LayoutObserver {
public:
    enum class Edit {
        substituted = 1,
        multiplied = 2, // into `count` glyphs, which may be none
        firstComponent = 16,
        laterComponent = 32, // the last one has the count
    };

    // The components of a ligature are told where they stood before.
    virtual void glyphEdited(int /*index*/, Edit, int /*count*/, int /*marks*/) { }
    virtual int ligatureComponentOf(int /*mark*/) { return 0; }
    // A cursive join puts the later glyph so many ems, rightwards and upwards, from the earlier
    // one's origin. Unless this makes the join, they are added to the later glyph's offsets.
    virtual bool joinGlyphs(int /*earlier*/, int /*later*/, float /*x*/, float /*y*/)
    {
        return false;
    }

protected:
    ~LayoutObserver() = default;
};

struct LayoutRequest {
    enum class Kind { probe = 2, run = 3 };
    enum Flag : std::uint16_t { substitution = 1, positioning = 2, rightToLeft = 8 };

    Kind kind = Kind::run;
    std::uint16_t flags = substitution;
    // One or the other: features for all glyphs, or for some, counted in the whole strike buffer.
    std::span<const Tag> tags;
    std::span<const FeatureRange> ranges;
    Tag script = "DFLT"_tag;
    Tag language = "dflt"_tag;
    LayoutObserver* observer = nullptr;
};

inline constexpr int singleByteCMapID = 3;
inline constexpr int unicodeCMapID = 13;
inline constexpr int trueTypeTechnology = 1;
inline constexpr int fontInFile = 1;

enum class MatchQuality;

// With y upwards, in ems. A curve is cubic and has three points, the others one.
enum class OutlineStep { moveTo = 0, lineTo = 1, curveTo = 3 };
using OutlineCallback = std::function<void(OutlineStep, std::span<const Offset>)>;

// All that shaping knows of fonts. What is made or got is released, and null may be released too.
// No operation that shapes text throws.
class IWRFontAccess : public WRFontContextComponent {
public:
    // Null when it can't be made. At size 1 its measures are in ems.
    virtual FontInstance createFontInstance(FontID, PointSize, CMap) = 0;
    virtual void releaseFontInstance(FontInstance) = 0;
    virtual float getGlyphAdvance(FontInstance, GlyphID) = 0;
    virtual float getGlyphAdvanceEx(FontInstance instance, GlyphID glyph, int /*flags*/)
    {
        return getGlyphAdvance(instance, glyph);
    }
    virtual GlyphBox getGlyphBounds(FontInstance, GlyphID) = 0;
    // The second is the height of the slant, in ems.
    virtual std::array<float, 4> getFontMetricsRecord(FontID) { return {}; }
    virtual FontMetrics getFontMetrics(FontID) = 0;
    virtual GlyphID getFontMissingGlyph(FontID) = 0;
    virtual std::string getFontName(FontID) = 0; // of its family
    virtual std::string getFontKeyName(FontID) = 0; // its own
    virtual std::string getFontFullName(FontID) = 0;
    virtual std::string getFontStyleName(FontID) = 0;
    virtual std::string getFontNameAnsi(FontID) = 0; // in code page 1252
    virtual std::optional<ScriptCode> getFontNameCode(FontID) = 0;
    virtual ScriptCode getFontScriptCode(FontID) = 0;
    virtual int getFontTechnology(FontID) = 0;
    virtual int getFontCodePageCount(FontID) = 0;
    virtual int getFontCodePage(FontID, int index) = 0;
    virtual std::uint32_t getFontGlyphCount(FontID) = 0;
    virtual int getFontFileKind(FontID) { return 0; }
    virtual std::u32string getFontFilePath(FontID) { return {}; }
    virtual bool getGlyphOutline(FontID, GlyphID, const OutlineCallback&) = 0;

    // The installed fonts; null without.
    virtual FontList getFontList() = 0;
    virtual void releaseFontList(FontList) = 0;
    virtual int getItemCount(FontList) = 0;
    virtual FontListItem getItem(FontList, int index) = 0;
    virtual void releaseItem(FontListItem) = 0;
    virtual int countItemFonts(FontListItem) = 0; // the number of its fonts
    virtual FontID getFontForItem(FontListItem, int index) = 0;
    virtual FontListItem findFontByName(FontList, std::string_view family);
    // Quicker ways to a font, for who has them.
    virtual FontID findFontByKey(std::string_view) { return nullptr; }
    virtual FontID findFontByNames(
        std::string_view /*family*/, std::string_view /*style*/, MatchQuality&)
    {
        return nullptr;
    }
    virtual void fontsChanged() { }

    // These fill `glyphs` from the front, and say how many there are.
    virtual Result mapChars16(
        FontID, std::string_view bytes, CMap, std::span<GlyphID> glyphs, int& count)
        = 0;
    virtual Result mapChars32(
        FontID, std::u32string_view text, CMap, std::span<GlyphID> glyphs, int& count)
        = 0;
    // The one glyph of a character, or of a character and its variation selector. Nothing for the
    // missing glyph.
    std::optional<GlyphID> findGlyph(FontID, std::u32string_view text, CMap);
    virtual bool hasGlyphForChar(FontID, char32_t);

    // Edits the `count` glyphs from `first` on, and leaves their new number there. Positioning
    // starts from cleared offsets, and leaves them in ems.
    virtual Result applyLayout(
        FontInstance, StrikeBuffer& strikes, int first, int& count, const LayoutRequest&)
        = 0;
    virtual std::optional<float> getPairKerning(FontInstance, GlyphID left, GlyphID right);
    // Result::noSuchData when the font has no classes.
    virtual Result getGlyphClasses(
        FontID, std::span<const GlyphID> glyphs, std::span<TpxGlyphClassValue> classes)
        = 0;
    // Exact about script and language; see anyScriptOrLanguage and anyFeature.
    virtual bool hasFeature(FontID, Tag feature, Tag script, Tag language) = 0;
    virtual std::vector<Tag> getFeatureTags(FontID, Tag script, Tag language) = 0;

    // Null for what the font engine hasn't.
    virtual CMap getCMap(int id) = 0;
    virtual CMap getUnicodeCMap(FontID) { return getCMap(unicodeCMapID); }
    virtual CMap getCMapForEncoding(FontID, Encoding) = 0;
    virtual void releaseCMap(CMap) = 0;
    virtual Encoding getDefaultEncoding() = 0;
    virtual Encoding getEncoding(int codePage) = 0;
    virtual void releaseEncoding(Encoding) = 0;
    virtual std::uint32_t mapCodes(CMap, std::uint32_t code) = 0; // 0 when it fails
    // Unicode is UTF-16, little-endian. Leaves the numbers of bytes read and written.
    virtual Result convertText(CMap from, std::string_view text, std::size_t& read, CMap to,
        std::span<char> output, std::size_t& written)
        = 0;

private:
    StrikeBuffer scratch_;
};

// Whether a family's codes stand for pictures instead of characters.
bool isSymbolFontName(std::string_view family);

}

#pragma once

#include "forms/engine/shaping/fenlix/extensions.h"
#include "forms/engine/shaping/fenlix/feature_ranges.h"
#include "forms/engine/shaping/fenlix/fonts/font_records.h"
#include "forms/engine/shaping/fenlix/fonts/ligature_sets.h"
#include "forms/engine/shaping/fenlix/strikes.h"
#include "forms/engine/shaping/fonts/locks.h"

#include <atomic>
#include <functional>

namespace shaping {

class EditLog;

// The steps of shaping that a font may do by itself.
enum class SupportQuery {
    positionalForms,
    standardLigatures,
    requiredLigatures,
    discretionaryLigatures,
    marks,
    distinctJoiningForms,
    stretchedForms,
    composition,
    caseForms,
    smallCapsFromCapitals,
    smallCaps,
    cursiveAttachment,
    sanahSign,
    ayahSign,
};

enum class Support { skipped, fallback, openType, platform };

// A font as shaping sees it, and what can be done for one without layout tables. Measures are in
// ems. `readMetrics` comes first, once. The operations that take the engine work on its current
// run.
class FenlixFont {
public:
    explicit FenlixFont(IWRFontContext& context);
    virtual ~FenlixFont();

    // False when the font can't be used; it then has no glyphs.
    virtual bool readMetrics(FontID id);
    virtual Support queryScriptSupport(ScriptCode, SupportQuery) = 0;
    virtual std::span<const Tag> listFeatureTags(LanguageCode) { return {}; }

    FontID getFontID() const { return fontID_; }
    // Unlike its id and its address, no later font gets it.
    std::uint32_t getSerialNumber() const { return serialNumber_; }
    FontInstance getFontInstance() const { return fontInstance_; } // may be null
    IWRFontAccess& getFontAccess() const { return *context_.getFontAccess(); }
    const FontMetrics& getFontMetrics() const { return fontMetrics_; }
    bool isIconFont() const { return isIconFont_; }
    bool mapsWordSpaces() const { return mapsWordSpaces_; }
    ExtensionAttributeList& getExtensionAttributes() { return extensionAttributes_; }
    GlyphID getMissingGlyph() const { return missingGlyph_; }
    // These three are noGlyph when the font has none.
    GlyphID getSpaceGlyph() const { return spaceGlyph_; }
    GlyphID getZwjGlyph() const { return zwjGlyph_; }
    GlyphID getKashidaGlyph() const { return kashidaGlyph_; }
    float getSpaceAdvance() const { return spaceAdvance_; }
    float getKashidaTop() const { return kashidaTop_; }
    float getKashidaAdvance() const { return kashidaAdvance_; }
    float getKashidaMinWidth() const { return kashidaMinWidth_; }
    float getKashidaMaxWidth() const { return kashidaMaxWidth_; }
    float getKashidaFactor() const { return 3; }

    // Records are made when they are first asked for, and live as long as the font.
    CodeInfo& GetCodeInfo(char32_t ch)
    {
        CodeInfo* info = codeInfoLock_.isReal() ? nullptr : codeInfoMap_.find(ch);
        return info ? *info : findOrMakeCodeInfo(ch);
    }
    GlyphInfo& GetGlyphInfo(GlyphID glyph)
    {
        GlyphInfo* info = glyphInfoLock_.isReal() ? nullptr : glyphInfoMap_.find(glyph);
        return info ? *info : findOrMakeGlyphInfo(glyph);
    }
    // For a mark that the font lacks, so that it can still be composed with its base.
    GlyphInfo& GetFakedGlyphInfo(GlyphID fakeGlyph, GlyphID drawGlyph);
    static bool isFakedGlyph(GlyphID glyph) { return glyph >= GlyphID(-96) && glyph != noGlyph; }

    GlyphID getGlyphForChar(char32_t ch) { return GetCodeInfo(ch).glyph; } // may be noGlyph
    // Gives their number, 1 or 2, and writes those that have room.
    int getGlyphsForChar(char32_t ch, std::span<GlyphID> glyphs);
    bool isMark(GlyphID glyph) { return GetGlyphInfo(glyph).isMark(); }
    const GlyphBox& getGlyphBox(GlyphID glyph) { return GetGlyphInfo(glyph).box; }
    float getScaledAdvance(GlyphID glyph, int aux, PointSize scale);
    bool hasNativeDigits(DigitSet);
    // Null unless the letter's forms were put together from those of others.
    const GlyphForms* getSyntheticForms(char32_t ch);
    void refreshGlyphInfo(const FenlixStrike&);
    virtual void resolveJoiningForms(GlyphInfo&, ScriptCode, LanguageCode);
    virtual const LigatureSet* findLigatureSet(LigatureMode, ScriptCode, LanguageCode);

    // Substitutions keep the engine's `runCount` true.
    virtual void applyFeatures(FenlixImpl&, const FeatureRangeList&, EditLog&);
    virtual void applyComposition(FenlixImpl&, EditLog&, int /*first*/, int /*last*/) { }
    virtual void applyLigatures(LigatureMode, FenlixImpl&, EditLog&, int first, int last);
    virtual void applyJoiningForms(FenlixImpl&);
    // The run may reach into the next: over `contextCount` marks, to the glyph after them.
    virtual void applyKerning(FenlixImpl&, const FenlixGlyphRun&, int contextCount);
    virtual void applyCursiveAttachment(FenlixImpl&) { }
    virtual void positionMarks(FenlixImpl&);

protected:
    // The glyphs that a mark is placed on, and how much of the outer two belongs to its base.
    struct MarkBase {
        int first, last;
        int startPercent, endPercent;
    };
    struct MarkGaps {
        float gap, reach;
    };

    static std::uint16_t flagsOfClass(TpxGlyphClassValue);
    bool makeFontInstance(CMap);
    // Once characters can be mapped.
    void finishSetUp();
    virtual void fillCodeInfo(CodeInfo&);
    virtual void lookupCharGlyphs(CodeInfo&) { }
    virtual void fillGlyphInfo(GlyphInfo&) { }

    // Does the ligatures and compositions of the run for which `isWanted` says so. Gives the ranges
    // that touch the run, as they lie afterwards.
    FeatureRangeList applyFallbackFeatures(FenlixImpl&, const FeatureRangeList&, EditLog&,
        const std::function<bool(SupportQuery)>& isWanted);
    bool applySyntheticForm(FenlixImpl&, int index, JoiningForm);
    Offset askClientKerning(FenlixImpl&, int left, int right, const RunInfo&);

    virtual bool leavesMarksAlone(FenlixImpl&, std::uint32_t placementFlags);
    // Nothing leaves the mark as it is.
    virtual std::optional<Offset> placeMark(
        FenlixImpl&, int mark, MarkBase, std::optional<MarkGaps>, bool& isAttached);
    GlyphBox scaledBox(FenlixImpl&, int index, float scale = 1);
    // Its horizontal extent, counted from where the mark would be drawn.
    static GlyphBox baseEdges(FenlixImpl&, int mark, MarkBase);
    static float clearBase(
        const GlyphBox& base, const GlyphBox& mark, bool isAbove, float axis, MarkGaps);

    IWRFontContext& context_;
    CMap cmap_ = nullptr;
    WRLock ligatureSetLock_;
    FenlixFontLigSets ligatureSets_;

private:
    CodeInfo& findOrMakeCodeInfo(char32_t);
    GlyphInfo& findOrMakeGlyphInfo(GlyphID);
    void fillGlyphMetrics(GlyphInfo&, GlyphID);
    std::uint32_t classifyByExtensions(char32_t, GlyphID);
    void setUpKashida();
    void setUpFarsiYeh();
    std::optional<MarkBase> findMarkBase(FenlixImpl&, int mark);

    WRSharedLock codeInfoLock_;
    WRSharedLock glyphInfoLock_;
    RecordMap<CodeInfo> codeInfoMap_;
    RecordMap<GlyphInfo> glyphInfoMap_;
    static inline std::atomic<std::uint32_t> fontsMade_;
    const std::uint32_t serialNumber_ = ++fontsMade_;
    FontID fontID_ = nullptr;
    FontInstance fontInstance_ = nullptr;
    FontInstance scaledInstance_ = nullptr;
    PointSize scaledSize_;
    FontMetrics fontMetrics_;
    bool isIconFont_ = false;
    bool mapsWordSpaces_ = false;
    GlyphID missingGlyph_ = 0;
    GlyphID spaceGlyph_ = noGlyph;
    GlyphID zwjGlyph_ = noGlyph;
    GlyphID kashidaGlyph_ = noGlyph;
    float spaceAdvance_ = 0;
    float kashidaAdvance_ = 1;
    float kashidaTop_ = 0;
    float kashidaMinWidth_ = 1;
    float kashidaMaxWidth_ = 2;
    std::bitset<19> nativeDigits_; // set 0 says that they were looked for
    std::vector<GlyphForms> syntheticForms_;
    ExtensionAttributeList extensionAttributes_;
};

}

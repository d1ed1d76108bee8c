#pragma once

#include "forms/engine/shaping/fenlix/client_control.h"
#include "forms/engine/shaping/fenlix/fonts/font.h"
#include "forms/engine/shaping/fenlix/line/line.h"
#include "forms/engine/shaping/fenlix/log/edit_log.h"
#include "forms/engine/shaping/scripts/script_server.h"
#include "forms/engine/shaping/unicode/bidi.h"

#include <utility>

namespace shaping {

// Where `nextGlyphRun` and `prevGlyphRun` end a run, besides at a change of segment, size, level or
// font and where the client wants a break.
enum GlyphRunFlag : unsigned {
    reverseRightToLeft = 1, // and reorder its glyphs
    splitAtScripts = 2, // and at languages
    stopAtTab = 4, // for good; forwards only
    splitAtStyles = 32, // that the client keeps apart; forwards only
};

enum ShapeOption : unsigned {
    withMarkPass = 1, // without it marks are not placed
    trailingBlanksFollowParagraph = 2,
};

struct GlyphPlace {
    GlyphID glyph;
    float x, y;
};

struct ActiveExtension {
    const WRExtension* extension;
    int resumePosition = 0; // it isn't asked about earlier characters
};

struct MappedChar {
    const CodeInfo* info = nullptr; // null when another font has to show it
    char32_t code = 0; // after case, digits and mirroring
    float sizeScale = 1;
};

enum class SpecialOutcome { ordinary, mapped, needsStyleFont, mapAsWordSpace };

inline constexpr int noCharacter = -1;

// Turns one line of characters into placed glyphs, and can be used again. It needs a font context
// and a client control. Text comes first, then what belongs to it; results last until the next
// text. Lengths are in points, with y downwards.
class FenlixImpl {
public:
    FenlixImpl();
    FenlixImpl(const FenlixImpl&) = delete;

    // Setting up

    void setClientControl(FenlixStyleClientControl* control) { clientControl_ = control; }
    FenlixStyleClientControl* getClientControl() const { return clientControl_; }
    void setFontContext(IWRFontContext* context);
    IWRFontContext* getFontContext() const { return fontContext_; }
    // For styles that name none.
    void setDefaultFont(FontID font, float size) { defaultFont_ = {font, {size, size}}; }
    void setParagraphFormat(std::uint32_t format, const ParagraphSpacing& spacing, float measure);
    void setTabs(float interval, float origin) { line.setTabs(interval, origin); }
    BidiVariant getBidiVariant() const { return bidiVariant_; }
    CharProperty setBidiVariant(BidiVariant variant);

    // The text

    // Each unit is a character, even half of a surrogate pair. Too long a text changes nothing.
    Result setText16(std::u16string_view text);
    Result setText32(std::u32string_view text);
    // These take one value for each character, or none.
    void setLevels(bool rightToLeft, std::span<const std::uint8_t> levels);
    void setCharFlags(std::span<const std::uint8_t> flags);
    // Also adds the style's features. A range that leaves the text is ignored.
    void setCharStyle(Style style, int start, int count);
    void addFeatureRange(Tag tag, int value, int first, int last);
    // The prefix has less than 255 characters.
    Result setLinePrefix(std::u32string_view text);
    Result setLineSuffix(std::u32string_view text);
    void addTabStop(TabKind kind, char32_t alignChar, std::u32string_view leader, float position)
    {
        line.addTabStop(kind, alignChar, leader, position);
    }

    // Gives the number of characters that it was given. Glyphs stay in logical order.
    int shapeText(unsigned options);
    // With `reorder`, puts the glyphs in the order they are seen in, from the left.
    void buildSpans(bool reorder);

    // Results

    int getStrikeCount() const { return strikes.getCount(); }
    FenlixStrike& getStrike(int index) { return strikes.at(index); }
    float getAdvance(int index) const;
    std::span<const GlyphPlace> getGlyphPositions();
    std::span<const float> getXOffsets();
    std::span<const float> getYOffsets();
    std::span<const float> getAdvanceAdjusts();
    std::span<const std::uint8_t> getGlyphLevels();
    std::span<const FenlixGlyphRun> getSpans() const { return spans_; }
    EditLog& getEditLog() { return editLog; }
    const EditLog& getClusterLog() const { return clusterLog_; }
    float getWidth() const { return strikes.width; }
    float getTrailing() const { return strikes.trailing; }
    int getTrailingCount() const { return line.getTrailingCount(); }
    float getAlignOffset() const { return line.getAlignOffset(); }
    // 0 when the line fits within the spacing's limits, and up to 4 the further it is beyond them.
    int getJustificationQuality() const { return line.getJustificationQuality(); }
    float getJustifyScale() const { return line.getJustifyScale(); }
    float getLineAscent() const { return lineAscent_; }
    float getLineDescent() const { return lineDescent_; }
    float getLineGap() const { return lineGap_; }

    void resetGlyphCursor() { glyphCursor_ = 0; }
    void setGlyphCursor(int index) { glyphCursor_ = index; }
    int glyphCursorToEnd() { return glyphCursor_ = strikes.getCount(); }
    std::optional<FenlixGlyphRun> nextGlyphRun(unsigned flags);
    std::optional<FenlixGlyphRun> prevGlyphRun(unsigned flags);

    // Questions about fonts, which have empty answers for an unknown one

    int getGlyphsForChar(FontID font, char32_t code, std::span<GlyphID> glyphs);
    std::span<const Tag> getFeatureTags(FontID font, LanguageCode language);
    // Whether some of the text is better shown in the second font.
    bool needsSecondFont(FontID first, FontID second, std::u32string_view text, DigitSet digitSet,
        LanguageCode language, char32_t (*mapCharacter)(char32_t) = nullptr);

    // For scripts and extensions while characters are mapped

    int fontRunEnd() const { return runFirst + runRemaining; }
    MappedChar mapChar(char32_t code, int index);
    // One glyph or two; the missing glyph for null.
    void appendGlyph(const CodeInfo* info, int charIndex, float sizeScale);
    FenlixStrike& appendSpecialGlyph(GlyphID glyph, GlyphKind kind, float fixedAdvance);
    SpecialOutcome mapSpecialChar(int index);
    // What a sign without a base is shown on; 0 for nothing.
    char32_t getLoneMarkBase();
    // Has the font apply features to the glyphs from `glyphStart` on.
    void applyToSyllable(int glyphStart, const FeatureRangeList& ranges, EditLog& log);

    // For scripts, fonts and the line during the passes

    FenlixStyleClientControl& client() const { return *clientControl_; }
    IWRFontAccess& getFontAccess() const { return *fontContext_->getFontAccess(); }
    IWRFontInfo& getFontInfo() const { return *fontContext_->getFontInfo(); }
    IWRFontCache& getFontCache() const { return *fontContext_->getFontCache(); }
    CharProperty getBidiClassProperty() const
    {
        return bidiVariant_ == standardBidiVariant ? CharProperty::bidiClass
                                                   : CharProperty::legacyBidiClass;
    }
    // The client gets `initial` to write over.
    template <class Value>
    std::optional<Value> queryClientAttribute(
        Tag domain, Tag key, Style style, Value initial = {}) const
    {
        return client().queryAttribute(domain, key, style, &initial, sizeof initial)
            ? std::optional(initial)
            : std::nullopt;
    }
    bool getKashidaFlag(Style style) const;
    float getKashidaWidthFactor(Style style) const;
    std::uint32_t getPlacementFlags(Style style) const;
    SizedFont getFontForChoice(FontChoice choice, Style style) const;
    // One without glyphs when the cache doesn't know it.
    FenlixFont& getFont(FontID font);
    Stage getRunStage(const FenlixGlyphRun& glyphRun) const { return stageOf(glyphRun.segment); }
    Stage getGlyphStage(int index) const { return stageOf(strikes.at(index).segment); }
    float getSideBearing(int index, bool atStart) const;
    float positionInGlyph(int index, int percent) const;
    float positionAfterGlyphPart(int index, int percent) const;
    // In the current font, unless an extension knows better.
    std::optional<float> askSpaceWidth();
    // Sets the glyphs one after the other from `pen`, and gives the pen behind them. With `aux`
    // they are measured at their size.
    float advanceGlyphs(
        StrikeBuffer& buffer, int first, int count, float pen, std::optional<int> aux = {});

    void selectRun(const FenlixGlyphRun& glyphRun);
    void selectRunOfGlyph(int index);
    // False when nothing else is in the run.
    bool leaveOutMarkers(FenlixGlyphRun& glyphRun) const;
    int runEnd() const { return runFirst + runCount; }
    // Has the font apply these features to the whole current run.
    void applyToRun(std::initializer_list<Tag> features);
    void assignMarkKindsOfRun();
    // Makes the characters and the feature ranges parallel to the glyphs again.
    void syncChars();
    void insertStrike(const FenlixStrike& strike, int index) { strikes.insert(index, 1, strike); }

    // What the passes work on

    struct HeldMarker {
        int position; // in the text
        float kerning;
    };

    Paragraph paragraph;
    CharBuffer chars;
    StrikeBuffer strikes;
    SegmentBuffer segments;
    FeatureRangeList featureRanges;
    FeatureRangeIndex rangeIndex; // of those, made by each pass that asks for them run by run
    EditLog editLog;
    int syncedVersion = 0; // what `chars` has been through
    int lineVersion = 0; // when the text was complete, with its markers in their places
    std::vector<HeldMarker> heldMarkers; // their glyphs are the first of the line meanwhile
    // The characters and their like as they were before the first pass.
    CharBuffer savedChars;
    FeatureRangeList savedFeatureRanges;
    EditLog savedEditLog;
    Stage stage = 0;
    bool hasFlushSpace = false;
    std::vector<ActiveExtension> activeExtensions;
    FenlixLine line{*this};

    // The current run: of characters while they are mapped, of glyphs afterwards.
    RunInfo run;
    int runFirst = 0;
    int runCount = 0;
    int runRemaining = 0;
    PointSize runSize;
    FenlixFont* currentFont = nullptr;
    FenlixFont* styleFontObject = nullptr;
    WRScript* currentScript = nullptr;
    FontChoice nextFontChoice = 0;
    std::vector<JoiningForm> joiningForms;

private:
    struct ChosenFont {
        FenlixFont* font = nullptr;
        PointSize size;
    };
    struct Results {
        std::vector<GlyphPlace> positions;
        std::vector<float> xOffsets, yOffsets, advanceAdjusts;
        std::vector<std::uint8_t> levels;
    };

    template <class Text> Result setText(Text text);
    Stage stageOf(int segment) const
    {
        return segment == noSegment ? stage : segments[segment].segStage;
    }
    bool needsBreak(Stage at, Style first, Style second);
    bool continuesRun(const FenlixGlyphRun& glyphRun, const FenlixStrike& strike, unsigned flags);
    void reverseRun(int first, int count);
    void applyGlyphOffsets();

    // Preparation
    void classifyChars();
    void buildClusterLog(EditLog& log) const;
    void expandSpecialText();
    void expandSpecialChar(int index);
    void insertPrefixSuffix();
    void holdOutMarkers();
    void restoreMarkers();
    void saveInput();
    void restoreInput();

    // Mapping
    void mapText();
    bool nextFontRun();
    void mapFontRun();
    int mapAttempt(bool mustAdvance);
    const ChosenFont& resolveFallbackFont(FontChoice choice);
    MappedChar mapCase(char32_t code, int index);
    MappedChar mapDigit(char32_t code);
    MappedChar switchFontOrMap(FontChoice choice, MappedChar mapped);
    bool mayUseFallbackFont() const;
    bool mayUseDefaultFont() const;

    // The pipeline
    // False when justification has tracked the line too far for ligatures.
    bool runPasses(bool withMarks, bool withoutLigatures);
    template <class Pass> void forEachRunBackwards(Pass pass);
    void markStretchPoints();
    void applyRunFeatures(bool withoutLigatures);
    bool keepsLigatures();
    void finishMarks();
    void offsetMarksOfRun();

    FenlixStyleClientControl* clientControl_ = nullptr;
    IWRFontContext* fontContext_ = nullptr;
    WRScriptServer scriptServer_{*this};
    std::unique_ptr<FenlixFont> emptyFont_;
    SizedFont defaultFont_;
    BidiVariant bidiVariant_ = standardBidiVariant;
    // 0 never, 1 always, 2 as the style says: the style's fall-back font, and a script's default
    // font.
    std::uint16_t fallbackMode_ = 1;
    std::uint16_t fallbackGroup_ = 0;

    std::u32string linePrefix_;
    std::u32string lineSuffix_;
    std::optional<char32_t> loneMarkBase_;
    EditLog clusterLog_; // counts in the text of `lineVersion`
    float savedMeasure_ = 0;
    std::vector<ScriptCode> charScripts_;
    PointSize styleSize_;
    std::optional<std::pair<Style, FontChoice>> cachedFallback_;
    ChosenFont fallbackFont_;
    FeatureRangeList wholeRunRanges_;
    float lineAscent_ = 0;
    float lineDescent_ = 0;
    float lineGap_ = 0;

    // The glyphs at the front that have one RunInfo, as most of a line has. No substitution changes
    // that, so the passes needn't compare them.
    int uniformCount_ = 0;
    int glyphCursor_ = 0;
    std::vector<FenlixGlyphRun> spans_;
    Results results_;
};

}

#pragma once

#include "forms/engine/text/display/line/line_data.h"
#include "forms/engine/text/display/line/points.h"

#include <optional>

class xqTextContext;
class xqTextDispFiller;
class xqTextDisplay;
class xqTextDispTab;

enum class xqTextParagraphEnd : std::uint8_t { none, forcedByTab, lineFeed, paragraph };
enum class xqTextBreakKind : std::uint8_t { normal, beforeLastWord, hyphenated, forced };
enum class xqTextKeepState : std::uint8_t { none, withPrevious, breakBefore };

struct xqTextLineFlags {
    bool isRotated = false;
    bool isJustifiedByShaping = false;
    bool hasClusters = false; // shaping makes them even where it changes nothing
    bool startsText = false;
    bool endsText = false;
    bool startsParagraph = false;
    bool isDecorated = false;
    bool isUniform = false; // in colours and decorations
    bool hasUnevenMap = false; // some item isn't plain
    bool isRightToLeft = false; // its paragraph
    bool showsTrailingSpace = false; // which lies amid text of two directions
    bool isPiece = false; // of the frame's one line, beside the others
    xqTextParagraphEnd paragraphEnd = xqTextParagraphEnd::none;
    xqTextBreakKind breakBefore = xqTextBreakKind::normal;
    xqTextBreakKind breakAfter = xqTextBreakKind::normal;
    xqTextKeepState keepState = xqTextKeepState::none;
};

enum class xqTextLineStatus {
    outside,
    atUnkeptEnd, // the next line shows it, if there is one
    inside,
};

// Where a position of a stream is on a line.
struct xqTextLinePlace {
    xqTextLineStatus status = xqTextLineStatus::outside;
    std::size_t item = 0; // of the map
    std::size_t displayIndex = 0;
    std::size_t subPosition = 0;
};

// What the lines of a frame have in common with the scratch lines that they are cut from. Indexes
// count displayed characters unless they are named otherwise, and must lie on the line. Lengths are
// in points.
class xqTextDispLineBase {
public:
    xqTextDispLineBase(const xqTextDispLineBase&) = delete;
    xqTextDispLineBase& operator=(const xqTextDispLineBase&) = delete;
    // Borrows its content from the context of the frame's stream, which has a display.
    explicit xqTextDispLineBase(xqTextFrame& frame);
    ~xqTextDispLineBase();

    // Simple text without widths or flags, in the direction of the display. The content stays.
    void init(xqTextFrame& frame);
    xqTextFrame* getFrame() const { return frame_; }
    void setFrame(xqTextFrame& frame); // another one of the same stream
    xqTextDisplay& getDisplay() const { return *display_; }
    xqTextContext& getContext() const { return *context_; }
    const xqTextLegacy& getLegacy() const; // of the frame's stream

    xqTextDispLineData& getContent() { return *content_; }
    const xqTextDispLineData& getContent() const { return *content_; }
    std::size_t getCharCount() const { return content_->characters.size(); }
    char32_t getCharacter(std::size_t index) const { return content_->characters[index]; }
    xqCharProps getClassWord(std::size_t index) const { return content_->classWords[index]; }
    char32_t getLastCharacter() const; // 0 when it has none
    bool isSpace(std::size_t index) const { return IsSpaceClass(getClassWord(index)); }
    bool isCombining(std::size_t index) const { return IsCombining(getClassWord(index)); }
    std::size_t getGlyphCount() const { return content_->glyphs.size(); }
    const xqTextDispGlyph& getGlyph(std::size_t glyph) const { return content_->glyphs[glyph]; }

    float getWidth() const { return width_; }
    void setWidth(float width) { width_ = width; }
    float getTrailingWidth() const { return trailingWidth_; }
    void setTrailingWidth(float width) { trailingWidth_ = width; }
    // Where the trailing white space starts.
    std::size_t getVisibleEnd() const { return visibleEnd_; }
    void setVisibleEnd(std::size_t end) { visibleEnd_ = end; }
    // The width that it was wrapped to; 0 for none.
    float getWrapperValue() const { return wrapperValue_; }
    void setWrapperValue(float width) { wrapperValue_ = width; }

    // Simple text needs no shaping. What is appended or set may end that.
    bool isSimple() const { return isSimple_; }
    void setSimple(bool simple);
    // Whether the text before that character is enough to make the line complex.
    bool isComplexBefore(std::size_t index) const { return !isSimple_ && complexFrom_ < index; }
    bool hasComplexRuns() const { return hasComplexRuns_; }
    void requestComplexRuns(bool on); // which nothing takes back

    // Filling.

    void reserveCharacters(std::size_t count, bool keep);
    void appendCharacter(char32_t character, xqCharProps classWord);
    void setCharacter(std::size_t index, char32_t character, xqCharProps classWord);
    void setClassWord(std::size_t index, xqCharProps classWord);
    void appendMapItem(const xqTextDispPosn& position, std::size_t start, std::size_t count);
    void appendRun(const xqTextDispRun& run, std::size_t start, std::size_t count);
    void appendObject(xqTextDispObjWrapper& object, std::size_t index);
    void appendGlyph(const xqTextDispGlyph& glyph) { content_->glyphs.push_back(glyph); }
    void addCluster(const xqGfxCluster& cluster); // of glyphs that are there
    // Gives each character between the last cluster and `end` the next glyph.
    void completeClusters(std::size_t end);
    void clearGlyphs(); // with their placements and clusters
    void clearContent() { content_->clear(); }

    // Editing, of a line that is measured. Objects stay on their characters.

    void deleteRange(std::size_t start, std::size_t count);
    void insertContent(const xqTextDispLineBase& source, std::size_t index);
    void shiftObjectsFrom(std::size_t index, std::ptrdiff_t by = 1);

    // Measuring.

    // Simple text gets its glyphs and widths. Other text is shaped, and gets its glyphs from the
    // shaping driver's `measureLine` or `placeLine`. The source, which may be this line, is the
    // measured paragraph that the characters were taken from; with `reuse` its advances hold.
    void measure(const xqTextDispLineBase* source = nullptr, std::size_t sourceStart = 0,
        bool reuse = false, const xqMeasurement* justificationWidth = nullptr);
    // With letter and word spacing unless it is the last; `extra` becomes their sum.
    float measureCharacter(const xqTextDispRun& run, std::size_t index, char32_t character,
        bool notLast, float& extra, bool horizontal) const;

    // Look-ups.

    // Items of objects are passed over while others follow. Null past the line.
    const xqTextDispPosnItem* getMapItemAt(std::size_t index) const;
    static std::size_t getStreamIndex(
        const xqTextDispPosnItem& item, std::size_t index, std::size_t extra = 0);
    struct StreamRange {
        std::size_t streamIndex = 0;
        std::size_t subPositions = 0;
    };
    StreamRange getStreamRange(std::size_t index) const;
    // The display index of the stream's character that lies `offset` after the item's first, or of
    // the item's end.
    static std::size_t getDisplayIndex(const xqTextDispPosnItem& item, std::size_t offset);
    xqTextLinePlace findPosition(const xqTextPosnBase& position) const;
    // Whether the place after the last character is on this line, for a position of that side.
    bool keepsEnd(bool lineEndSide) const;

    // The last one for the line's end; the line has characters.
    const xqTextDispMapItem<xqTextDispRun>& getRunAt(std::size_t index) const;
    const xqTextAttr* getAttrAt(std::size_t index) const { return getRunAt(index).getAttr(); }

    xqGfxCluster getCluster(std::size_t cluster) const;
    std::size_t getClusterOfGlyph(std::size_t glyph) const;
    std::size_t getClusterOfChar(std::size_t index) const;
    std::size_t getFirstCharOfGlyph(std::size_t glyph) const;
    std::size_t getFirstGlyphOfChar(std::size_t index) const;

    const xqTextDispGlyphPlacement* getPlacement(std::size_t glyph) const; // may be null
    xqTextDispGlyphPlacement& ensurePlacement(std::size_t glyph);
    float getGlyphOriginX(std::size_t glyph) const;
    float getGlyphEndX(std::size_t glyph) const;
    float getGlyphOffsetY(std::size_t glyph) const;

    // Null when the character holds none, or one of another class.
    xqTextEmbed* getObjectAt(std::size_t index) const;
    xqTextDispFiller* getFillerAt(std::size_t index) const;
    xqTextDispFiller* getTabOrAlignAt(std::size_t index) const;
    xqTextDispTab* getTabAt(std::size_t index) const;

    xqTextLineFlags flags;
    std::uint32_t displayOptions = 0;

protected:
    explicit xqTextDispLineBase(xqTextDispLineData& content);
    void leaveFrame();

private:
    void becomeComplexAt(std::size_t index);
    void testCharacter(char32_t character, xqCharProps classWord);
    void testRun(const xqTextDispRun& run, std::size_t start);
    void shape(const xqTextDispLineBase* source, std::size_t sourceStart,
        const xqMeasurement* justificationWidth);
    void copyGlyphs(const xqTextDispLineBase& source, std::size_t sourceStart);
    void measureRun(const xqTextDispMapItem<xqTextDispRun>& run, bool keepsAdvances);
    float removeGlyphs(std::size_t first, std::size_t count);
    float removeClustersOf(std::size_t start, std::size_t count);
    void insertClusters(
        const xqTextDispLineBase& source, std::size_t index, std::size_t firstGlyph);

    xqTextDisplay* display_ = nullptr;
    xqTextFrame* frame_ = nullptr;
    xqRef<xqTextContext> context_; // which has the wrappers of the runs
    xqTextDispLineData* content_ = nullptr;
    bool isContentPooled_ = false;
    bool isSimple_ = true;
    bool hasComplexRuns_ = false;
    std::size_t complexFrom_ = 0; // the first character that made it so
    float width_ = 0;
    float trailingWidth_ = 0;
    float wrapperValue_ = 0;
    std::size_t visibleEnd_ = 0;
};

// The advance of a character, or of a glyph; negative for a character that the font lacks. Old
// documents have theirs in whole thousandths of the em.
float GetFontAdvance(const xqTextDispLineBase& line, const xqFontInstance& font, std::uint32_t code,
    bool horizontal, bool byGlyph);

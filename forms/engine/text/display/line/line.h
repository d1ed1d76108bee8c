#pragma once

#include "forms/engine/text/display/line/line_base.h"
#include "forms/engine/text/display/line/line_metrics.h"

#include <array>
#include <map>
#include <memory>

namespace shaping {
class EditLog;
}

// What wrapping knows of a line before it fills it.
struct xqTextLineParams {
    float startIndent = 0; // on the left
    float endIndent = 0;
    float firstLineIndent = 0; // on the side where the paragraph starts
    xqTextAttr::HorizontalAlign alignment = xqTextAttr::HorizontalAlign::left;
    std::size_t trailingSpaceCount = 0;
    std::size_t spaceCount = 0; // among which justification spreads the free width
};

// What few lines have.
struct xqTextDispLineExtras {
    std::optional<xqTextDispPosn> emptyLinePosition;
    shaping::EditLog* layoutId = nullptr;
    std::u32string sourceText;
    std::size_t radixIndex = noLineIndex;
    std::size_t lastDigitIndex = noLineIndex;
    // The glyphs as they were before justification or a comb moved them.
    std::vector<xqTextDispGlyph> unplacedGlyphs;
    std::vector<xqTextDispGlyphPlacement> unplacedPlacements;
    xqTextLineMetrics pieceMetrics;
};

// A line of a frame, which its text context hands out and takes back. It is filled once, and may be
// placed many times. Its x counts from the frame's left, and its y from its own top.
class xqTextDispLine : public xqTextDispLineBase {
public:
    xqTextDispLine();
    ~xqTextDispLine();

    void initForFrame(xqTextFrame& frame, const xqTextLineParams& params);
    void reset();

    // Filling and placing.

    // Its flags are set before.
    void fillFromScratch(const xqTextDispLineBase& scratch, std::size_t start, std::size_t count);
    void computeTrailingWidth();
    void place(const xqMeasurement& availableWidth);
    void setOrigin(const xqMeasurePoint& origin); // in the display's space

    // The left edge of a piece, which is placed like a line first: where all pieces together start.
    float findLeftOfPieces(const xqMeasurement& availableWidth, float width) const;
    // Among them, and as high as their ink. False when it stood there already.
    bool standAt(float left, std::int64_t inkTop, std::int64_t inkBottom);
    // As high as all of them. False when it was.
    bool takeMetrics(const xqTextLineMetrics& ofAllPieces);
    // What it would have alone, without room for its ink; and that ink, from the baseline.
    const xqTextLineMetrics& getOwnMetrics() const { return ensureExtras().pieceMetrics; }
    std::int64_t getOwnInkTop() const { return ownInkTop_; }
    std::int64_t getOwnInkBottom() const { return ownInkBottom_; }
    // Whether any of its glyphs may be drawn between the two, in the frame.
    bool mayShowBetween(float x0, float x1) const
    {
        return left_ + inkLeft_ <= x1 && left_ + inkRight_ >= x0;
    }

    const xqTextLineParams& getParams() const { return params_; }
    const xqTextLineMetrics& getMetrics() const { return metrics_; }
    const xqTextAttr* getParagraphAttr() const { return paragraphAttr_.get(); } // may be null
    const xqMeasurePoint& getOrigin() const { return origin_; }
    xqMeasurement getTop() const { return FromMillipoints(top_); } // among the frame's lines
    xqMeasurement getHeight() const;
    xqMeasurement getBaseline(bool relative) const; // to its top, or else to the frame's
    xqMeasurement getInkTop() const { return FromMillipoints(inkTop_); }
    xqMeasurement getInkBottom() const { return FromMillipoints(inkBottom_); }
    // The width of its visible text and its indents.
    xqMeasurement getNeededWidth() const { return FromMillipoints(neededWidth_); }
    float getIndents() const; // on both sides
    float getVisibleWidth() const { return visibleWidth_; }
    float getFullWidth() const { return fullWidth_; }
    float getLeftInPoints() const { return left_; } // from which its glyphs count
    xqMeasurement getLeft() const { return PointsToMeasurement(left_); }
    xqMeasurement getRight() const { return PointsToMeasurementUp(right_); }
    xqMeasurement getRightWithTrailing() const { return PointsToMeasurement(rightWithTrailing_); }
    xqMeasurePoint toFrame(const xqMeasurePoint& point) const;
    xqMeasureRect toFrame(const xqMeasureRect& rect) const;

    // Where its first character comes from, or the place that an empty line stands for. Null until
    // it is filled.
    const xqTextDispPosn* getStartPosition() const;
    const xqTextDispRangeList<xqTextDispPosn>& getMapItems() const { return getContent().mapItems; }
    // The streams' characters, where the line displays others in their place.
    std::u32string_view getSourceText() const;

    // Null unless shaping has left one. The one before goes back to the shaping driver.
    shaping::EditLog* getLayoutId() const { return extras_ ? extras_->layoutId : nullptr; }
    void setLayoutId(shaping::EditLog* log);

    // Carets. With `lineEndSide` a caret belongs to the character before it.

    struct GlyphPart {
        std::size_t glyph = 0;
        unsigned percentage = 0; // of its width, from the left
    };
    // The line has glyphs.
    GlyphPart findCaretGlyph(std::size_t index, std::size_t subPosition, bool lineEndSide) const;
    float getCaretX(std::size_t index, std::size_t subPosition, bool lineEndSide) const;
    // In front of that part of the character, and behind it.
    std::array<float, 2> getCaretXPair(std::size_t index, std::size_t subPosition) const;
    // Without width; in the display's space unless `inLine`. Left alone for a position outside.
    xqTextLineStatus getCaretRect(
        const xqTextPosnBase& position, bool inLine, xqMeasureRect& rect) const;
    bool matchesEmptyLine(const xqTextPosnBase& position) const;
    // The position of the stream that is nearest to x. With `nested` it lies in the innermost
    // stream there, which may be a field's; a null stream stands for any.
    xqTextLineStatus hitTest(const xqTextStream* stream, const xqMeasurement& x,
        xqTextPosnBase& position, bool nested) const;
    xqTextLineStatus getLineEdgePosition(
        xqTextStream* stream, bool atEnd, bool visual, xqTextPosnBase& position) const;
    bool isLineStart(const xqTextPosnBase& position, bool allowEmpty) const;
    // One caret stop, in shaped text to the right or left. Tells where `moved` is; `outside` too
    // when there is no such stop. `passed` is U+FFFC for what is no character.
    xqTextLineStatus stepInLine(const xqTextPosnBase& position, bool forward, xqTextPosnBase& moved,
        char32_t* passed = nullptr) const;
    // False when the line shows nothing of what lies between the two.
    bool getRangeExtent(const xqTextPosnBase& from, const xqTextPosnBase& to, xqMeasurement& left,
        xqMeasurement& right) const;

    // Bounds.

    // From the glyph's origin on the baseline.
    TpxBox getGlyphBounds(std::size_t glyph, bool withShift) const;
    // The bounds of the glyphs from first to last, and at least as high as the line.
    TpxBox getGlyphRangeBounds(std::size_t first, std::size_t last) const;
    xqMeasureRect getLineBounds() const;
    // Where the object's top is, when the line's baseline is at that y.
    xqMeasurement getObjectTop(const xqTextEmbed& object, const xqMeasurement& baseline) const;
    // What must be drawn again when this line takes the place of the old one, which may be null,
    // among the frame's lines. False, and `rect` stays, when nothing must.
    bool getLineDamage(const xqTextDispLine* old, bool accumulate, xqMeasureRect& rect) const;
    // The rectangle counts from the line's left and top.
    void invalidateInLine(const xqMeasureRect& rect, bool flag) const;

    // The character that the glyph shows in the font of its run; 0 when it must be drawn by its id.
    char32_t getGlyphCharacter(std::size_t glyph, const xqTextDispRun& run) const;
    void recordGlyphUsage() const; // for the fonts' subsets

    std::int64_t layoutValue = -1; // its number in its paragraph

private:
    xqTextDispLineExtras& ensureExtras() const;
    float& getCaretCacheSlot(std::size_t index, std::size_t subPosition, bool lineEndSide) const;
    void clearCaretCache();

    void copyCharacters(const xqTextDispLineBase& scratch, std::size_t start, std::size_t count);
    void copyMap(const xqTextDispLineBase& scratch, std::size_t start, std::size_t count);
    void findRadix();
    void collectMetrics();
    void addParagraphSpacing();
    void settleObjects();
    void attachObjects() const;
    void measureInk();

    TpxBox getGlyphBounds(std::size_t glyph, const xqTextDispRun& run, bool withShift) const;

    float findLeft(xqTextAttr::HorizontalAlign alignment, float free) const;
    void restoreGlyphs();
    void keepUnplacedGlyphs();
    void justifyByShaping(const xqMeasurement& columnWidth);
    bool locateTrailingSpace();
    bool isSpread() const;
    void spreadSpaces(float free);
    void placeInCells(std::size_t cells, float available);
    void alignOnRadix(float available);

    xqTextDispLineData ownContent_;
    mutable std::unique_ptr<xqTextDispLineExtras> extras_;
    xqTextLineParams params_;
    xqTextAttrRef paragraphAttr_;
    float left_ = 0;
    float right_ = 0;
    float rightWithTrailing_ = 0;
    float visibleWidth_ = 0;
    float fullWidth_ = 0;
    std::int64_t top_ = 0;
    std::int64_t inkTop_ = 0;
    std::int64_t inkBottom_ = 0;
    std::int64_t ownInkTop_ = 0;
    std::int64_t ownInkBottom_ = 0;
    float inkLeft_ = 0; // from its left
    float inkRight_ = 0;
    std::int64_t neededWidth_ = 0;
    xqTextLineMetrics metrics_;
    xqMeasurePoint origin_;
    // The carets in front of and behind each character, and the later parts of the few that have
    // any.
    mutable std::vector<std::array<float, 2>> carets_;
    mutable std::map<std::pair<std::size_t, std::size_t>, std::array<float, 2>> innerCarets_;
};

// Whether it draws a line under, over or through its text. It may be null.
bool HasTextDecoration(const xqTextAttr* attr);

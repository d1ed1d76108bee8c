#pragma once

#include "forms/engine/base/geometry.h"
#include "forms/engine/locale/locale_id.h"
#include "forms/engine/text/attr/text_attr.h"
#include "forms/engine/text/layout/display_change.h"
#include "forms/engine/text/layout/gfx_connect.h"
#include "forms/engine/text/layout/wrap/line_pieces.h"

#include <memory>
#include <optional>
#include <vector>

class xqTextBreakFinder;
class xqTextContext;
class xqTextFrame;
class xqTextHighlight;
class xqTextLayout;
class xqTextPosnBase;
class xqTextRange;
class xqTextSparseStream;
class xqTextStream;
struct xqTextRenderContext;

// Keeps the frames of a stream laid out as its text changes, answers where things are in them and
// draws them. The stream owns it. Lengths are in the display's space, where the frames stand one
// below the other; lines are numbered through all frames.
class xqTextDisplay {
public:
    enum class ContentMode {
        text, // the box of the lines
        limits, // from 0 to the first frame's largest size, or the ink where it has none
        frame, // the first one
    };
    struct LinePlace {
        std::size_t frame;
        std::size_t line;
    };

    xqTextDisplay(xqTextScroller* scroller, xqGfxEnv* environment); // both may be null
    xqTextDisplay(const xqTextDisplay&) = delete;
    ~xqTextDisplay();

    // The attribute, if any, gives what those of the text leave open. It is copied.
    void bind(xqTextSparseStream& stream, bool noLayout, const xqTextAttr* attr);
    void unbind();
    // The stream, which is its own or lies inside that, is being cleared. Its own destroys it.
    void detach(xqTextStream& stream);

    xqTextSparseStream* getStream() const { return stream_; }
    xqTextContext& getContext() const;
    const xqTextLegacy& getLegacy() const; // the stream's
    xqTextGfxConnect& getConnection() { return connection_; }
    xqGfxEnv* getEnvironment() const { return environment_; }
    const xqTextDisplayChange& getChange() const { return change_; }
    // Whether the lines are those of the text as it is now.
    bool isUpToDate() const;

    // Reports, after the change and in the indexes of the stream that it was made in. They answer
    // whether the text fits, and true when no layout ran.
    bool textInserted(const xqTextStream& stream, std::size_t index, std::size_t count);
    bool textDeleted(const xqTextStream& stream, std::size_t index, std::size_t count);
    bool spanChanged(const xqTextStream& stream, std::size_t index, std::size_t count);
    bool pointChanged(const xqTextStream& stream, std::size_t index);
    bool requestRewrap();
    void requestPlacement();
    void layoutAll(const xqTextAttr* attr);

    // Changes are laid out when the last suspension ends; without a flush, with the next one.
    void suspend() { ++suspensions_; }
    bool endSuspension(bool noFlush); // answers as the reports do
    bool isSuspended() const { return suspensions_ > 0; }
    void lock(bool begin); // reports are dropped meanwhile

    std::size_t getLineCount() const { return lineCount_; }
    xqMeasureRect getTextRect(bool ink) const;
    xqMeasureRect getContentRect(const xqTextStream& stream, ContentMode mode) const;
    const xqMeasureRect* getFirstFrameRect() const; // null without a frame
    // Where a line ends and the next one begins, a position is on the later one unless it holds to
    // the end of the earlier or that is accepted.
    std::optional<LinePlace> locateLine(const xqTextPosnBase& position) const;
    bool getCaretRect(
        const xqTextPosnBase& position, xqMeasureRect& rect, bool acceptsLineEnd) const;
    xqMeasurePoint getCaretBaseline(const xqTextPosnBase& position, bool acceptsLineEnd) const;
    // These leave `out` alone when they fail. It may be the position itself.
    bool hitTest(const xqTextStream& stream, const xqMeasurePoint& point, xqTextPosnBase& out,
        bool reportNested) const;
    bool getLineEdge(
        const xqTextPosnBase& position, bool atEnd, bool visual, xqTextPosnBase& out) const;
    // The indexes between which all text stands that may be seen there.
    std::pair<std::size_t, std::size_t> findTextIn(const xqMeasureRect& rect) const;
    // Without a goal, the caret's x becomes it.
    bool moveLine(const xqTextPosnBase& position, bool up, std::optional<xqMeasurement>& goal,
        xqTextPosnBase& out) const;
    bool stepCluster(
        const xqTextPosnBase& position, bool forward, xqTextPosnBase& out, char32_t* passed) const;
    void snapToCluster(xqTextPosnBase& position, bool forward) const;
    bool isAtLineStart(const xqTextPosnBase& position, bool allowEmpty, bool firstOnly) const;
    xqMeasurement getLinesExtent(std::size_t first, std::size_t last) const; // without the last
    xqMeasurement getLineTop(std::size_t line) const;
    // Where the text can be cut at or above the offset. Unless all lines match, those that are kept
    // with the one before are passed over.
    xqMeasurement findLineAtOffset(const xqMeasurement& offset, xqTextPosnBase& position,
        bool& hardBreakBefore, bool matchAll, std::size_t& lineNumber) const;
    std::size_t countLinesAbove(const xqMeasurement& offset, bool matchAll) const;
    bool collectPageBreaks(std::vector<xqMeasurement>* offsets) const;
    bool getSelectionRects(const xqTextRange& range, std::vector<xqMeasureRect>& rects) const;

    bool isParagraphRightToLeft(const xqTextPosnBase& position) const;
    // The direction of the attribute, or without one of the first paragraph.
    bool isRightToLeft(const xqTextAttr* attr = nullptr) const;
    bool isCJK(const xqTextAttr* attr = nullptr) const;
    bool isThai(const xqTextAttr* attr = nullptr) const;
    std::uint32_t getDigitsMode(const xqTextAttr* attr = nullptr) const;
    xqTextAttr::VerticalAlign getVerticalAlign() const { return settings_.verticalAlign; }
    bool isComb() const { return settings_.isComb; }
    bool isVertical() const { return settings_.glyphProgression != 0; }
    xqTextLineCutting getLineCutting() const { return lineCutting_; }
    void setLineCutting(xqTextLineCutting cutting) { lineCutting_ = cutting; }
    // TextError::languageSupportMissing for Thai without its framework.
    xqTextBreakFinder& getBreakFinder();

    // An empty clip stands for the content rectangle of the mode. With a limit, only what lies
    // wholly inside the frame's largest size is drawn; false when something was left out.
    bool draw(const xqTextRenderContext& context, xqMeasureRect clip = {},
        ContentMode mode = ContentMode::text, bool isLimited = false);
    bool drawWith(xqGfxEnv& env, const xqMeasureRect& clip, const xqTextHighlight* first = nullptr,
        const xqTextHighlight* second = nullptr, ContentMode mode = ContentMode::text,
        bool isLimited = false);
    // False when `to` is given and is in no line.
    bool renderLines(xqTextLayout& layout, bool characterMode, const xqTextPosnBase* from = nullptr,
        const xqTextPosnBase* to = nullptr) const;
    void updateSelection(
        const xqTextRange& oldRange, const xqTextRange& newRange, xqGfxEnv* env, bool flag);
    void invalidateRange(const xqTextRange& range, xqGfxEnv* env, bool flag);
    void updateScrollRanges();
    void notifyChanged(bool flag, std::uint32_t value) { connection_.notifyChanged(flag, value); }
    void invalidateRect(const xqMeasureRect& rect, bool flag, const xqTextFrame* frame = nullptr);
    // Takes the text from that line on out of the stream, and into the other if there is one.
    void splitAtLine(std::size_t line, xqTextStream* out);

    std::uint32_t optionWord = 0; // which every line gets
    bool isFontSubstituted = false;

private:
    // What the first paragraph decides for all lines.
    struct Settings {
        bool operator==(const Settings&) const = default;
        xqLocaleId locale;
        bool isRightToLeft = false;
        bool isCJK = false;
        bool isThai = false;
        std::uint32_t digitsMode = 0;
        std::uint32_t glyphProgression = 0;
        xqTextAttr::VerticalAlign verticalAlign = xqTextAttr::VerticalAlign::top;
        bool isComb = false;
        xqTextLegacy legacy;
    };

    bool report(
        xqTextDisplayChange::Kind, const xqTextStream&, std::size_t index, std::size_t count);
    bool update(bool incremental = true, std::size_t fromFrame = 0, bool noOverflowPass = false);
    Settings readSettings();
    bool mayCutLine() const;
    bool wrap(bool incremental, std::size_t fromFrame);
    void fillOverflowingFrames();

    xqTextSparseStream* stream_ = nullptr;
    xqTextGfxConnect connection_;
    xqGfxEnv* environment_;
    xqTextAttrRef baseAttr_;
    Settings settings_;
    std::unique_ptr<xqTextBreakFinder> breakFinder_;
    xqTextDisplayChange change_;
    std::size_t lineCount_ = 0;
    bool mayCutLine_ = false;
    xqTextLineCutting lineCutting_{};
    std::size_t laidOutLength_ = 0;
    bool holdsAllText_ = false; // the last layout came to the end
    bool omitsHiddenText_ = false;
    std::size_t suspensions_ = 0;
    std::size_t locks_ = 0;
};

// The place, in an outer stream, of an index of one that lies inside it. All of a field is at the
// field's place. Nothing when it doesn't lie inside.
std::optional<std::size_t> IndexInOuterStream(
    const xqTextStream& outer, const xqTextStream* stream, std::size_t index);

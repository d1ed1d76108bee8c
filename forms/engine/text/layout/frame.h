#pragma once

#include "forms/engine/base/geometry.h"
#include "forms/engine/graphics/attributes.h"
#include "forms/engine/text/layout/frame_line.h"
#include "forms/engine/text/model/position.h"
#include "forms/engine/text/ref_counted.h"

#include <cstdint>
#include <cstdio>
#include <limits>
#include <optional>
#include <span>
#include <vector>

class xqTextDisplay;
class xqTextHighlight;
class xqTextSparseStream;
class xqTextWrapState;
struct xqTextDisplayChange;
struct xqTextDrawRequest;
struct xqTextLineParams;

// The box that holds the laid-out lines of a text, or a page's share of them. In its logical space
// x runs along a line and y from line to line; the display's space is the same, or in vertical text
// a quarter turn of it about the origin. A size that is negative is no limit.
//
// All that has to do with lines needs the stream's display.
class xqTextFrame : public xqTextRefCounted, public xqGfxContext {
public:
    // Of a text of several frames: whether a layout from scratch passes over this one, and whether
    // it is filled again after every layout.
    enum class Fill { open, settled, overflowing };

    struct LineSpan {
        std::size_t from;
        std::size_t to;
    };

    xqTextFrame();
    xqTextFrame(const xqTextFrame&) = delete;
    ~xqTextFrame() override;

    virtual xqMeasurement getMinWidth() const = 0;
    virtual xqMeasurement getMinHeight() const = 0;
    virtual xqMeasurement getMaxWidth() const = 0;
    virtual xqMeasurement getMaxHeight() const = 0;
    virtual std::uint32_t reservedValue() const { return 0; }
    virtual std::size_t getLineCharCount() const { return 0; } // the cells of a comb
    virtual bool acceptsAllLines() const { return false; } // however high they are
    virtual bool getNoWrap() const { return false; }
    virtual bool omitsHiddenText() const { return false; } // which lies far beyond its largest size
    virtual bool getCutsLongLine() const { return false; } // into pieces
    virtual xqMeasurement getFixedHeight() const { return getMaxHeight(); }
    virtual bool hasFixedHeight() const { return false; }
    virtual xqMeasurement getFixedWidth() const { return getMinWidth(); }
    virtual bool hasFixedWidth() const { return false; }
    virtual bool getOverflowCheck() const { return false; } // refuses text that gets too high
    virtual bool getClipToMaxHeight() const { return false; }
    virtual bool isDisplayFrame() const { return false; }
    virtual bool isDetached() const { return false; }

    // The limits along a line and across the lines.
    xqMeasurement getMaxLineSize() const;
    xqMeasurement getMaxBlockSize() const;

    xqTextSparseStream* getStream() const { return stream_; } // null outside a table
    xqTextDisplay& getDisplay() const;
    const xqTextPosn& getStartPosition() const { return start_; }
    void setStartPosition(const xqTextPosnBase& position);
    Fill getFill() const { return fill_; }
    void setFill(Fill fill) { fill_ = fill; }
    void copyStateFlags(const xqTextFrame& other);

    // As of the last layout.
    const xqMeasureRect& getRect() const { return rect_; }
    const xqMeasurement& getContentWidth() const { return contentWidth_; }
    const xqMeasurement& getContentHeight() const { return contentHeight_; }
    const xqMeasurePoint& getOrigin() const { return origin_; }
    // Of the widest line with its indents; 0 for vertical lines.
    xqMeasurement getNeededWidth() const;
    // The cells that lines are placed in; 0 without a comb.
    std::size_t getCombCount() const { return combCount_; }

    std::size_t getLineCount() const { return lines_.size(); }
    xqTextDispLine& getLine(std::size_t index) const { return *lines_[index].line; }
    const xqTextFrameLine& getEntry(std::size_t index) const { return lines_[index]; }
    // Whether its lines are the pieces of one, which stand side by side.
    bool isInPieces() const;
    std::size_t countShownLines() const { return isInPieces() ? 1 : lines_.size(); }
    std::unique_ptr<xqTextDispLine> newLine(const xqTextLineParams& params); // not yet the frame's
    // Puts other lines in the place of those from `from` up to `to`, which it answers.
    std::vector<xqTextFrameLine> replaceLines(
        std::size_t from, std::size_t to, std::vector<xqTextFrameLine> lines);
    std::vector<xqTextFrameLine> takeLines(std::size_t from, std::size_t to);
    void deleteLines();

    // The index of the stream at which a line starts; nothing when that text is gone.
    std::optional<std::size_t> getLineStart(std::size_t index) const;
    std::size_t countLinesBefore(std::size_t streamIndex) const; // those that start before it
    // No other lines can hold the position, or reach between those two logical heights.
    LineSpan findLinesAround(const xqTextPosnBase& position) const;
    LineSpan findLinesBetween(const xqMeasurement& top, const xqMeasurement& bottom) const;
    LineSpan findLinesIn(const xqMeasureRect& rect) const; // in the display's space
    LineSpan findPieceAt(const xqMeasurement& x) const; // the nearest
    // Whether the change appends to the text that this line ends, and leaves earlier lines alone.
    bool isLineUnaffected(const xqTextDisplayChange& change, std::size_t index) const;

    // In logical space when local, else in the display's.
    xqMeasureRect getLinesRect(bool local, std::size_t from, std::size_t to, bool ink) const;
    xqMeasureRect getContentRect(bool ink) const;

    // Before the lines change; answers their box.
    xqMeasureRect prepareLayout(const xqTextWrapState& state);
    // Places the lines that are new and moves the others, works out the extents, and has what
    // changed drawn again. With its own lines, all count as new.
    void layout(xqTextWrapState& state, const xqMeasureRect& oldBox, bool useOwnLines);
    void relayout(xqTextWrapState& state);
    // False when the text is too high and the frame refuses that.
    bool applySizeLimits(
        const xqMeasurement& blockExtent, xqMeasureRect& rect, bool multiLine) const;

    // False when the limit stopped the drawing or a line was not drawn whole.
    bool draw(const xqTextDrawRequest& request, const xqMeasurement& frameOffset) const;
    // Whether the range goes on to the frame's end.
    bool collectSelectionRects(const xqTextHighlight& range, const xqMeasurement& frameOffset,
        std::vector<xqMeasureRect>& rects) const;
    void invalidateRect(const xqMeasureRect& rect, bool flag) const;
    void dumpLines() const;

    static inline std::FILE* layoutDump = nullptr; // for a debugger to set

private:
    friend class xqTextSparseStream;
    class Layout;

    // The largest of something among the lines, in thousandths of a point. It is kept up as lines
    // come and go, so that a key needn't look at all of them.
    class Largest {
    public:
        using Measure = std::int64_t (*)(const xqTextDispLine&);
        explicit Largest(Measure measure)
            : measure_(measure)
        {
        }
        std::int64_t get() const { return value_; }
        std::int64_t among(std::span<const xqTextFrameLine> lines) const;
        void update(std::span<const xqTextFrameLine> all, std::span<const xqTextFrameLine> added,
            std::span<const xqTextFrameLine> removed);

    private:
        Measure measure_;
        std::int64_t value_ = std::numeric_limits<std::int64_t>::min();
    };

    xqTextSparseStream* stream_ = nullptr;
    xqTextPosn start_;
    std::vector<xqTextFrameLine> lines_;
    xqMeasurement contentWidth_;
    xqMeasurement contentHeight_;
    xqMeasureRect rect_;
    xqMeasurePoint origin_;
    std::size_t combCount_ = 0;
    Fill fill_ = Fill::open;

    // The extent of all pieces together.
    struct Extent {
        xqMeasurement left;
        xqMeasurement right;
        xqMeasurement rightWithTrailing;
    } pieces_;

    // What the lines were placed with, and what they came to.
    bool wasVertical_ = false;
    std::size_t placedCombCount_ = 0;
    xqMeasurement lineExtent_;
    Largest widest_;
    Largest leftmost_; // negated
    Largest rightmost_;
    Largest rightmostInk_;
    Largest radixLines_; // 1 when any is aligned on its radix point
    Largest lowest_; // the height, negated: above 0, the lines' tops are out of order
};

// The one frame of a region, a block or a label.
class xqTextFrameDisp : public xqTextFrame {
public:
    std::size_t getLineCharCount() const override { return lineCharCount; }
    bool acceptsAllLines() const override { return true; }
    bool getNoWrap() const override { return noWrap; }
    bool omitsHiddenText() const override { return isHiddenTextOmitted; }
    bool getCutsLongLine() const override { return cutsLongLine; }
    bool isDisplayFrame() const override { return true; }
    void copySettings(const xqTextFrameDisp& other);

    std::size_t lineCharCount = 0;
    bool noWrap = false;
    bool isHiddenTextOmitted = false;
    bool cutsLongLine = false;
};

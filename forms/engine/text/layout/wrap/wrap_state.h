#pragma once

#include "forms/engine/text/layout/frame.h"
#include "forms/engine/text/layout/wrap/line_pieces.h"

enum class xqTextKeepState : std::uint8_t;

// More than any page holds. So many are laid out in any case, and at first no more of one block,
// where hidden text is omitted.
constexpr std::size_t usuallyVisibleCharacters = 20'000;

// One pass of wrapping: where in the text it is, and how its lines fill the frames. It begins a
// little before the display's pending change, and ends where the old lines are right again, however
// many lines have come or gone before them. The old lines of a frame stay as they are until the
// pass leaves it.
class xqTextWrapState {
public:
    // Unless it is incremental, nothing is drawn again. The attribute may be null.
    xqTextWrapState(xqTextDisplay& display, bool incremental, std::size_t changedFrameIndex,
        const xqTextAttr* baseAttr, std::size_t longestBlock);
    xqTextWrapState(const xqTextWrapState&) = delete;
    ~xqTextWrapState();

    bool hasNothingToDo() const { return !frame_; }
    bool hasMoreToWrap() const { return progress_ == Progress::wrapping; }
    bool hasPlacedAllText() const
    {
        return progress_ != Progress::outOfFrames && !omitsHiddenText_;
    }
    bool omitsHiddenText() const { return omitsHiddenText_; }
    // Text that may be seen was left out: the pass is to be dropped, and begun anew with more.
    bool needsLongerBlocks() const { return progress_ == Progress::blockTooShort; }
    void finish();

    xqTextDisplay& getDisplay() const { return display_; }
    xqTextSparseStream& getStream() const { return stream_; }
    xqTextFrame& getFrame() const { return *frame_; }

    // For the scratch line.

    // Reads the paragraph's values if one starts here. Answers what is known for the first line.
    xqTextWrapPoint startBlock();
    bool isAtTextStart() const { return frameIndex_ == 0 && getLineIndex() == 0; }
    bool isInList() const;
    // What the given attribute comes to: the override holds over it, and the character attribute
    // and the display's fill what it leaves open. Null when there is none of them.
    xqTextAttrRef getMergedAttr(const xqTextAttr* attr) const;
    // False when the block ends here: no frame has room, or it must be wrapped again from the
    // position, for a frame of another width.
    bool commitLine(xqTextFrameLine line, bool noPaginate = false);
    // How many characters of a block are wrapped, and what follows when it has more.
    std::size_t getLongestBlock() const { return longestBlock_; }
    void endShortenedBlock();
    // Ends the pass if the old lines go on at that place, just as the new ones would.
    bool converge(const xqTextPosnBase& place, const xqTextWrapPoint& point);
    void convergeAfterBlock();
    // For a pass that began inside a block, which turns out to be needed as a whole.
    std::size_t countCharsFromBlockStart() const; // that the old lines show
    bool restartAtBlockStart();

    // For a line in pieces.

    bool cutsLine() const;
    // The first place of the two or between them where an old line starts that may still be right.
    std::optional<std::size_t> findOldStart(std::size_t from, std::size_t to) const;
    // Goes on with the next piece, unless the old ones do.
    void continueLine(const xqTextAttr* blockAttr);
    // Without the old lines.
    void restartLine(xqTextLineCutting cutting);

    xqTextPosnBase position; // of the next block: in the stream itself, or in a field
    xqTextAttrRef characterAttr;
    xqTextAttrRef overrideAttr;
    bool isParagraphStartPending = true;
    bool isRightToLeft = false; // the current paragraph

    // For the frame's layout.

    bool isIncremental() const { return isIncremental_; }
    std::size_t getChangedFrameIndex() const { return changedFrameIndex_; }
    std::size_t getStartLine() const { return startLine_; }
    std::size_t getNewLineCount() const { return newLineCount_; }
    std::span<const xqTextFrameLine> getReplacedLines() const { return replacedLines_; }

    bool fits = true;

private:
    enum class Progress { wrapping, atTextEnd, converged, outOfFrames, outOfSight, blockTooShort };
    struct Place {
        std::size_t frame;
        std::size_t line;
    };

    std::optional<Place> findChangedLine() const;
    bool canStartAt(Place place) const;
    Place findStartBefore(Place changed) const;
    void chooseStart(Place place, bool exact);
    bool setFrame(std::size_t index);
    void setStartLine(std::size_t line);
    void resumeAt(const xqTextFrameLine& entry);
    xqTextWrapPoint getBlockStartPoint() const;
    void readParagraphValues();
    std::size_t getParagraphValue(xqTextAttr::EnumId id) const;

    std::size_t getLineIndex() const { return startLine_ + newLines_.size(); }
    const xqTextFrameLine& getEntry(Place place) const;
    bool stepBack(Place& place) const;
    xqTextKeepState chooseKeepState(const xqTextDispLine& line) const;
    bool overflows(const xqTextDispLine& line) const;
    bool isRestHidden(const xqTextDispLine& line) const;
    bool advanceFrame();
    void finishFrame();
    std::size_t countLinesToPull(std::size_t missing) const;
    bool pullLinesForward(xqTextFrameLine last, std::size_t count, std::size_t widows);
    void markKeepGroup(Place last, std::size_t count);
    void refreshKeepsAfter(Place place);
    void releaseReplacedLines();

    xqTextDisplay& display_;
    xqTextSparseStream& stream_;
    const xqTextDisplayChange& change_;
    const bool isIncremental_;
    bool mayKeepLines_; // the old ones behind the change
    const std::size_t changedFrameIndex_;
    const xqTextAttrRef baseAttr_;
    const std::size_t longestBlock_;
    bool omitsHiddenText_ = false;
    Progress progress_ = Progress::wrapping;

    xqTextAttrRef paragraphAttr_;
    xqTextKeepState pendingKeep_{}; // what the paragraph before asks of this one's first line
    std::int64_t paragraphLineNumber_ = 0;
    std::optional<xqTextWrapPoint> resumedPoint_; // when the next block begins at a later line

    xqTextFrame* frame_ = nullptr;
    std::size_t frameIndex_ = 0;
    xqMeasureRect frameBox_; // of its old lines
    bool isFrameLayoutPending_ = false;
    std::size_t startLine_ = 0;
    std::size_t nextOldLine_ = 0; // the first that the pass hasn't gone past
    std::vector<xqTextFrameLine> newLines_; // to stand from the start line on
    std::size_t newLineCount_ = 0;
    std::vector<xqTextFrameLine> replacedLines_;
    xqMeasurement y_;
};

// Whether an attribute's value for a direction is right to left; nothing for one that names none.
inline std::optional<bool> IsRightToLeftDirection(std::uint32_t direction)
{
    if (direction != xqTextAttr::leftToRight && direction != xqTextAttr::rightToLeft)
        return std::nullopt;
    return direction == xqTextAttr::rightToLeft;
}

// What a paragraph's attribute, which may be null, asks for before it or after it.
xqTextKeepState MapPageBreakClass(const xqTextAttr* attr, xqTextAttr::EnumId side);

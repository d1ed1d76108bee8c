/*
 * Puts wrapped lines into frames one after another, and moves lines between frames so that
 * paragraphs break where their attributes allow. Committed lines gather in a list while their
 * heights are summed up, and they enter the frame when it is finished, before the next one is set.
 * A line that doesn't fit goes to the next frame, and one that is tied to the frame before brings
 * lines from there along. If the two frames differ in room, wrapping resumes at the first line
 * that moved.
 */
#include "forms/engine/text/display/line/line.h"
#include "forms/engine/text/display/text_context.h"
#include "forms/engine/text/layout/sparse_stream.h"
#include "forms/engine/text/layout/wrap/legacy_bits.h"
#include "forms/engine/text/layout/wrap/wrap_state.h"

#include <algorithm>

namespace {

// By the room that they have for a line.
std::strong_ordering compareFrameExtents(const xqTextFrame& a, const xqTextFrame& b)
{
    const xqMeasurement sizeA = a.getMaxLineSize();
    const xqMeasurement sizeB = b.getMaxLineSize();
    // A negative size means no limit, so it ranks above the others, and two of them are equal: -1
    // is greater than 500 here.
    if (sizeA.getValue() < 0 || sizeB.getValue() < 0)
        return (sizeA.getValue() < 0) <=> (sizeB.getValue() < 0);
    return sizeA <=> sizeB;
}

bool endsParagraph(const xqTextDispLine& line)
{
    return line.flags.paragraphEnd == xqTextParagraphEnd::paragraph;
}

// Text of an automatic size has none before that is known.
bool hasHeight(const xqTextDispLine& line)
{
    return line.getHeight().getValue() > 0;
}

}

xqTextKeepState MapPageBreakClass(const xqTextAttr* attr, xqTextAttr::EnumId side)
{
    switch (attr ? attr->getEnum(side) : xqTextAttr::breakAuto) {
    case xqTextAttr::breakAlways:
    case xqTextAttr::breakLeft:
    case xqTextAttr::breakRight:
        return xqTextKeepState::breakBefore;
    case xqTextAttr::breakAvoid:
        return xqTextKeepState::withPrevious;
    default:
        return xqTextKeepState::none;
    }
}

// Orphans or widows.
std::size_t xqTextWrapState::getParagraphValue(xqTextAttr::EnumId id) const
{
    return paragraphAttr_ ? std::max<std::size_t>(paragraphAttr_->getEnum(id), 1) : 1;
}

const xqTextFrameLine& xqTextWrapState::getEntry(Place place) const
{
    // For a line before the start line the unsigned difference wraps round to a huge number, so
    // the test fails and the frame's own line is taken. New lines are not in the frame until it is
    // finished.
    if (place.frame == frameIndex_ && place.line - startLine_ < newLines_.size())
        return newLines_[place.line - startLine_];
    return stream_.getFrame(place.frame)->getEntry(place.line);
}

// To the line before, through the frames; false at the first.
bool xqTextWrapState::stepBack(Place& place) const
{
    // A copy, so that the place stays as it was when there is no line before. Missing and empty
    // frames are skipped.
    Place before = place;
    while (before.line == 0) {
        if (before.frame == 0)
            return false;
        const xqTextFrame* frame = stream_.getFrame(--before.frame);
        before.line = frame ? frame->getLineCount() : 0;
    }
    place = {before.frame, before.line - 1};
    return true;
}

xqTextKeepState xqTextWrapState::chooseKeepState(const xqTextDispLine& line) const
{
    if (line.flags.startsParagraph)
        return std::max(
            MapPageBreakClass(paragraphAttr_.get(), xqTextAttr::PageBreakBefore), pendingKeep_);
    const bool mayBreakInside = !paragraphAttr_
        || NormalisePageBreak(paragraphAttr_->getEnum(xqTextAttr::PageBreakInside), true)
            == xqTextAttr::breakAuto;
    // The number counts the lines before this one. With two orphans the second line (1 < 2) stays
    // with the first, while the third (2 < 2 fails) may begin a frame.
    const bool wouldLeaveOrphans
        = static_cast<std::size_t>(paragraphLineNumber_) < getParagraphValue(xqTextAttr::Orphans);
    return mayBreakInside && !wouldLeaveOrphans ? xqTextKeepState::none
                                                : xqTextKeepState::withPrevious;
}

bool xqTextWrapState::overflows(const xqTextDispLine& line) const
{
    // The first line stays even if it is higher than the frame, or else it would find no place in
    // a row of equal frames.
    if (getLineIndex() == 0)
        return false;
    if (line.flags.keepState == xqTextKeepState::breakBefore && !stream_.isDisplayStream())
        return true;
    if (frame_->acceptsAllLines())
        return false;
    const xqMeasurement room = frame_->getMaxBlockSize();
    return room.getValue() >= 0 && y_ + line.getHeight() > room;
}

// Text that overflows its frame begins at the top of it, whatever its alignment. But any line may
// be the one that a frame has its width from.
bool xqTextWrapState::isRestHidden(const xqTextDispLine& line) const
{
    if (!frame_->omitsHiddenText() || frame_->getMinWidth() != frame_->getMaxWidth())
        return false;
    const xqMeasurement room = frame_->getMaxBlockSize();
    // The height includes this line already. In a room of 100 the line must end beyond 200, or
    // have no height, and in both cases also start behind the usually visible characters.
    return room.getValue() >= 0 && (y_ > room * 2 || !hasHeight(line))
        && line.getStartPosition()->indexInAncestor(&stream_) > usuallyVisibleCharacters;
}

// An endless line may be so long that its rest is hidden as well, unless it begins on the right.
void xqTextWrapState::endShortenedBlock()
{
    if (progress_ == Progress::outOfSight || progress_ == Progress::converged)
        return;
    const xqTextDispLine& line = *newLines_.back().line;
    const xqMeasurement room = frame_->getMaxLineSize();
    const bool isLongEnough = !hasHeight(line)
        || (frame_->getNoWrap() && room.getValue() >= 0 && line.getNeededWidth() > room * 2
            && !line.flags.isRightToLeft
            && std::ranges::none_of(line.getContent().glyphs, &xqTextDispGlyph::isRightToLeft));
    omitsHiddenText_ |= isLongEnough;
    if (!isLongEnough)
        progress_ = Progress::blockTooShort;
}

// Lines that are moved from frame to frame, without pagination, keep their numbers and keeps.
bool xqTextWrapState::commitLine(xqTextFrameLine entry, bool noPaginate)
{
    xqTextDispLine& line = *entry.line;
    const bool paginates = !noPaginate && !stream_.getLegacy().has(WrapLegacy::noPagination);
    if (!noPaginate)
        line.layoutValue = paragraphLineNumber_;
    if (paginates)
        line.flags.keepState = chooseKeepState(line);

    if (overflows(line)) {
        // Kept for the comparison, since advanceFrame replaces frame_. In a frame of equal room
        // the line can stay as it was wrapped.
        const xqTextFrame& full = *frame_;
        if (!advanceFrame()) {
            fits = false;
            progress_ = Progress::outOfFrames;
            return false;
        }
        if (compareFrameExtents(*frame_, full) != 0) {
            resumeAt(entry);
            return false;
        }
    }

    // A paragraph can't have more widows than lines: if 2 are asked for, one of five lines gets 2,
    // and one of a single line gets 1.
    const std::size_t widows = endsParagraph(line)
        ? std::min<std::size_t>(line.layoutValue + 1, getParagraphValue(xqTextAttr::Widows))
        : 0;
    if (paginates) {
        // With two widows and the last line alone at the top of its frame, 2 - min(2, 1) leaves
        // one line missing.
        const std::size_t missing = widows - std::min(widows, getLineIndex() + 1);
        const bool isTied
            = getLineIndex() == 0 && line.flags.keepState == xqTextKeepState::withPrevious;
        if (const std::size_t count = missing > 0 || isTied ? countLinesToPull(missing) : 0)
            return pullLinesForward(std::move(entry), count, widows);
    }

    line.setFrame(*frame_);
    y_ += line.getHeight();
    // A piece doesn't count, so the line after it gets the same number.
    paragraphLineNumber_ = endsParagraph(line) ? 0 : line.layoutValue + !line.flags.isPiece;
    if (line.flags.endsText)
        progress_ = Progress::atTextEnd;
    else if (isRestHidden(line))
        progress_ = Progress::outOfSight;
    newLines_.push_back(std::move(entry));
    if (paginates)
        markKeepGroup({frameIndex_, getLineIndex() - 1}, widows);
    omitsHiddenText_ |= progress_ == Progress::outOfSight;
    return progress_ != Progress::outOfSight;
}

// Ties that many lines together, up to the last.
void xqTextWrapState::markKeepGroup(Place last, std::size_t count)
{
    for (; count > 1; --count) {
        xqTextKeepState& keep = getEntry(last).line->flags.keepState;
        keep = std::max(keep, xqTextKeepState::withPrevious);
        if (!stepBack(last))
            return;
    }
}

// The last lines of a paragraph that began with new lines may reach back into those. Only a text of
// one frame goes on with old lines inside a paragraph.
void xqTextWrapState::refreshKeepsAfter(Place place)
{
    const std::size_t widows = getParagraphValue(xqTextAttr::Widows);
    if (frame_->getLine(place.line).flags.startsParagraph)
        return;
    // The group of an end that lies further away than the widow count doesn't reach back to this
    // place, so the search can stop there.
    for (const std::size_t end = std::min(place.line + widows, frame_->getLineCount());
         place.line < end; ++place.line) {
        if (const xqTextDispLine& line = frame_->getLine(place.line); endsParagraph(line))
            return markKeepGroup(place, std::min<std::size_t>(line.layoutValue + 1, widows));
    }
}

bool xqTextWrapState::advanceFrame()
{
    // This comes first, as the new lines belong to the frame that is about to be left.
    finishFrame();
    if (!setFrame(frameIndex_ + 1))
        return false;
    setStartLine(0);
    return true;
}

void xqTextWrapState::finishFrame()
{
    if (!std::exchange(isFrameLayoutPending_, false))
        return;
    newLineCount_ = newLines_.size();
    replacedLines_ = frame_->replaceLines(startLine_,
        progress_ == Progress::converged ? nextOldLine_ : frame_->getLineCount(),
        std::exchange(newLines_, {}));
    frame_->layout(*this, frameBox_, false);
    releaseReplacedLines();
}

void xqTextWrapState::releaseReplacedLines()
{
    for (xqTextFrameLine& entry : replacedLines_)
        stream_.ensureContext().recycleLine(std::move(entry.line));
    replacedLines_.clear();
}

// How many lines of the frame before come along, when that many are missing: with those that are
// tied to them, and none if it would be all.
std::size_t xqTextWrapState::countLinesToPull(std::size_t missing) const
{
    const xqTextFrame* previous = frameIndex_ > 0 ? stream_.getFrame(frameIndex_ - 1) : nullptr;
    // Lines can come in front only while the frame is being filled from its top.
    if (!previous || startLine_ > 0)
        return 0;
    const std::size_t lineCount = previous->getLineCount();
    std::size_t count
        = compareFrameExtents(*previous, *frame_) < 0 ? 1 : std::max<std::size_t>(missing, 1);
    while (count < lineCount
        && previous->getLine(lineCount - count).flags.keepState == xqTextKeepState::withPrevious)
        ++count;
    return count < lineCount ? count : 0;
}

bool xqTextWrapState::pullLinesForward(xqTextFrameLine last, std::size_t count, std::size_t widows)
{
    xqTextFrame& previous = *stream_.getFrame(frameIndex_ - 1);
    // Taken before the lines leave, since the layout below gets the box as it was with them.
    const xqMeasureRect previousBox = previous.getContentRect(true);
    std::vector<xqTextFrameLine> lines
        = previous.takeLines(previous.getLineCount() - count, textEnd);
    previous.layout(*this, previousBox, true);
    std::ranges::move(newLines_, std::back_inserter(lines));
    newLines_.clear();
    lines.push_back(std::move(last));
    // Committing the lines below adds up their heights again.
    y_ = {};

    if (compareFrameExtents(previous, *frame_) != 0) {
        resumeAt(lines.front());
        return false;
    }
    // Without pagination, so that no line pulls others along in turn. A line may still overflow
    // and go on to a further frame.
    for (xqTextFrameLine& line : lines) {
        if (!commitLine(std::move(line), true))
            return false;
    }
    markKeepGroup({frameIndex_, getLineIndex() - 1}, widows);
    return true;
}

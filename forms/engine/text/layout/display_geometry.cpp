/*
 * Answers questions of place about a laid-out text: where a caret, line or page break lies, which
 * position a point hits, what must be drawn again. The methods typically build a finder over the
 * frames of stream_, run it and read the result from its members. Places in a line become places
 * in its frame through toFrame, and the frame's offset is added to reach those of the display.
 * Line numbers run on from frame to frame, while a line index counts within one. Painting and
 * invalidation go out through connection_; splitAtLine is the one method here that changes the
 * text.
 */
#include "forms/engine/base/at_end.h"
#include "forms/engine/text/display/draw/line_drawing.h"
#include "forms/engine/text/display/draw/text_layout.h"
#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/layout/frame_helpers.h"
#include "forms/engine/text/model/range.h"

#include <algorithm>

namespace {

xqMeasurement middleOf(const xqMeasureRect& rect)
{
    return (rect.x0() + rect.x1()) / 2;
}

// The line of that number, with the offset of its frame; without one, that behind all frames.
std::pair<const xqTextDispLine*, xqMeasurement> findLine(
    xqTextSparseStream& stream, std::size_t number)
{
    xqTextFrameLineFinder finder(stream, number);
    // A run that is cut short has found its line, so false is the good result.
    const bool isFound = !finder.run();
    return {isFound ? finder.getCurrentLine() : nullptr, finder.frameOffset};
}

// The first of the lines above or below one that the action is content with.
template <class Action>
bool tryLinesFrom(xqTextSparseStream& stream, std::size_t number, bool up, Action action)
{
    while (!up || number > 0) {
        const xqTextDispLine* line = findLine(stream, up ? --number : ++number).first;
        if (!line)
            break;
        if (action(*line) != xqTextLineStatus::outside)
            return true;
    }
    return false;
}

xqTextPosnBase startOf(const xqTextDispLine& line, xqTextStream& stream)
{
    const xqTextPosnBase* start = line.getStartPosition();
    // A line may start inside a nested stream, so the index is translated to the one its place has
    // in the given stream. A line without a start counts as lying at the end of the text.
    return xqTextPosnBase(&stream, start && *start ? start->indexInAncestor(&stream) : textEnd);
}

}

xqMeasureRect xqTextDisplay::getTextRect(bool ink) const
{
    xqTextFrameDispInfo info(*stream_, ink);
    info.run();
    return info.bounds.value_or(xqMeasureRect());
}

xqMeasureRect xqTextDisplay::getContentRect(const xqTextStream& stream, ContentMode mode) const
{
    // Only this mode looks at the stream that is passed, and at that stream's own display. The
    // others measure the first frame of this display.
    if (mode == ContentMode::text)
        return stream.getDisplay() ? stream.getDisplay()->getTextRect(false) : xqMeasureRect();
    const xqTextFrame* frame = stream_->getFrame(0);
    if (!frame || mode == ContentMode::frame)
        return frame ? frame->getRect() : xqMeasureRect();
    // Each axis is decided by itself: with a largest width of one inch and no largest height, the
    // result runs from 0 to one inch across and is as high as the ink.
    xqMeasureRect rect = getTextRect(true);
    if (frame->getMaxWidth().getValue() >= 0)
        rect.setHorizontalRange({}, frame->getMaxWidth());
    if (frame->getMaxHeight().getValue() >= 0)
        rect.setVerticalRange({}, frame->getMaxHeight());
    return rect;
}

const xqMeasureRect* xqTextDisplay::getFirstFrameRect() const
{
    const xqTextFrame* frame = stream_->getFrame(0);
    return frame ? &frame->getRect() : nullptr;
}

auto xqTextDisplay::locateLine(const xqTextPosnBase& position) const -> std::optional<LinePlace>
{
    xqTextFrameCaretRect caret(*stream_, position);
    if (!caret.find())
        return std::nullopt;
    return LinePlace{caret.frameIndex, caret.isInPieces() ? 0 : caret.lineIndex};
}

bool xqTextDisplay::getCaretRect(
    const xqTextPosnBase& position, xqMeasureRect& rect, bool acceptsLineEnd) const
{
    xqTextFrameCaretRect caret(*stream_, position, acceptsLineEnd, false);
    if (!caret.find())
        return false;
    // The finder's rectangle is relative to the frame; the offset makes it relative to the whole
    // display.
    rect = OffsetRect(caret.rect, {{}, caret.frameOffset});
    return true;
}

xqMeasurePoint xqTextDisplay::getCaretBaseline(
    const xqTextPosnBase& position, bool acceptsLineEnd) const
{
    xqTextFrameCaretRect caret(*stream_, position, acceptsLineEnd);
    if (!caret.find())
        return {};
    const xqTextDispLine& line = *caret.getCurrentLine();
    // The middle of the caret is taken in the line's own coordinates, together with the baseline,
    // and toFrame converts the two as one point. The frame's offset may only be added after that.
    return line.toFrame(xqMeasurePoint{middleOf(caret.rect), line.getBaseline(true)})
        + xqMeasurePoint{{}, caret.frameOffset};
}

bool xqTextDisplay::hitTest(const xqTextStream& stream, const xqMeasurePoint& point,
    xqTextPosnBase& out, bool reportNested) const
{
    xqTextFrameCaretPosn hit(*stream_, stream, point, reportNested);
    if (!hit.find())
        return false;
    out = hit.position;
    return true;
}

bool xqTextDisplay::getLineEdge(
    const xqTextPosnBase& position, bool atEnd, bool visual, xqTextPosnBase& out) const
{
    return xqTextFrameCaretStartEnd(*stream_, position).findEdge(atEnd, visual, out);
}

std::pair<std::size_t, std::size_t> xqTextDisplay::findTextIn(const xqMeasureRect& rect) const
{
    // With nothing found this stays as it is, the start behind the end, which callers can tell
    // from any real range.
    std::pair<std::size_t, std::size_t> found{textEnd, 0};
    xqMeasurement frameOffset;
    for (std::size_t i = 0; i < stream_->getFrameCount(); ++i) {
        const xqTextFrame* frame = stream_->getFrame(i);
        if (!frame)
            continue;
        const auto [from, to] = frame->findLinesIn(OffsetRect(rect, {{}, -frameOffset}));
        // Must happen before the frame can be skipped, or the frames below one without hits would
        // be searched at the wrong height.
        frameOffset += frame->getContentHeight();
        if (from >= to)
            continue;
        // An unknown start widens the range instead of narrowing it: 0 at the front, textEnd at
        // the back. The end is overwritten by each later frame with hits, which relies on the
        // frames being in text order.
        found.first = std::min(found.first, frame->getLineStart(from).value_or(0));
        found.second
            = to < frame->getLineCount() ? frame->getLineStart(to).value_or(textEnd) : textEnd;
    }
    return found;
}

bool xqTextDisplay::moveLine(const xqTextPosnBase& position, bool up,
    std::optional<xqMeasurement>& goal, xqTextPosnBase& out) const
{
    xqTextFrameCaretRect caret(*stream_, position);
    if (!caret.find())
        return false;
    // The caller keeps the goal between calls, so the caret returns to its old column after
    // passing a short line. It is only set when it is empty.
    if (!goal)
        goal = middleOf(caret.rect);
    // All pieces belong to one visible line, so there is none above or below to go to.
    if (caret.isInPieces())
        return false;
    xqTextPosnBase moved;
    const bool hasMoved
        = tryLinesFrom(*stream_, caret.lineNumber, up, [&](const xqTextDispLine& line) {
              // Lines that report outside for the position's stream are passed over and the search
              // goes on behind them. The result is collected in moved, so that out keeps its value
              // on failure.
              return line.hitTest(position.getStream(), *goal, moved, false);
          });
    if (hasMoved)
        out = moved;
    return hasMoved;
}

bool xqTextDisplay::isParagraphRightToLeft(const xqTextPosnBase& position) const
{
    xqTextFrameCaretRect caret(*stream_, position);
    // Without a line for the position, the direction of the display itself decides.
    return caret.find() ? caret.getCurrentLine()->flags.isRightToLeft : isRightToLeft();
}

bool xqTextDisplay::stepCluster(
    const xqTextPosnBase& position, bool forward, xqTextPosnBase& out, char32_t* passed) const
{
    xqTextFrameCaretRect caret(*stream_, position);
    if (!caret.find())
        return false;
    const xqTextDispLine& line = *caret.getCurrentLine();
    xqTextPosnBase moved;
    char32_t character = 0;
    if (line.stepInLine(position, forward, moved, &character) != xqTextLineStatus::inside) {
        // Leaving a left-to-right line forward leads to the line below, but leaving a
        // right-to-left one forward leads to the line above; backward it is the other way round.
        const bool up = line.flags.isRightToLeft == forward;
        bool isEnteredSimple = true;
        const auto enter = [&](const xqTextDispLine& other) {
            isEnteredSimple = other.isSimple();
            // Going up enters the other line at its end, going down at its start.
            const xqTextLineStatus status
                = other.getLineEdgePosition(position.getStream(), up, true, moved);
            // Between real lines the character passed is the last of the upper one, for instance
            // its line break. Between pieces no character lies at the seam: if the index is still
            // the same, the caret hasn't visibly moved and must take one more step inside the new
            // piece.
            if (!caret.isInPieces())
                character = (up ? other : line).getLastCharacter();
            else if (moved.getIndex() == position.getIndex()) // where the other piece starts
                return other.stepInLine(moved, forward, moved, &character);
            return status;
        };
        if (!tryLinesFrom(*stream_, caret.lineNumber, up, enter))
            return false;
        // In shaped text only the side that the edge was found with keeps the caret there.
        if (isEnteredSimple && !caret.isInPieces())
            moved.setLineEndSide(up && !line.flags.isRightToLeft);
    }
    out = moved;
    if (passed)
        *passed = character;
    return true;
}

void xqTextDisplay::snapToCluster(xqTextPosnBase& position, bool forward) const
{
    xqTextFrameCaretRect caret(*stream_, position);
    if (!caret.find())
        return;
    const xqTextDispLine& line = *caret.getCurrentLine();
    const xqTextLinePlace place = line.findPosition(position);
    // Behind the last character of the line there is no cluster that the position could be inside
    // of.
    if (place.status == xqTextLineStatus::outside || place.displayIndex >= line.getCharCount())
        return;
    const std::size_t index = position.getIndex();
    if (place.subPosition > 0) {
        const std::size_t length = CountSubPositions(line.getMapItems()[place.item]);
        // An item can stand for several places in the text. At index 12, with subPosition 2 in an
        // item of length 5, the item starts at 10: backward gives 10, forward 15. The min keeps
        // the unsigned index from wrapping below 0.
        position.setIndex(index - std::min(index, place.subPosition) + (forward ? length : 0));
    } else if (IsVariationSelectorSupplement(line.getCharacter(place.displayIndex))) {
        // A caret in front of a variation selector would part it from the character it modifies,
        // so it moves past the selector or back in front of that character.
        position.setIndex(forward ? index + 1 : index - (index > 0));
    }
}

bool xqTextDisplay::isAtLineStart(
    const xqTextPosnBase& position, bool allowEmpty, bool firstOnly) const
{
    xqTextFrameCaretRect caret(*stream_, position);
    // Where a line is cut into pieces, only the first piece has a true line start; the starts of
    // the others are mere seams.
    return caret.find() && (!caret.isInPieces() || caret.lineIndex == 0)
        && (!firstOnly || (caret.frameIndex == 0 && caret.lineIndex == 0))
        && caret.getCurrentLine()->isLineStart(position, allowEmpty);
}

xqMeasurement xqTextDisplay::getLinesExtent(std::size_t first, std::size_t last) const
{
    auto [firstLine, top] = findLine(*stream_, first);
    if (last <= first || !firstLine)
        return {};
    top += firstLine->getTop();
    // The range is half open, so last itself isn't measured. If line last - 1 doesn't exist,
    // bottom keeps the offset behind all frames and the extent reaches down to there.
    auto [lastLine, bottom] = findLine(*stream_, last - 1);
    if (lastLine)
        bottom += lastLine->getTop() + lastLine->getHeight();
    if (!environment_)
        return bottom - top;
    const auto snapped = [&](const xqMeasurement& y) {
        return environment_->fromDeviceHeight(environment_->toDeviceHeight(y));
    };
    // Each edge is rounded to the device by itself, not their difference. That way the extents of
    // ranges that share an edge add up exactly to the extent of the whole.
    return snapped(bottom) - snapped(top);
}

xqMeasurement xqTextDisplay::getLineTop(std::size_t number) const
{
    const auto [line, frameOffset] = findLine(*stream_, number);
    return line ? frameOffset + line->getTop() : xqMeasurement();
}

xqMeasurement xqTextDisplay::findLineAtOffset(const xqMeasurement& offset, xqTextPosnBase& position,
    bool& hardBreakBefore, bool matchAll, std::size_t& lineNumber) const
{
    xqTextFrameOffsetFinder finder(*stream_, offset, matchAll);
    finder.run();
    // The number is handed out even when no line is found.
    lineNumber = finder.found.lineNumber;
    hardBreakBefore = false;
    if (!finder.foundLine) {
        position.attachAt(stream_, textEnd);
        return offset;
    }
    position = startOf(*finder.foundLine, *stream_);
    // Stays 0 if peekPrev yields no character, as at the start of the text.
    char32_t before = 0;
    hardBreakBefore = position.peekPrev(0, &before) == TextItemKind::paragraph
        || LineBreakClassOf(GetCharProperties(before)) == xqLineBreakClass::BK;
    // A cut must not go through the line found: if it starts at 480 and the offset is 500, the
    // result is 480. The result never exceeds the offset asked for.
    return std::min(offset, finder.found.frameOffset + finder.foundLine->getTop());
}

std::size_t xqTextDisplay::countLinesAbove(const xqMeasurement& offset, bool matchAll) const
{
    xqTextFrameOffsetFinder finder(*stream_, offset, matchAll);
    finder.run();
    return finder.found.lineNumber;
}

bool xqTextDisplay::collectPageBreaks(std::vector<xqMeasurement>* offsets) const
{
    if (offsets)
        offsets->clear();
    // Without a list the run stops at the first break, and that stop is the answer. With one it is
    // the list that tells, since all breaks are to be collected.
    const bool isStopped = !xqTextFramePageBreak(*stream_, offsets).run();
    return offsets ? !offsets->empty() : isStopped;
}

bool xqTextDisplay::getSelectionRects(
    const xqTextRange& range, std::vector<xqMeasureRect>& rects) const
{
    rects.clear();
    xqTextHighlight highlight;
    highlight.setRange(range);
    xqTextFrameSelRect(*stream_, highlight, rects).run();
    return !rects.empty();
}

bool xqTextDisplay::draw(
    const xqTextRenderContext& context, xqMeasureRect clip, ContentMode mode, bool isLimited)
{
    if (clip.isEmpty())
        clip = getContentRect(*stream_, mode);
    // The origins and clips of the frames last only as long as the outermost drawing.
    const xqGfxDrawing drawing(context.env);
    connection_.pushEnvironment(context.env, clip);
    // Declared after the drawing, so the environment is popped before the drawing ends, on every
    // way out.
    const AtEnd popEnvironment([&] { connection_.popEnvironment(context.env); });

    xqTextDrawRequest request(context);
    request.setClip(clip);
    if (isLimited) {
        const xqMeasureRect limit = getContentRect(*stream_, ContentMode::limits);
        request.setSelection(&limit);
    }
    xqTextFrameGfxDraw frames(*stream_, request);
    frames.run();
    return frames.getResult();
}

bool xqTextDisplay::drawWith(xqGfxEnv& env, const xqMeasureRect& clip, const xqTextHighlight* first,
    const xqTextHighlight* second, ContentMode mode, bool isLimited)
{
    return draw({env, first, second}, clip, mode, isLimited);
}

bool xqTextDisplay::renderLines(xqTextLayout& layout, bool characterMode,
    const xqTextPosnBase* from, const xqTextPosnBase* to) const
{
    const auto numberOf = [&](const xqTextPosnBase& position) {
        xqTextFrameCaretRect caret(*stream_, position);
        return caret.find() ? std::optional(caret.lineNumber) : std::nullopt;
    };
    const std::optional<std::size_t> last = to ? numberOf(*to) : textEnd;
    if (!last)
        return false;
    for (std::size_t number = from ? numberOf(*from).value_or(0) : 0; number <= *last; ++number) {
        const xqTextDispLine* line = findLine(*stream_, number).first;
        if (!line)
            break;
        RenderLineToLayout(*line, layout, characterMode);
    }
    return true;
}

void xqTextDisplay::updateSelection(
    const xqTextRange& oldRange, const xqTextRange& newRange, xqGfxEnv* env, bool flag)
{
    xqTextStream* stream = oldRange.getStream();
    const std::size_t oldStart = oldRange.getStart().getIndex();
    const std::size_t oldEnd = oldRange.getEnd().getIndex();
    const std::size_t newStart = newRange.getStart().getIndex();
    const std::size_t newEnd = newRange.getEnd().getIndex();
    // Where the ranges overlap, only the parts between the old and new ends look different. From
    // 5-10 to 5-14 the first call gets an empty range and returns at once, and the second covers
    // 10-14. The caller's flag goes with the last call alone.
    if (stream == newRange.getStream() && oldStart < newEnd && newStart < oldEnd) {
        invalidateRange(xqTextRange(stream, oldStart, newStart), env, true);
        invalidateRange(xqTextRange(stream, oldEnd, newEnd), env, flag);
    } else {
        invalidateRange(oldRange, env, true);
        invalidateRange(newRange, env, flag);
    }
}

void xqTextDisplay::invalidateRange(const xqTextRange& range, xqGfxEnv* env, bool flag)
{
    if (range.isEmpty())
        return;
    xqTextFrameCaretRect first(*stream_, range.getStart(), true);
    xqTextFrameCaretRect last(*stream_, range.getEnd());
    if (!first.find() || !last.find())
        return;
    for (std::size_t number = first.lineNumber; number <= last.lineNumber; ++number) {
        const auto [line, frameOffset] = findLine(*stream_, number);
        xqMeasurement left;
        xqMeasurement right;
        // A line between the two ends may show nothing of the range and is then left alone.
        if (!line->getRangeExtent(range.getStart(), range.getEnd(), left, right))
            continue;
        // Across, only the selected part is invalidated, but always the full height of the line.
        const xqMeasureRect rect = line->toFrame(xqMeasureRect(left, {}, right, line->getHeight()));
        connection_.invalidateTarget(env, OffsetRect(rect, {{}, frameOffset}), flag);
    }
    updateScrollRanges();
}

void xqTextDisplay::invalidateRect(const xqMeasureRect& rect, bool flag, const xqTextFrame* frame)
{
    connection_.invalidateIn(frame, rect, flag);
}

void xqTextDisplay::splitAtLine(std::size_t number, xqTextStream* out)
{
    const xqTextDispLine* line = findLine(*stream_, number).first;
    if (!line)
        return;
    const xqTextPosnBase cut = startOf(*line, *stream_);
    if (out) {
        out->setServices(stream_->getServices());
        // The copy has to be made before the text is deleted below.
        xqTextRange(stream_, cut.getIndex()).copyToStream(*out);
    }
    char32_t before = 0;
    const bool followsBreak = cut.peekPrev(0, &before) == TextItemKind::paragraph || before == '\n';
    // The break in front of the cut goes too, or the remaining text would end in an empty line.
    // With the cut at 20 behind a paragraph end, the copy starts at 20 and the deletion at 19.
    xqTextRange(stream_, cut.getIndex() - followsBreak).deleteText(true);
}

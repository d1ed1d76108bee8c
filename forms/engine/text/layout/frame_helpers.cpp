/*
 * Walks through the frames of a stream in order and asks the derived class about the ones present,
 * until a visit answers false. The position fields move along, so a walk ended by a visit leaves
 * them where it stopped, while one that runs out calls finish. Line walks first narrow a frame to
 * a span of lines and then visit these in turn. The caret walks save the position of the best line
 * so far, so their results count once find has returned true.
 */
#include "forms/engine/text/layout/frame_helpers.h"

#include "forms/engine/text/layout/display.h"

bool xqTextFrameHelper::run()
{
    for (frameIndex = 0; frameIndex < stream_.getFrameCount(); ++frameIndex) {
        const std::size_t firstNumber = lineNumber;
        xqTextFrame* frame = stream_.getFrame(frameIndex);
        if (!frame && mode_ == MissingFrames::create && !stream_.isBusy())
            frame = stream_.getOrCreateFrame(frameIndex, false);
        if (!frame) {
            if (mode_ == MissingFrames::visit && !visitMissingFrame())
                return false;
            continue;
        }
        if (!visitFrame(*frame))
            return false;
        // The visit may have moved lineNumber to one of the lines, so the count goes on from the
        // saved number: after frames of 3 and 2 lines it is 5.
        lineNumber = firstNumber + frame->getLineCount();
        frameOffset += frame->getContentHeight();
    }
    finish();
    return true;
}

xqTextDispLine* xqTextFrameHelper::getCurrentLine() const
{
    const xqTextFrame* frame = stream_.getFrame(frameIndex);
    return frame && lineIndex < frame->getLineCount() ? &frame->getLine(lineIndex) : nullptr;
}

bool xqTextFrameDispInfo::visitFrame(xqTextFrame& frame)
{
    const xqMeasureRect rect = frame.getContentRect(ink_);
    bounds = bounds ? UnionRects(*bounds, OffsetRect(rect, {{}, frameOffset})) : rect;
    return true;
}

bool xqTextFrameGfxDraw::visitFrame(xqTextFrame& frame)
{
    // The operator doesn't short-circuit, so frames after an incomplete one are drawn too.
    isComplete_ &= frame.draw(request_, frameOffset);
    return true;
}

bool xqTextFrameLineFinder::visitFrame(xqTextFrame& frame)
{
    // Frames passed before hold no more lines than the target, so the subtraction can't wrap. For
    // target 4 and frames of 3 and 2 lines, 4 - 0 passes the first and 4 - 3 gives index 1 in the
    // second.
    if (target_ - lineNumber >= frame.getLineCount())
        return true;
    lineIndex = target_ - lineNumber;
    lineNumber = target_;
    return false;
}

bool xqTextFrameSelRect::visitFrame(xqTextFrame& frame)
{
    return frame.collectSelectionRects(range_, frameOffset, rects_) || rects_.empty();
}

bool xqTextFrameLineHelper::visitFrame(xqTextFrame& frame)
{
    const std::size_t firstNumber = lineNumber;
    const auto [from, to] = chooseLines(frame);
    for (lineIndex = from; lineIndex < to; ++lineIndex) {
        lineNumber = firstNumber + lineIndex;
        if (!visitLine(frame.getLine(lineIndex)))
            return false;
    }
    return true;
}

bool xqTextFrameOffsetFinder::visitFrame(xqTextFrame& frame)
{
    // The last frame is searched even if it ends above the target, so that its last line can serve
    // as the answer.
    if (frameOffset + frame.getContentHeight() <= target_
        && frameIndex + 1 < stream_.getFrameCount())
        return true;
    return xqTextFrameLineHelper::visitFrame(frame);
}

// A text that is cut at each page would else be read from its start each time.
xqTextFrame::LineSpan xqTextFrameOffsetFinder::chooseLines(const xqTextFrame& frame) const
{
    const std::size_t count = frame.getLineCount();
    const xqMeasurement offset = target_ - frameOffset;
    // Past the end this starts at the last line, and in an empty frame at 0. The loop then steps
    // back to the line that the kept ones belong to, which visitLine must see first.
    std::size_t from = std::min(frame.findLinesBetween(offset, offset).from, count - (count > 0));
    while (from > 0 && !matchAll_
        && frame.getLine(from).flags.keepState == xqTextKeepState::withPrevious)
        --from;
    return {from, count};
}

bool xqTextFrameOffsetFinder::visitLine(xqTextDispLine& line)
{
    if (!foundLine || matchAll_ || line.flags.keepState != xqTextKeepState::withPrevious) {
        foundLine = &line;
        found = *this;
    }
    return line.getTop() + line.getHeight() <= target_ - frameOffset;
}

bool xqTextFramePageBreak::visitLine(xqTextDispLine& line)
{
    if (lineNumber == 0 || line.flags.keepState != xqTextKeepState::breakBefore)
        return true;
    if (offsets_)
        offsets_->push_back(line.getTop());
    return offsets_;
}

bool xqTextFrameCaret::find()
{
    run();
    return saved_.has_value();
}

bool xqTextFrameCaret::visitLine(xqTextDispLine& line)
{
    const xqTextLineStatus status = testLine(line);
    if (status != xqTextLineStatus::outside)
        saved_ = *this;
    return status != xqTextLineStatus::inside;
}

void xqTextFrameCaret::finish()
{
    if (saved_)
        static_cast<xqTextFrameLineInfo&>(*this) = *saved_;
}

// A frame is brought back for a position at its start, and the last one for any that is left.
bool xqTextFrameCaretRect::visitMissingFrame()
{
    const xqTextFrame* detached = stream_.getFrame(frameIndex, true);
    const bool isLast = frameIndex + 1 == stream_.getFrameCount();
    if (stream_.isBusy() || !(isLast || (detached && position_.isAt(detached->getStartPosition()))))
        return true;
    xqTextFrame* frame = stream_.getOrCreateFrame(frameIndex, false);
    // run goes on to the next frame after this, so the one that was brought back has to be visited
    // here.
    return !frame || visitFrame(*frame);
}

xqTextFrame::LineSpan xqTextFrameCaretRect::chooseLines(const xqTextFrame& frame) const
{
    return frame.findLinesAround(position_);
}

xqTextLineStatus xqTextFrameCaretRect::testLine(xqTextDispLine& line)
{
    const xqTextLineStatus status = line.getCaretRect(position_, inLine_, rect);
    return status == xqTextLineStatus::atUnkeptEnd && acceptsLineEnd_ ? xqTextLineStatus::inside
                                                                      : status;
}

xqMeasurePoint xqTextFrameCaretPosn::getPointFrom(const xqMeasurePoint& origin) const
{
    return FromFramePoint(
        origin, stream_.getDisplay()->isVertical(), {point_.x, point_.y - frameOffset});
}

xqTextFrame::LineSpan xqTextFrameCaretPosn::chooseLines(const xqTextFrame& frame) const
{
    const xqMeasurePoint point = getPointFrom(frame.getOrigin());
    return frame.isInPieces() ? frame.findPieceAt(point.x)
                              : frame.findLinesBetween(point.y, point.y);
}

xqTextLineStatus xqTextFrameCaretPosn::testLine(xqTextDispLine& line)
{
    const xqMeasurePoint point = getPointFrom(line.getOrigin());
    // Both edges count. On an edge shared by two lines the upper one is saved first, and a hit in
    // the lower, at 0, then replaces its position.
    if (point.y.getValue() < 0 || point.y > line.getHeight())
        return xqTextLineStatus::outside;
    xqTextPosnBase hit;
    const xqTextLineStatus status = line.hitTest(&hitStream_, point.x, hit, reportNested_);
    if (status == xqTextLineStatus::outside)
        return status;
    position = hit;
    // The edge between two lines is the top of the lower one.
    return point.y == line.getHeight() ? xqTextLineStatus::atUnkeptEnd : status;
}

bool xqTextFrameCaretStartEnd::findEdge(bool atEnd, bool visual, xqTextPosnBase& out)
{
    xqTextPosnBase edge;
    if (!find())
        return false;
    // find has to succeed first, as it sets frameIndex. Pieces make up one line, so its edge lies
    // in the first or the last of them.
    if (isInPieces())
        lineIndex = atEnd ? stream_.getFrame(frameIndex)->getLineCount() - 1 : 0;
    if (getCurrentLine()->getLineEdgePosition(positionStream_, atEnd, visual, edge)
        == xqTextLineStatus::outside)
        return false;
    edge.setLineEndSide(atEnd);
    out = edge;
    return true;
}

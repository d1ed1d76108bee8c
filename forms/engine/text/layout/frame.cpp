/*
 * Keeps the laid-out lines of a frame, swaps them in and out, finds them by text position or by
 * height, and draws them. Searches are binary, so they depend on lines standing in text order and
 * from top to bottom; where that order can't be relied on, they fall back to answering all lines.
 * Exchanging lines doesn't touch the cached extents: those change when they are updated with the
 * lines that came and went, and the width and the content box are read from them. Lines are kept
 * in logical space, and rectangles are converted on the way in and out.
 */
#include "forms/engine/text/layout/frame.h"

#include "forms/engine/base/at_end.h"
#include "forms/engine/text/display/draw/line_drawing.h"
#include "forms/engine/text/display/line/line.h"
#include "forms/engine/text/display/text_context.h"
#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/layout/sparse_stream.h"
#include "forms/engine/text/model/range.h"

#include <algorithm>

namespace {

xqMeasurement bottomOf(const xqTextDispLine& line)
{
    return line.getTop() + line.getHeight();
}

// Where a piece ends and the next one starts.
void joinRects(std::vector<xqMeasureRect>& rects, std::size_t second)
{
    // Edges within two thousandths of a point count as touching, so a piece ending at 100 and one
    // starting at 100.001 give one rectangle.
    constexpr xqMeasurement rounding = FromMillipoints(2);
    xqMeasureRect& a = rects[second - 1];
    const xqMeasureRect& b = rects[second];
    // Tested both ways round, as the later piece may lie to the left of the earlier one.
    if (b.x0() > a.x1() + rounding || a.x0() > b.x1() + rounding)
        return;
    // The union has to be stored before the erase, which moves other content into the place that
    // `b` refers to.
    a = UnionRects(a, b);
    rects.erase(rects.begin() + second);
}

// A line may start inside a nested stream, so its index is translated to the outer one. Nothing is
// answered when the line has no start or the translation finds no place for it.
std::optional<std::size_t> startOf(const xqTextFrameLine& entry, const xqTextStream& stream)
{
    const xqTextPosnBase* start = entry.line->getStartPosition();
    return start ? IndexInOuterStream(stream, start->getStream(), start->getIndex()) : std::nullopt;
}

}

std::int64_t xqTextFrame::Largest::among(std::span<const xqTextFrameLine> lines) const
{
    // The answer for no lines at all; it loses against every real measure.
    std::int64_t largest = std::numeric_limits<std::int64_t>::min();
    for (const xqTextFrameLine& entry : lines)
        largest = std::max(largest, measure_(*entry.line));
    return largest;
}

// `all` must be the lines after the exchange, and the removed ones must still be alive to be
// measured. With a value of 50 and a newcomer of 30, removing a line of 40 changes nothing, while
// removing one of 50 forces a look at all lines. If every line is new, the old value is dropped
// even when it was larger.
void xqTextFrame::Largest::update(std::span<const xqTextFrameLine> all,
    std::span<const xqTextFrameLine> added, std::span<const xqTextFrameLine> removed)
{
    if (const std::int64_t newcomer = among(added);
        newcomer >= value_ || added.size() == all.size())
        value_ = newcomer;
    else if (among(removed) >= value_)
        value_ = among(all);
}

xqMeasurement xqTextFrame::getNeededWidth() const
{
    // Before any line has been measured the value is the lowest possible number, hence the floor
    // of 0.
    return wasVertical_ ? xqMeasurement()
                        : FromMillipoints(std::max<std::int64_t>(widest_.get(), 0));
}

// Only maxima are tracked, so left edges and heights, whose minimum is wanted, are measured
// negated. Left edges of 3 and 12 points become -3000 and -12000, and the larger one stands for
// the edge at 3.
xqTextFrame::xqTextFrame()
    : widest_([](const xqTextDispLine& line) { return line.getNeededWidth().getValue(); })
    , leftmost_([](const xqTextDispLine& line) { return -line.getLeft().getValue(); })
    , rightmost_([](const xqTextDispLine& line) { return line.getRight().getValue(); })
    , rightmostInk_(
          [](const xqTextDispLine& line) { return line.getRightWithTrailing().getValue(); })
    , radixLines_([](const xqTextDispLine& line) -> std::int64_t {
        return line.getParams().alignment == xqTextAttr::HorizontalAlign::radix;
    })
    , lowest_([](const xqTextDispLine& line) { return -line.getHeight().getValue(); })
{
}

xqTextFrame::~xqTextFrame() = default;

xqTextDisplay& xqTextFrame::getDisplay() const
{
    return *stream_->getDisplay();
}

// In vertical text a line runs down the frame, so a frame limited to 100 by 50 allows lines of 50,
// and 100 across them.
xqMeasurement xqTextFrame::getMaxLineSize() const
{
    return getDisplay().isVertical() ? getMaxHeight() : getMaxWidth();
}

xqMeasurement xqTextFrame::getMaxBlockSize() const
{
    return getDisplay().isVertical() ? getMaxWidth() : getMaxHeight();
}

void xqTextFrame::setStartPosition(const xqTextPosnBase& position)
{
    start_.attachAt(position.getStream(), position.getIndex(), true);
    if (lines_.empty() || getLine(0).getMapItems().empty())
        return;
    xqTextPosnBase& first = getLine(0).getContent().mapItems.front();
    // The first line is made to begin at the new start if it began behind it: with a start of 10,
    // an item at 12 moves back to 10, while one at 8 stays.
    if (first.getStream() == start_.getStream() && first.getIndex() >= start_.getIndex())
        first.setIndex(start_.getIndex());
}

void xqTextFrame::copyStateFlags(const xqTextFrame& other)
{
    fill_ = other.fill_;
}

bool xqTextFrame::isInPieces() const
{
    // A single piece is treated like an ordinary line. Looking at the first line is enough,
    // because a frame holds either pieces or whole lines.
    return lines_.size() > 1 && getLine(0).flags.isPiece;
}

std::unique_ptr<xqTextDispLine> xqTextFrame::newLine(const xqTextLineParams& params)
{
    std::unique_ptr<xqTextDispLine> line = stream_->ensureContext().allocateLine(*this, params);
    line->flags.isRotated = getDisplay().isVertical();
    return line;
}

// Needs `from` <= `to` <= the line count. Putting one line in the place of three swaps one and
// moves the other two out; putting three in the place of one swaps one and inserts two. Either way
// the replaced lines come back in their old order.
std::vector<xqTextFrameLine> xqTextFrame::replaceLines(
    std::size_t from, std::size_t to, std::vector<xqTextFrameLine> lines)
{
    // Mostly as many come as go, and those behind them needn't move.
    const std::size_t common = std::min(to - from, lines.size());
    const auto place
        = std::swap_ranges(lines.begin(), lines.begin() + common, lines_.begin() + from);
    if (common < lines.size()) {
        lines_.insert(
            place, std::move_iterator(lines.begin() + common), std::move_iterator(lines.end()));
        // What lies behind the swapped entries has been moved from; cutting it off leaves just the
        // replaced lines to return.
        lines.resize(common);
    } else if (const auto end = lines_.begin() + to; place != end) {
        lines.insert(lines.end(), std::move_iterator(place), std::move_iterator(end));
        lines_.erase(place, end);
    }
    return lines;
}

std::vector<xqTextFrameLine> xqTextFrame::takeLines(std::size_t from, std::size_t to)
{
    // Both ends are clamped, `to` first, so a range beyond the last line takes nothing.
    to = std::min(to, lines_.size());
    return replaceLines(std::min(from, to), to, {});
}

void xqTextFrame::deleteLines()
{
    lines_.clear();
}

std::optional<std::size_t> xqTextFrame::getLineStart(std::size_t index) const
{
    return startOf(lines_[index], *stream_);
}

// Lines whose text is gone lie where the text was changed, and count as behind that.
std::size_t xqTextFrame::countLinesBefore(std::size_t streamIndex) const
{
    const auto startsBefore = [&](const xqTextFrameLine& entry) {
        return startOf(entry, *stream_).value_or(textEnd) < streamIndex;
    };
    // With starts at 0, 4 and 8, index 5 answers 2 and index 4 answers 1, since a line starting at
    // the index isn't before it.
    return std::ranges::partition_point(lines_, startsBefore) - lines_.begin();
}

auto xqTextFrame::findLinesAround(const xqTextPosnBase& position) const -> LineSpan
{
    const auto index = IndexInOuterStream(*stream_, position.getStream(), position.getIndex());
    if (!index)
        return {0, 0};
    // Until the layout has caught up, the starts of the lines may not match the text, so none can
    // be ruled out.
    if (!getDisplay().isUpToDate())
        return {0, lines_.size()};
    const std::size_t before = countLinesBefore(*index);
    std::size_t to = before;
    // Several lines may start at the same index. A line whose text is gone is taken in too,
    // because an empty optional compares as less than any index.
    while (to < lines_.size() && getLineStart(to) <= index)
        ++to;
    return {before > 0 ? before - 1 : 0, to};
}

auto xqTextFrame::findLinesBetween(const xqMeasurement& top, const xqMeasurement& bottom) const
    -> LineSpan
{
    // Some line has a negative height, so the edges aren't sorted and a binary search could miss
    // lines.
    if (lowest_.get() > 0)
        return {0, lines_.size()};
    // Both edges are inclusive: for lines of 20 points, asking for 20 to 20 finds the one that
    // ends there and the one that starts there.
    const auto from = std::ranges::partition_point(
        lines_, [&](const xqTextFrameLine& entry) { return bottomOf(*entry.line) < top; });
    const auto to = std::partition_point(from, lines_.end(),
        [&](const xqTextFrameLine& entry) { return entry.line->getTop() <= bottom; });
    return {static_cast<std::size_t>(from - lines_.begin()),
        static_cast<std::size_t>(to - lines_.begin())};
}

auto xqTextFrame::findLinesIn(const xqMeasureRect& outerRect) const -> LineSpan
{
    const xqMeasureRect rect = FromFrameRect(origin_, wasVertical_, outerRect);
    LineSpan span = findLinesBetween(rect.y0(), rect.y1());
    if (!isInPieces())
        return span;
    const auto isSeen = [&](std::size_t piece) {
        return getLine(piece).mayShowBetween(
            MeasurementToPoints(rect.x0()), MeasurementToPoints(rect.x1()));
    };
    // Pieces stand side by side, so the heights don't tell them apart. Those out of sight are
    // trimmed from both ends; if none is seen the span ends up empty.
    while (span.from < span.to && !isSeen(span.from))
        ++span.from;
    while (span.from < span.to && !isSeen(span.to - 1))
        --span.to;
    return span;
}

// The frame must hold at least one line. Pieces at 0 to 100 and 100 to 200 give the second for
// 150; 250 lies past both and is clamped to the last. Right-to-left pieces are ordered from the
// right, so there a piece comes before the place when its left edge is still beyond it.
auto xqTextFrame::findPieceAt(const xqMeasurement& x) const -> LineSpan
{
    const float wanted = MeasurementToPoints(x);
    const auto liesBefore = [&](const xqTextFrameLine& entry) {
        const float left = entry.line->getLeftInPoints();
        return entry.line->flags.isRightToLeft ? left > wanted
                                               : left + entry.line->getFullWidth() < wanted;
    };
    const std::size_t found = std::ranges::partition_point(lines_, liesBefore) - lines_.begin();
    const std::size_t index = std::min(found, lines_.size() - 1);
    return {index, index + 1};
}

bool xqTextFrame::isLineUnaffected(const xqTextDisplayChange& change, std::size_t index) const
{
    const xqTextDispLine& line = getLine(index);
    if (change.kind != xqTextDisplayChange::Kind::insertion || !line.flags.endsText
        || line.flags.breakBefore == xqTextBreakKind::beforeLastWord || line.getVisibleEnd() == 0)
        return false;
    // An insertion inside the line's last item leaves that item as it was.
    const xqTextDispPosnItem& last = line.getMapItems().back();
    const auto end
        = IndexInOuterStream(*stream_, last.getStream(), last.getIndex() + CountStreamChars(last));
    // If the last item ends at 28, an insertion at 28 qualifies and one at 27 doesn't. The line
    // must also start before the insertion.
    return end && change.index >= end && getLineStart(index) < change.index;
}

xqMeasureRect xqTextFrame::getLinesRect(
    bool local, std::size_t from, std::size_t to, bool ink) const
{
    xqMeasureRect rect;
    if (to = std::min(to, lines_.size()); from < to) {
        const auto lines = std::span(lines_).subspan(from, to - from);
        const auto among = [&](const Largest& largest) {
            // The whole frame is answered from the cached maxima; a part of it has to be measured
            // line by line.
            return FromMillipoints(
                lines.size() == lines_.size() ? largest.get() : largest.among(lines));
        };
        const xqTextDispLine& first = getLine(from);
        const xqTextDispLine& last = getLine(to - 1);
        rect = {-among(leftmost_), ink ? first.getTop() + first.getInkTop() : first.getTop(),
            among(ink ? rightmostInk_ : rightmost_),
            ink ? last.getTop() + last.getInkBottom() : bottomOf(last)};
        // For all pieces together the horizontal extent was stored separately and replaces the one
        // taken from the single lines.
        if (lines.size() == lines_.size() && isInPieces())
            rect.setHorizontalRange(pieces_.left, ink ? pieces_.rightWithTrailing : pieces_.right);
    }
    return local ? rect : ToFrameRect(origin_, wasVertical_, rect);
}

xqMeasureRect xqTextFrame::getContentRect(bool ink) const
{
    return getLinesRect(false, 0, lines_.size(), ink);
}

bool xqTextFrame::draw(
    const xqTextDrawRequest& outerRequest, const xqMeasurement& frameOffset) const
{
    const xqGfxDrawing drawing(outerRequest.context.env);
    drawing->pushOrigin(true, {{}, frameOffset});
    // Runs on each way out, including the early return at the limit, so the pushed origin never
    // outlives the call.
    const AtEnd popOrigin([&] { drawing->popOrigin(); });
    xqTextDrawRequest request = outerRequest;
    request.driver = &drawing.driver();
    request.rotate({origin_.x, frameOffset}, wasVertical_);

    const xqMeasurement zero;
    const xqMeasureRect clip = request.clip;
    // A clip without height means no clipping, not that nothing is visible.
    const bool isClipped = clip.getHeight() > zero;
    bool isComplete = true;
    const bool isInPieces = isClipped && this->isInPieces();
    // The line before those in the clip may already be past the limit.
    const std::size_t first = findLinesBetween(clip.y0(), clip.y0()).from;
    for (std::size_t i = first > 0 ? first - 1 : 0; i < lines_.size(); ++i) {
        const xqTextDispLine& line = getLine(i);
        const xqMeasurement bottom = bottomOf(line);
        // Here the selection's lower edge is the limit. A line may pass it by a thousandth of a
        // point, which absorbs rounding; beyond that the drawing stops as incomplete.
        if (request.selection && bottom > request.selection->y1() + FromMillipoints(1))
            return false;
        const bool isFlat = line.getHeight() == zero;
        // A line that merely touches the clip's lower edge is left out, but one without height
        // lies wholly on that edge and still counts. Stopping here doesn't make the drawing
        // incomplete.
        if (isClipped && (line.getTop() > clip.y1() || (line.getTop() == clip.y1() && !isFlat)))
            break;
        if (isInPieces && !line.mayShowBetween(request.clipX0, request.clipX1))
            continue;
        if (bottom > clip.y0() || (bottom == clip.y0() && (!isClipped || isFlat)))
            isComplete &= DrawLine(line, request);
    }
    return isComplete;
}

bool xqTextFrame::collectSelectionRects(const xqTextHighlight& range,
    const xqMeasurement& frameOffset, std::vector<xqMeasureRect>& rects) const
{
    const std::size_t to = findLinesAround(range.getRange().getEnd()).to;
    const bool isInPieces = this->isInPieces();
    bool isHit = false;
    for (std::size_t i = findLinesAround(range.getRange().getStart()).from; i < to; ++i) {
        const std::size_t before = rects.size();
        // Overwritten on purpose: what the last line answers decides whether the selection goes on
        // past the frame.
        isHit = CollectLineSelectionRects(getLine(i), range, frameOffset, rects);
        // Joining needs an earlier rectangle to join to, and a new one from this piece.
        if (isInPieces && before > 0 && rects.size() > before)
            joinRects(rects, before);
    }
    return isHit && to == lines_.size();
}

void xqTextFrame::invalidateRect(const xqMeasureRect& rect, bool flag) const
{
    getDisplay().invalidateRect(rect, flag, this);
}

void xqTextFrame::dumpLines() const
{
    // Without an output file the condition fails at once and nothing is printed.
    for (std::size_t i = 0; layoutDump && i < lines_.size(); ++i)
        std::fprintf(
            layoutDump, "%zu: %s\n", i, xqString(getLine(i).getContent().characters).c_str());
}

// Copies settings and the fill state; lines, start position and extents stay each frame's own.
void xqTextFrameDisp::copySettings(const xqTextFrameDisp& other)
{
    lineCharCount = other.lineCharCount;
    noWrap = other.noWrap;
    cutsLongLine = other.cutsLongLine;
    copyStateFlags(other);
}

/*
 * Lays out the lines of one frame: finds the extent along them, places them in it, stacks them,
 * and works out the frame's box and the area to draw anew. prepareLayout has to come first, since
 * it sets the comb count that placing reads and returns the old box for the repaint. layout then
 * runs one Layout object, whose steps share flags for what had to move; the repaint reads these
 * and so comes after the stacking. Lines that were kept are left alone unless something they
 * depend on has changed.
 */
#include "forms/engine/text/display/line/line.h"
#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/layout/frame.h"
#include "forms/engine/text/layout/sparse_stream.h"
#include "forms/engine/text/layout/wrap/wrap_state.h"

#include <algorithm>

namespace {

constexpr xqMeasurement zero;

// What a frame says of its width or its height.
struct Limits {
    // Below zero, a minimum or a maximum stands for no limit.
    xqMeasurement minimum;
    xqMeasurement maximum;
    std::optional<xqMeasurement> fixed;
};

// For vertical text the two questions swap: the extent of the lines comes from the height, and
// that of the stack from the width.
Limits limitsOf(const xqTextFrame& frame, bool ofHeight)
{
    if (ofHeight) {
        return {frame.getMinHeight(), frame.getMaxHeight(),
            frame.hasFixedHeight() ? std::optional(frame.getFixedHeight()) : std::nullopt};
    }
    return {frame.getMinWidth(), frame.getMaxWidth(),
        frame.hasFixedWidth() ? std::optional(frame.getFixedWidth()) : std::nullopt};
}

}

// One layout of a frame. It looks at the lines that are new, and at others only when they must
// move.
class xqTextFrame::Layout {
public:
    Layout(xqTextFrame& frame, xqTextWrapState& state, bool useOwnLines)
        : frame_(frame)
        , state_(state)
        , isVertical_(frame.getDisplay().isVertical())
        , all_(frame.lines_)
        , first_(useOwnLines ? 0 : state.getStartLine())
        , added_(useOwnLines ? all_ : all_.subspan(first_, state.getNewLineCount()))
        , replaced_(useOwnLines ? Lines() : state.getReplacedLines())
        , isInPieces_(frame.isInPieces())
        , changesAll_(useOwnLines)
    {
    }

    void run(const xqMeasureRect& oldBox)
    {
        // The pieces must have their common height before the total height is read.
        if (isInPieces_)
            evenOutPieces();
        // The widest line and the count of radix lines decide how lines are placed, so they are
        // brought up to date before that.
        for (Largest* largest : {&frame_.widest_, &frame_.lowest_, &frame_.radixLines_})
            largest->update(all_, added_, replaced_);
        const xqMeasurement height = getTotalHeight();
        placeLines(getLineExtent());
        stackLines(height);

        xqMeasureRect box = frame_.getLinesRect(true, 0, all_.size(), false);
        if (!frame_.applySizeLimits(height, box, frame_.countShownLines() >= 2))
            state_.fits = false;
        const xqMeasureRect rect = toDisplay(box);
        xqGfxEnv* env = frame_.getDisplay().getEnvironment();
        // This must run before the new box is stored, since it still reads the old one from rect_.
        if (state_.isIncremental() && (!env || env->isCaretCapable()))
            invalidate(oldBox, rect);
        frame_.contentWidth_ = box.x1();
        frame_.contentHeight_ = box.y1();
        frame_.rect_ = rect;

        if (!state_.isIncremental()) {
            for (const xqTextFrameLine& entry : added_)
                entry.line->recordGlyphUsage();
        }
    }

private:
    using Lines = std::span<const xqTextFrameLine>;

    xqMeasureRect toDisplay(const xqMeasureRect& rect) const
    {
        return ToFrameRect(frame_.origin_, isVertical_, rect);
    }

    // Lines that stay still stand one below the other.
    xqMeasurement getTotalHeight() const
    {
        // The pieces stand side by side with one height, so the last speaks for all.
        if (isInPieces_)
            return all_.back().line->getHeight();
        xqMeasurement height;
        for (const Lines kept : {all_.first(first_), all_.subspan(first_ + added_.size())}) {
            if (!kept.empty()) {
                // The span from first top to last bottom is right even if the group has yet to
                // move. Kept groups of 30 and 40 with two new lines of 12 make 94.
                height += kept.back().line->getTop() + kept.back().line->getHeight()
                    - kept.front().line->getTop();
            }
        }
        for (const xqTextFrameLine& entry : added_)
            height += entry.line->getHeight();
        return height;
    }

    xqMeasurement getLineExtent() const
    {
        const Limits limits = limitsOf(frame_, isVertical_);
        if (limits.fixed)
            return *limits.fixed;
        const xqMeasurement widest
            = isInPieces_ ? getWidthOfPieces() : FromMillipoints(frame_.widest_.get());
        const xqMeasurement extent = std::max({zero, limits.minimum, widest});
        // The maximum wins over the minimum too: a minimum of 100, a widest line of 130 and a
        // maximum of 120 give 120.
        return limits.maximum >= zero ? std::min(extent, limits.maximum) : extent;
    }

    xqMeasurement getWidthOfPieces() const
    {
        // What trails the last piece doesn't widen the line, and rounding up keeps the result from
        // being narrower than the text.
        double width = all_.back().line->getVisibleWidth();
        for (const xqTextFrameLine& entry : all_.first(all_.size() - 1))
            width += entry.line->getFullWidth();
        return PointsToMeasurementUp(all_.front().line->getIndents() + static_cast<float>(width));
    }

    void placeLines(const xqMeasurement& extent)
    {
        // Without a smallest width most lines are aligned around 0, whatever the extent.
        const bool usesExtent = !isInPieces_
            && (frame_.getMinWidth() >= zero || frame_.combCount_ > 0
                || frame_.radixLines_.get() > 0);
        // Kept lines were placed for the stored extent and comb count, so when one that matters
        // has changed, they are all placed again.
        changesAll_ |= (usesExtent && extent != frame_.lineExtent_)
            || frame_.combCount_ != frame_.placedCombCount_;
        frame_.lineExtent_ = extent;
        frame_.placedCombCount_ = frame_.combCount_;

        const Lines placed = changesAll_ ? all_ : added_;
        for (const xqTextFrameLine& entry : placed)
            entry.line->place(extent);
        // These edges depend on where the lines were just placed, so they can't be updated with
        // the others in run.
        for (Largest* edge : {&frame_.leftmost_, &frame_.rightmost_, &frame_.rightmostInk_})
            edge->update(all_, placed, replaced_);
        if (isInPieces_)
            joinPieces(extent);
    }

    bool isNew(std::size_t index) const
    {
        return index >= first_ && index - first_ < added_.size();
    }

    // The highest font of the line gives all its pieces their height.
    void evenOutPieces()
    {
        xqTextLineMetrics metrics = all_.front().line->getOwnMetrics();
        std::int64_t above = 0, below = 0;
        for (const xqTextFrameLine& entry : all_) {
            metrics.mergePiece(entry.line->getOwnMetrics());
            above = std::min(above, entry.line->getOwnInkTop());
            below = std::max(below, entry.line->getOwnInkBottom());
        }
        // Ink is measured from the baseline, and the result from the top of the line. With a
        // baseline at 800 and ink from -950 to 200, it reaches from -150 to 1000; if the metrics
        // accept the shift, from 0 to 1150.
        inkTop_ = std::min<std::int64_t>(metrics.getBaseline() + above, 0);
        inkBottom_ = metrics.getBaseline() + below;
        if (metrics.acceptInkShift(FromMillipoints(inkTop_)))
            inkBottom_ -= std::exchange(inkTop_, 0);
        for (std::size_t index = 0; index < all_.size(); ++index)
            if (all_[index].line->takeMetrics(metrics) && !isNew(index))
                movesPieces_ = movesLaterLines_ = true;
        // Read after the loop, when the last piece has taken the common metrics.
        inkBottom_ = std::max(inkBottom_, ToMillipoints(all_.back().line->getHeight()));
    }

    // The order of the pieces is that of the text, and a right-to-left one begins on the right.
    void joinPieces(const xqMeasurement& extent)
    {
        const xqTextDispLine& first = *all_.front().line;
        const xqTextDispLine& last = *all_.back().line;
        double width = 0;
        for (const xqTextFrameLine& entry : all_)
            width += entry.line->getFullWidth();
        const double trailing = last.getFullWidth() - last.getVisibleWidth();
        const double shown = width - trailing;
        // The shown width alone is aligned, so what trails doesn't push the text from its place.
        const double left = first.findLeftOfPieces(extent, static_cast<float>(shown));
        const bool isRightToLeft = first.flags.isRightToLeft;
        frame_.pieces_
            = {PointsToMeasurement(static_cast<float>(left - (isRightToLeft ? trailing : 0))),
                PointsToMeasurementUp(static_cast<float>(left + shown)),
                PointsToMeasurement(static_cast<float>(left + width))};

        // With a width of 100, of which 10 trail, and left at 20, pieces run from 20 to 120 when
        // left to right, and from 110 down to 10 when right to left.
        double x = isRightToLeft ? left + shown : left;
        for (std::size_t index = 0; index < all_.size(); ++index) {
            xqTextDispLine& piece = *all_[index].line;
            if (isRightToLeft)
                x -= piece.getFullWidth();
            movesPieces_
                |= piece.standAt(static_cast<float>(x), inkTop_, inkBottom_) && !isNew(index);
            if (!isRightToLeft)
                x += piece.getFullWidth();
        }
    }

    // The top of the first line, and the extent across the lines.
    std::pair<xqMeasurement, xqMeasurement> alignBlock(const xqMeasurement& height) const
    {
        using enum xqTextAttr::VerticalAlign;
        const Limits limits = limitsOf(frame_, !isVertical_);
        const xqTextAttr::VerticalAlign alignment = frame_.getDisplay().getVerticalAlign();
        if (limits.minimum < zero) {
            if (alignment == bottom)
                return {-height, zero};
            return alignment == middle ? std::pair(-height / 2, -height / 2)
                                       : std::pair(zero, height);
        }
        const xqMeasurement size = limits.fixed.value_or(limits.minimum);
        const xqMeasurement free = FromMillipoints(ToMillipoints(size)) - height;
        if (free <= zero)
            return {zero, height};
        return {alignment == bottom ? free : alignment == middle ? free / 2 : zero, size};
    }

    void stackLines(const xqMeasurement& height)
    {
        auto [top, extent] = alignBlock(height);
        const xqMeasurePoint origin{isVertical_ ? extent : zero, zero};
        // If the first line is kept but its top is no longer right, the lines before the new ones
        // must move as well.
        changesAll_ |= origin != frame_.origin_ || isVertical_ != frame_.wasVertical_
            || (first_ > 0 && frame_.getLine(0).getTop() != top);
        frame_.origin_ = origin;
        frame_.wasVertical_ = isVertical_;

        std::size_t index = changesAll_ ? 0 : first_;
        if (index > 0)
            top = frame_.getLine(index - 1).getTop()
                + (isInPieces_ ? zero : frame_.getLine(index - 1).getHeight());
        for (; index < all_.size(); ++index) {
            xqTextDispLine& line = frame_.getLine(index);
            if (index >= first_ + added_.size() && !changesAll_) {
                // Later lines already stand one below the other, so once one is in place the rest
                // are too. Two lines of 12 replaced by one of 24 leave them still.
                if (line.getTop() == top)
                    break;
                movesLaterLines_ = true;
            }
            line.setOrigin(ToFramePoint(origin, isVertical_, {zero, top}));
            top = line.getTop() + (isInPieces_ ? zero : line.getHeight());
        }
    }

    // What differs between the new lines and those that they replace, in logical space.
    std::optional<xqMeasureRect> compareLines() const
    {
        xqMeasureRect damage;
        bool isFound = false;
        const auto add = [&](const xqTextDispLine& line, const xqTextDispLine* old) {
            isFound |= line.getLineDamage(old, isFound, damage);
        };
        for (std::size_t i = 0; i < std::max(added_.size(), replaced_.size()); ++i) {
            const xqTextDispLine* line = i < added_.size() ? added_[i].line.get() : nullptr;
            const xqTextDispLine* old = i < replaced_.size() ? replaced_[i].line.get() : nullptr;
            // Lines are paired by index and compared in detail if they begin at the same left
            // edge. Otherwise both count whole, the old one so that the place it leaves is drawn
            // too, as does a line without a partner.
            if (line && old && line->getLeft() == old->getLeft()) {
                add(*line, old);
                continue;
            }
            for (const xqTextDispLine* whole : {line, old}) {
                if (whole)
                    add(*whole, nullptr);
            }
        }
        // A kept piece that moved is in neither list, so the ink of the whole line is added.
        if (movesPieces_) {
            const xqMeasureRect all = frame_.getLinesRect(true, 0, all_.size(), true);
            damage = isFound ? UnionRects(damage, all) : all;
            isFound = true;
        }
        return isFound ? std::optional(damage) : std::nullopt;
    }

    void invalidate(const xqMeasureRect& oldBox, const xqMeasureRect& rect)
    {
        xqMeasureRect area = UnionRects(UnionRects(oldBox, frame_.getContentRect(true)), rect);
        if (!changesAll_) {
            const std::optional<xqMeasureRect> damage = compareLines();
            if (!damage)
                return;
            const xqMeasureRect whole
                = FromFrameRect(frame_.origin_, isVertical_, UnionRects(area, frame_.rect_));
            const xqMeasureRect ink = frame_.getLinesRect(true, 0, all_.size(), true);
            const xqMeasureRect oldInk = FromFrameRect(frame_.origin_, isVertical_, oldBox);
            // The strip takes the full width and the height of the damage. If later lines moved,
            // it goes down to the lowest ink, old or new: damage from 20 to 30 with ink once down
            // to 100 and now to 90 gives 20 to 100.
            area = toDisplay({std::min(whole.x0(), damage->x0()), damage->y0(),
                std::max(whole.x1(), damage->x1()),
                movesLaterLines_ ? std::max({ink.y1(), oldInk.y1(), damage->y1()}) : damage->y1()});
        }
        frame_.invalidateRect(area, true);
    }

    xqTextFrame& frame_;
    xqTextWrapState& state_;
    const bool isVertical_;
    const Lines all_;
    const std::size_t first_; // of those that were added
    const Lines added_;
    const Lines replaced_;
    const bool isInPieces_;
    // Once set, it holds for the rest of the run, and the repaint then takes the old and new boxes
    // whole.
    bool changesAll_;
    bool movesLaterLines_ = false;
    bool movesPieces_ = false;
    std::int64_t inkTop_ = 0; // of all pieces
    std::int64_t inkBottom_ = 0;
};

xqMeasureRect xqTextFrame::prepareLayout(const xqTextWrapState& state)
{
    using Kind = xqTextDisplayChange::Kind;
    if (const Kind kind = getDisplay().getChange().kind; kind != Kind::overflow) {
        // This relies on the order of Kind: those after span reopen a frame that overflows, the
        // others leave it as it is.
        if (kind > Kind::span || fill_ != Fill::overflowing)
            fill_ = Fill::open;
    } else if (this == stream_->getFrame(state.getChangedFrameIndex())) {
        fill_ = Fill::open;
    }

    combCount_ = getLineCharCount();
    // A count of 0 means no comb, so a comb whose text has a maximum of 0 gets 1.
    if (combCount_ == 0 && getDisplay().isComb())
        combCount_ = std::max<std::size_t>(stream_->getMaxChars(), 1);
    return getContentRect(true);
}

void xqTextFrame::layout(xqTextWrapState& state, const xqMeasureRect& oldBox, bool useOwnLines)
{
    // Layout reads the first and the last line without a check, so a frame without lines must not
    // reach it.
    if (lines_.empty())
        return;
    Layout(*this, state, useOwnLines).run(oldBox);
    dumpLines();
    if (const xqTextPosnBase* start = getLine(0).getStartPosition(); start && *start)
        start_.attachAt(stream_, start->indexInAncestor(stream_), true);
}

void xqTextFrame::relayout(xqTextWrapState& state)
{
    layout(state, prepareLayout(state), true);
}

bool xqTextFrame::applySizeLimits(
    const xqMeasurement& blockExtent, xqMeasureRect& rect, bool multiLine) const
{
    if (const xqMeasurement lineMax = getMaxLineSize(); lineMax > rect.getWidth())
        rect.setHorizontalRange(zero, lineMax);
    const xqMeasurement blockMax = getMaxBlockSize();
    if (blockMax < zero)
        return true;
    const bool fits = blockExtent <= blockMax;
    if (fits || getClipToMaxHeight())
        rect.setVerticalRange(zero, blockMax);
    // Too great a height is reported just for two or more shown lines with the overflow check on.
    return fits || !multiLine || !getOverflowCheck();
}

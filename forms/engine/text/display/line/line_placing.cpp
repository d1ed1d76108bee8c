/*
 * Finds a line's left and right edge between the sides of its frame and moves its glyphs
 * accordingly. place first brings back the glyphs saved by an earlier placing, reshapes the line
 * if it is justified that way, and picks the left edge by the alignment. Only then does it widen
 * spaces, align on the radix or fill comb cells, and attach the objects last, when all places are
 * final. Steps that move glyphs save them first, so placing can be repeated for another width.
 */
#include "forms/engine/text/display/line/line.h"

#include "forms/engine/text/display/line/legacy_bits.h"
#include "forms/engine/text/layout/frame.h"
#include "forms/engine/text/styles/embed.h"

// Where a line and its glyphs stand between the frame's left and right.

using Align = xqTextAttr::HorizontalAlign;

void xqTextDispLine::place(const xqMeasurement& availableWidth)
{
    clearCaretCache();
    restoreGlyphs();
    const xqTextFrame& frame = *getFrame();
    const bool hasWidth = frame.getMinWidth().getValue() >= 0;
    // Shaping changes glyphs and widths, so it comes before anything below reads them.
    if (flags.isJustifiedByShaping && hasWidth && !getLegacy().has(LineLegacy::shapingKnowsWidth))
        justifyByShaping(availableWidth);
    const bool isTrailingLeft = locateTrailingSpace();

    // A radix line is first set to the right, and stays there if alignOnRadix finds nothing to
    // align.
    const Align alignment = params_.alignment == Align::radix ? Align::right : params_.alignment;
    float available = MeasurementToPoints(availableWidth);
    float spread = 0;
    left_ = 0;
    if (!hasWidth) {
        // Without a width, 0 is the point to align on: centred text lies half on each side,
        // right-aligned text ends at it.
        if (alignment == Align::center)
            left_ = -visibleWidth_ / 2;
        else if (alignment == Align::right)
            left_ = -(params_.endIndent + visibleWidth_);
    } else {
        available -= getIndents();
        // Text wider than the room has no free width and stands at its starting edge.
        const float free = std::max(available - visibleWidth_, 0.f);
        if ((alignment == Align::justify || alignment == Align::justifyAll) && isSpread())
            spread = free;
        // A spread line has used up the free width: with 200 available and 180 visible, spread is
        // 20 and nothing is left to shift by.
        left_ = findLeft(alignment, free - spread);
    }
    right_ = left_ + visibleWidth_ + spread;
    rightWithTrailing_ = left_ + fullWidth_ + spread;
    // This follows the right edges, which are counted from the left of the visible text.
    if (isTrailingLeft)
        left_ -= getTrailingWidth();

    if (spread > 0)
        spreadSpaces(spread);
    if (params_.alignment == Align::radix)
        alignOnRadix(available);
    else if (frame.getCombCount() > 0)
        placeInCells(frame.getCombCount(), available);
    attachObjects();
}

float xqTextDispLine::getIndents() const
{
    return params_.startIndent + params_.endIndent + params_.firstLineIndent;
}

float xqTextDispLine::findLeft(Align alignment, float free) const
{
    // Right to left, the first line's indent is at the right and does not move the left. With
    // indents of 10 and 5 and 40 free, centred text starts at 35 left to right and at 30 right to
    // left.
    const float left = params_.startIndent + (flags.isRightToLeft ? 0 : params_.firstLineIndent);
    if (alignment == Align::center)
        return left + free / 2;
    const bool isJustified = alignment == Align::justify || alignment == Align::justifyAll;
    return alignment == Align::right || (isJustified && flags.isRightToLeft) ? left + free : left;
}

float xqTextDispLine::findLeftOfPieces(const xqMeasurement& availableWidth, float width) const
{
    // Works as in place, but for the width of all pieces together, and without spreading spaces.
    const float free = MeasurementToPoints(availableWidth) - getIndents() - width;
    return findLeft(params_.alignment, std::max(free, 0.f));
}

bool xqTextDispLine::standAt(float left, std::int64_t inkTop, std::int64_t inkBottom)
{
    inkTop_ = inkTop;
    inkBottom_ = inkBottom;
    // The ink is taken in any case; the edges and caret cache change only when the left does, and
    // the result tells whether it did.
    if (std::exchange(left_, left) == left)
        return false;
    right_ = left + visibleWidth_;
    rightWithTrailing_ = left + fullWidth_;
    clearCaretCache();
    return true;
}

bool xqTextDispLine::takeMetrics(const xqTextLineMetrics& ofAllPieces)
{
    // Only the height and the baseline count as a difference, and they are compared before the old
    // metrics are overwritten.
    const bool isOther = metrics_.totalHeight != ofAllPieces.totalHeight
        || metrics_.getBaseline() != ofAllPieces.getBaseline();
    metrics_ = ofAllPieces;
    return isOther;
}

// Starting from the same glyphs each time, no rounding adds up.
void xqTextDispLine::keepUnplacedGlyphs()
{
    xqTextDispLineExtras& extras = ensureExtras();
    // Only the first call of a placing saves, so glyphs that spreading has moved are not taken for
    // the unplaced ones. Placements are saved too, as the glyphs refer to them by index.
    if (extras.unplacedGlyphs.empty()) {
        extras.unplacedGlyphs = ownContent_.glyphs;
        extras.unplacedPlacements = ownContent_.placements;
    }
}

void xqTextDispLine::restoreGlyphs()
{
    if (extras_ && !extras_->unplacedGlyphs.empty()) {
        // Taking the saved glyphs leaves the store empty, ready for the next placing to save
        // again.
        ownContent_.glyphs = std::exchange(extras_->unplacedGlyphs, {});
        ownContent_.placements = std::exchange(extras_->unplacedPlacements, {});
    }
}

void xqTextDispLine::justifyByShaping(const xqMeasurement& columnWidth)
{
    // Shaping would take them for tabs of its own.
    for (const auto& object : ownContent_.objects) {
        if (const xqTextDispFiller* filler = getFillerAt(object.start))
            ownContent_.characters[object.start] = filler->isAtLineEnd() ? U' ' : objectCharacter;
    }
    // The line is its own source, so shape keeps the levels it has.
    measure(this, 0, false, &columnWidth);
    computeTrailingWidth();
    settleObjects();
}

// True when the trailing white space is at the line's left.
bool xqTextDispLine::locateTrailingSpace()
{
    if (params_.trailingSpaceCount == 0 || getGlyphCount() == 0)
        return false;
    const bool isFirstTrailing = getFirstCharOfGlyph(0) >= getVisibleEnd();
    const bool isLastTrailing = getFirstCharOfGlyph(getGlyphCount() - 1) >= getVisibleEnd();
    // In mixed directions the trailing space can lie inside the line, where it counts as visible
    // width.
    if (!isFirstTrailing && !isLastTrailing) {
        setTrailingWidth(0);
        visibleWidth_ = fullWidth_;
        flags.showsTrailingSpace = true;
    }
    // If both ends are trailing, as in a line of spaces only, the direction decides.
    return isFirstTrailing && (!isLastTrailing || flags.isRightToLeft);
}

// Whether the spaces of a justified line take the free width.
bool xqTextDispLine::isSpread() const
{
    // The count is also what spreadSpaces divides by, so 0 must end here.
    if (params_.spaceCount == 0 || flags.isJustifiedByShaping)
        return false;
    if (params_.alignment == Align::justifyAll)
        return true;
    return metrics_.isFixedHeight() ? flags.paragraphEnd == xqTextParagraphEnd::none
                                    : flags.paragraphEnd < xqTextParagraphEnd::lineFeed;
}

void xqTextDispLine::spreadSpaces(float free)
{
    keepUnplacedGlyphs();
    // Only spaces behind the last visible filler are widened: with a filler at 6, counting starts
    // at 7.
    std::size_t start = 0;
    for (const auto& object : ownContent_.objects)
        if (object.start < getVisibleEnd() && getFillerAt(object.start))
            start = object.start + 1;
    // Those that wrapping has counted, or the line would fall short.
    const auto isWhiteSpace = [&](std::size_t index) {
        return index >= start
            && (isSpace(index) || LineBreakClassOf(getClassWord(index)) == xqLineBreakClass::GL);
    };
    const float extra = free / static_cast<float>(params_.spaceCount);
    float shift = 0;
    bool followsSpace = false;
    for (std::size_t g = 0; g < getGlyphCount(); ++g) {
        xqTextDispGlyph& glyph = ownContent_.glyphs[g];
        const xqGfxIndexSet chars = getCluster(getClusterOfGlyph(g)).chars;
        glyph.followsWidenedSpace = followsSpace;
        // A space that shares its cluster with other characters keeps its width.
        followsSpace
            = chars.size() == 1 && chars.first() < getVisibleEnd() && isWhiteSpace(chars.first());
        glyph.x0 += shift;
        // The shift grows before it is added, so the space itself gets wider and the glyphs after
        // it move. With 20 free and four spaces, a space from 10 to 13 reaches to 18 and the next
        // glyph moves by 5.
        glyph.x1 += shift += followsSpace ? extra : 0;
        if (getPlacement(g))
            ensurePlacement(g);
    }
}

void xqTextDispLine::placeInCells(std::size_t cells, float available)
{
    keepUnplacedGlyphs();
    const auto groupOf
        = [&](std::size_t glyph) { return getPlacement(glyph) ? getPlacement(glyph)->groupId : 0; };
    const auto isMark = [&](std::size_t glyph) { return isCombining(getFirstCharOfGlyph(glyph)); };
    // Right to left, marks come before their letter.
    const auto sharesCell = [&](std::size_t glyph) {
        if (groupOf(glyph) != 0 && groupOf(glyph) == groupOf(glyph - 1))
            return true;
        return getGlyph(glyph).isRightToLeft
            ? getGlyph(glyph - 1).isRightToLeft && isMark(glyph - 1)
            : isMark(glyph);
    };
    std::vector<std::size_t> starts;
    for (std::size_t glyph = 0; glyph < getGlyphCount(); ++glyph) {
        // The first glyph is tested apart, since sharesCell looks at the glyph before.
        if (glyph == 0 || !sharesCell(glyph))
            starts.push_back(glyph);
    }

    // Ten cells and four groups leave 6 to skip: none at the left, 3 when centred, all 6
    // otherwise. The minimum keeps the difference from wrapping round when there are more groups
    // than cells.
    std::size_t skip = cells - std::min(cells, starts.size());
    if (params_.alignment == Align::left || params_.alignment == Align::combLeft)
        skip = 0;
    else if (params_.alignment == Align::center || params_.alignment == Align::combCenter)
        skip /= 2;
    const float cell = available / static_cast<float>(cells);
    const auto centreOf
        = [&](std::size_t index) { return static_cast<float>(index) * cell + cell / 2; };
    if (starts.empty())
        left_ = centreOf(params_.alignment == Align::combRight ? skip - 1 : skip);

    // The end of the last group, so that each group finds its end at the next start.
    starts.push_back(getGlyphCount());
    for (std::size_t group = 0; group + 1 < starts.size(); ++group) {
        const std::size_t first = starts[group], end = starts[group + 1];
        const TpxBox ink = getGlyphBounds(getGlyph(first).isRightToLeft ? end - 1 : first, false);
        // The ink is centred in the cell, not the advance: with a centre at 10 and ink from 1 to
        // 7, the origin goes to 6. Right to left the letter is the last glyph of its group, and
        // its ink is the one that counts.
        const float edge = centreOf(skip + group) - (ink.x0 + ink.x1) / 2;
        if (group == 0)
            left_ = edge;
        const float shift
            = edge - left_ - getGlyphOriginX(getGlyph(first).isRightToLeft ? end - 1 : first);
        // All glyphs of a group move by the same shift, so marks keep their place on the letter.
        for (std::size_t glyph = first; glyph < end; ++glyph) {
            const float origin = getGlyphOriginX(glyph);
            xqTextDispGlyphPlacement& placement = ensurePlacement(glyph);
            placement.naturalWidth = placement.adjustedWidth;
            placement.xOffset = origin + shift - getGlyph(glyph).x0;
            ownContent_.glyphs[glyph].isInCombCell = true;
        }
    }
    right_ = rightWithTrailing_ = available;
}

void xqTextDispLine::alignOnRadix(float available)
{
    if (!extras_ || getGlyphCount() == 0)
        return;
    // The radix is aligned by its origin. Without one, the end of the last digit takes its place,
    // as if a radix followed.
    float anchor = 0;
    if (extras_->radixIndex != noLineIndex)
        anchor = getGlyphOriginX(getFirstGlyphOfChar(extras_->radixIndex));
    else if (extras_->lastDigitIndex != noLineIndex)
        anchor = getGlyphEndX(getFirstGlyphOfChar(extras_->lastDigitIndex));
    else
        return;
    const float target
        = available - GetLengthInPoints(paragraphAttr_.get(), xqTextAttr::RadixOffset);
    // With a target of 170, a left of 120 and an anchor at 40, the line moves by 10. Glyphs are
    // counted from the left edge and need no change.
    const float shift = target - (left_ + anchor);
    left_ += shift;
    right_ += shift;
    rightWithTrailing_ += shift;
}

void xqTextDispLine::attachObjects() const
{
    for (const auto& object : ownContent_.objects) {
        if (getGlyphCount() == 0)
            return;
        const std::size_t glyph = getFirstGlyphOfChar(object.start);
        // The glyph's own vertical offset moves its object along with it.
        const xqMeasurement baseline
            = getBaseline(true) + PointsToMeasurement(getGlyphOffsetY(glyph));
        object->attachToLine(*this,
            {PointsToMeasurement(getGlyphOriginX(glyph)),
                getObjectTop(object->getObject(), baseline)});
    }
}

/*
 * Edits the glyphs of a line in place: replaces, multiplies and joins them, moves them by amounts
 * or anchors, and shifts them along the line. What was done to a glyph is noted in its substState,
 * which later positioning calls read again. Changed advances pile up in pendingAdvance until
 * settleAdvances turns them into offsets, so that call has to follow the positioning of a run.
 * Multiplying and joining go through openGap and removeRange, which carry the edit point along.
 */
#include "forms/engine/shaping/fenlix/strikes.h"

namespace shaping {

void StrikeBuffer::clearXY(int start, int count)
{
    for (int i = start; i < start + count; ++i)
        at(i).x = at(i).y = 0;
}

void StrikeBuffer::clearOffsets(int start, int count)
{
    for (int i = start; i < start + count; ++i)
        at(i).xOffset = at(i).yOffset = 0;
}

// adjustPosition and attach choose between attached and positioned by the state they find, so one
// left from an earlier request would change their choice.
void StrikeBuffer::clearSubstState(int start, int count)
{
    for (int i = start; i < start + count; ++i)
        at(i).substState = SubstState::untouched;
}

void StrikeBuffer::substitute(int index, GlyphID glyph)
{
    at(index).glyph = glyph;
    at(index).substState = SubstState::substituted;
}

Result StrikeBuffer::multiply(int index, std::span<const GlyphID> glyphs)
{
    if (glyphs.empty() || index < 0 || index >= getCount())
        return Result::badIndex;
    const int count = static_cast<int>(glyphs.size());
    // A copy, not a reference, since opening the gap may move the records.
    FenlixStrike source = at(index);
    source.substState = SubstState::multiplied;
    source.glyphClass = TpxGlyphClassValue::component;
    openGap(index + 1, count - 1);
    for (int k = 0; k < count; ++k) {
        FenlixStrike& strike = at(index + k) = source;
        strike.glyph = glyphs[k];
        // A break is allowed only behind the last glyph. If one with breakAfter becomes three, the
        // first loses that flag but keeps its others, the second has none and the third has
        // breakAfter alone.
        if (k > 0) {
            strike.glyphProps = GlyphProps::unstretchable;
            strike.charFlags &= breakAfter;
        }
        if (k < count - 1)
            strike.charFlags &= ~breakAfter;
    }
    return Result::success;
}

// Turns the first component into the ligature and leaves the others for the caller to remove,
// because their classes and flags are still read here. positionOf maps 0 to count - 1 to indices
// in the buffer.
template <class PositionOf>
int StrikeBuffer::makeLigature(GlyphID glyph, int count, PositionOf positionOf)
{
    FenlixStrike& ligature = at(positionOf(0));
    const FenlixStrike& last = at(positionOf(count - 1));
    ligature.glyph = glyph;
    ligature.substState = SubstState::ligated;
    ligature.endStyle = last.endStyle;
    ligature.charFlags = (last.charFlags & breakAfter) | (ligature.charFlags & ~breakAfter);

    // Counts back from the end over marks and invisible glyphs, but never reaches the first
    // component: letter, letter, mark gives 1.
    int marks = 0;
    for (; marks < count - 1; ++marks) {
        const FenlixStrike& component = at(positionOf(count - 1 - marks));
        if (component.glyphClass != TpxGlyphClassValue::mark
            && !(component.glyphFlags & invisibleGlyph))
            break;
    }
    // Marks alone stay a mark, and the result is then count itself, which no other case can give:
    // two marks return 2.
    if (ligature.glyphClass == TpxGlyphClassValue::mark && marks + 1 == count)
        return count;
    ligature.glyphClass = TpxGlyphClassValue::ligature;
    return marks;
}

std::optional<int> StrikeBuffer::ligate(int start, GlyphID glyph, int count)
{
    // Subtracting start, instead of adding it to count, keeps a huge count from overflowing.
    if (start < 0 || count < 1 || count > getCount() - start)
        return std::nullopt;
    const int marks = makeLigature(glyph, count, [&](int k) { return start + k; });
    if (marks == count) {
        for (int k = 1; k < count; ++k)
            at(start).markFlags &= at(start + k).markFlags;
    }
    removeRange(start + 1, count - 1);
    return marks;
}

std::optional<int> StrikeBuffer::ligateIndexed(
    int base, std::span<const int> positions, GlyphID glyph)
{
    // Only the outer positions are checked, so they must be in ascending order.
    if (positions.empty() || base + positions.front() < 0 || base + positions.back() >= getCount())
        return std::nullopt;
    const int count = static_cast<int>(positions.size());
    const int marks = makeLigature(glyph, count, [&](int k) { return base + positions[k]; });
    // From the last to the first, so that the indices still to be removed stay valid. With base 2
    // and positions 0, 2, 3 it removes 5, then 4.
    for (int k = count - 1; k > 0; --k)
        removeRange(base + positions[k], 1);
    return marks;
}

void StrikeBuffer::adjustPosition(
    int index, bool rightToLeft, bool fromBase, Offset placement, float advance)
{
    if (placement.x == 0 && placement.y == 0 && advance == 0)
        return;
    FenlixStrike& strike = at(index);
    strike.pendingAdvance += advance;
    strike.xOffset += rightToLeft ? advance - placement.x : placement.x;
    // Placement has y upwards while offsets count downwards, hence the minus.
    strike.yOffset -= placement.y;
    // However often a mark is adjusted, only an anchor makes its offset count from its base.
    strike.substState = fromBase && strike.substState != SubstState::positioned
        ? SubstState::attached
        : SubstState::positioned;
}

void StrikeBuffer::attach(
    int base, bool chained, int index, bool relative, bool apply, Offset baseAnchor, Offset anchor)
{
    // No language has more marks on a letter, and a text could have millions there.
    constexpr int mostMarks = 1000;
    if (index - base > mostMarks)
        return;
    FenlixStrike& strike = at(index);
    if (relative) {
        if (!apply)
            return;
        strike.xOffset -= anchor.x - baseAnchor.x;
        strike.yOffset -= anchor.y - baseAnchor.y;
        strike.substState = SubstState::positioned;
        return;
    }
    const FenlixStrike& target = at(base);
    strike.xOffset = baseAnchor.x - anchor.x + target.xOffset;
    // Settling will add these again.
    for (int between = base; between < index; ++between)
        strike.xOffset -= at(between).pendingAdvance;
    strike.yOffset = target.yOffset - (baseAnchor.y - anchor.y);
    strike.substState = chained && target.substState != SubstState::positioned
        ? SubstState::attached
        : SubstState::positioned;
}

// A glyph moves by the pending advances before it in the range, not by its own: 0.1, 0, 0.2 move
// three glyphs by 0, 0.1, 0.1. Since the amounts are cleared, a second call adds nothing.
void StrikeBuffer::settleAdvances(int start, int count)
{
    float sum = 0;
    for (int i = start; i < start + count; ++i) {
        FenlixStrike& strike = at(i);
        strike.xOffset += sum;
        sum += strike.pendingAdvance;
        strike.pendingAdvance = 0;
    }
}

void StrikeBuffer::openGap(int index, int count)
{
    insert(index, count, {});
    editPoint_ += count;
}

void StrikeBuffer::removeRange(int index, int count)
{
    remove(index, count);
    editPoint_ -= count;
}

FenlixStrike& StrikeBuffer::insertAtEditPoint(int segment)
{
    openGap(editPoint_, 1);
    // openGap has already moved the edit point past the new glyph, so repeated calls write in
    // reading order of the buffer.
    FenlixStrike& strike = at(editPoint_ - 1);
    strike.segment = segment;
    return strike;
}

// Hands the adjustment to the glyph before, which grows by it and is drawn that much further on.
// The sum of both stays the same, so later glyphs and the width need no change.
void StrikeBuffer::moveAdvanceAdjust(int index)
{
    if (index <= 0)
        return;
    const float distance = at(index).advanceAdjust;
    at(index - 1).advanceAdjust += distance;
    at(index - 1).xOffset += distance;
    at(index).x += distance;
    at(index).advanceAdjust = 0;
}

void StrikeBuffer::shiftX(int from, float distance)
{
    if (distance == 0)
        return;
    for (int i = from; i < getCount(); ++i)
        at(i).x += distance;
    width += distance;
}

void StrikeBuffer::shiftXLogical(int from, float distance)
{
    if (distance == 0)
        return;
    for (int i = from; i < getCount(); ++i)
        at(i).xLogical += distance;
    xLogicalEnd += distance;
}

void StrikeBuffer::shiftXBoth(int from, float distance)
{
    shiftX(from, distance);
    shiftXLogical(from, distance);
}

// The two tails may differ in length, but from must be a valid position in both buffers.
void StrikeBuffer::restoreStrikes(const StrikeBuffer& saved, int from)
{
    replaceRange(saved, from, saved.getCount() - from, from, getCount() - from);
}

}

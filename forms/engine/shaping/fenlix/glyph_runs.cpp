/*
 * Cuts the strikes into runs that agree in font, size, level and segment, and puts those runs into
 * visual order. nextGlyphRun and prevGlyphRun move the shared glyphCursor_ in opposite directions
 * and can mirror right-to-left runs on the way. buildSpans resets the cursor, collects all runs,
 * and then moves whole runs by their levels. Reversals and moves are written to editLog in the
 * order they happen, so that glyphs can still be traced to characters.
 */
#include "forms/engine/shaping/fenlix/engine.h"

namespace shaping {

namespace {

// Numbers in a row that can be changed and summed in logarithmic time: a Fenwick tree.
class PrefixSums {
public:
    explicit PrefixSums(std::size_t count)
        : sums_(count)
    {
    }
    void add(std::size_t index, int amount)
    {
        // Visits the sums that cover the index: in a row of four, index 0 changes 0, 1 and 3.
        for (; index < sums_.size(); index |= index + 1)
            sums_[index] += amount;
    }
    int sumBefore(std::size_t index) const
    {
        // Leaves out the element at index itself. For 3 it adds sums_[2], which holds element 2,
        // and sums_[1], which holds elements 0 and 1.
        int sum = 0;
        for (; index > 0; index &= index - 1)
            sum += sums_[index - 1];
        return sum;
    }

private:
    std::vector<int> sums_;
};

}

bool FenlixImpl::needsBreak(Stage at, Style first, Style second)
{
    // The first demand for a break settles it, and the extensions after it are not asked.
    return client().needsBreak(at, first, second)
        || std::ranges::any_of(activeExtensions, [&](const ActiveExtension& active) {
               BreakMessage message{.engine = this, .stage = at, .first = first, .second = second};
               active.extension->send(message);
               return message.mustBreak != 0;
           });
}

inline bool FenlixImpl::continuesRun(
    const FenlixGlyphRun& glyphRun, const FenlixStrike& strike, unsigned flags)
{
    // Compares with the strike that opened the run, not with the neighbour. Styles come last, so
    // clients and extensions are asked only when nothing else separates the two.
    const RunInfo& a = glyphRun.runInfo;
    const RunInfo& b = strike.runInfo;
    return strike.segment == glyphRun.segment && a.sizeScale == b.sizeScale && a.level == b.level
        && a.fontChoice == b.fontChoice
        && (!(flags & splitAtScripts) || (a.script == b.script && a.language == b.language))
        && (a.style == b.style || !needsBreak(stage, b.style, a.style));
}

std::optional<FenlixGlyphRun> FenlixImpl::nextGlyphRun(unsigned flags)
{
    const int count = strikes.getCount();
    if (glyphCursor_ >= count)
        return std::nullopt;
    const FenlixStrike& start = strikes.at(glyphCursor_);
    FenlixGlyphRun glyphRun{glyphCursor_, 0, start.runInfo, start.segment};
    const FenlixStrike* lastBase = nullptr;
    int next = glyphCursor_;
    for (; next < count; ++next) {
        const FenlixStrike& strike = strikes.at(next);
        // The tab stays outside the run, and moving the cursor to the end makes the next call
        // return nothing. If the tab comes first, the run has a count of 0.
        if (flags & stopAtTab && strike.endsTabSegment()) {
            glyphCursor_ = count;
            break;
        }
        if (next > glyphRun.first && !continuesRun(glyphRun, strike, flags))
            break;
        // Marks are passed over here, so a change of style on a mark does not part it from its
        // base.
        if (!(flags & splitAtStyles) || strike.isMark())
            continue;
        if (lastBase && strike.segment == noSegment
            && !(client().isSameStyleForFont(lastBase->endStyle, strike.endStyle)
                && client().canMergeStyles(lastBase->endStyle, strike.endStyle)))
            break;
        lastBase = &strike;
    }
    glyphCursor_ = std::max(glyphCursor_, next);
    glyphRun.count = next - glyphRun.first;
    if (flags & reverseRightToLeft && glyphRun.runInfo.isRightToLeft())
        reverseRun(glyphRun.first, glyphRun.count);
    return glyphRun;
}

std::optional<FenlixGlyphRun> FenlixImpl::prevGlyphRun(unsigned flags)
{
    if (glyphCursor_ < 1)
        return std::nullopt;
    const FenlixStrike& last = strikes.at(glyphCursor_ - 1);
    FenlixGlyphRun glyphRun{0, 0, last.runInfo, last.segment};
    int first = glyphCursor_ - 1;
    // Of the splitting flags only splitAtScripts has an effect in this direction.
    while (first > 0 && continuesRun(glyphRun, strikes.at(first - 1), flags))
        --first;
    glyphRun.first = first;
    glyphRun.count = std::exchange(glyphCursor_, first) - first;
    if (flags & reverseRightToLeft && glyphRun.runInfo.isRightToLeft())
        reverseRun(first, glyphRun.count);
    return glyphRun;
}

void FenlixImpl::reverseRun(int first, int count)
{
    const float start = strikes.xAt(first);
    const float end = strikes.xAt(first + count);
    // Mirrors positions within the run: widths 10, 20 and 30 from 0 give x of 50, 30 and 0. It has
    // to go forwards, because each step reads the next strike's x before that is changed.
    for (int i = first; i < first + count; ++i) {
        FenlixStrike& strike = strikes.at(i);
        strike.x = start + (end - strikes.xAt(i + 1));
        if (strike.isInsertedKashida())
            strike.advanceAdjust = strike.kashidaAdvance;
    }
    strikes.reverse(first, first + count);
    editLog.RecordReversal(count, first);
}

void FenlixImpl::applyGlyphOffsets()
{
    std::optional<Style> style;
    Offset offset;
    for (int i = 0; i < strikes.getCount(); ++i) {
        FenlixStrike& strike = strikes.at(i);
        // Other strikes keep the offset of the last one that passed this test. The values are
        // thousandths of the font size: 50 at size 20 shifts by 1.
        if (strike.glyphProps == GlyphProps::none && style != strike.runInfo.style) {
            style = strike.runInfo.style;
            const PointSize size = getFontForChoice(0, *style).size;
            const auto thousandths = [&](Tag key) {
                return queryClientAttribute<float>("WRS "_tag, key, *style).value_or(0) / 1000;
            };
            offset = {thousandths("sgdx"_tag) * size.x, thousandths("sgdy"_tag) * size.y};
        }
        strike.xOffset += offset.x;
        strike.yOffset -= offset.y;
    }
}

void FenlixImpl::buildSpans(bool reorder)
{
    results_ = {};
    spans_.clear();
    if (reorder)
        applyGlyphOffsets();
    resetGlyphCursor();
    std::vector<std::uint8_t> levels;
    while (const auto glyphRun = nextGlyphRun(reorder ? unsigned{reverseRightToLeft} : 0)) {
        spans_.push_back(*glyphRun);
        levels.push_back(glyphRun->runInfo.level);
    }
    const std::vector<int> order = VisualOrderFromLevels(levels);
    if (reorder && !std::ranges::is_sorted(order)) {
        // Strikes and spans are overwritten while runs are still being read, so both are read from
        // copies.
        const StrikeBuffer logical = strikes;
        const std::vector<FenlixGlyphRun> waiting = spans_;
        PrefixSums placed(waiting.size());
        int position = 0;
        double pen = logical.xAt(0);
        for (std::size_t k = 0; k < order.size(); ++k) {
            // With runs of 2, 3 and 4 strikes in the order 2, 1, 0, the last run moves from 5 to
            // 0. The middle one is then at 4 + 2 = 6 and moves to 4, and the first is already in
            // place at 7.
            const FenlixGlyphRun& glyphRun = waiting[order[k]];
            // Runs that are still waiting keep their order, behind the ones that are placed.
            const int now = position + glyphRun.first - placed.sumBefore(order[k]);
            if (now != position)
                editLog.RecordMove(now, position, glyphRun.count);
            spans_[k] = glyphRun;
            spans_[k].first = position;
            // Shifts the run as a whole to the pen, keeping the distances inside it.
            const double start = logical.xAt(glyphRun.first);
            for (int i = glyphRun.first; i < glyphRun.end(); ++i) {
                FenlixStrike& strike = strikes.at(position++) = logical.at(i);
                strike.x = static_cast<float>(strike.x - start + pen);
            }
            pen += logical.xAt(glyphRun.end()) - start;
            placed.add(order[k], glyphRun.count);
        }
    }
    syncChars();
}

}

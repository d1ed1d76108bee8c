/*
 * Carries sets of ranges through the edit log one record at a time, forwards from characters to
 * glyphs or backwards from glyphs to characters. For most kinds of record a helper cuts the ranges
 * at the edges of the edited stretch, so that each piece can be moved, mirrored or scaled as a
 * whole. Normalization then joins the pieces before the next record. Finding the characters behind
 * a replacement builds on the backward mapping, while the search for a caret stop asks the log
 * about single positions.
 */
#include "forms/engine/shaping/fenlix/log/log_ranges.h"

#include <algorithm>

namespace shaping {

namespace {

// Sorts the ranges and compacts them in place: {0,0}-{2,0} and {2,0}-{5,0} become {0,0}-{5,0}. The
// helpers leave pieces unsorted, touching or empty and rely on this to tidy up.
void NormalizeRanges(RangeList& ranges)
{
    std::ranges::stable_sort(ranges, {}, &LogRange::start);
    std::size_t kept = 0;
    // The count of kept ranges never passes the element being read, so writing to the same vector
    // overwrites no range that is still to come.
    for (const LogRange& range : ranges) {
        // Inverted ranges go as well as empty ones. Scaling to nothing and clipping to a component
        // both produce them.
        if (range.end <= range.start)
            continue;
        if (kept > 0 && range.start <= ranges[kept - 1].end)
            ranges[kept - 1].end = std::max(ranges[kept - 1].end, range.end);
        else
            ranges[kept++] = range;
    }
    ranges.resize(kept);
    for (LogRange& range : ranges) {
        if (range.start.index < 0)
            range.start = {0, 0};
    }
}

void SplitRangesAt(RangeList& ranges, int index)
{
    const LogPosition point{index, 0};
    // The count is taken before the loop because the vector grows in it. The new pieces begin at
    // the point itself and need no second look.
    for (std::size_t i = 0, count = ranges.size(); i < count; ++i) {
        if (ranges[i].start < point && point < ranges[i].end) {
            ranges.push_back({point, ranges[i].end});
            ranges[i].end = point;
        }
    }
}

bool liesInside(const LogRange& range, int first, int end)
{
    return range.start >= LogPosition{first, 0} && range.end <= LogPosition{end, 0};
}

void shift(LogRange& range, int distance)
{
    range.start.index += distance;
    range.end.index += distance;
}

// With both bounds named by elements that the range covers.
LogRange tightened(LogRange range)
{
    // A start of {2,100} becomes {3,0} and an end of {5,0} becomes {4,100}. Otherwise the log
    // would map an element that the range does not cover.
    if (range.start.percentage == 100)
        range.start = {range.start.index + 1, 0};
    if (range.end.percentage == 0)
        range.end = {range.end.index - 1, 100};
    return range;
}

// Ranges behind the stretch move by the difference of the counts and those in it are scaled. With
// 2 elements at index 2 becoming 3, a bound of {3,0} lies 100 hundredths in, gets 100 * 3 / 2 =
// 150 and ends as {3,50}.
void ScaleRanges(RangeList& ranges, int index, int oldCount, int newCount)
{
    SplitRangesAt(ranges, index);
    SplitRangesAt(ranges, index + oldCount);
    for (LogRange& range : ranges) {
        // With an old count of 0 both branches test against the same point, so whatever reaches
        // the second one fails there too and nothing is divided by zero.
        if (range.start >= LogPosition{index + oldCount, 0}) {
            shift(range, newCount - oldCount);
        } else if (range.start >= LogPosition{index, 0}) {
            for (LogPosition* bound : {&range.start, &range.end}) {
                const auto inside
                    = (bound->hundredths() - index * std::int64_t{100}) * newCount / oldCount;
                // The end of the last element stays an end: {3,100} becomes {4,100} in the example
                // of 2 to 3, where the division would give {5,0}.
                if (bound->percentage == 100 && bound->index == index + oldCount - 1)
                    bound->index += newCount - oldCount;
                else
                    *bound
                        = {index + static_cast<int>(inside / 100), static_cast<int>(inside % 100)};
            }
        }
    }
}

void ReverseRanges(RangeList& ranges, int first, int count)
{
    SplitRangesAt(ranges, first);
    SplitRangesAt(ranges, first + count);
    // Start and end change places as well. With first 2 and count 3, {2,0}-{3,0} turns into
    // {3,100}-{4,100}, which covers the last element of the stretch.
    const auto mirrored = [&](LogPosition bound) {
        return LogPosition{2 * first + count - 1 - bound.index, 100 - bound.percentage};
    };
    for (LogRange& range : ranges) {
        if (liesInside(range, first, first + count))
            range = {mirrored(range.end), mirrored(range.start)};
    }
}

void MoveRanges(RangeList& ranges, int from, int count, int to)
{
    SplitRangesAt(ranges, from);
    SplitRangesAt(ranges, from + count);
    // The third cut is at the far edge of the elements that make way. Moving 2 elements from 1 to
    // 4 displaces 3 to 5 by -2, so the cut is at 6.
    SplitRangesAt(ranges, to > from ? to + count : to);
    for (LogRange& range : ranges) {
        if (liesInside(range, from, from + count))
            shift(range, to - from);
        else if (liesInside(range, from + count, to + count))
            shift(range, -count);
        else if (liesInside(range, to, from))
            shift(range, count);
    }
}

void MergeRanges(RangeList& ranges, int removed)
{
    ScaleRanges(ranges, removed, 1, 0);
}

void UnmergeRanges(RangeList& ranges, int removed, int shownBy, int percentage)
{
    // The target is counted with the removed element in place, so it is one lower while that
    // element is still gone.
    const LogPosition point{shownBy - 1, percentage};
    // This has to be asked before the scaling opens the gap, which shifts the ranges behind it and
    // leaves the new element uncovered.
    const bool isCovered = std::ranges::any_of(
        ranges, [&](const LogRange& range) { return range.start <= point && point < range.end; });
    ScaleRanges(ranges, removed, 0, 1);
    if (isCovered)
        ranges.push_back({{removed, 0}, {removed, 100}});
}

void LigateRanges(RangeList& ranges, const EditLog& log, const EditRecord& ligature)
{
    // Components need not be neighbours, so a cut on both sides of each keeps them apart from the
    // elements that stay between them.
    for (const int component : log.componentsOf(ligature)) {
        SplitRangesAt(ranges, component);
        SplitRangesAt(ranges, component + 1);
    }
    for (LogRange& range : ranges) {
        range = tightened(range);
        for (LogPosition* bound : {&range.start, &range.end}) {
            GlyphPosition position{*bound};
            log.mapForward(ligature, position);
            *bound = position;
        }
    }
}

void UnligateRanges(RangeList& ranges, const EditLog& log, const EditRecord& ligature)
{
    const auto components = log.componentsOf(ligature);
    // Up to the last component the elements shift by different amounts. With components 2 and 4,
    // glyph 3 was 3 before but glyph 4 was 5, and one range over both would take in component 4.
    for (int index = ligature.index; index <= components.back(); ++index)
        SplitRangesAt(ranges, index);
    RangeList pieces;
    for (const LogRange& glyphs : ranges) {
        LogRange range = tightened(glyphs);
        // Must be read before the start is mapped back, as its index then counts in the older
        // version.
        const bool isOnLigature = range.start.index == ligature.index;
        log.mapBackward(ligature, range.start);
        log.mapBackward(ligature, range.end);
        if (!isOnLigature) {
            pieces.push_back(range);
            continue;
        }
        // The mapped range can span elements between the components, so it is clipped to each
        // component in turn. Where the two do not meet, the clip is empty or inverted and is
        // dropped later.
        for (const int component : components) {
            pieces.push_back({std::max(range.start, LogPosition{component, 0}),
                std::min(range.end, LogPosition{component, 100})});
        }
    }
    ranges = std::move(pieces);
}

}

void MapCharRangesToGlyphs(const EditLog& log, RangeList& ranges, int from)
{
    NormalizeRanges(ranges);
    for (const EditRecord& record : log.records(from)) {
        switch (record.kind) {
        case EditKind::single:
            continue;
        case EditKind::ligature:
            LigateRanges(ranges, log, record);
            break;
        case EditKind::reversal:
            ReverseRanges(ranges, record.index, record.oldCount);
            break;
        case EditKind::move:
            MoveRanges(ranges, record.index, record.oldCount, record.target);
            break;
        case EditKind::merge:
            MergeRanges(ranges, record.index);
            break;
        default:
            ScaleRanges(ranges, record.index, record.oldCount, record.newCount);
        }
        NormalizeRanges(ranges);
    }
}

void MapGlyphRangesToChars(const EditLog& log, RangeList& ranges, int from, int to)
{
    NormalizeRanges(ranges);
    // Undoes the records from the newest to the oldest, with `to` as the version that the ranges
    // currently count in.
    for (; to > from; --to) {
        const EditRecord& record = log.records()[to - 1];
        switch (record.kind) {
        case EditKind::single:
            continue;
        case EditKind::ligature:
            UnligateRanges(ranges, log, record);
            break;
        case EditKind::reversal:
            ReverseRanges(ranges, record.index, record.oldCount);
            break;
        case EditKind::move:
            // A move is undone by the opposite move, hence the exchanged arguments. A reversal is
            // its own inverse.
            MoveRanges(ranges, record.target, record.oldCount, record.index);
            break;
        case EditKind::merge:
            UnmergeRanges(ranges, record.index, record.target, record.percentage);
            break;
        default:
            ScaleRanges(ranges, record.index, record.newCount, record.oldCount);
        }
        NormalizeRanges(ranges);
    }
}

// Follows the character forwards to the first replacement that takes it in, then maps all the
// glyphs replaced there back through the earlier records.
std::optional<LogRange> CharRangeOfReplacement(const EditLog& log, int character)
{
    GlyphPosition position{{character, 0}};
    for (int version = 0; version < log.version(); ++version) {
        const EditRecord& record = log.records()[version];
        const int end = record.index + record.oldCount;
        if (record.kind != EditKind::replacement || position.index < record.index
            || position.index >= end) {
            log.mapForward(record, position);
            continue;
        }
        RangeList ranges{{{record.index, 0}, {end, 0}}};
        MapGlyphRangesToChars(log, ranges, 0, version);
        if (ranges.empty())
            break;
        // Bounds at the far edge of an element are restated as the start of the next, {3,100} as
        // {4,0}.
        for (LogPosition* bound : {&ranges[0].start, &ranges[0].end}) {
            if (bound->percentage == 100)
                *bound = {bound->index + 1, 0};
        }
        return ranges[0];
    }
    return std::nullopt;
}

bool FindCaretStop(const EditLog& log, CaretMove move, LogPosition& character, bool& reversed)
{
    GlyphPosition current = log.MapCharToGlyph(character);
    // Where the direction changes, one place between two characters has two places among the
    // glyphs. If the leading edge runs the wrong way, the trailing edge of the character before is
    // taken instead.
    if (current.reversed != reversed && character.index > 0)
        current = log.MapCharToGlyph({character.index - 1, 100});

    const bool wantsGreatest = move == CaretMove::previous || move == CaretMove::last;
    std::optional<GlyphPosition> best;
    LogPosition bestCharacter;
    for (const int percentage : {0, 100}) {
        for (int index = 0; index < log.charCount; ++index) {
            const GlyphPosition stop = log.MapCharToGlyph({index, percentage});
            if ((move == CaretMove::previous && stop >= current)
                || (move == CaretMove::next && stop <= current))
                continue;
            // For a move to the previous stop the greatest of the smaller ones is the nearest. Of
            // two stops at the same place, the later one wins if it has the direction of the
            // caller.
            if (!best
                || (stop == *best ? stop.reversed == reversed : (stop > *best) == wantsGreatest)) {
                best = stop;
                bestCharacter = {index, percentage};
            }
        }
    }
    if (!best)
        return false;
    character = bestCharacter;
    reversed = best->reversed;
    return true;
}

}

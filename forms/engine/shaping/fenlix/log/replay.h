#pragma once

#include "forms/engine/shaping/fenlix/feature_ranges.h"
#include "forms/engine/shaping/fenlix/log/edit_log.h"
#include "forms/engine/shaping/fenlix/record_buffer.h"

#include <utility>

namespace shaping {

// Does to a row of records what was done to the glyphs. The row starts at the glyph `first`.
template <class Record>
void replayEdit(
    const EditLog& log, const EditRecord& edit, RecordBuffer<Record>& records, int first = 0)
{
    const int index = edit.index - first;
    switch (edit.kind) {
    case EditKind::single:
        return;
    case EditKind::ligature:
        for (int k = edit.oldCount - 1; k > 0; --k)
            records.remove(log.componentsOf(edit)[k] - first, 1);
        return;
    case EditKind::reversal:
        return records.reverse(index, index + edit.oldCount);
    case EditKind::move: {
        const int target = edit.target - first;
        const int start = std::min(index, target);
        const int end = std::max(index, target) + edit.oldCount;
        const int middle = index < target ? index + edit.oldCount : index;
        records.reverse(start, middle);
        records.reverse(middle, end);
        return records.reverse(start, end);
    }
    default:
        const Record source = records.at(index);
        records.remove(index, edit.oldCount);
        records.insert(index, edit.newCount, source);
    }
}

// Moves and merges in one sweep. One by one, those of a line's markers would each shift the line.
template <class Record>
void replayMoves(
    const EditLog& log, std::span<const EditRecord> edits, RecordBuffer<Record>& records, int first)
{
    const Stretches back = Inverted(StretchesOf(log, edits));
    if (back.size() == 1)
        return;
    std::vector<Record> moved;
    for (const Stretch& stretch : std::span(back).subspan(1, back.size() - 2)) {
        for (int index = stretch.start; index < stretch.end; ++index)
            moved.push_back(std::move(records.at(index + stretch.shift - first)));
    }
    int index = back.front().end - first;
    for (Record& record : moved)
        records.at(index++) = std::move(record);
    records.remove(index, back.back().shift);
}

// All edits since that version. `replay` stands in for `replayEdit`, but may not see the moves and
// merges.
template <class Record, class Replay>
void replayEdits(
    const EditLog& log, RecordBuffer<Record>& records, int from, int first, Replay replay)
{
    constexpr std::ptrdiff_t fewMoves = 8;
    const auto edits = log.records(from);
    for (auto edit = edits.begin(); edit != edits.end();) {
        const auto end = std::find_if(edit, edits.end(), [](const EditRecord& other) {
            return other.kind != EditKind::move && other.kind != EditKind::merge;
        });
        if (end - edit > fewMoves)
            replayMoves(log, {std::exchange(edit, end), end}, records, first);
        else
            replay(*edit++);
    }
}

template <class Record>
void replayEdits(const EditLog& log, RecordBuffer<Record>& records, int from)
{
    replayEdits(
        log, records, from, 0, [&](const EditRecord& edit) { replayEdit(log, edit, records); });
}

// The ranges count in the `count` glyphs from `first` on, as they were at that version, and the
// edits since lie among those. Afterwards each holds the glyphs that came out of it alone.
void remapFeatureRanges(
    FeatureRangeList& ranges, const EditLog& log, int from, int first, int count);

}

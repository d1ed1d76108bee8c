#pragma once

#include "forms/engine/shaping/fenlix/feature_ranges.h"
#include "forms/engine/shaping/fenlix/log/edit_log.h"
#include "forms/engine/shaping/fenlix/record_buffer.h"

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

template <class Record>
void replayEdits(const EditLog& log, RecordBuffer<Record>& records, int from)
{
    for (const EditRecord& edit : log.records(from))
        replayEdit(log, edit, records);
}

// The ranges count in the `count` glyphs from `first` on, as they were at that version, and the
// edits since lie among those. Afterwards each holds the glyphs that came out of it alone.
void remapFeatureRanges(
    FeatureRangeList& ranges, const EditLog& log, int from, int first, int count);

}

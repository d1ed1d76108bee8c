/*
 * Describes a series of edits by the stretches of elements that it merely displaces, so that one
 * binary search carries an index across all of them. Each edit gives a short list, and lists are
 * chained in pairs into one. Inverting a list makes it lead from the new indices to the old.
 */
#include "forms/engine/shaping/fenlix/log/stretches.h"

#include "forms/engine/shaping/fenlix/log/edit_log.h"

#include <algorithm>

namespace shaping {

namespace {

// Leaves room in an int for adding shifts.
constexpr int beyond = 1 << 30;

Stretches stretchesOf(const EditLog& log, const EditRecord& edit)
{
    if (edit.kind == EditKind::single)
        return {{-beyond, beyond, 0}};
    if (edit.kind == EditKind::move) {
        // A move swaps two neighbouring blocks. Taking 2 elements from 1 to 4 gives {1,3} a shift
        // of 3 and {3,6} one of -2.
        const int start = std::min(edit.index, edit.target);
        const int end = std::max(edit.index, edit.target) + edit.oldCount;
        const int middle = edit.index < edit.target ? edit.index + edit.oldCount : edit.index;
        return {{-beyond, start, 0}, {start, middle, end - middle}, {middle, end, start - middle},
            {end, beyond, 0}};
    }
    const int end = edit.kind == EditKind::ligature ? log.componentsOf(edit).back() + 1
                                                    : edit.index + edit.oldCount;
    return {{-beyond, edit.index, 0}, {end, beyond, edit.newCount - edit.oldCount}};
}

Stretches::const_iterator firstEndingAfter(const Stretches& stretches, int index)
{
    return std::ranges::upper_bound(stretches, index, {}, &Stretch::end);
}

}

Stretches StretchesOf(const EditLog& log, std::span<const EditRecord> edits)
{
    if (edits.size() == 1)
        return stretchesOf(log, edits[0]);
    const std::size_t half = edits.size() / 2;
    return Chained(StretchesOf(log, edits.first(half)), StretchesOf(log, edits.subspan(half)));
}

Stretches Chained(const Stretches& first, const Stretches& second)
{
    Stretches both;
    both.reserve(first.size() + second.size());
    for (const Stretch& a : first) {
        for (auto b = firstEndingAfter(second, a.start + a.shift);
             b != second.end() && b->start < a.end + a.shift; ++b) {
            // The bounds of the second list are moved back to count as before the first. {0,10}
            // with shift 2 and {5,20} with shift -1 give {3,10} with shift 1.
            const Stretch part{std::max(a.start, b->start - a.shift),
                std::min(a.end, b->end - a.shift), a.shift + b->shift};
            if (!both.empty() && both.back().end == part.start && both.back().shift == part.shift)
                both.back().end = part.end;
            else if (part.start < part.end)
                both.push_back(part);
        }
    }
    return both;
}

Stretches Inverted(Stretches stretches)
{
    for (Stretch& stretch : stretches)
        stretch = {stretch.start + stretch.shift, stretch.end + stretch.shift, -stretch.shift};
    // Blocks that a move has swapped are out of order after their shift, and the search needs them
    // sorted.
    std::ranges::sort(stretches, {}, &Stretch::start);
    return stretches;
}

bool CarryAlong(const Stretches& stretches, int& index)
{
    const auto stretch = firstEndingAfter(stretches, index);
    if (stretch == stretches.end() || index < stretch->start)
        return false;
    index += stretch->shift;
    return true;
}

}

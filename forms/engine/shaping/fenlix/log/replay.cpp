/*
 * Carries the ranges of font features over to the glyphs as they are now. A row with one entry per
 * glyph goes through the edits, so that in the end each glyph knows which old glyphs it came from.
 * The ranges are then rebuilt from the glyphs whose sources lie wholly inside them.
 */
#include "forms/engine/shaping/fenlix/log/replay.h"

#include <climits>

namespace shaping {

namespace {

// The least range that holds some indices.
struct Hull {
    // The initial bounds make an empty hull, so the first one added replaces them.
    int first = INT_MAX;
    int last = INT_MIN;

    void add(Hull other) { *this = {std::min(first, other.first), std::max(last, other.last)}; }
};

// For each glyph of now, those of that version which it came out of.
RecordBuffer<Hull> traceSources(const EditLog& log, int from, int first, int count)
{
    RecordBuffer<Hull> sources;
    for (int index = first; index < first + count; ++index)
        sources.append() = {index, index};
    std::vector<Hull> outputs;
    replayEdits(log, sources, from, first, [&](const EditRecord& edit) {
        const int index = edit.index - first;
        outputs.clear();
        if (edit.kind == EditKind::ligature) {
            for (const int component : log.componentsOf(edit))
                sources.at(index).add(sources.at(component - first));
        } else if (edit.kind == EditKind::replacement) {
            // Old and new glyphs share the same stretch evenly.
            const std::int64_t oldCount = edit.oldCount, newCount = edit.newCount;
            outputs.resize(newCount);
            for (std::int64_t k = 0; k < newCount; ++k) {
                // With 3 old and 2 new glyphs, the first new one gets old 0 and 1 and the second
                // gets old 1 and 2.
                for (auto old = k * oldCount / newCount; old * newCount < (k + 1) * oldCount; ++old)
                    outputs[k].add(sources.at(index + static_cast<int>(old)));
            }
        }
        // The sources had to be read before this, as it removes the old entries and fills the new
        // ones with copies of the first.
        replayEdit(log, edit, sources, first);
        for (int k = 0; k < std::ssize(outputs); ++k)
            sources.at(index + k) = outputs[k];
    });
    return sources;
}

}

void remapFeatureRanges(
    FeatureRangeList& ranges, const EditLog& log, int from, int first, int count)
{
    if (ranges.empty() || log.hasOnlySingles(from))
        return;
    const RecordBuffer<Hull> sources = traceSources(log, from, first, count);
    std::vector<Hull> outputs(count);
    for (int glyph = 0; glyph < sources.getCount(); ++glyph)
        outputs[sources.at(glyph).first - first].add({glyph, glyph});

    FeatureRangeList remapped;
    std::vector<Hull> candidates;
    for (const FeatureRange& range : ranges.clampedTo(first, first + count - 1)) {
        // Not one hull for all: that of a marker lies at the far end of the line.
        candidates.assign(
            outputs.begin() + (range.first - first), outputs.begin() + (range.last - first + 1));
        // Old glyphs that are no glyph's first source have empty hulls, which begin at INT_MAX and
        // so sort to the end, where they cannot push `glyph` past a real hull.
        if (!std::ranges::is_sorted(candidates, {}, &Hull::first))
            std::ranges::sort(candidates, {}, &Hull::first);
        const std::size_t before = remapped.size();
        int glyph = 0;
        for (const Hull hull : candidates) {
            // Going on from the last glyph visited keeps overlapping hulls from adding one twice.
            for (glyph = std::max(glyph, hull.first); glyph <= hull.last; ++glyph) {
                // A hull may also span glyphs from elsewhere, so each is tested. A ligature that
                // is partly from outside the range drops out here.
                const Hull source = sources.at(glyph);
                if (source.first < range.first || source.last > range.last)
                    continue;
                // Comparing with `before` keeps a range from growing onto the one of another
                // feature.
                if (remapped.size() > before && remapped.back().last == first + glyph - 1)
                    ++remapped.back().last;
                else
                    remapped.push_back({range.tag, range.value, first + glyph, first + glyph});
            }
        }
    }
    ranges = std::move(remapped);
}

}

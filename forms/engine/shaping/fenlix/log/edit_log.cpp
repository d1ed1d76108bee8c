#include "forms/engine/shaping/fenlix/log/edit_log.h"

#include <algorithm>
#include <bit>

namespace shaping {

namespace {

constexpr int leastBlock = 64; // of records that get a summary

std::size_t slotOf(int first, int count)
{
    return (first + count / 2) / (leastBlock / 2);
}

// The longest block that starts or ends at a version and holds no more records than that.
int longestBlockAt(int version, int most)
{
    return 1 << std::countr_zero(version | std::bit_floor(static_cast<unsigned>(most)));
}

// `oldCount` elements at `index` became `newCount`, and the position is not before them.
void scale(LogPosition& position, int index, int oldCount, int newCount)
{
    if (position.index >= index + oldCount) {
        position.index += newCount - oldCount;
        return;
    }
    const auto inside = (position.hundredths() - index * std::int64_t{100}) * newCount / oldCount;
    if (inside / 100 < newCount)
        position = {index + static_cast<int>(inside / 100), static_cast<int>(inside % 100)};
    else if (index + newCount > 0)
        position = {index + newCount - 1, 100};
    else
        position = {0, 0};
}

// Which of the equal parts of an element a percentage below 100 lies in, and where. Thirds are
// stored as 33 and 66, and still have to find the second and the third part.
LogPosition partAt(int percentage, int parts)
{
    std::int64_t scaled = std::int64_t{percentage} * parts;
    if (scaled == 99 || scaled == 198)
        scaled += scaled / 99;
    return {static_cast<int>(scaled / 100), static_cast<int>(scaled % 100)};
}

int moved(int index, int from, int to, int count)
{
    if (index >= from && index < from + count)
        return index + to - from;
    if (index >= from + count && index < to + count)
        return index - count;
    return index >= to && index < from ? index + count : index;
}

bool reverse(const EditRecord& record, LogPosition& position)
{
    if (position.index < record.index || position.index >= record.index + record.oldCount)
        return false;
    position = {2 * record.index + record.oldCount - 1 - position.index, 100 - position.percentage};
    return true;
}

// The components that share a ligature's width.
int spacingComponents(const EditRecord& ligature)
{
    return ligature.marks < ligature.oldCount ? ligature.oldCount - ligature.marks
                                              : ligature.oldCount;
}

}

void EditLog::clear(int characters)
{
    records_.clear();
    components_.clear();
    summaries_.clear();
    clusters.clear();
    charCount = characters;
    glyphCount = 0;
}

void EditLog::cutBackTo(int version)
{
    // The summaries of the blocks that hold the first record to go, and those behind it.
    for (int count = leastBlock; count <= std::ssize(records_); count *= 2) {
        for (int first = version / count * count; first + count <= std::ssize(records_);
             first += count) {
            if (const std::size_t slot = slotOf(first, count); slot < summaries_.size())
                summaries_[slot] = {};
        }
    }
    for (; std::ssize(records_) > version; records_.pop_back()) {
        const EditRecord& record = records_.back();
        glyphCount -= record.newCount - record.oldCount;
        if (record.kind == EditKind::ligature)
            components_.resize(record.firstComponent);
    }
}

bool EditLog::hasOnlySingles(int from) const
{
    return std::ranges::all_of(
        records(from), [](const EditRecord& record) { return record.kind == EditKind::single; });
}

void EditLog::add(const EditRecord& record)
{
    records_.push_back(record);
    glyphCount += record.newCount - record.oldCount;
}

void EditLog::RecordSingle(int index)
{
    add({EditKind::single, index, 1, 1});
}

void EditLog::RecordMultiple(int count, int index)
{
    if (count > 0)
        add({EditKind::multiple, index, 1, count});
}

void EditLog::RecordDeletion(int count, int index)
{
    add({EditKind::deletion, index, count, 0});
}

void EditLog::RecordReversal(int count, int first)
{
    add({EditKind::reversal, first, count, count});
}

void EditLog::RecordMove(int from, int to, int count)
{
    add({EditKind::move, from, count, count, to});
}

void EditLog::RecordReplace(int oldCount, int index, int newCount)
{
    add({EditKind::replacement, index, oldCount, newCount});
}

void EditLog::RecordMerge(int percentage, int removed, int shownBy)
{
    add({EditKind::merge, removed, 1, 0, shownBy, percentage});
}

void EditLog::RecordLigatureStart()
{
    ligatureStart_ = static_cast<int>(components_.size());
}

void EditLog::RecordLigatureComponent(int index)
{
    components_.push_back(index);
}

void EditLog::RecordLigatureEnd(int marks)
{
    const int count = static_cast<int>(components_.size()) - ligatureStart_;
    if (count > 0)
        add({EditKind::ligature, components_[ligatureStart_], count, 1, 0, 0, marks,
            ligatureStart_});
}

void EditLog::RecordCluster(int start, int length)
{
    clusters.push_back({start, length});
}

int EditLog::PeakLength(int length, int from) const
{
    int peak = length;
    for (const EditRecord& record : records(from)) {
        length += record.newCount - record.oldCount;
        peak = std::max(peak, length);
    }
    return peak;
}

const Cluster* EditLog::findCluster(int character) const
{
    const auto next = std::ranges::upper_bound(clusters, character, {}, &Cluster::start);
    if (next == clusters.begin())
        return nullptr;
    const Cluster& cluster = next[-1];
    return cluster.length > 1 && character < cluster.start + cluster.length ? &cluster : nullptr;
}

LogPosition EditLog::ClusterPosition(LogPosition character) const
{
    const Cluster* cluster = findCluster(character.index);
    if (!cluster)
        return {character.index, character.percentage > 99 ? 100 : 0};
    if (character.index == cluster->start)
        return {cluster->start, character.percentage * 2 / 3};
    if (character.percentage == 100)
        character = {character.index + 1, 0};
    const int marks = cluster->length - 1;
    const int marksBefore = character.index - cluster->start - 1;
    if (marksBefore == marks)
        return {cluster->start, 100};
    return {
        cluster->start, 33 / marks * character.percentage / 100 + marksBefore * 33 / marks + 66};
}

void EditLog::mapForward(const EditRecord& record, GlyphPosition& glyph) const
{
    LogPosition& position = glyph;
    if (record.kind == EditKind::move)
        position.index = moved(position.index, record.index, record.target, record.oldCount);
    if (position.index < record.index)
        return;
    switch (record.kind) {
    case EditKind::single:
    case EditKind::move:
        return;
    case EditKind::merge:
        if (position.index == record.index)
            position = {record.target - 1, record.percentage};
        else
            --position.index;
        return;
    case EditKind::replacement:
    case EditKind::deletion:
        return scale(position, record.index, record.oldCount, record.newCount);
    case EditKind::reversal:
        glyph.reversed ^= reverse(record, position);
        return;
    case EditKind::multiple:
        if (position.index > record.index || position.percentage == 100) {
            position.index += record.newCount - 1;
        } else {
            position = partAt(position.percentage, record.newCount);
            position.index += record.index;
        }
        return;
    case EditKind::ligature: {
        const auto components = componentsOf(record);
        const int before = static_cast<int>(
            std::ranges::lower_bound(components, position.index) - components.begin());
        if (before < record.oldCount && components[before] == position.index) {
            const int share = (before * 100 + position.percentage) / spacingComponents(record);
            position = {record.index, std::min(share, 100)};
            glyph.component += before;
        } else {
            position.index -= before - 1;
        }
    }
    }
}

void EditLog::mapBackward(const EditRecord& record, LogPosition& position) const
{
    if (record.kind == EditKind::move)
        position.index = moved(position.index, record.target, record.index, record.oldCount);
    if (position.index < record.index)
        return;
    switch (record.kind) {
    case EditKind::single:
    case EditKind::move:
        return;
    case EditKind::merge:
    case EditKind::deletion:
    case EditKind::replacement:
    case EditKind::multiple:
        return scale(position, record.index, record.newCount, record.oldCount);
    case EditKind::reversal:
        reverse(record, position);
        return;
    case EditKind::ligature: {
        const auto components = componentsOf(record);
        if (position.index > record.index) {
            for (const int component : components.subspan(1))
                position.index += component <= position.index;
            return;
        }
        const LogPosition part = partAt(position.percentage, spacingComponents(record));
        if (position.percentage == 100 || part.index >= record.oldCount)
            position = {components.back(), 100};
        else
            position = {components[part.index], part.percentage};
    }
    }
}

const EditLog::Summary& EditLog::summaryOf(int first, int count) const
{
    // For all blocks at once, so that the summaries of the halves stay where they are.
    summaries_.resize(std::max(summaries_.size(), slotOf(version(), 0)));
    Summary& summary = summaries_[slotOf(first, count)];
    if (summary.forward.empty()) {
        const int half = count / 2;
        summary.forward = count == leastBlock
            ? StretchesOf(*this, records(first).first(count))
            : Chained(summaryOf(first, half).forward, summaryOf(first + half, half).forward);
        summary.backward = Inverted(summary.forward);
    }
    return summary;
}

GlyphPosition EditLog::MapCharToGlyph(LogPosition character, int from) const
{
    GlyphPosition position{character};
    for (int count = 0; from < version(); from += count) {
        count = longestBlockAt(from, version() - from);
        while (count >= leastBlock && !CarryAlong(summaryOf(from, count).forward, position.index))
            count /= 2;
        if (count >= leastBlock)
            continue;
        for (const EditRecord& record : records(from).first(count))
            mapForward(record, position);
    }
    return position;
}

LogPosition EditLog::MapGlyphToChar(LogPosition glyph, int downTo) const
{
    for (int end = version(), count = 0; end > downTo; end -= count) {
        count = longestBlockAt(end, end - downTo);
        while (
            count >= leastBlock && !CarryAlong(summaryOf(end - count, count).backward, glyph.index))
            count /= 2;
        if (count >= leastBlock)
            continue;
        for (int next = end; next > end - count; --next)
            mapBackward(records_[next - 1], glyph);
    }
    return glyph;
}

void EditLog::CopyLogExcludingWindow(const EditLog& source, int first, int count)
{
    int offset = 0;
    for (EditRecord record : source.records(version())) {
        const int growth = record.newCount - record.oldCount;
        if (record.kind == EditKind::reversal || record.kind == EditKind::merge)
            continue;
        if (record.kind == EditKind::move) {
            add(record);
            continue;
        }
        const bool isBefore = record.index < first;
        if (!isBefore && record.index < first + count) {
            count += growth;
            offset -= growth;
            continue;
        }
        const int shift = isBefore ? 0 : offset;
        if (isBefore)
            first += growth;
        if (record.kind == EditKind::ligature) {
            RecordLigatureStart();
            for (const int component : source.componentsOf(record))
                RecordLigatureComponent(component + shift);
            RecordLigatureEnd(record.marks);
        } else {
            record.index += shift;
            add(record);
        }
    }
}

}

/*
 * Keeps lists of feature settings over glyph ranges and finds the part of them that lies in a run.
 * Edits work on the list itself, while the index enters long lists into blocks of 32 glyphs, so
 * that a query looks only at ranges near it. The index holds a pointer to the list, so build it
 * again after an edit and keep the list alive.
 */
#include "forms/engine/shaping/fenlix/feature_ranges.h"

#include <algorithm>

namespace shaping {

namespace {

std::size_t blockOf(int glyph)
{
    return std::max(glyph, 0) / 32;
}

}

void FeatureRangeList::add(FeatureRange range)
{
    for (FeatureRange& old : *this) {
        // Ranges that touch are joined too: 0 to 4 and 5 to 9 become 0 to 9. The long long sum
        // keeps an open end at the largest int from overflowing.
        if (old.tag == range.tag && old.value == range.value && range.last + 1LL >= old.first
            && old.last + 1LL >= range.first) {
            old.first = std::min(old.first, range.first);
            old.last = std::max(old.last, range.last);
            return;
        }
    }
    push_back(range);
}

void FeatureRangeList::cut(int first, int last, Tag tag)
{
    // A tail that is split off lies outside the cut, so it is harmless to come upon it.
    for (std::size_t i = 0; i < size();) {
        FeatureRange& range = (*this)[i++];
        if ((tag && range.tag != tag) || range.first > last || range.last < first)
            continue;
        // A copy, since push_back may move the ranges and leave the reference dangling.
        const FeatureRange whole = range;
        if (whole.first < first) {
            range.last = first - 1;
            if (whole.last > last)
                push_back({whole.tag, whole.value, last + 1, whole.last});
        } else if (whole.last > last) {
            range.first = last + 1;
        } else {
            // The last range fills the hole, and stepping back makes the loop look at it too.
            range = back();
            pop_back();
            --i;
        }
    }
}

bool FeatureRangeList::removeTag(Tag tag)
{
    const auto found = std::ranges::find(*this, tag, &FeatureRange::tag);
    if (found == end())
        return false;
    erase(found);
    return true;
}

FeatureRangeList FeatureRangeList::clampedTo(int first, int last) const
{
    FeatureRangeList inside;
    for (FeatureRange range : *this) {
        range.first = std::max(range.first, first);
        range.last = std::min(range.last, last);
        if (range.first <= range.last)
            inside.push_back(range);
    }
    return inside;
}

void FeatureRangeIndex::build(const FeatureRangeList& ranges)
{
    constexpr std::size_t fewRanges = 32;
    ranges_ = &ranges;
    blocks_.clear();
    if (ranges.size() <= fewRanges)
        return;
    // A range may be open-ended, so the last block is that of the last start.
    blocks_.resize(blockOf(std::ranges::max(ranges, {}, &FeatureRange::first).first) + 1);
    for (int i = 0; i < std::ssize(ranges); ++i) {
        // Range 40 to 100 is entered in blocks 1 to 3.
        const std::size_t end = std::min(blockOf(ranges[i].last) + 1, blocks_.size());
        for (std::size_t block = blockOf(ranges[i].first); block < end; ++block)
            blocks_[block].push_back(i);
    }
}

FeatureRangeList FeatureRangeIndex::clampedTo(int first, int last) const
{
    if (blocks_.empty())
        return ranges_->clampedTo(first, last);
    std::vector<int> numbers;
    const std::size_t end = std::min(blockOf(last) + 1, blocks_.size());
    // A query past the last block starts in that block, where the ranges that run on beyond it are
    // listed.
    for (std::size_t block = std::min(blockOf(first), end - 1); block < end; ++block)
        numbers.insert(numbers.end(), blocks_[block].begin(), blocks_[block].end());
    // A range that spans blocks turns up more than once; sorting by number also brings back the
    // list's order.
    std::ranges::sort(numbers);
    numbers.erase(std::unique(numbers.begin(), numbers.end()), numbers.end());
    FeatureRangeList near;
    for (const int number : numbers)
        near.push_back((*ranges_)[number]);
    return near.clampedTo(first, last);
}

}

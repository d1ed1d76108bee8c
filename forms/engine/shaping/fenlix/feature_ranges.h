#pragma once

#include "forms/engine/shaping/types.h"

#include <vector>

namespace shaping {

// Switches a feature on, and takes its first alternate.
inline constexpr int featureOn = -1;

// `last` belongs to the range.
struct FeatureRange {
    Tag tag;
    int value;
    int first;
    int last;

    bool operator==(const FeatureRange&) const = default;
};

class FeatureRangeList : public std::vector<FeatureRange> {
public:
    using vector::vector;

    // Merges it into the first range of its tag and value that it overlaps or touches.
    void add(FeatureRange range);
    // Out of the ranges with the tag; out of all for tag 0. The order of the ranges may change.
    void cut(int first, int last, Tag tag = 0);
    // The first range with the tag. False when there is none.
    bool removeTag(Tag tag);
    // What is left of them between these ends.
    FeatureRangeList clampedTo(int first, int last) const;
};

// A paragraph may have thousands of runs, each with ranges of its own.
class FeatureRangeIndex {
public:
    // The list stays as it is while it is asked.
    void build(const FeatureRangeList& ranges);
    FeatureRangeList clampedTo(int first, int last) const; // as the list's

private:
    const FeatureRangeList* ranges_ = nullptr;
    // For each block of glyphs the numbers of the ranges that meet it. None for a short list.
    std::vector<std::vector<int>> blocks_;
};

}

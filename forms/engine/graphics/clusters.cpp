/*
 * Keeps sets of character and glyph indices, and checks and orders the clusters that pair them. A
 * set is either a run, held as start and count, or a list, and it turns from the first into the
 * second at the first gap. Validation and sorting work on one side of the clusters at a time,
 * chosen by a pointer to member.
 */
#include "forms/engine/graphics/clusters.h"

#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/messages.h"
#include "forms/engine/graphics/graphics_error_ids.h"

#include <algorithm>
#include <cstdint>

// Adding 5, 6, 7 and 4 leaves the run 4 to 7; another 6 lies inside and changes nothing; 10 leaves
// a gap and makes the list 4, 5, 6, 7, 10.
void xqGfxIndexSet::add(std::size_t index)
{
    if (!list_.empty()) {
        list_.push_back(index);
    } else if (count_ == 0) {
        *this = {index, 1};
    } else if (index + 1 == start_) {
        --start_;
        ++count_;
    } else if (index == start_ + count_) {
        ++count_;
    } else if (index < start_ || index > start_ + count_) {
        for (std::size_t i = 0; i < count_; ++i)
            list_.push_back(start_ + i);
        list_.push_back(index);
        // The run is in the list now; with its count left, forEach and size would take it twice.
        count_ = 0;
    }
}

std::size_t xqGfxIndexSet::first() const
{
    return list_.empty() ? start_ : *std::ranges::min_element(list_);
}

// The set must not be empty, or the subtraction would wrap around.
std::size_t xqGfxIndexSet::last() const
{
    return list_.empty() ? start_ + count_ - 1 : *std::ranges::max_element(list_);
}

namespace {

[[noreturn]] void fail(std::uint16_t messageId, std::size_t index)
{
    ThrowEngineMessage(xqMessage::collecting(messageId).addIntParam(index));
}

struct ErrorIds {
    std::uint16_t missing;
    std::uint16_t repeated;
    std::uint16_t outside;
};

void validateSide(const xqGfxClusterList& clusters, xqGfxIndexSet xqGfxCluster::*side,
    std::optional<std::size_t> total, const ErrorIds& errors)
{
    std::vector<bool> seen(total.value_or(0));
    for (const xqGfxCluster& cluster : clusters) {
        (cluster.*side).forEach([&](std::size_t index) {
            // Checked before `seen` may grow, so that with a total its size stays the total.
            if (total && index >= *total)
                fail(errors.outside, index);
            if (index >= seen.size())
                seen.resize(index + 1);
            if (seen[index])
                fail(errors.repeated, index);
            seen[index] = true;
        });
    }
    if (!total)
        return;
    // Only after all clusters were visited can an index count as missing.
    if (const auto missing = std::ranges::find(seen, false); missing != seen.end())
        fail(errors.missing, static_cast<std::size_t>(missing - seen.begin()));
}

}

void xqGfxClusterList::validate(
    std::optional<std::size_t> charTotal, std::optional<std::size_t> glyphTotal) const
{
    validateSide(*this, &xqGfxCluster::chars, charTotal,
        {GraphicsError::charWithoutCluster, GraphicsError::charInSeveralClusters,
            GraphicsError::charOutsideText});
    validateSide(*this, &xqGfxCluster::glyphs, glyphTotal,
        {GraphicsError::glyphWithoutCluster, GraphicsError::glyphInSeveralClusters,
            GraphicsError::glyphOutsideText});
}

void xqGfxClusterList::sortBy(Order order)
{
    const auto side = order == Order::byChars ? &xqGfxCluster::chars : &xqGfxCluster::glyphs;
    const auto key = [&](const xqGfxCluster& cluster) {
        // An empty set has no first index and counts as 0.
        return (cluster.*side).isEmpty() ? 0 : (cluster.*side).first();
    };
    std::ranges::stable_sort(*this, {}, key);
    // Of clusters that start alike, the first stays in front and the others follow from the last.
    for (auto group = begin(); group != end();) {
        const auto next = std::find_if(
            group, end(), [&](const xqGfxCluster& cluster) { return key(cluster) != key(*group); });
        // A group of one leaves an empty range here. Clusters that start at 3, 0, 3, 3 and are
        // numbered 0 to 3 end up as 1, 0, 3, 2.
        std::reverse(group + 1, next);
        group = next;
    }
}

/*
 * Finds the scroll position for a span. findIndex settles which offset it wants, and findOffset
 * looks for a step near that, trying the neighbours of the current one before it bisects. The step
 * found may lie on either side of the offset, so findIndex then moves it by one where the span
 * would be cut off.
 */
#include "forms/engine/text/layout/scroll_to.h"

#include <algorithm>

std::int64_t xqTextScrollTo::findIndex(const xqMeasurement& low, const xqMeasurement& high) const
{
    if (isFixed())
        return 0;
    const std::int64_t current = std::min(getCurrentIndex(), stepCount_);
    const auto [viewStart, viewEnd] = getViewEdges(view_.getView());
    const xqMeasurement viewSize = viewEnd - viewStart;
    if (contentExtent_ < viewSize)
        return 0;

    const xqMeasurement zero;
    const xqMeasurement offset = getOffsetAt(current);
    const xqMeasurement span = high - low;
    xqMeasurement target;
    if (low < offset) {
        target = low;
    } else if (high > offset + viewSize) {
        // A span larger than the view is shown from its start.
        target = span > viewSize ? low : high - viewSize;
    } else if (offset >= zero) {
        // It is in view, and there is nothing to gain from going back.
        if (offset + viewSize <= contentExtent_
            || (current > 0 && getOffsetAt(current - 1) + viewSize < contentExtent_))
            return current;
        target = contentExtent_ - viewSize;
    }
    target = std::max(std::min(target, contentExtent_ - viewSize), zero);

    std::int64_t index = findOffset(target, current);
    const xqMeasurement found = getOffsetAt(index);
    // Take steps at 0, 10, 20, 30 and 40, a view of 10, content of 50 and step 4 as the current
    // one. For a span from 25 to 30 the search ends at step 3, whose offset 30 is past the low
    // end, so step 2 is used.
    if (found > low && index > 0)
        --index;
    if (found + viewSize < high && span < viewSize && index < stepCount_)
        ++index;
    return index;
}

// A position next to the offset; mostly it is no more than a step from the current one.
std::int64_t xqTextScrollTo::findOffset(const xqMeasurement& target, std::int64_t current) const
{
    const xqMeasurement offset = getOffsetAt(current);
    if (target == offset)
        return current;
    if (target < offset && current > 0 && getOffsetAt(current - 1) <= target)
        return current - 1;
    if (target > offset && current < stepCount_ && getOffsetAt(current + 1) >= target)
        return current + 1;

    // Bisecting needs offsets that never fall as the index grows.
    std::int64_t lowest = 0;
    for (std::int64_t highest = stepCount_; lowest < highest;) {
        const std::int64_t middle = lowest + (highest - lowest) / 2;
        const xqMeasurement there = getOffsetAt(middle);
        if (target == there)
            return middle;
        if (target > there)
            lowest = middle + 1;
        else
            highest = middle - 1;
    }
    return lowest;
}

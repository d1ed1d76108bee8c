/*
 * Carries a rectangle from one page to another by way of a common measure: how far right and down
 * a point lies from the corner that is at the upper left on screen. Two opposite corners go
 * through toShown for the source and then fromShown for the destination. Nothing moves the result
 * into the destination's crop box.
 */
#include "forms/fields/pages/annot_placement.h"

#include <algorithm>

namespace {

// Points from the upper left corner of the page as it is shown, and back.

FixedPoint toShown(const ShownPage& page, const FixedPoint& point)
{
    const FixedRect& box = page.cropBox;
    switch (page.rotation) {
    case 90:
        return {point.y - box.bottom, point.x - box.left};
    case 180:
        return {box.right - point.x, point.y - box.bottom};
    case 270:
        return {box.top - point.y, box.right - point.x};
    default:
        return {point.x - box.left, box.top - point.y};
    }
}

FixedPoint fromShown(const ShownPage& page, const FixedPoint& point)
{
    const FixedRect& box = page.cropBox;
    switch (page.rotation) {
    case 90:
        return {point.y + box.left, point.x + box.bottom};
    case 180:
        return {box.right - point.x, point.y + box.bottom};
    case 270:
        return {box.right - point.y, box.top - point.x};
    default:
        return {point.x + box.left, box.top - point.y};
    }
}

}

FixedRect MapAnnotRectBetweenPages(
    const ShownPage& source, const ShownPage& destination, const FixedRect& rect)
{
    const FixedPoint a = fromShown(destination, toShown(source, {rect.left, rect.top}));
    const FixedPoint b = fromShown(destination, toShown(source, {rect.right, rect.bottom}));
    // A turn can swap the corners. From an upright page of 100 by 200 to one turned by 90, left
    // top (10, 180) becomes (20, 10) and right bottom (40, 175) becomes (25, 40), so the edges are
    // sorted anew.
    return {std::min(a.x, b.x), std::max(a.y, b.y), std::max(a.x, b.x), std::min(a.y, b.y)};
}

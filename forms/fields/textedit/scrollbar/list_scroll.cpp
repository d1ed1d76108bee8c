/*
 * Translates between the thumb's fraction of its way and a position in items, which is the
 * fraction times the largest top item. Dragging passes the fraction on unrounded; releasing turns
 * it into a whole item.
 */
#include "forms/fields/textedit/scrollbar/list_scroll.h"

#include <algorithm>
#include <cmath>

namespace Ln {

CPDTEScroll::CPDTEScroll(const PageViewHolder& holder, CPDTEMetrics& rows)
    : CPDTEScrollBar(holder, rows)
    , rows_(rows)
{
}

void CPDTEScroll::setThumbItem(std::int32_t topItem)
{
    const auto furthest = static_cast<float>(rows_.getMaxTopItem());
    // Item 3 of at most 12 gives 0.25. The lower limit of 1 avoids dividing by zero when all items
    // fit.
    setThumbFraction(static_cast<float>(topItem) / std::max(furthest, 1.f));
}

float CPDTEScroll::getItemPosition() const
{
    return getThumbFraction() * static_cast<float>(rows_.getMaxTopItem());
}

float CPDTEScroll::getPartialItemOffset() const
{
    const float offset = getItemPosition() - std::floor(getItemPosition());
    // A float that is nearly whole counts as whole, so rounding errors don't show as a small
    // offset.
    return offset < 0.001f || offset > 0.999f ? 0 : offset;
}

float CPDTEScroll::getVisibleRatio() const
{
    return static_cast<float>(rows_.getVisibleRows())
        / static_cast<float>(std::max(rows_.getItemCount(), 1u));
}

void CPDTEScroll::thumbDragged(float fraction)
{
    scrollToFraction(std::clamp(fraction, 0.f, 1.f));
}

void CPDTEScroll::thumbReleased()
{
    const float whole = std::floor(getItemPosition());
    // Goes on to the next item only past 0.7 of the way: 4.6 settles on 4, and 4.8 on 5.
    scrollToItem(static_cast<std::int32_t>(whole) + (getItemPosition() - whole > 0.7f));
}

}

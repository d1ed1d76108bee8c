/*
 * Works out where the list's rows and scroll bar lie and turns thumb positions into rows and back.
 * The metrics hold the row heights, the top item and the nested rectangles, all in local
 * coordinates. The scroll bar reads them to place its thumb, and passes drags and steps on to the
 * control, which does the scrolling. The item count has to be set before any height is asked for.
 */
#include "forms/fields/kinds/list_box/list_box_parts.h"

#include "forms/fields/appearance/content/geometry.h"
#include "forms/fields/appearance/fonts/font_metrics.h"
#include "forms/fields/appearance/widget_appearance.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>
#include <cmath>

CListBoxMetrics::CListBoxMetrics(const ListBoxSetup& setup, PageView pageView, bool rightToLeft)
    : CPDTEMetrics(pageView, setup.rect, setup.rotation)
    , rightToLeft_(rightToLeft)
{
    const Fixed inset = BorderInset(setup.border);
    borderMargins_ = {inset, inset};
    // The text is inset twice as far at the sides as above and below. With an inset of 2, a list
    // 100 wide has a border rectangle of 96 and a content rectangle of 92.
    contentMargins_ = {2 * inset, inset};
    // Adds the rectangle that layOutScrollBar then fills in, so it has to come first.
    addSubRect({});
    layOutScrollBar();
}

void CListBoxMetrics::setRect(const FixedRect& rect)
{
    CPDTEMetrics::setRect(rect);
    // The bar is placed from the local rectangle, so it can only follow once the base class has
    // the new one.
    layOutScrollBar();
}

FixedRect CListBoxMetrics::getBorderRect() const
{
    FixedRect rect = getLocalRect();
    InsetFixedRect(rect, borderMargins_.x, borderMargins_.y);
    return rect;
}

FixedRect CListBoxMetrics::getContentRect() const
{
    FixedRect rect = getLocalRect();
    InsetFixedRect(rect, contentMargins_.x, contentMargins_.y);
    return rect;
}

DeviceRect CListBoxMetrics::localRectToDevice(const FixedRect& rect) const
{
    return pageRectToDevice(localRectToPage(rect));
}

FixedPoint CListBoxMetrics::devicePointToLocal(DevicePoint point) const
{
    // The point is converted as a rectangle without extent, whose corners all fall on the same
    // spot.
    const FixedRect onPage = deviceRectToPage({point.x, point.y, point.x, point.y});
    FixedMatrix toLocal = getLocalToPageMatrix();
    PeluSupport.invertMatrix(&toLocal, &toLocal);
    FixedPoint local{onPage.left, onPage.top};
    PeluSupport.transformPoint(&local, &toLocal, &local);
    return local;
}

// The bar takes the full height inside the border. With rows from 2 to 98 and a width of 14 it
// starts at 84, or at 2 for right-to-left.
void CListBoxMetrics::layOutScrollBar()
{
    const Fixed width = getScrollBarWidth();
    const FixedRect rows = getBorderRect();
    setSubRect(scrollBar,
        {rightToLeft_ ? rows.left : rows.right - width, rows.bottom, width, heightOf(rows)});
}

// Rows

void CListBoxMetrics::setFont(CosDoc document, Atom font, Fixed size)
{
    const LineMetrics metrics = GetLineMetrics(document, font, size);
    lineHeight_ = metrics.height;
    descent_ = metrics.descent;
}

void CListBoxMetrics::setItemCount(std::uint32_t count)
{
    // Zero marks a height not yet measured, so this also forgets the heights of the former rows.
    heights_.assign(count, 0);
}

// Falls back on the line height until the row has been measured. The index must be below the item
// count, as it isn't checked here.
Fixed CListBoxMetrics::getItemHeight(std::uint32_t index) const
{
    const Fixed height = heights_[index];
    return height > 0 ? height : lineHeight_;
}

// Excludes end, so equal bounds give 0.
Fixed CListBoxMetrics::getRangeHeight(std::uint32_t first, std::uint32_t end) const
{
    Fixed height = 0;
    for (; first < end; ++first)
        height += getItemHeight(first);
    return height;
}

// Counts whole rows of the uniform rowHeight_, not the measured heights: 96 high with rows of 14
// gives 6. A row height of 0 gives 0 instead of a division by zero.
std::uint32_t CListBoxMetrics::getVisibleRows() const
{
    return rowHeight_ > 0 ? std::max(heightOf(getBorderRect()) / rowHeight_, 0) : 0;
}

// With 10 items and 6 visible the last top item is 4. Taking the minimum keeps the unsigned
// subtraction from wrapping when everything fits.
std::uint32_t CListBoxMetrics::getMaxTopItem() const
{
    return getItemCount() - std::min(getItemCount(), getVisibleRows());
}

// Can lie beyond the end of a short list, so callers compare it with the item count too.
std::uint32_t CListBoxMetrics::getLastVisibleItem() const
{
    return topItem_ + std::max(getVisibleRows(), 1u) - 1;
}

// A point above the area gives the item before the top one, if there is one; a point below the
// last row gives the item count, which is no valid index. With top item 2 and rows of 12, a point
// 30 down gives item 4.
std::uint32_t CListBoxMetrics::itemAtLocalPoint(FixedPoint point) const
{
    Fixed below = getBorderRect().top - point.y;
    if (below < 0 && topItem_ > 0)
        return topItem_ - 1;
    std::uint32_t index = topItem_;
    while (index < getItemCount() && (below -= getItemHeight(index)) > 0)
        ++index;
    return index;
}

// The scroll bar

CListBoxScroll::CListBoxScroll(ListBoxEditControl& control, const PageViewHolder& holder)
    : CPDTEScrollBar(holder, control.getMetrics())
    , control_(control)
    , rows_(control.getMetrics())
{
}

bool CListBoxScroll::isVisible() const
{
    return rows_.hasScrollBar();
}

// With a furthest top item of 4, item 1 puts the thumb at 0.25. The lower bound of 1 avoids
// dividing by zero when nothing can scroll.
void CListBoxScroll::setThumbItem(std::int32_t topItem)
{
    const auto furthest = static_cast<float>(rows_.getMaxTopItem());
    setThumbFraction(static_cast<float>(topItem) / std::max(furthest, 1.f));
}

float CListBoxScroll::getItemPosition() const
{
    return getThumbFraction() * static_cast<float>(rows_.getMaxTopItem());
}

// Positions within a thousandth of a whole row count as whole, so rounding in the thumb fraction
// doesn't shift the rows slightly.
float CListBoxScroll::getPartialItemOffset() const
{
    const float offset = getItemPosition() - std::floor(getItemPosition());
    return offset < 0.001f || offset > 0.999f ? 0 : offset;
}

float CListBoxScroll::getVisibleRatio() const
{
    return static_cast<float>(rows_.getVisibleRows())
        / static_cast<float>(std::max(rows_.getItemCount(), 1u));
}

void CListBoxScroll::thumbDragged(float fraction)
{
    control_.scrollToFraction(std::clamp(fraction, 0.f, 1.f));
}

// Settles on a whole row when the thumb is let go, moving on only past 0.7: position 3.5 goes back
// to 3, 3.8 goes on to 4.
void CListBoxScroll::thumbReleased()
{
    const float whole = std::floor(getItemPosition());
    control_.scrollTo(static_cast<std::int32_t>(whole) + (getItemPosition() - whole > 0.7f));
}

void CListBoxScroll::moveBy(std::int32_t rows)
{
    // Signed, so that moving up from the first rows gives a negative target and not a huge one.
    control_.scrollTo(static_cast<std::int32_t>(control_.getTopIndex()) + rows);
}

// One less than the visible rows, so one stays in sight as a page turns: 6 visible rows move by 5,
// and the least is 1.
std::int32_t CListBoxScroll::pageLength() const
{
    return std::max(static_cast<std::int32_t>(rows_.getVisibleRows()) - 1, 1);
}

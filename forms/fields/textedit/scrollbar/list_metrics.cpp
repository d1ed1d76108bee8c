/*
 * Works out where the rows of a list lie and which row is at a point. Points come from the device
 * through the page into local space, where y grows upwards and the first visible row starts at the
 * top of the border rectangle. Row numbers are counted from topItem_, which scrolling changes.
 */
#include "forms/fields/textedit/scrollbar/list_metrics.h"

#include "forms/fields/appearance/content/geometry.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>

namespace Ln {

FixedRect CPDTEMetrics::getBorderRect() const
{
    FixedRect rect = getLocalRect();
    InsetFixedRect(rect, borderMargins_.x, borderMargins_.y);
    return rect;
}

FixedRect CPDTEMetrics::getContentRect() const
{
    FixedRect rect = getLocalRect();
    InsetFixedRect(rect, contentMargins_.x, contentMargins_.y);
    return rect;
}

// Spaces

FixedMatrix CPDTEMetrics::getPageToLocalMatrix() const
{
    FixedMatrix matrix = getLocalToPageMatrix();
    PeluSupport.invertMatrix(&matrix, &matrix);
    return matrix;
}

DeviceRect CPDTEMetrics::localRectToDevice(const FixedRect& rect) const
{
    return pageRectToDevice(localRectToPage(rect));
}

FixedPoint CPDTEMetrics::devicePointToLocal(DevicePoint point) const
{
    // The point goes through as a rectangle without size, whose left and top are then the point on
    // the page.
    const FixedRect onPage = deviceRectToPage({point.x, point.y, point.x, point.y});
    const FixedMatrix toLocal = getPageToLocalMatrix();
    FixedPoint local{onPage.left, onPage.top};
    PeluSupport.transformPoint(&local, &toLocal, &local);
    return local;
}

// Rows

Fixed CPDTEMetrics::getRangeHeight(std::uint32_t first, std::uint32_t end) const
{
    // The end is not included; a range with first at or past it has height 0.
    Fixed height = 0;
    for (; first < end; ++first)
        height += getItemHeight(first);
    return height;
}

std::uint32_t CPDTEMetrics::getVisibleRows() const
{
    // The quotient of two Fixed values is a plain count: 100 points with rows of 12 give 8.
    // Margins larger than the list would make the height negative, hence the lower limit of 0
    // before it becomes unsigned.
    return rowHeight_ > 0 ? std::max(heightOf(getBorderRect()) / rowHeight_, 0) : 0;
}

std::uint32_t CPDTEMetrics::getMaxTopItem() const
{
    // The minimum keeps the unsigned difference from wrapping: 20 items with 8 rows give 12, but 5
    // items give 0.
    return getItemCount() - std::min(getItemCount(), getVisibleRows());
}

std::uint32_t CPDTEMetrics::getLastVisibleItem() const
{
    // Counts at least one row, so the result is never before topItem_. It can lie past the last
    // item when the list is short.
    return topItem_ + std::max(getVisibleRows(), 1u) - 1;
}

std::uint32_t CPDTEMetrics::itemAtLocalPoint(FixedPoint point) const
{
    Fixed below = getBorderRect().top - point.y;
    if (below < 0 && topItem_ > 0)
        return topItem_ - 1;
    std::uint32_t index = topItem_;
    // Takes off row heights until the point is used up. With rows of 12, a point 30 below the top
    // leaves 18, 6 and -6, which is the third visible row. A point exactly on a boundary belongs
    // to the row above.
    while (index < getItemCount() && (below -= getItemHeight(index)) > 0)
        ++index;
    return index;
}

}

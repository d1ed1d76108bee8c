/*
 * Maps a list between device space, page space and an upright local space, and works out which
 * rows fit and which one a point hits. Local coordinates are converted both ways with one matrix
 * made from the rectangle and rotation, so drawing and hit testing agree. The row arithmetic needs
 * font, row height and item count set beforehand; until then it works with zeros.
 */
#include "forms/ui/textedit/list_metrics.h"

#include "forms/appearance/content/geometry.h"
#include "forms/appearance/fonts/font_metrics.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>
#include <utility>

namespace Ln {

CPDTEMetrics::CPDTEMetrics(PageView pageView, const FixedRect& rect, int rotation)
    : pageView_(pageView)
    , rect_(rect)
    , rotation_(rotation)
{
}

void CPDTEMetrics::setRect(const FixedRect& rect)
{
    rect_ = rect;
}

FixedRect CPDTEMetrics::getLocalRect() const
{
    FixedRect rect{0, heightOf(rect_), widthOf(rect_), 0};
    // A quarter turn swaps the sides: a page rectangle 20 wide and 100 high is 100 wide and 20
    // high when upright.
    if (rotation_ == 90 || rotation_ == 270)
        std::swap(rect.top, rect.right);
    return rect;
}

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

FixedMatrix CPDTEMetrics::getLocalToPageMatrix() const
{
    const FixedRect local = getLocalRect();
    const Fixed x = rect_.left, y = rect_.bottom;
    // The offsets put the local origin on the lower right corner for 90, the upper right for 180
    // and the upper left for 270. At 90 the local point (3, 5) lands 5 left of the right edge and
    // 3 above the bottom.
    switch (rotation_) {
    case 90:
        return {0, fixedOne, -fixedOne, 0, x + local.top, y};
    case 180:
        return {-fixedOne, 0, 0, -fixedOne, x + local.right, y + local.top};
    case 270:
        return {0, -fixedOne, fixedOne, 0, x, y + local.right};
    default:
        return {fixedOne, 0, 0, fixedOne, x, y};
    }
}

DeviceRect CPDTEMetrics::getDeviceRect() const
{
    return PeluView.pageRectToDevice(pageView_, rect_);
}

DeviceRect CPDTEMetrics::localRectToDevice(const FixedRect& rect) const
{
    const FixedMatrix toPage = getLocalToPageMatrix();
    FixedRect onPage;
    PeluSupport.transformRect(&onPage, &toPage, &rect);
    return PeluView.pageRectToDevice(pageView_, onPage);
}

FixedPoint CPDTEMetrics::devicePointToLocal(DevicePoint point) const
{
    const FixedRect onPage
        = PeluView.deviceRectToPage(pageView_, {point.x, point.y, point.x, point.y});
    FixedMatrix toLocal = getLocalToPageMatrix();
    PeluSupport.invertMatrix(&toLocal, &toLocal);
    FixedPoint local{onPage.left, onPage.top};
    PeluSupport.transformPoint(&local, &toLocal, &local);
    return local;
}

// Rows

void CPDTEMetrics::setFont(CosDoc document, Atom font, Fixed size)
{
    const LineMetrics metrics = GetLineMetrics(document, font, size);
    lineHeight_ = metrics.height;
    descent_ = metrics.descent;
}

Fixed CPDTEMetrics::getRangeHeight(std::uint32_t first, std::uint32_t end) const
{
    Fixed height = 0;
    for (; first < end; ++first)
        height += getItemHeight(first);
    return height;
}

std::uint32_t CPDTEMetrics::getVisibleRows() const
{
    return rowHeight_ > 0 ? std::max(heightOf(getBorderRect()) / rowHeight_, 0) : 0;
}

std::uint32_t CPDTEMetrics::getMaxTopItem() const
{
    // 10 items with 4 visible rows give 6. 3 items give 0, as the minimum keeps the unsigned
    // difference from wrapping.
    return itemCount_ - std::min(itemCount_, getVisibleRows());
}

std::uint32_t CPDTEMetrics::getLastVisibleItem() const
{
    return topItem_ + std::max(getVisibleRows(), 1u) - 1;
}

std::uint32_t CPDTEMetrics::itemAtLocalPoint(FixedPoint point) const
{
    Fixed below = getBorderRect().top - point.y;
    if (below < 0 && topItem_ > 0)
        return topItem_ - 1;
    std::uint32_t index = topItem_;
    // With rows 12 high, top item 3 and a point 30 below the top, the rest runs 18, 6, -6 and the
    // answer is item 5. A point exactly on a boundary belongs to the row above it.
    while (index < itemCount_ && (below -= getItemHeight(index)) > 0)
        ++index;
    return index;
}

}

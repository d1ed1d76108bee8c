/*
 * Keeps a rectangle on a page together with its rotation, and the parts inside it in an unrotated
 * local space with the origin at the lower left. Parts are turned and moved onto the page by one
 * matrix, and the host's page view then converts page to device coordinates. The parts are
 * addressed by numbers that start at 1.
 */
#include "forms/fields/textedit/scrollbar/metrics.h"

#include "forms/fields/appearance/content/geometry.h"
#include "forms/util/values/geometry.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>
#include <utility>

namespace {

Fixed sum(Fixed a, Fixed b)
{
    // Adds in 64 bits and then limits, so huge lengths stop at the end of the range instead of
    // wrapping. The limits are symmetric, which lets a result be negated.
    return static_cast<Fixed>(std::clamp<std::int64_t>(std::int64_t{a} + b, -INT32_MAX, INT32_MAX));
}

}

CPDTEMetrics::CPDTEMetrics(PageView pageView, const FixedRect& rect, int rotation)
    : pageView_(pageView)
    , rect_(rect)
    , rotation_(rotation)
{
}

FixedRect CPDTEMetrics::getLocalRect() const
{
    FixedRect rect{0, heightOf(rect_), widthOf(rect_), 0};
    // After a quarter turn width and height change places: a rectangle 20 wide and 100 high on the
    // page is 100 wide and 20 high locally.
    if (rotation_ == 90 || rotation_ == 270)
        std::swap(rect.top, rect.right);
    return rect;
}

std::size_t CPDTEMetrics::addSubRect(const SubRect& part)
{
    subRects_.push_back(part);
    // The size after adding is the number of the new part, so the first one gets 1.
    return subRects_.size();
}

void CPDTEMetrics::setSubRect(std::size_t number, const SubRect& part)
{
    // A number that no part has is ignored.
    if (hasSubRect(number))
        subRects_[number - 1] = part;
}

FixedRect CPDTEMetrics::getSubRect(std::size_t number, bool local) const
{
    if (!hasSubRect(number))
        return {};
    const SubRect& part = subRects_[number - 1];
    // The part's x and y are its lower left corner, so its top is y plus the height.
    const FixedRect rect{part.x, sum(part.y, part.height), sum(part.x, part.width), part.y};
    return local ? rect : localRectToPage(rect);
}

// Spaces

FixedMatrix CPDTEMetrics::getRotationMatrix() const
{
    // The last two values push the turned rectangle back to where its lower left corner is the
    // origin. With a local size of 100 by 20 at 90 degrees, (0, 0) goes to (20, 0) and (100, 20)
    // to (0, 100).
    const FixedRect local = getLocalRect();
    switch (rotation_) {
    case 90:
        return {0, fixedOne, -fixedOne, 0, local.top, 0};
    case 180:
        return {-fixedOne, 0, 0, -fixedOne, local.right, local.top};
    case 270:
        return {0, -fixedOne, fixedOne, 0, 0, local.right};
    default:
        return {};
    }
}

FixedMatrix CPDTEMetrics::getLocalToPageMatrix() const
{
    FixedMatrix matrix = getRotationMatrix();
    // Added to the translation, so the move to the rectangle's corner happens after the turn.
    matrix.h = sum(matrix.h, rect_.left);
    matrix.v = sum(matrix.v, rect_.bottom);
    return matrix;
}

FixedRect CPDTEMetrics::localRectToPage(const FixedRect& rect) const
{
    const FixedMatrix toPage = getLocalToPageMatrix();
    FixedRect onPage;
    PeluSupport.transformRect(&onPage, &toPage, &rect);
    return onPage;
}

DeviceRect CPDTEMetrics::pageRectToDevice(const FixedRect& rect, bool relative) const
{
    const DeviceRect device = PeluView.pageRectToDevice(pageView_, rect);
    return relative ? makePortRelative(device) : device;
}

FixedRect CPDTEMetrics::deviceRectToPage(const DeviceRect& rect) const
{
    return PeluView.deviceRectToPage(pageView_, rect);
}

DeviceRect CPDTEMetrics::makePortRelative(const DeviceRect& rect) const
{
    const DeviceRect aperture = PeluView.getAperture(pageView_);
    // Measures from the corner of the aperture: with that at 10, a left side at 50 becomes 40.
    return OffsetIntRect(rect, -aperture.left, -aperture.top);
}

DeviceRect CPDTEMetrics::getDeviceRect(bool relative) const
{
    return pageRectToDevice(rect_, relative);
}

DeviceRect CPDTEMetrics::getSubRectDevice(std::size_t number, bool relative) const
{
    DeviceRect rect = pageRectToDevice(getSubRect(number, false), relative);
    if (!hasSubRect(number) || !subRects_[number - 1].exactWidth)
        return rect;
    // With exactWidth the width counts device pixels, whatever the zoom. It is rounded to the
    // nearest, so 14.6 gives 15.
    const std::int32_t pixels = sum(subRects_[number - 1].width, fixedOne / 2) >> 16;
    // The edge that stays is the one where the part's local left side ends up: the bottom at 90,
    // the right at 180, the top at 270. The opposite edge is moved to fit.
    if (rotation_ == 90)
        rect.top = rect.bottom - pixels;
    else if (rotation_ == 180)
        rect.left = rect.right - pixels;
    else if (rotation_ == 270)
        rect.bottom = rect.top + pixels;
    else
        rect.right = rect.left + pixels;
    return rect;
}

Fixed CPDTEMetrics::getScrollBarWidth() const
{
    constexpr int pixels = 15;
    // Converted back from the device, so that the bar keeps its size on the screen: at two pixels
    // a point it is 7.5 points wide. The square has the same width if the page view is turned by a
    // quarter.
    return widthOf(deviceRectToPage({0, 0, pixels, pixels}));
}

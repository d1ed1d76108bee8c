/*
 * Lays the pages out in one column and converts between page space, where y goes up, and device
 * units, where y goes down. `frames` works out the places of the pages once and keeps them; the
 * other functions read them, so they must be dropped when pages or zoom change. Conversions of
 * rectangles follow the view's current page. Movement goes through `moveAperture`, which keeps the
 * aperture within bounds, has the view painted again and announces what changed.
 */
#include "pellumo/model/model.h"
#include "pellumo/support/support.h"
#include "pellumo/view/call_out.h"
#include "pellumo/view/records.h"
#include "pellumo/view/view.h"

#include <algorithm>
#include <array>
#include <cmath>

// Where pages, and what lies on them, stand in device units.

namespace pellumo::view {
namespace {

constexpr std::int32_t gap = 8; // between two pages

// Document numbers are 16.16, device units whole; both are handled as plain numbers in between, for
// a long document reaches beyond what 16.16 can hold.
double toNumber(Fixed value)
{
    return value / double{fixedOne};
}

// Halves go away from zero: 2.5 becomes 3 and -2.5 becomes -3.
std::int32_t toUnits(double value)
{
    return static_cast<std::int32_t>(std::lround(value));
}

// Takes a point to x' = a x + c y + h and y' = b x + d y + v.
struct Matrix {
    double a, b, c, d, h, v;
};

// The offsets put the corner of the crop box that is at the upper left after turning onto the
// upper left of the frame. Unturned at zoom 1, with the crop box's top at 100 and the frame's at
// 108, the point (10, 60) goes to x 10 and y 108 + 100 - 60 = 148. Turned by 90 it goes to (60,
// 118).
Matrix pageToDevice(double zoom, const PageFrame& frame)
{
    const double left = toNumber(frame.crop.left) * zoom;
    const double right = toNumber(frame.crop.right) * zoom;
    const double top = toNumber(frame.crop.top) * zoom;
    const double bottom = toNumber(frame.crop.bottom) * zoom;
    const double x = frame.rect.left;
    const double y = frame.rect.top;
    switch (frame.rotation) {
    case 90:
        return {0, zoom, zoom, 0, x - bottom, y - left};
    case 180:
        return {-zoom, 0, 0, zoom, x + right, y - bottom};
    case 270:
        return {0, -zoom, -zoom, 0, x + top, y + right};
    default:
        return {zoom, 0, 0, -zoom, x - left, y + top};
    }
}

Matrix currentMatrix(PageViewRecord& pageView)
{
    const auto& pages = frames(pageView);
    if (pages.empty())
        return {1, 0, 0, -1, 0, 0};
    // The number may lie outside the pages, as after some were deleted: with three pages, 7 counts
    // as 2 and -1 as 0.
    const auto page = std::clamp<std::size_t>(
        static_cast<std::size_t>(std::max(pageView.page, 0)), 0, pages.size() - 1);
    return pageToDevice(pageView.zoom, pages[page]);
}

// Its left, top, right and bottom edge.
std::array<double, 4> exactRect(PageViewRecord& pageView, const FixedRect& rect)
{
    const auto [a, b, c, d, h, v] = currentMatrix(pageView);
    const double left = toNumber(rect.left);
    const double right = toNumber(rect.right);
    const double top = toNumber(rect.top);
    const double bottom = toNumber(rect.bottom);
    // Turning may swap the edges, so they are sorted again. The braces matter: `minmax` of a list
    // returns values, while the form with two arguments would return references to temporaries.
    const auto [x1, x2] = std::minmax({a * left + c * top + h, a * right + c * bottom + h});
    const auto [y1, y2] = std::minmax({b * left + d * top + v, b * right + d * bottom + v});
    return {x1, y1, x2, y2};
}

std::int32_t height(const DeviceRect& rect)
{
    return rect.bottom - rect.top;
}

// Moves the aperture's upper left corner and keeps its size. When nothing moved and `changes` is
// empty, nothing is painted or announced; otherwise one announcement carries all the changes
// together.
void moveAperture(PageViewRecord& pageView, std::int32_t x, std::int32_t y, std::int32_t changes)
{
    DeviceRect& aperture = pageView.aperture;
    const auto& pages = frames(pageView);
    const std::int32_t end = pages.empty() ? 0 : pages.back().rect.bottom;
    x = std::max(x, 0);
    // The aperture stops where its lower edge meets the end of the last page. Twenty pages of 100
    // end at 20 * 108 - 8 = 2152, so an aperture 600 high gets no further than 1552. If the pages
    // are shorter than the aperture, y is 0.
    y = std::clamp(y, 0, std::max(end - height(aperture), 0));
    if (x != aperture.left || y != aperture.top) {
        // The new rectangle is complete before it is assigned, so width and height still come from
        // the old one.
        aperture = {x, y, x + aperture.right - aperture.left, y + height(aperture)};
        changes |= pageViewScrolled;
    }
    if (changes) {
        invalidateRect(&pageView, nullptr);
        announceChange(pageView, changes);
    }
}

}

// The reference holds until `forgetPages` or `setZoom` clears the list. A document without pages
// gives an empty list, which is worked out anew on the next call.
const std::vector<PageFrame>& frames(PageViewRecord& pageView)
{
    if (!pageView.frames.empty())
        return pageView.frames;
    std::int32_t top = 0;
    PDDoc document = pageView.document->document;
    const std::int32_t count = model::getPageCount(document);
    for (std::int32_t index = 0; index < count; ++index) {
        PDPage page = model::acquirePage(document, index);
        PageFrame frame{{}, model::getCropBox(page), model::getPageRotate(page)};
        model::releasePage(page);
        std::int32_t width = toUnits(toNumber(frame.crop.right - frame.crop.left) * pageView.zoom);
        std::int32_t height = toUnits(toNumber(frame.crop.top - frame.crop.bottom) * pageView.zoom);
        // A page on its side, at 90 or 270, swaps width and height.
        if (frame.rotation % 180)
            std::swap(width, height);
        frame.rect = {0, top, width, top + height};
        // The gap does not grow with the zoom: pages 100 high start at 0 and 108 at zoom 1, and at
        // 0 and 208 at zoom 2.
        top += height + gap;
        pageView.frames.push_back(frame);
    }
    return pageView.frames;
}

std::int32_t pageAt(PageViewRecord& pageView, std::int32_t x, std::int32_t y)
{
    const auto& pages = frames(pageView);
    // Finds the first page that ends below y. If y lies in the gap above that page, as 104 does
    // between pages of 100, the test on its top edge yields -1.
    const auto found = std::partition_point(
        pages.begin(), pages.end(), [&](const PageFrame& page) { return page.rect.bottom <= y; });
    return found != pages.end() && y >= found->rect.top && x >= 0 && x < found->rect.right
        ? static_cast<std::int32_t>(found - pages.begin())
        : -1;
}

// Needed when the document's pages change. The lent page goes too, for its number may now mean
// another page.
void forgetPages(PageViewRecord& pageView)
{
    pageView.frames.clear();
    if (PDPage page = std::exchange(pageView.lentPage, nullptr))
        model::releasePage(page);
}

void announceChange(PageViewRecord& pageView, std::int32_t changes)
{
    notify(hostNotifications(), HostNotification::didChangePageView, &pageView, changes);
}

std::int32_t getCurrentPageNum(PageView pageView)
{
    return find(pageView) ? pageView->page : 0;
}

// Returns the former number. It neither scrolls nor announces anything; that is up to the caller.
std::int32_t setPageViewPageNum(PageView pageView, std::int32_t page)
{
    if (!find(pageView))
        return 0;
    // It may have gone while somebody kept its number.
    page = std::min(page, std::max(model::getPageCount(pageView->document->document) - 1, 0));
    if (page != pageView->page)
        if (PDPage lent = std::exchange(pageView->lentPage, nullptr))
            model::releasePage(lent);
    return std::exchange(pageView->page, page);
}

// The page belongs to the view and is acquired on first demand. It lasts until the view turns to
// another page or `forgetPages` runs.
PDPage getPageViewPage(PageView pageView)
{
    if (!find(pageView))
        return nullptr;
    if (!pageView->lentPage)
        pageView->lentPage = model::acquirePage(pageView->document->document, pageView->page);
    return pageView->lentPage;
}

std::int32_t getFirstShownPage(PageView pageView)
{
    if (!find(pageView))
        return 0;
    const auto& pages = frames(*pageView);
    const auto first = std::partition_point(pages.begin(), pages.end(),
        [&](const PageFrame& page) { return page.rect.bottom <= pageView->aperture.top; });
    // Below the last page the search runs off the end, and the last page is taken instead. Without
    // pages nothing is subtracted, and the result is 0.
    return static_cast<std::int32_t>(std::min(first, pages.end() - !pages.empty()) - pages.begin());
}

std::int32_t getLastShownPage(PageView pageView)
{
    if (!find(pageView) || frames(*pageView).empty())
        return -1; // behind the first: nothing is shown
    const auto& pages = frames(*pageView);
    const auto behind = std::partition_point(pages.begin(), pages.end(),
        [&](const PageFrame& page) { return page.rect.top < pageView->aperture.bottom; });
    // The last page is at least the first, even where the aperture covers nothing but a gap or
    // lies below the pages.
    return std::max(
        static_cast<std::int32_t>(behind - pages.begin()) - 1, getFirstShownPage(pageView));
}

bool isPageShown(PageView pageView, std::int32_t page)
{
    return find(pageView) && page >= getFirstShownPage(pageView)
        && page <= getLastShownPage(pageView);
}

void goToPage(PageView pageView, std::int32_t page)
{
    if (!find(pageView))
        return;
    const auto& pages = frames(*pageView);
    if (page < 0 || page >= static_cast<std::int32_t>(pages.size()))
        raiseError(errBadParameter);
    // The number is set before the aperture moves, so whoever hears of the change already finds
    // the new page. The flag makes for an announcement even when the aperture stays where it is.
    const bool turned = setPageViewPageNum(pageView, page) != page;
    moveAperture(
        *pageView, 0, pages[static_cast<std::size_t>(page)].rect.top, turned ? pageViewTurned : 0);
}

void scrollTo(PageView pageView, std::int32_t x, std::int32_t y)
{
    if (!find(pageView))
        return;
    moveAperture(*pageView, x, y, 0);
    // The current page stays current while any of it is shown. When it is not, a second
    // announcement follows that of the scrolling, whose receivers still see the old number.
    if (!isPageShown(pageView, pageView->page)) {
        setPageViewPageNum(pageView, getFirstShownPage(pageView));
        announceChange(*pageView, pageViewTurned);
    }
}

void setZoom(PageView pageView, double zoom)
{
    if (!find(pageView) || zoom <= 0 || zoom == pageView->zoom)
        return;
    const double factor = zoom / std::exchange(pageView->zoom, zoom);
    // Must go before the aperture moves, or its bounds would come from the old zoom.
    pageView->frames.clear();
    moveAperture(*pageView, toUnits(pageView->aperture.left * factor),
        toUnits(pageView->aperture.top * factor), pageViewZoomed);
}

TOQMatrix pageToPort(const PageFrame& frame, double zoom)
{
    // With an empty frame the upper left corner of the crop box lands on the origin, wherever the
    // page stands in the column.
    const auto [a, b, c, d, h, v] = pageToDevice(zoom, {{}, frame.crop, frame.rotation});
    const auto narrow = [](double value) { return static_cast<float>(value); };
    return {narrow(a), narrow(b), narrow(c), narrow(d), narrow(h), narrow(v)};
}

FixedMatrix getPageViewMatrix(PageView pageView)
{
    if (!find(pageView))
        return {};
    const Matrix matrix = currentMatrix(*pageView);
    return {support::floatToFixed(matrix.a), support::floatToFixed(matrix.b),
        support::floatToFixed(matrix.c), support::floatToFixed(matrix.d),
        support::floatToFixed(matrix.h), support::floatToFixed(matrix.v)};
}

void getDeviceScale(PageView pageView, float* horizontal, float* vertical)
{
    *horizontal = *vertical = find(pageView) ? static_cast<float>(pageView->zoom) : 1;
}

DeviceRect getAperture(PageView pageView)
{
    return find(pageView) ? pageView->aperture : DeviceRect{};
}

DeviceRect pageRectToDevice(PageView pageView, const FixedRect& rect)
{
    if (!find(pageView))
        return {};
    const auto [left, top, right, bottom] = exactRect(*pageView, rect);
    return {toUnits(left), toUnits(top), toUnits(right), toUnits(bottom)};
}

// How far the exact edges lie from the whole ones: an edge at 10.4 drawn at 10 gives 0.4. Against
// the result of `pageRectToDevice` each offset is at most half a unit.
graphics::EdgeOffsets edgeOffsets(
    PageViewRecord& pageView, const FixedRect& rect, const DeviceRect& whole)
{
    const auto [left, top, right, bottom] = exactRect(pageView, rect);
    return {left - whole.left, top - whole.top, right - whole.right, bottom - whole.bottom};
}

FixedRect deviceRectToPage(PageView pageView, const DeviceRect& rect)
{
    if (!find(pageView))
        return {};
    const auto [a, b, c, d, h, v] = currentMatrix(*pageView);
    // Comes to minus the square of the zoom at each rotation, so it is not zero while the zoom is
    // not.
    const double determinant = a * d - b * c;
    const auto toPage = [&](double x, double y) {
        return std::pair{
            (d * (x - h) - c * (y - v)) / determinant, (a * (y - v) - b * (x - h)) / determinant};
    };
    const auto [x1, y1] = toPage(rect.left, rect.top);
    const auto [x2, y2] = toPage(rect.right, rect.bottom);
    // Page space has its top at the greater y, hence the maximum for the top and the minimum for
    // the bottom.
    return {support::floatToFixed(std::min(x1, x2)), support::floatToFixed(std::max(y1, y2)),
        support::floatToFixed(std::max(x1, x2)), support::floatToFixed(std::min(y1, y2))};
}

}

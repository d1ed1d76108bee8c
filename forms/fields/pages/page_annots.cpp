/*
 * Takes annotations off a page, moves them within its list, has them redrawn or scrolled to, and
 * copies widgets to other pages. A copy gets its rectangle either from an earlier copy on a page
 * of the same shape, found in the caller's cache, or from a mapping that keeps the distance from
 * the shown top left corner. The new widget is then turned with its page and recorded in the cache
 * for the pages that follow. Work that can meet a host error mostly runs within tryHost, which
 * leaves the result at its starting value.
 */
#include "forms/fields/pages/page_annots.h"

#include "forms/engine/base/at_end.h"
#include "forms/fields/appearance/content/geometry.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/tree/field_tree_notifications.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/annot_views.h"
#include "forms/util/screen/current_page.h"
#include "forms/util/values/geometry.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/limits.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>

namespace {

// The top left corner of a page as it is shown, and where right and down lead from there.
struct TurnedPage {
    TurnedPage(std::int32_t rotation, const FixedRect& box)
    {
        // Brings any multiple of 90, negative ones too, to a number of quarter turns from 0 to 3:
        // -90 gives 270 and so 3.
        const int quarter = (rotation % 360 + 360) % 360 / 90;
        // The direction on the page that leads right on screen, by quarter turns. Down on screen
        // is always (dy, -dx), so it needs no table of its own.
        constexpr int rightwards[][2] = {{1, 0}, {0, 1}, {-1, 0}, {0, -1}};
        corner = {quarter < 2 ? box.left : box.right,
            quarter == 1 || quarter == 2 ? box.bottom : box.top};
        dx = rightwards[quarter][0];
        dy = rightwards[quarter][1];
    }

    // The point that lies as far from this page's corner as the given one from the other's.
    FixedPoint take(const TurnedPage& from, Fixed x, Fixed y) const
    {
        // The difference of two Fixed values can exceed 32 bits, hence the wider type. For the
        // point (10, 180) on an upright page with its corner at (0, 200), u is 10 and v is -20,
        // which makes 10 to the right and 20 down. On a page turned by 90 with its corner at (0,
        // 0) that leads to (20, 10).
        const std::int64_t u = std::int64_t{x} - from.corner.x, v = std::int64_t{y} - from.corner.y;
        const std::int64_t right = u * from.dx + v * from.dy, down = u * from.dy - v * from.dx;
        // Clamped before the cast, since a far point could otherwise lose its upper bits and land
        // somewhere else entirely.
        const auto limit = [](std::int64_t place) {
            return static_cast<Fixed>(
                std::clamp<std::int64_t>(place, -maxCoordinate, maxCoordinate));
        };
        return {limit(corner.x + right * dx + down * dy), limit(corner.y + right * dy - down * dx)};
    }

    FixedPoint corner;
    int dx, dy;
};

// The annotation is recorded by its index, so a record is good only while the page's list of
// annotations keeps its order up to there.
PageGeometryRecord geometryOf(PDPage page, PDAnnot annotation)
{
    return {PDModel.getPageNumber(page), PDModel.getCropBox(page), PDModel.getPageRotate(page),
        PDModel.getPageAnnotIndex(page, annotation)};
}

// Where it can be seen as a whole, or else its top left corner.
FixedRect movedInto(const FixedRect& page, const FixedRect& rect)
{
    // The right edge is fitted first and the left edge has the last word. On a page from 0 to 100,
    // a rectangle from 90 to 120 moves to 70, while one that is 120 wide starts at 0 and sticks
    // out on the right. The top wins over the bottom in the same way.
    const Fixed left = std::max(page.left, std::min(rect.left, page.right - widthOf(rect)));
    const Fixed top = std::min(page.top, std::max(rect.top, page.bottom + heightOf(rect)));
    return {left, top, left + widthOf(rect), top - heightOf(rect)};
}

// The widget on a page like this one; null when there is none.
PDAnnot findTwin(const std::vector<PageGeometryRecord>& cache, PDPage page)
{
    const auto twin
        = std::find_if(cache.rbegin(), cache.rend(), [&](const PageGeometryRecord& each) {
              // Both must agree, because the twin's rectangle is then used on the new page as it
              // is.
              return each.cropBox == PDModel.getCropBox(page)
                  && each.rotation == PDModel.getPageRotate(page);
          });
    if (twin == cache.rend())
        return nullptr;
    const HeldPage own = HeldPage::own(PDModel.acquirePage(PDModel.getPageDoc(page), twin->page));
    return PDModel.getPageAnnot(own.get(), twin->annotIndex);
}

}

void RemoveAnnotFromPage(PDPage page, PDAnnot annotation)
{
    if (const std::int32_t index = PDModel.getPageAnnotIndex(page, annotation); index >= 0)
        PDModel.removePageAnnot(page, index);
}

bool RemoveWidgetFromPage(const CWidget& widget)
{
    const int index = widget.getPageIndex();
    if (index < 0)
        return false;
    const HeldPage page = HeldPage::own(PDModel.acquirePage(widget.getDocument(), index));
    RemoveAnnotFromPage(page.get(), widget.getAnnot());
    return true;
}

void RedrawResizedWidget(CWidget& widget)
{
    if (!IsDict(widget.getMK()) && widget.getField()->getType() != "Barcode"_atom)
        return;
    // The widget may be gone after it has been told of its new rectangle; the guard tells whether
    // it is still there to be drawn.
    const WidgetGuard guard{widget};
    widget.onRectChanged();
    if (guard)
        widget.regenerateAppearance();
}

void MoveAnnotNextTo(PageView pageView, PDAnnot annotation, PDAnnot other, bool after)
{
    // Next to itself, the annotation would already be off the list when its own index is looked up
    // below.
    if (PDModel.annotsEqual(annotation, other))
        return;
    tryHost([&] {
        const PDDoc document = PeluView.getPDFDocument(PeluView.getPageViewDoc(pageView));
        const HeldPage held
            = HeldPage::own(PDModel.acquirePage(document, GetAnnotPageIndex(annotation)));
        const PDPage page = held.get();
        // Asked before anything is removed: with the other one on a different page, there would be
        // no place to put the annotation back.
        if (PDModel.getPageAnnotIndex(page, other) < 0)
            return;
        const std::uint32_t flags = PDModel.getAnnotFlags(annotation);
        {
            // The lock covers the time in which the annotation is on no page, and AtEnd lifts it
            // on every way out of the block.
            SetFieldLockProp(annotation, 1);
            const AtEnd unlock{[&] { SetFieldLockProp(annotation, 0); }};
            PDModel.removePageAnnot(page, PDModel.getPageAnnotIndex(page, annotation));
            // The index is looked up after the removal, which may have shifted it, and the
            // annotation goes in behind the index given. In A B C, moving A leaves C at 1: behind
            // C it is added after 1, in front of C after 0.
            PDModel.addPageAnnot(page, PDModel.getPageAnnotIndex(page, other) - !after, annotation);
        }
        PDModel.setAnnotFlags(annotation, flags); // a widget that comes to a page is made to print
        InvalidatePageViewAnnots(pageView);
    });
}

void InvalidatePageViewAnnots(PageView pageView, std::int32_t firstIndex)
{
    CurrentPage current{pageView};
    const std::int32_t last = PeluView.getLastShownPage(pageView);
    for (std::int32_t number = PeluView.getFirstShownPage(pageView); number <= last; ++number) {
        // Rectangles are asked for with their own page as the current one. The first index counts
        // within each page's list, so 3 passes over three annotations on every shown page.
        current.set(number);
        const PDPage page = PeluView.getPageViewPage(pageView);
        for (std::int32_t i = firstIndex; i < PDModel.getPageAnnotCount(page); ++i) {
            const DeviceRect rect = PeluView.getAnnotRect(pageView, PDModel.getPageAnnot(page, i));
            PeluView.invalidateRect(pageView, &rect);
        }
    }
}

void ScrollPageViewToAnnot(PageView pageView, PDAnnot annotation)
{
    const DeviceRect shown = PeluView.getAperture(pageView);
    const DeviceRect rect = PeluView.getAnnotRect(pageView, annotation);
    if (IntRectInside(rect, shown))
        return;
    const auto centred = [](std::int32_t start, std::int32_t size, std::int32_t room) {
        // What fits gets equal room on both sides: a start of 500 with size 40 in a room of 240
        // scrolls to 400. What doesn't fit begins 10 after the edge, so that its start is in view.
        return start - (size < room ? (room - size) / 2 : 10);
    };
    PeluView.scrollTo(pageView,
        centred(rect.left, rect.right - rect.left, shown.right - shown.left),
        IntersectIntRects(shown, rect)
            ? shown.top
            : centred(rect.top, rect.bottom - rect.top, shown.bottom - shown.top));
}

PDAnnot CopyWidgetToPage(
    PDAnnot annotation, PDPage source, PDPage destination, std::vector<PageGeometryRecord>* cache)
{
    PDAnnot result = CoreTool.getNullAnnot();
    tryHost([&] {
        // The original is the first record, so that a page like the source gets a copy with the
        // very same rectangle.
        if (cache && cache->empty())
            cache->push_back(geometryOf(source, annotation));
        const PDAnnot twin = cache ? findTwin(*cache, destination) : nullptr;
        const std::int32_t from = PDModel.getPageRotate(source),
                           to = PDModel.getPageRotate(destination);
        const FixedRect own = PDModel.getAnnotRect(annotation);
        const FixedRect here = PDModel.getCropBox(source), there = PDModel.getCropBox(destination);
        FixedRect rect = twin ? PDModel.getAnnotRect(twin)
                              : MapAnnotRectBetweenPages(from, here, to, there, own);
        // A widget that lay wholly on its page must not stick out of a smaller one. One that was
        // partly or wholly outside keeps its mapped place, and a twin's rectangle has been through
        // this already.
        if (!twin && movedInto(here, own) == own) // it was not hidden beside its page
            rect = movedInto(there, rect);
        CWidget* copy = GetAllFields(PDModel.getPageDoc(destination), true)
                            ->duplicateWidget(twin ? twin : annotation, destination, rect, {});
        if (!copy)
            return;
        // Taken before the redraw below, which the widget may not outlive.
        result = copy->getAnnot();
        // The twin was turned when it was made, and its record already serves pages of this shape.
        if (twin)
            return;
        if (from != to) { // it turns with its page
            // A widget at 0 that goes from an upright page to one turned by 90 gets 90, and so
            // looks the same on screen. The rectangle is set after the turn, so that the one
            // computed above is what counts in the end.
            copy->setRotation(copy->getRotation() + to - from);
            copy->setRect(rect);
            RedrawResizedWidget(*copy);
        }
        if (cache)
            cache->push_back(geometryOf(destination, result));
    });
    return result;
}

FixedRect MapAnnotRectBetweenPages(std::int32_t sourceRotation, const FixedRect& sourceBox,
    std::int32_t rotation, const FixedRect& box, FixedRect rect)
{
    // Other than the overload for ShownPage, this one takes rotations outside 0 to 270 and clamps
    // far coordinates. The corners may swap in a turn, so the edges are sorted afterwards.
    const TurnedPage from{sourceRotation, sourceBox}, to{rotation, box};
    const FixedPoint one = to.take(from, rect.left, rect.top),
                     other = to.take(from, rect.right, rect.bottom);
    return {std::min(one.x, other.x), std::max(one.y, other.y), std::max(one.x, other.x),
        std::min(one.y, other.y)};
}

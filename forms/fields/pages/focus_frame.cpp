/*
 * Remembers one annotation for each page view and draws a dotted frame around it whenever the host
 * has the view drawn. The first entry in the map registers the draw procedure and the removal of
 * the last one unregisters it. Adding or removing an entry draws nothing by itself, so a caller
 * that moves the frame has to invalidate both the old place and the new one.
 */
#include "forms/fields/pages/focus_frame.h"

#include "forms/host/preferences/forms_preferences.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/screen/annot_views.h"
#include "forms/util/values/geometry.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

#include <map>

namespace {

std::map<PageView, PDAnnot>& framed()
{
    static std::map<PageView, PDAnnot> annotations;
    return annotations;
}

DeviceRect frameAround(PageView pageView, PDAnnot annotation)
{
    constexpr int distance = 2;
    // A negative inset makes the rectangle larger, by 2 on each side. Drawing and invalidating
    // share this function, so that the area drawn anew is the one that the frame covers.
    return InsetIntRect(PeluView.getAnnotRect(pageView, annotation), -distance, -distance);
}

void drawFocusFrame(PageView pageView, const DeviceRect* update, void*)
{
    const auto found = framed().find(pageView);
    if (found == framed().end() || !GetFormsBoolPreference(FormsPreference::FocusRect))
        return;
    const PDPage page = PeluView.getPageViewPage(pageView);
    // The map isn't told when an annotation leaves its page, and the view may be drawing another
    // page than the annotation's. The frame appears only where the page lists it.
    if (!page || PDModel.getPageAnnotIndex(page, found->second) < 0)
        return;
    const DeviceRect frame = frameAround(pageView, found->second);
    if (!IntersectIntRects(frame, *update))
        return;
    constexpr Fixed dots[] = {fixedOne};
    constexpr std::int32_t rgb = 1;
    const HostColor before = PeluView.getDrawingColor(pageView);
    PeluView.setDrawingColor(pageView, {rgb}); // black
    PeluView.drawRectOutline(pageView, frame, 1, dots, std::size(dots));
    PeluView.setDrawingColor(pageView, before);
}

}

void AddFrameAnnot(PageView pageView, PDAnnot annotation)
{
    if (!pageView || !PDModel.isAnnotValid(annotation))
        return;
    // One procedure serves all page views. The map must be looked at before the entry goes in, or
    // it would never be found empty.
    if (framed().empty())
        PeluView.registerDrawProc(hostCallback<drawFocusFrame>(), nullptr);
    framed()[pageView] = annotation;
}

void RemoveFrameAnnot(PageView pageView)
{
    // A view without an entry erases nothing, and then the procedure stays as it is.
    if (framed().erase(pageView) > 0 && framed().empty())
        PeluView.unregisterDrawProcWithData(hostCallback<drawFocusFrame>(), nullptr);
}

void InvalidateAnnotFrame(PageView pageView, PDAnnot annotation)
{
    const int page = GetAnnotPageIndex(annotation);
    if (page < 0 || !PeluView.isPageShown(pageView, page))
        return;
    // The rectangle is asked for with the annotation's page as the current one. The former page is
    // set again outside tryHost, so that this happens after a host error too.
    const std::int32_t before = PeluView.setPageViewPageNum(pageView, page);
    tryHost([&] {
        const DeviceRect frame = frameAround(pageView, annotation);
        PeluView.invalidateRect(pageView, &frame);
    });
    PeluView.setPageViewPageNum(pageView, before);
}

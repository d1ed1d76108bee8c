/*
 * Keeps page views in step with a document whose pages or annotations change.
 * followDocumentChanges adds the listeners to the host notifications; each of them goes through
 * forPageViews, which reaches the page views of the document's window and does nothing if it has
 * none. Focus and remembered annotations are let go before pages or annotations disappear, and
 * layout is renewed after pages have changed.
 */
#include "pellumo/cos/objects.h"
#include "pellumo/model/model.h"
#include "pellumo/view/annotations.h"
#include "pellumo/view/call_out.h"
#include "pellumo/view/records.h"
#include "pellumo/view/undo.h"
#include "pellumo/view/view.h"

#include <algorithm>

// What page views do when their document changes under them.

namespace pellumo::view {
namespace {

template <class Visit> void forPageViews(PDDoc document, Visit&& visit)
{
    if (ViewDoc shown = findViewDoc(document))
        for (const auto& pageView : shown->pageViews)
            visit(*pageView);
}

void loseFocusOnPages(PDDoc document, std::int32_t first, std::int32_t last, void*)
{
    forPageViews(document, [&](PageViewRecord& pageView) {
        // Without a focus the page is -1, which lies before a range that starts at 0 or later.
        const std::int32_t page = pageView.focus ? annotPage(&pageView, pageView.focus) : -1;
        if (page >= first && page <= last)
            clearFocusAnnot(&pageView);
        pageView.beforeFocus = nullptr;
        pageView.pageOfFocus = -1;
    });
}

void forgetAnnot(PDPage page, std::int32_t index, void*)
{
    PDAnnot annotation = model::getPageAnnot(page, index);
    forPageViews(model::getPageDoc(page), [&](PageViewRecord& pageView) {
        if (pageView.underPointer == annotation)
            pageView.underPointer = nullptr;
        if (pageView.beforeFocus == annotation)
            pageView.beforeFocus = nullptr;
        if (!isFocusAnnot(&pageView, annotation))
            return;
        const std::int32_t number = model::getPageNumber(page);
        // With the tab order a, b, c and the focus on b, beforeFocus becomes a. If a itself goes,
        // nothing comes before it and only the page number is remembered. Both fields are written
        // after clearFocusAnnot, so these values are the ones that stay.
        const std::vector<PDAnnot> order = tabOrder(&pageView, number, annotation);
        const auto place = std::ranges::find(order, annotation);
        clearFocusAnnot(&pageView);
        pageView.beforeFocus
            = place == order.begin() || place == order.end() ? nullptr : *std::prev(place);
        pageView.pageOfFocus = number;
    });
}

void layOutPages(PDDoc document, std::int32_t change, void*)
{
    if (change == pagesInserted || change == pagesDeleted)
        clearUndoList(findViewDoc(document));
    forPageViews(document, [&](PageViewRecord& pageView) {
        forgetPages(pageView);
        const std::int32_t last = model::getPageCount(document) - 1;
        // If three pages are left, last is 2, and a view on page 4 is set to 2 and sent there. If
        // none are left, last is -1: the page becomes 0 and goToPage isn't called.
        const bool hasGone = pageView.page > last;
        pageView.page = std::clamp(pageView.page, 0, std::max(last, 0));
        invalidateRect(&pageView, nullptr);
        if (hasGone && last >= 0)
            goToPage(&pageView, last);
    });
}

// Detail is the type of the middle argument, which differs between the notifications. It isn't
// read, but the signature has to match.
template <class Detail> void redraw(PDAnnot annotation, Detail, void*)
{
    const CosDoc objects = cos::getObjectDoc(model::getAnnotCosObj(annotation));
    forPageViews(model::docFromCosDoc(objects),
        [](PageViewRecord& pageView) { invalidateRect(&pageView, nullptr); });
}

}

void followDocumentChanges()
{
    const auto listen = [](HostNotification number, auto routine) {
        // The cast hides the signature from the compiler, so each routine must have just the
        // parameters that its notification is sent with.
        hostNotifications().add(number, nullptr, reinterpret_cast<TableRoutine>(routine), nullptr);
    };
    listen(HostNotification::willDeletePages, loseFocusOnPages);
    listen(HostNotification::didChangePages, layOutPages);
    listen(HostNotification::willRemoveAnnot, forgetAnnot);
    listen(HostNotification::didAddAnnot, redraw<PDPage>);
    listen(HostNotification::didChangeAnnot, redraw<Atom>);
}

}

/*
 * Finds the page that an annotation is on and has annotations redrawn in the views. The way to the
 * page is the annotation's "P" entry. Where that is missing, the annotation lists of pages are
 * searched, or the entries are filled in for the widgets of the whole document. Views work with a
 * current page, so a CurrentPage is set up before rectangles are converted or invalidated.
 */
#include "forms/util/screen/annot_views.h"

#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/current_page.h"
#include "forms/util/values/geometry.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

#include <unordered_set>
#include <utility>

namespace {

CosObj pageEntry(PDAnnot annotation)
{
    return Cos.getDictEntry(PDModel.getAnnotCosObj(annotation), "P"_atom);
}

void putPageEntry(PDAnnot annotation, PDPage page)
{
    Cos.putDictEntry(PDModel.getAnnotCosObj(annotation), "P"_atom, PDModel.getPageCosObj(page));
}

template <class Visit> void forEachWidget(PDPage page, Visit visit)
{
    for (std::int32_t i = 0; i < PDModel.getPageAnnotCount(page); ++i) {
        const PDAnnot annotation = PDModel.getPageAnnot(page, i);
        if (PDModel.getAnnotType(annotation) == "Widget"_atom)
            visit(annotation);
    }
}

void completePageEntries(PDDoc document)
{
    for (std::int32_t i = 0; i < PDModel.getPageCount(document); ++i) {
        const HeldPage page = HeldPage::own(PDModel.acquirePage(document, i));
        // Writes the entry for every widget, also where there was one, so that entries naming a
        // foreign page are put right. Annotations of other types aren't touched.
        forEachWidget(page.get(), [&](PDAnnot widget) { putPageEntry(widget, page.get()); });
    }
}

// Programs that join files may leave widgets that name a page which isn't in the document, as those
// of a deleted page do. For each such page, it is enough to look once.
bool isUnknownStray(CosObj page)
{
    static std::unordered_set<CosObj> known;
    // The insertion succeeds only the first time, so the costly pass over all pages isn't repeated
    // for a page that stays unknown. The set is shared by all documents and lasts as long as the
    // program.
    return PDModel.pageFromCosObj(page) < 0 && known.insert(page).second;
}

bool isOnPage(PDAnnot annotation, PDPage page)
{
    const CosObj owner = pageEntry(annotation);
    // An entry that is a dictionary decides alone, whatever the page's list says. The list is
    // searched only when there is none.
    return IsDict(owner) ? Cos.objectsEqual(owner, PDModel.getPageCosObj(page))
                         : PDModel.getPageAnnotIndex(page, annotation) >= 0;
}

}

int GetAnnotPageIndex(PDAnnot annotation)
{
    int index = -1;
    const std::int32_t error = tryHost([&] {
        if (!IsDict(pageEntry(annotation)) || isUnknownStray(pageEntry(annotation)))
            completePageEntries(
                PDModel.docFromCosDoc(Cos.getObjectDoc(PDModel.getAnnotCosObj(annotation))));
        // The entry is fetched anew, because completePageEntries may just have changed it.
        index = PDModel.pageFromCosObj(pageEntry(annotation));
    });
    return error == 0 ? index : -1;
}

PDPage FindAnnotPageInView(PageView pageView, PDAnnot annotation)
{
    CurrentPage current(pageView);
    const int last = PeluView.getLastShownPage(pageView);
    PDPage page = nullptr;
    for (int i = PeluView.getFirstShownPage(pageView); i <= last; ++i) {
        current.set(i);
        page = PeluView.getPageViewPage(pageView);
        if (isOnPage(annotation, page)) {
            // Stored so that the next search can go by the entry instead of the list.
            if (!IsDict(pageEntry(annotation)))
                putPageEntry(annotation, page);
            break;
        }
    }
    return page;
}

HeldPage FindAnnotPage(PageView pageView, PDAnnot annotation)
{
    const PDDoc document = PeluView.getPDFDocument(PeluView.getPageViewDoc(pageView));
    const int first = PeluView.getFirstShownPage(pageView);
    const int last = PeluView.getLastShownPage(pageView);
    HeldPage page;
    // With a negative first page the loop is skipped and the result is empty.
    for (int i = first; first >= 0 && i <= last; ++i) {
        // The assignment lets go of the page from the round before.
        page = HeldPage::own(PDModel.acquirePage(document, i));
        if (isOnPage(annotation, page.get()))
            break;
    }
    return page;
}

bool IsAnnotVisible(PageView pageView, PDAnnot annotation, int& pageIndex)
{
    // An index of -1 asks for a search. What it finds is left in pageIndex, where
    // InvalidateAnnotInAllViews takes it from.
    if (pageIndex == -1)
        if (const HeldPage page = FindAnnotPage(pageView, annotation))
            pageIndex = PDModel.getPageNumber(page.get());
    if (pageIndex == -1 || !PeluView.isPageShown(pageView, pageIndex))
        return false;
    const CurrentPage current(pageView, pageIndex);
    // A shown page may be partly scrolled out of sight, so the rectangle must also meet the
    // visible area.
    return IntersectIntRects(PeluView.pageRectToDevice(pageView, PDModel.getAnnotRect(annotation)),
        PeluView.getAperture(pageView));
}

void InvalidateAnnot(PageView pageView, PDAnnot annotation)
{
    // Expects the annotation's page to be the current one of the view; InvalidateAnnotOnPage sees
    // to that first.
    const DeviceRect rect = PeluView.getAnnotRect(pageView, annotation);
    PeluView.invalidateRect(pageView, &rect);
}

void InvalidateAnnotOnPage(PageView pageView, PDAnnot annotation, int pageIndex)
{
    const CurrentPage current(pageView, pageIndex);
    InvalidateAnnot(pageView, annotation);
}

void InvalidateWidgets(ViewDoc document)
{
    const PageView pageView = PeluView.getPageView(document);
    if (!pageView)
        return;
    // A host error ends the loop without reaching the caller, and the widgets after it aren't
    // invalidated.
    tryHost([&] {
        CurrentPage current(pageView);
        const int last = PeluView.getLastShownPage(pageView);
        for (int i = PeluView.getFirstShownPage(pageView); i <= last; ++i) {
            current.set(i);
            forEachWidget(PeluView.getPageViewPage(pageView),
                [&](PDAnnot widget) { InvalidateAnnot(pageView, widget); });
        }
    });
}

void InvalidateAnnotInAllViews(ViewDoc document, PDAnnot annotation)
{
    for (std::int32_t i = 0; i < PeluView.getPageViewCount(document); ++i) {
        const PageView pageView = PeluView.getNthPageView(document, i);
        // Starts anew for each view, as FindAnnotPage looks only at the pages which that view
        // shows.
        int pageIndex = -1;
        if (IsAnnotVisible(pageView, annotation, pageIndex))
            InvalidateAnnotOnPage(pageView, annotation, pageIndex);
    }
}

int GetRotationRelativeToPage(PDAnnot annotation, int degrees, int pageIndex)
{
    const std::int32_t error = tryHost([&] {
        const PDDoc document
            = PDModel.docFromCosDoc(Cos.getObjectDoc(PDModel.getAnnotCosObj(annotation)));
        const HeldPage page = HeldPage::own(PDModel.acquirePage(document, pageIndex));
        // The remainder keeps the sign in C++, hence the added 360. For 0 degrees on a page turned
        // by 90, -90 becomes 270; for 450 degrees, 360 becomes 0.
        degrees = ((degrees - PDModel.getPageRotate(page.get())) % 360 + 360) % 360;
    });
    // Only quarter turns are passed on: 45 on an unturned page gives 0, just as a host error does.
    return error || degrees % 90 != 0 ? 0 : degrees;
}

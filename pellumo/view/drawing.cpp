/*
 * Keeps what each page view shows as a list of draw calls on its surface, and renews the parts
 * that change. Changes gather in one invalid rectangle until drawNow erases that part and has it
 * painted: for each shown page the paper, then its annotations, then the registered hooks. The
 * drawing functions end in record, which clips to the rectangle being painted. Foreign code runs
 * in the middle of this, so shared state is saved and put back around it.
 */
#include "pellumo/view/drawing.h"

#include "pellumo/core/atoms.h"
#include "pellumo/cos/objects.h"
#include "pellumo/graphics/painter.h"
#include "pellumo/graphics/pdf_content.h"
#include "pellumo/graphics/rects.h"
#include "pellumo/model/model.h"
#include "pellumo/view/annotations.h"
#include "pellumo/view/call_out.h"
#include "pellumo/view/hooks.h"
#include "pellumo/view/page_content.h"
#include "pellumo/view/records.h"
#include "pellumo/view/view.h"
#include "system/work_limit.h"

#include <algorithm>
#include <utility>

namespace pellumo::view {
namespace {

using graphics::DrawKind;

using PageViewCallback = void (*)(PageView);

HookList<DrawProc> drawHooks;
// Each pair is called once, after the next drawing of its page view, and then dropped.
std::vector<std::pair<PageViewCallback, PageView>> callbacks;
int drawingDepth = 0;

// Set while an annotation is drawn, so that drawAppearance can tell when it is asked for that
// annotation's own rectangle.
PDAnnot drawnAnnotation = nullptr;
class DrawnAnnotation {
public:
    explicit DrawnAnnotation(PDAnnot annotation)
        : outer_{std::exchange(drawnAnnotation, annotation)}
    {
    }
    ~DrawnAnnotation() { drawnAnnotation = outer_; }
    DrawnAnnotation(const DrawnAnnotation&) = delete;

private:
    PDAnnot outer_;
};

void drawAnnotation(PageView pageView, PDAnnot annotation, const DeviceRect& update)
{
    PDDoc document = getPDFDocument(getPageViewDoc(pageView));
    if (!model::isAnnotVisible(annotation, model::getOCContext(document)))
        return;
    const DrawnAnnotation drawn{annotation};
    // What the annotation's own flags hide is its handler's business: people who work on a form see
    // hidden fields.
    if (ViewAnnotHandler* handler = annotHandler(annotation); handler && handler->draw) {
        callOut([&] { handler->draw(handler, annotation, pageView, &update); });
        return;
    }
    const CosObj appearance = model::getAnnotAppearance(annotation);
    if (!isAnnotOnScreen(document, annotation))
        return;
    if (cos::getObjectType(appearance) != CosKind::null)
        drawAppearance(pageView, appearance, getAnnotRect(pageView, annotation));
    else if (const CosObj dictionary = model::getAnnotCosObj(annotation);
             !cos::dictHasKey(dictionary, internAtom("AP")) && cos::isIndirect(dictionary)) {
        constexpr Fixed halfOfBorder = 2 * fixedOne;
        FixedRect box = model::getAnnotRect(annotation);
        // Page coordinates grow upwards, so the top is raised and the bottom lowered: a box with
        // left 10, top 50, right 30 and bottom 40 becomes 8, 52, 32, 38.
        box = {box.left - halfOfBorder, box.top + halfOfBorder, box.right + halfOfBorder,
            box.bottom - halfOfBorder};
        record(pageView,
            graphics::annotationCall(dictionary, box, pageRectToDevice(pageView, box),
                model::getPageRotate(getPageViewPage(pageView))));
    }
}

void drawAnnotations(PageView pageView, const DeviceRect& update)
{
    PDPage page = getPageViewPage(pageView);
    // Gathered before anything is drawn, since a script run by the drawing may change the page's
    // annotations while a loop counts them.
    std::vector<std::pair<Fixed, PDAnnot>> annotations;
    for (std::int32_t i = 0; i < model::getPageAnnotCount(page); ++i) {
        PDAnnot annotation = model::getPageAnnot(page, i);
        if (graphics::meet(getAnnotRect(pageView, annotation), update))
            annotations.emplace_back(layerOf(annotation), annotation);
    }
    // Stable, so that annotations of one layer stay in page order: layers 1, 0, 1 are drawn as
    // second, first, third.
    std::stable_sort(annotations.begin(), annotations.end(),
        [](const auto& one, const auto& other) { return one.first < other.first; });
    for (const auto& [layer, annotation] : annotations) {
        if (os::WorkLimit::isPresentTimeUp()) // whoever had them drawn fails
            break;
        if (model::isAnnotValid(annotation)) // drawing one may run a script that removes another
            drawAnnotation(pageView, annotation, update);
    }
}

void drawPaper(PageViewRecord& pageView, const PageFrame& frame, const DeviceRect& update)
{
    PDPage page = getPageViewPage(&pageView);
    const PageContentProvider* provider = findPageContentProvider(page);
    record(&pageView,
        {.kind = DrawKind::page,
            .rect = frame.rect,
            .content
            = provider ? nullptr : graphics::keepPage(model::getPageCosObj(page), frame.crop),
            .rotation = frame.rotation,
            .offsets = edgeOffsets(pageView, frame.crop, frame.rect)});
    if (provider)
        drawPageContent(*provider, page, deviceRectToPage(&pageView, update),
            pageToPort(frame, pageView.zoom), PageContentProvider::onScreen,
            [&](graphics::Kept<graphics::Ink> ink) {
                // Ink is placed relative to the paper: on a page whose frame starts at 20, 30 an
                // area of 0, 0, 10, 10 becomes 20, 30, 30, 40. This is worked out before the ink
                // is moved away.
                const DeviceRect area = graphics::moved(ink->area, frame.rect.left, frame.rect.top);
                record(&pageView, {.kind = DrawKind::ink, .rect = area, .ink = std::move(ink)});
            });
}

void drawPages(PageViewRecord& pageView, const DeviceRect& update)
{
    for (std::int32_t page = getFirstShownPage(&pageView); page <= getLastShownPage(&pageView);
         ++page) {
        const PageFrame frame = frames(pageView)[static_cast<std::size_t>(page)];
        const DeviceRect paper = graphics::intersection(frame.rect, update);
        if (graphics::isEmpty(paper))
            continue;
        // drawPaper and drawAnnotations ask getPageViewPage for their page, so this has to be in
        // place before they run.
        CurrentPage current{&pageView, page};
        drawPaper(pageView, frame, paper);
        drawAnnotations(&pageView, paper);
        // Hooks run once for each page drawn and get the whole update rectangle, not just the
        // page's share. Returning false lets the visit go on to the next hook.
        if (!pageView.suppressed)
            drawHooks.visitUntil([&](const auto& hook) {
                callOut([&] { hook.proc(&pageView, &update, hook.clientData); });
                return false;
            });
    }
}

// Draws what lies in the rectangle, with the page view marked as drawing.
void paint(PageViewRecord& pageView, const DeviceRect& update)
{
    CallScope scope;
    // True for the outermost painting of this page view. A capture made during a drawing finds the
    // mark set already and leaves it set at the end.
    const bool outer = !std::exchange(pageView.drawing, true);
    ++drawingDepth;
    notify(hostNotifications(), HostNotification::willDrawPageView, &pageView);
    const DeviceRect outerClip = std::exchange(pageView.clip, update);
    drawPages(pageView, update);
    pageView.clip = outerClip;
    notify(hostNotifications(), HostNotification::didDrawPageView, &pageView);
    --drawingDepth;
    pageView.drawing = !outer;
}

}

void record(PageView pageView, graphics::DrawCall call)
{
    if (find(pageView))
        pageView->surface.draw(std::move(call), pageView->clip);
}

const graphics::DrawList& drawnOn(PageView pageView)
{
    return pageView->surface.calls();
}

std::string pictureOf(PageView pageView, const DeviceRect& rect)
{
    return graphics::paintPNG(drawnOn(pageView), rect);
}

bool isDrawing()
{
    return drawingDepth > 0;
}

void invalidateRect(PageView pageView, const DeviceRect* rect)
{
    if (!find(pageView))
        return;
    // One rectangle holds all changes: 0, 0, 10, 10 and 90, 90, 100, 100 make 0, 0, 100, 100, so
    // what lies between is drawn again too.
    const DeviceRect changed = rect ? *rect : pageView->aperture;
    if (!graphics::isEmpty(changed))
        pageView->invalid
            = pageView->invalid ? graphics::enclosing(*pageView->invalid, changed) : changed;
}

void drawNow(PageView pageView)
{
    // Within a change or a drawing the invalid rectangle stays, for a later call to draw.
    if (!find(pageView) || !pageView->invalid || pageView->changes > 0 || pageView->drawing)
        return;
    // Emptied before painting, so that what is invalidated meanwhile is kept for the next call.
    const DeviceRect update = graphics::intersection(
        *std::exchange(pageView->invalid, std::nullopt), pageView->aperture);
    if (graphics::isEmpty(update))
        return;
    pageView->surface.erase(update);
    pageView->surface.forgetOutside(pageView->aperture);
    paint(*pageView, update);

    // The due callbacks are taken off the list first. One of them may then add or remove callbacks
    // without disturbing the loop, and what it adds waits for the next drawing.
    const auto isOurs = [pageView](const auto& callback) { return callback.second == pageView; };
    std::vector<std::pair<PageViewCallback, PageView>> due;
    std::copy_if(callbacks.begin(), callbacks.end(), std::back_inserter(due), isOurs);
    std::erase_if(callbacks, isOurs);
    for (const auto& [callback, whose] : due)
        callOut([&] { callback(whose); });
}

graphics::Surface capture(PageView pageView, const DeviceRect& rect)
{
    // Painting goes to whatever surface the page view has, so an empty one takes its place for a
    // while. The invalid rectangle isn't used up by this.
    graphics::Surface shown = std::exchange(pageView->surface, graphics::Surface{rect});
    paint(*pageView, rect);
    return std::exchange(pageView->surface, std::move(shown));
}

// Changes nest: drawNow does nothing until each begin has had its end. The end itself doesn't
// draw.
void beginPageViewChange(PageView pageView)
{
    if (find(pageView))
        ++pageView->changes;
}

void endPageViewChange(PageView pageView)
{
    if (find(pageView) && pageView->changes > 0)
        --pageView->changes;
}

void setSuppressDrawing(PageView pageView, bool suppress)
{
    if (find(pageView))
        pageView->suppressed = suppress;
}

HostColor getDrawingColor(PageView pageView)
{
    return find(pageView) ? pageView->color : HostColor{};
}

void setDrawingColor(PageView pageView, const HostColor& color)
{
    if (find(pageView))
        pageView->color = color;
}

void drawAppearance(PageView pageView, CosObj appearance, const DeviceRect& rect)
{
    PDPage page = getPageViewPage(pageView);
    if (!page)
        return;
    graphics::DrawCall call = graphics::formCall(appearance, rect, model::getPageRotate(page));
    // Whole device units lose where the annotation's edges lie between pixels, so the offsets
    // carry it. They fit only the annotation's own rectangle; an appearance drawn elsewhere goes
    // without.
    if (model::isAnnotValid(drawnAnnotation) && rect == getAnnotRect(pageView, drawnAnnotation))
        call.offsets = edgeOffsets(*pageView, model::getAnnotRect(drawnAnnotation), rect);
    record(pageView, std::move(call));
}

void drawRectOutline(PageView pageView, const DeviceRect& rect, std::int16_t width,
    const Fixed* dashes, std::int32_t dashCount)
{
    record(pageView,
        {DrawKind::frame, rect, getDrawingColor(pageView), width,
            {dashes, dashes + (dashes ? dashCount : 0)}});
}

void drawRectStyled(PageView pageView, const DeviceRect& rect, std::int16_t width,
    const Fixed* dashes, std::int32_t dashCount, std::int32_t)
{
    record(pageView,
        {DrawKind::handles, rect, getDrawingColor(pageView), width,
            {dashes, dashes + (dashes ? dashCount : 0)}});
}

void invertRect(PageView pageView, const DeviceRect& rect, bool)
{
    record(pageView, {DrawKind::invert, rect});
}

void registerDrawProc(DrawProc proc, void* clientData)
{
    drawHooks.add(proc, clientData);
}

void unregisterDrawProcWithData(DrawProc proc, void* clientData)
{
    drawHooks.remove(proc, clientData);
}

// A pair added twice is called twice, and one removal takes out both.
void addPageViewCallback(void (*callback)(PageView), PageView pageView)
{
    callbacks.emplace_back(callback, pageView);
}

void removePageViewCallback(void (*callback)(PageView), PageView pageView)
{
    std::erase(callbacks, std::pair{callback, pageView});
}

}

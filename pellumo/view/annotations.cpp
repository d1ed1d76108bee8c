/*
 * Finds annotations by page, by point and by tab order, and scrolls the window to them. Handlers
 * are registered per type, and the layer that they report decides which of several annotations
 * under a point is on top. Positions on the screen are worked out with the annotation's page made
 * current, which CurrentPage does for a while and then takes back. An Aim that is alive overrides
 * the layers, so that a click reaches its target.
 */
#include "pellumo/view/annotations.h"

#include "pellumo/api/form_flags.h"
#include "pellumo/core/atoms.h"
#include "pellumo/cos/objects.h"
#include "pellumo/graphics/rects.h"
#include "pellumo/model/model.h"
#include "pellumo/support/support.h"
#include "pellumo/view/call_out.h"
#include "pellumo/view/records.h"
#include "pellumo/view/view.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace pellumo::view {
namespace {

// In the order of registration. The pointers are not owned: a handler must stay alive until it is
// unregistered.
std::vector<ViewAnnotHandler*>& annotHandlers()
{
    static std::vector<ViewAnnotHandler*> registered;
    return registered;
}

// The target of the innermost Aim, or null while none is alive.
PDAnnot aim = nullptr;

}

void registerAnnotHandler(ViewAnnotHandler* handler)
{
    annotHandlers().push_back(handler);
}

void unregisterAnnotHandler(ViewAnnotHandler* handler)
{
    std::erase(annotHandlers(), handler);
}

ViewAnnotHandler* getAnnotHandlerByType(Atom type)
{
    const auto& registered = annotHandlers();
    // Searched from the end, so that the handler registered last wins; once it is unregistered the
    // one before it serves again. Each is asked for its type at every search, since nothing is
    // remembered.
    const auto found = std::find_if(registered.rbegin(), registered.rend(),
        [type](ViewAnnotHandler* handler) { return handler->getType(handler) == type; });
    return found == registered.rend() ? nullptr : *found;
}

ViewAnnotHandler* annotHandler(PDAnnot annotation)
{
    return getAnnotHandlerByType(model::getAnnotType(annotation));
}

// Annotations without a handler, or whose handler tells no layer, lie in layer 0. So do those
// whose handler fails, because callOut then answers with zero.
Fixed layerOf(PDAnnot annotation)
{
    ViewAnnotHandler* handler = annotHandler(annotation);
    return handler && handler->getLayer
        ? callOut([&] { return handler->getLayer(handler, annotation); })
        : 0;
}

// The order of the members matters: page_ has to be settled before the initializer of former_
// turns the view to it and keeps the page that was current until then.
CurrentPage::CurrentPage(PageView pageView, std::int32_t page)
    : pageView_{pageView}
    , page_{page < 0 ? getCurrentPageNum(pageView) : page}
    , former_{setPageViewPageNum(pageView, page_)}
{
}

CurrentPage::~CurrentPage()
{
    if (getCurrentPageNum(pageView_) == page_) // else somebody turned to another page
        setPageViewPageNum(pageView_, former_);
}

std::int32_t annotPage(PageView pageView, PDAnnot annotation)
{
    PDDoc document = getPDFDocument(getPageViewDoc(pageView));
    // Holds the page only while it looks, so a search through a long document does not keep all
    // its pages acquired.
    const auto lists = [&](std::int32_t index) {
        PDPage page = model::acquirePage(document, index);
        const bool found = model::getPageAnnotIndex(page, annotation) >= 0;
        model::releasePage(page);
        return found;
    };
    // An annotation may name its page, rightly or wrongly.
    static const Atom P = internAtom("P");
    const CosObj named = cos::getDictEntry(model::getAnnotCosObj(annotation), P);
    if (cos::getObjectType(named) != CosKind::null)
        if (const std::int32_t index = model::pageFromCosObj(named); index >= 0 && lists(index))
            return index;
    // Without a usable hint each page is searched in turn, which takes time in a long document.
    // The first page that lists the annotation is the answer.
    const std::int32_t count = model::getPageCount(document);
    for (std::int32_t index = 0; index < count; ++index)
        if (lists(index))
            return index;
    return -1;
}

bool isAnnotOnScreen(PDDoc document, PDAnnot annotation)
{
    return !(model::getAnnotFlags(annotation) & (annotHidden | annotNoView))
        && model::isAnnotVisible(annotation, model::getOCContext(document));
}

// The callers in this file make the annotation's page current before they ask.
DeviceRect getAnnotRect(PageView pageView, PDAnnot annotation)
{
    return pageRectToDevice(pageView, model::getAnnotRect(annotation));
}

// Keeps the target that was set before, so Aims can be nested. They must end in the reverse order
// of their making, or a former target would come back too late.
Aim::Aim(PDAnnot target)
    : former_{std::exchange(aim, target)}
{
}

Aim::~Aim()
{
    aim = former_;
}

bool isAimedPast(PDAnnot annotation)
{
    return aim && aim != annotation;
}

// One without a size has its middle all the same.
static bool isHit(const DeviceRect& rect, std::int32_t x, std::int32_t y)
{
    // A rectangle whose edges all meet at 10, 20 is hit at exactly that point. Halves are cut off:
    // edges at 10 and 13 have their middle at 11.
    return graphics::contains(rect, x, y)
        || (x == (rect.left + rect.right) / 2 && y == (rect.top + rect.bottom) / 2);
}

PDAnnot getAnnotAtPoint(PageView pageView, std::int32_t x, std::int32_t y)
{
    if (!find(pageView))
        return nullptr;
    const std::int32_t index = pageAt(*pageView, x, y);
    if (index < 0)
        return nullptr;
    // Rectangles on the screen are worked out for the current page, so the page under the point
    // has to be current during the search.
    CurrentPage current{pageView, index};
    PDPage page = getPageViewPage(pageView);
    // The target of an Aim wins without regard to layers or to being hidden, but only on this page
    // and under this point. Its validity is checked first, before anything is read from it.
    if (aim && model::isAnnotValid(aim) && annotPage(pageView, aim) == index
        && isHit(getAnnotRect(pageView, aim), x, y))
        return aim;
    std::optional<std::pair<Fixed, PDAnnot>> top;
    for (std::int32_t i = 0; i < model::getPageAnnotCount(page); ++i) {
        PDAnnot annotation = model::getPageAnnot(page, i);
        if (!graphics::contains(getAnnotRect(pageView, annotation), x, y)
            || !isAnnotOnScreen(pageView->document->document, annotation))
            continue;
        const Fixed layer = layerOf(annotation);
        // With >= the later of two in the same layer wins: for layers 0, 1, 1 in the order of the
        // page, the third is the answer.
        if (!top || layer >= top->first)
            top = {layer, annotation};
    }
    return top ? top->second : nullptr;
}

void scrollIntoView(PageView pageView, const DeviceRect& rect)
{
    const DeviceRect shown = getAperture(pageView);
    // As little as brings it in; what is larger than the aperture shows its top left.
    const auto shift = [](std::int32_t low, std::int32_t high, std::int32_t from, std::int32_t to) {
        // With a window from 100 to 300, a span from 280 to 340 moves it by 40, one from 50 to 90
        // by -50, and one from 150 to 200 not at all. A span from 150 to 400 is too long to fit
        // and moves it by 50, to where the span starts.
        return low < from || high - low > to - from ? low - from : std::max(high - to, 0);
    };
    const std::int32_t right = shift(rect.left, rect.right, shown.left, shown.right);
    const std::int32_t down = shift(rect.top, rect.bottom, shown.top, shown.bottom);
    if (right || down)
        scrollTo(pageView, shown.left + right, shown.top + down);
}

void scrollAnnotIntoView(PageView pageView, PDAnnot annotation)
{
    const std::int32_t page = annotPage(pageView, annotation);
    if (page < 0)
        return;
    CurrentPage current{pageView, page};
    scrollIntoView(pageView, getAnnotRect(pageView, annotation));
}

bool sortAnnotsInTabOrder(PageView pageView, std::int32_t index)
{
    // Releases the page on every way out.
    const std::unique_ptr<PDPageRecord, void (*)(PDPage)> held{
        model::acquirePage(getPDFDocument(getPageViewDoc(pageView)), index), model::releasePage};
    const PDPage page = held.get();
    if (const Atom kind = model::getPageTabOrder(page); kind != "R"_atom && kind != "C"_atom)
        return false;
    // Only the places of visible annotations are filled anew. A list of A, H, B with H hidden and
    // the order B, A becomes B, H, A. The loop ends when the order is used up, so tabOrder must
    // name just as many as the page shows.
    const std::vector<PDAnnot> order = tabOrder(pageView, index);
    const CosObj list = cos::getDictEntry(model::getPageCosObj(page), "Annots"_atom);
    bool isChanged = false;
    auto next = order.begin();
    for (std::int32_t i = 0; next != order.end(); ++i) {
        const PDAnnot present = model::getPageAnnot(page, i);
        if (!isAnnotOnScreen(model::getPageDoc(page), present))
            continue;
        if (present != *next) {
            cos::putArrayItem(list, i, model::getAnnotCosObj(*next));
            isChanged = true;
        }
        ++next;
    }
    return isChanged;
}

// The memory comes from the host's own allocator, since it is a plug-in that frees it. For an
// empty list nothing is allocated or copied.
std::int32_t handOver(std::span<const PDAnnot> list, PDAnnot** annotations)
{
    *annotations
        = list.empty() ? nullptr : static_cast<PDAnnot*>(support::allocMemory(list.size_bytes()));
    std::ranges::copy(list, *annotations);
    return static_cast<std::int32_t>(list.size());
}

// All that the page lists, in the order of the page, hidden ones too; getTabOrderAnnots leaves
// those out.
std::int32_t getPageAnnots(PageView pageView, std::int32_t index, PDAnnot** annotations)
{
    const CurrentPage current{pageView, index};
    PDPage page = getPageViewPage(pageView);
    std::vector<PDAnnot> all;
    for (std::int32_t i = 0, count = model::getPageAnnotCount(page); i < count; ++i)
        all.push_back(model::getPageAnnot(page, i));
    return handOver(all, annotations);
}

std::int32_t getTabOrderAnnots(PageView pageView, std::int32_t page, PDAnnot** annotations)
{
    return handOver(tabOrder(pageView, page), annotations);
}

}

#include "pellumo/view/focus.h"
#include "pellumo/core/atoms.h"
#include "pellumo/model/model.h"
#include "pellumo/model/reading.h"
#include "pellumo/view/accessibility.h"
#include "pellumo/view/annotations.h"
#include "pellumo/view/call_out.h"
#include "pellumo/view/destinations.h"
#include "pellumo/view/records.h"
#include "pellumo/view/view.h"

#include <algorithm>
#include <utility>

namespace pellumo::view {
namespace {

bool same(PDAnnot one, PDAnnot other)
{
    return one && other && model::annotsEqual(one, other);
}

// Annotations that nobody handles, links for example, take the focus and do nothing with it.
bool canPerform(
    PageView pageView, PDAnnot annotation, std::uint16_t operation, const FocusRecord* request)
{
    ViewAnnotHandler* handler = annotHandler(annotation);
    if (!handler || !handler->canPerformOp)
        return operation == ViewAnnotHandler::takeFocus;
    return callOut(
        [&] { return handler->canPerformOp(handler, annotation, pageView, operation, request); });
}

bool perform(
    PageView pageView, PDAnnot annotation, std::uint16_t operation, const FocusRecord* request)
{
    ViewAnnotHandler* handler = annotHandler(annotation);
    return handler && handler->performOp && callOut([&] {
        return handler->performOp(handler, annotation, pageView, operation, request);
    });
}

struct TabStop {
    PDAnnot annotation = nullptr;
    bool leavesDocument = false;
};

enum TabDirection : std::int32_t { first = 0, last = 1, next = 2, previous = 3 };

// Where the handler of the annotation would go from it. The handler of fields may know the way from
// what nobody handles, a link among them, and from a field that is no more (null).
TabStop askForStop(PageView pageView, PDAnnot annotation, TabDirection direction)
{
    ViewAnnotHandler* handler = annotation ? annotHandler(annotation) : nullptr;
    if (!handler)
        handler = getAnnotHandlerByType("Widget"_atom);
    if (!handler || !handler->nextTabAnnot)
        return {};
    PDAnnot stop = nullptr;
    std::int32_t page = 0;
    const bool found = callOut([&] {
        return handler->nextTabAnnot(handler, annotation, pageView, direction, &stop, &page);
    });
    return found ? TabStop{stop, !stop} : TabStop{};
}

bool takeFocusByTab(PageView pageView, PDAnnot annotation)
{
    FocusRecord request;
    request.origin = FocusRecord::tab;
    if (!canPerform(pageView, annotation, ViewAnnotHandler::takeFocus, &request))
        return false;
    scrollAnnotIntoView(pageView, annotation);
    return setFocusAnnot(pageView, annotation, &request);
}

// Every annotation of the document in the order of Tab, once around, from behind the given one. It
// may have been hidden, or removed since it had the focus.
template <class Visit>
bool visitInTabOrder(PageView pageView, PDAnnot from, bool backwards, Visit&& visit)
{
    PDDoc document = getPDFDocument(getPageViewDoc(pageView));
    const std::int32_t count = model::getPageCount(document);
    if (count == 0)
        return false;
    std::int32_t start = getFirstShownPage(pageView);
    if (from) {
        start = std::max(annotPage(pageView, from), 0);
    } else if (const std::int32_t page = std::exchange(pageView->pageOfFocus, -1);
               page >= 0 && page < count) {
        start = page;
        from = std::exchange(pageView->beforeFocus, nullptr);
        if (from && backwards && visit(from))
            return true;
    }
    for (std::int32_t step = 0; step <= count; ++step) {
        const std::int32_t page = (start + (backwards ? count - step % count : step)) % count;
        std::vector<PDAnnot> annotations = tabOrder(pageView, page, from);
        if (backwards)
            std::reverse(annotations.begin(), annotations.end());
        // The first page comes twice: what lies behind the start now, the rest at the end.
        const auto here = std::find_if(annotations.begin(), annotations.end(),
            [from](PDAnnot annotation) { return same(annotation, from); });
        auto begin = annotations.begin();
        auto end = annotations.end();
        if (step == 0 && here != end)
            begin = here + 1;
        if (step == count)
            end = here;
        for (; begin != end; ++begin)
            if (!find(pageView) || visit(*begin))
                return true;
    }
    return false;
}

// Tab goes on at the first annotation that doesn't lie above the place.
void continueTabAt(PageView pageView, const Destination& place)
{
    clearFocusAnnot(pageView);
    if (!find(pageView) || pageView->focus)
        return;
    const std::vector<PDAnnot> order = tabOrder(pageView, place.page);
    const auto next = std::ranges::find_if(order, [&](PDAnnot annotation) {
        return !place.top || model::getAnnotRect(annotation).bottom < *place.top;
    });
    pageView->beforeFocus = next == order.begin() ? nullptr : *std::prev(next);
    pageView->pageOfFocus = place.page;
}

}

PDAnnot getFocusAnnot(PageView pageView)
{
    return find(pageView) ? pageView->focus : nullptr;
}

bool isFocusAnnot(PageView pageView, PDAnnot annotation)
{
    return same(getFocusAnnot(pageView), annotation);
}

bool setFocusAnnot(PageView pageView, PDAnnot annotation, const FocusRecord* request)
{
    if (!find(pageView) || !model::isAnnotValid(annotation))
        return false;
    if (isFocusAnnot(pageView, annotation))
        return true;
    CallScope scope;
    if (!canPerform(pageView, annotation, ViewAnnotHandler::takeFocus, request))
        return false;
    PDAnnot former = pageView->focus ? pageView->focus : pageView->left;
    clearFocusAnnot(pageView);
    // What ran just now may have moved the focus elsewhere, or deleted, hidden or locked the
    // annotation.
    if (!find(pageView) || pageView->focus)
        return isFocusAnnot(pageView, annotation);
    if (former
        && (!model::isAnnotValid(annotation)
            || !canPerform(pageView, annotation, ViewAnnotHandler::takeFocus, request))) {
        pageView->left = former;
        return false;
    }
    const std::int32_t page = annotPage(pageView, annotation);
    if (page < 0)
        return false;
    setPageViewPageNum(pageView, page);
    pageView->focus = annotation;
    pageView->left = nullptr;
    pageView->pageOfFocus = -1;
    const DeviceRect rect = getAnnotRect(pageView, annotation);
    invalidateRect(pageView, &rect); // it looks otherwise with the focus
    forgetAccessibleFocus(); // until its handler tells of it
    const FocusRecord* const outer = std::exchange(pageView->focusRequest, request);
    perform(pageView, annotation, ViewAnnotHandler::takeFocus, request);
    if (find(pageView))
        pageView->focusRequest = outer;
    return isFocusAnnot(pageView, annotation);
}

bool getFocusAnnotWithData(PageView pageView, PDAnnot* annotation, FocusRecord* request)
{
    if (!getFocusAnnot(pageView) || !pageView->focusRequest)
        return false;
    *annotation = pageView->focus;
    *request = *pageView->focusRequest;
    return true;
}

void resetFocus(PageView pageView)
{
    if (!find(pageView))
        return;
    clearSelection(getPageViewDoc(pageView), false);
    pageView->focus = pageView->left = nullptr;
}

bool clearFocusAnnot(PageView pageView)
{
    if (!find(pageView))
        return false;
    pageView->left = nullptr;
    if (!pageView->focus)
        return false;
    CallScope scope;
    PDAnnot former = std::exchange(pageView->focus, nullptr);
    if (model::isAnnotValid(former))
        perform(pageView, former, ViewAnnotHandler::loseFocus, nullptr);
    return true;
}

bool leaveFocusAnnot(PageView pageView)
{
    const PDAnnot former = getFocusAnnot(pageView);
    const bool isLeft = clearFocusAnnot(pageView);
    if (isLeft && find(pageView) && !pageView->focus)
        pageView->left = former;
    return isLeft;
}

bool activateFocusAnnot(PageView pageView, std::int32_t operation)
{
    const auto code = static_cast<std::uint16_t>(operation);
    PDAnnot focus = getFocusAnnot(pageView);
    CallScope scope;
    if (focus && code == ViewAnnotHandler::activate && followLink(pageView, focus))
        return true;
    return focus && model::isAnnotValid(focus) && canPerform(pageView, focus, code, nullptr)
        && perform(pageView, focus, code, nullptr);
}

bool followLink(PageView pageView, PDAnnot link)
{
    if (!model::isAnnotValid(link) || annotHandler(link)
        || model::getAnnotType(link) != "Link"_atom)
        return false;
    const CosObj own = model::getAnnotCosObj(link);
    const CosObj action = model::entryOf(own, "A"_atom);
    // A destination stands for the way to it.
    const CosObj way
        = model::isKind(action, CosKind::null) ? model::entryOf(own, "Dest"_atom) : action;
    const PDDoc document = getPDFDocument(getPageViewDoc(pageView));
    const bool isAction = model::isDictionary(way) && !model::isNull(model::entryOf(way, "S"_atom));
    const auto place = !isAction ? findDestination(document, way)
        : model::nameOf(model::entryOf(way, "S"_atom)) == "GoTo"_atom
        ? findDestination(document, model::entryOf(way, "D"_atom))
        : std::nullopt;
    performAction(getPageViewDoc(pageView), model::actionFromCosObj(way));
    if (place && find(pageView))
        continueTabAt(pageView, *place);
    return true;
}

bool endAnnotEdit(PageView pageView, PDAnnot annotation)
{
    CallScope scope;
    return find(pageView) && model::isAnnotValid(annotation)
        && canPerform(pageView, annotation, ViewAnnotHandler::endEditing, nullptr)
        && perform(pageView, annotation, ViewAnnotHandler::endEditing, nullptr);
}

bool moveFocusByTab(PageView pageView, bool backwards)
{
    CallScope scope;
    PDAnnot focus = getFocusAnnot(pageView);
    if (!focus && find(pageView))
        focus = pageView->left;
    if (focus && !model::isAnnotValid(focus))
        focus = nullptr;
    // Also where the scripts of the field that was left have chosen another one.
    const auto hasMoved = [&](PDAnnot to) {
        return takeFocusByTab(pageView, to)
            || (getFocusAnnot(pageView) && !isFocusAnnot(pageView, focus));
    };

    // The scripts of the one that is left may show others, which come next then.
    const auto stopBehind = [&](PDAnnot from) {
        return askForStop(pageView, from, backwards ? previous : next).annotation;
    };
    PDAnnot other = focus && isFocusAnnot(pageView, focus) ? stopBehind(focus) : nullptr;
    if (other && !same(other, focus)) {
        clearFocusAnnot(pageView);
        if (!find(pageView) || pageView->focus)
            return true;
        pageView->left = focus;
        // Also where the pages were written anew meanwhile, and the field with them.
        const PDAnnot next = stopBehind(focus);
        // Its scripts have led to a field that came to its page only now, in a new row for example.
        if (!find(pageView) || (pageView->focus && !same(pageView->focus, focus)))
            return true;
        if (next && hasMoved(next))
            return true;
        if (!next || !model::isAnnotValid(focus)) { // they have taken it away
            if (hasMoved(other))
                return true;
            focus = model::isAnnotValid(other) ? other : nullptr;
        }
    }

    // The annotation's own handler knows the way among what is on screen. It may name a stop that
    // refuses the focus; the way goes on behind that.
    std::vector<PDAnnot> passed;
    for (PDAnnot from = focus; !from || model::isAnnotValid(from); from = passed.back()) {
        const TabStop stop = askForStop(pageView, from, backwards ? previous : next);
        if (stop.leavesDocument)
            return clearFocusAnnot(pageView);
        if (!stop.annotation || same(stop.annotation, focus)
            || std::any_of(passed.begin(), passed.end(),
                [&](PDAnnot other) { return same(other, stop.annotation); }))
            break;
        if (hasMoved(stop.annotation))
            return true;
        passed.push_back(stop.annotation);
    }
    if (focus && !model::isAnnotValid(focus)) // its own script has removed it
        focus = !passed.empty() && model::isAnnotValid(passed.back()) ? passed.back() : nullptr;

    return visitInTabOrder(pageView, focus, backwards, [&](PDAnnot candidate) {
        FocusRecord request;
        request.origin = FocusRecord::tab;
        if (!canPerform(pageView, candidate, ViewAnnotHandler::takeFocus, &request))
            return false;
        // Several annotations may be one stop, as the buttons of a radio group are. Some of them
        // may then be none at all.
        scrollAnnotIntoView(pageView, candidate);
        PDAnnot annotation = candidate;
        if (ViewAnnotHandler* handler = annotHandler(candidate); handler && handler->nextTabAnnot)
            annotation = askForStop(pageView, candidate, backwards ? last : first).annotation;
        return annotation && !same(annotation, focus) && hasMoved(annotation);
    });
}

}

/*
 * Turns drawing, moving and resizing in the form layout into calls on the authoring handlers of
 * the annotations. Each entry point first checks the layout and the tool or selection, then opens
 * a Gesture and tests the target against the page before a handler changes anything. The Gesture
 * closes its undo group in its destructor, so a Refused thrown halfway still leaves the group
 * ended. changeEach is the common loop for changes to several annotations, and makes each one's
 * page current before its handler runs.
 */
#include "pellumo/ui/authoring/gestures.h"

#include "pellumo/api/limits.h"
#include "pellumo/core/atoms.h"
#include "pellumo/model/model.h"
#include "pellumo/text/text.h"
#include "pellumo/ui/authoring/authoring_handlers.h"
#include "pellumo/ui/authoring/edit_mode.h"
#include "pellumo/ui/authoring/widget_selection.h"
#include "pellumo/ui/controls/window.h"
#include "pellumo/ui/pages/property_container.h"
#include "pellumo/ui/ui.h"
#include "pellumo/ui/utf8.h"
#include "pellumo/view/annotations.h"
#include "pellumo/view/undo.h"
#include "pellumo/view/view.h"

#include <algorithm>

namespace pellumo::ui {
namespace {

void requireLayout(ViewDoc document)
{
    if (!isInLayout(document))
        throw Refused{"the form is not being edited"};
}

// The pointer reaches no further than the page.
void requireOnPage(PageView pageView, const FixedRect& rect)
{
    // Compares with the page that is current in the view, so callers switch pages first. Only a
    // rectangle wholly outside is refused: with a crop box from 0 to 600 across, one from 590 to
    // 700 passes and one from 601 to 700 doesn't.
    const FixedRect crop = model::getCropBox(view::getPageViewPage(pageView));
    if (rect.right < crop.left || rect.left > crop.right || rect.top < crop.bottom
        || rect.bottom > crop.top)
        throw Refused{"that is beside the page"};
}

std::vector<PDAnnot> requireChangeableSelection(ViewDoc document)
{
    requireLayout(document);
    // The span looks into the live selection, which handlers may replace. The copy stays usable
    // through the whole gesture.
    const std::span<const PDAnnot> present = annotsSelectedIn(document);
    const std::vector<PDAnnot> selected{present.begin(), present.end()};
    if (selected.empty())
        throw Refused{"no field is selected"};
    // One annotation that can't be changed refuses the whole gesture, before an undo group is
    // open.
    for (const PDAnnot each : selected)
        if (!authoringHandlerToChange(document, each))
            throw Refused{"a selected field is locked or signed"};
    return selected;
}

FixedPoint topLeftAsSeen(const FixedRect& rect, std::int32_t rotation)
{
    // Page coordinates grow upwards, and the page is turned clockwise. The corner seen at the top
    // left is left/top at 0, left/bottom at 90, right/bottom at 180 and right/top at 270 degrees.
    return {rotation < 180 ? rect.left : rect.right,
        rotation == 90 || rotation == 180 ? rect.bottom : rect.top};
}

FixedRect movedBy(const FixedRect& rect, const FixedPoint& shift)
{
    const auto add = [](Fixed place, Fixed distance) {
        // The sum is made in 64 bits, as two large coordinates could overflow a Fixed before the
        // clamp sees them.
        return static_cast<Fixed>(std::clamp<std::int64_t>(
            std::int64_t{place} + distance, -maxCoordinate, maxCoordinate));
    };
    return {add(rect.left, shift.x), add(rect.top, shift.y), add(rect.right, shift.x),
        add(rect.bottom, shift.y)};
}

}

Gesture::Gesture(ViewDoc document, const char* deed)
    : document_{document}
    , deed_{deed}
{
    // These two calls come before the group opens, so what they change is not part of this undo
    // step.
    endTextEditing();
    announceViewEvent(ViewEvent::pressOutside);
    view::beginUndoGroup(document);
}

Gesture::~Gesture()
{
    const HostText undo = text::newText(), redo = text::newText();
    // With the deed "Move" the title is "Undo Move of Multiple Fields". Without a deed both texts
    // stay empty.
    if (deed_) {
        setUTF8(undo, std::string{"Undo "} + deed_ + " of Multiple Fields");
        setUTF8(redo, std::string{"Redo "} + deed_ + " of Multiple Fields");
    }
    view::endUndoGroup(document_, undo, redo);
    text::destroyText(undo);
    text::destroyText(redo);
    // An exception that left a destructor would end the program, above all while a Refused is
    // already on its way.
    catchError([&] { sortChangedPages(document_); });
    refreshProperties();
}

bool changeEach(ViewDoc document, std::span<const PDAnnot> annotations, const AnnotChange& change)
{
    const PageView pageView = view::getPageView(document);
    bool all = true;
    for (const PDAnnot each : annotations) {
        const std::int32_t page = view::annotPage(pageView, each);
        if (page < 0)
            continue; // a script has removed it
        const view::CurrentPage current{pageView, page};
        AuthoringHandlerRecord* handler = authoringHandlerToChange(document, each);
        // A failure is remembered but doesn't stop the loop, so the remaining annotations still
        // get their turn. A missing handler counts as a failure, an annotation without a page
        // doesn't.
        all &= handler && view::callOut([&] { return change(handler, each, pageView); });
    }
    return all;
}

FixedRect enclosingRect(const FixedRect& one, const FixedRect& other)
{
    return {std::min(one.left, other.left), std::max(one.top, other.top),
        std::max(one.right, other.right), std::min(one.bottom, other.bottom)};
}

PDAnnot drawAnnot(ViewDoc document, Atom tool, std::int32_t page, const FixedRect& box)
{
    requireLayout(document);
    AuthoringHandlerRecord* handler = authoringHandlerOfTool(document, tool);
    if (!handler || !getToolByType(tool))
        throw Refused{"the document has no tool '" + escapeBreaks(atomName(tool)) + "'"};
    if (page < 0 || page >= model::getPageCount(view::getPDFDocument(document)))
        throw Refused{"there is no such page"};

    const Gesture gesture{document, nullptr};
    const PageView pageView = view::getPageView(document);
    // Must precede requireOnPage, which reads the crop box of the current page.
    view::goToPage(pageView, page);
    requireOnPage(pageView, box);
    setActiveTool(getToolByType(tool), true);
    const FixedPoint point{box.left, box.top};
    // No width or no height is enough for a click, which then takes place at the top left corner
    // of the box.
    const bool isClick = box.left == box.right || box.top == box.bottom;
    PDAnnot made = nullptr;
    if (!view::callOut([&] {
            return isClick ? handler->createAtPoint(handler, tool, pageView, &point, &made)
                           : handler->createInRect(handler, tool, pageView, &box, &made);
        }))
        throw Refused{"no field was made"};
    view::scrollAnnotIntoView(pageView, made);
    selectAnnots(document, {made});
    return made;
}

void moveSelection(ViewDoc document, const FixedPoint& corner)
{
    const std::vector<PDAnnot> selected = requireChangeableSelection(document);
    const Gesture gesture{document, selected.size() > 1 ? "Move" : nullptr};
    const PageView pageView = view::getPageView(document);
    FixedRect all = model::getAnnotRect(selected.front());
    for (const PDAnnot each : selected)
        all = enclosingRect(all, model::getAnnotRect(each));
    // The corner is understood in the rotation of the first annotation's page, even when the
    // selection spans several.
    const view::CurrentPage first{pageView, view::annotPage(pageView, selected.front())};
    const FixedPoint from
        = topLeftAsSeen(all, model::getPageRotate(view::getPageViewPage(pageView)));
    // One shift serves all, so they keep their distances. On an upright page, a common rectangle
    // with its top left at (100, 700) and a corner of (120, 690) give (20, -10).
    const FixedPoint shift{corner.x - from.x, corner.y - from.y};
    if (shift == FixedPoint{})
        return;
    // All targets are checked before the first move, so a refusal here leaves every annotation
    // where it was.
    for (const PDAnnot each : selected) {
        const view::CurrentPage current{pageView, view::annotPage(pageView, each)};
        requireOnPage(pageView, movedBy(model::getAnnotRect(each), shift));
    }
    if (!changeEach(
            document, selected, [&](AuthoringHandlerRecord* handler, PDAnnot each, PageView) {
                const FixedRect rect = movedBy(model::getAnnotRect(each), shift);
                return handler->moveAnnot(handler, each, pageView, &rect);
            }))
        throw Refused{"a selected field did not move"};
}

void resizeSelection(ViewDoc document, const FixedRect& rect)
{
    const std::vector<PDAnnot> selected = requireChangeableSelection(document);
    if (selected.size() > 1)
        throw Refused{"a rectangle is for one widget, and several are selected"};
    const Gesture gesture{document, nullptr};
    const PageView pageView = view::getPageView(document);
    const PDAnnot annotation = selected.front();
    const view::CurrentPage current{pageView, view::annotPage(pageView, annotation)};
    requireOnPage(pageView, rect);
    AuthoringHandlerRecord* handler = authoringHandlerOf(model::getAnnotType(annotation));
    Fixed width = 0, height = 0;
    view::callOut([&] { handler->getMinimumAnnotSize(handler, annotation, &width, &height); });
    // The sizes stay 0 if the handler sets none. The floor of 1 then still refuses empty and
    // inverted rectangles: left 50 and right 50 give a width of 0.
    if (rect.right - rect.left < std::max(width, 1) || rect.top - rect.bottom < std::max(height, 1))
        throw Refused{"the field can't be as small as that"};
    if (!view::callOut([&] { return handler->resizeAnnot(handler, annotation, pageView, &rect); }))
        throw Refused{"the field did not take that size"};
}

}

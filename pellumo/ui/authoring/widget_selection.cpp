/*
 * Keeps the annotations selected for editing as the document's "Authoring" selection, and serves
 * the Edit menu and context menu from it. Changes to the selection go through selectAnnots, which
 * filters its input and then clears, creates or replaces the Selection object that the document
 * holds; the server's lost callback frees that object. Copying asks each annotation's handler for
 * a copy and keeps it in one clipboard for all documents, from which paste works until
 * forgetCopiedAnnots gives the copies back. addWidgetSelectionEntries sets this up: it registers
 * the server, the listeners that deselect what is about to be removed, and the table entries.
 */
#include "pellumo/ui/authoring/widget_selection.h"

#include "pellumo/core/atoms.h"
#include "pellumo/model/document.h"
#include "pellumo/model/model.h"
#include "pellumo/support/support.h"
#include "pellumo/ui/authoring/authoring_handlers.h"
#include "pellumo/ui/authoring/edit_mode.h"
#include "pellumo/ui/authoring/gestures.h"
#include "pellumo/ui/menus.h"
#include "pellumo/ui/ui.h"
#include "pellumo/view/annotations.h"
#include "pellumo/view/call_out.h"
#include "pellumo/view/selection.h"
#include "pellumo/view/view.h"

#include <algorithm>
#include <map>
#include <numeric>
#include <unordered_set>

namespace pellumo::ui {
namespace {

using Annots = std::vector<PDAnnot>;

constexpr const char* firstItemsEnd = "AVAuthorTopMenuExtensions";

// Both members hold the same annotations: the list keeps their order, the set answers
// isAnnotSelected quickly. Only selectAnnots fills them, so change them there together.
struct Selection {
    Annots list;
    std::unordered_set<PDAnnot> members; // every widget asks while it is drawn
};

// Page and rectangle are noted while copying, because after a cut the original is no longer there
// to be asked. The copy belongs to the clipboard until the same handler destroys it.
struct Copied {
    AuthoringHandlerRecord* handler;
    PDAnnotCopy copy;
    std::int32_t page;
    FixedRect rect;
};
std::vector<Copied> clipboard;

Selection* selectionOf(ViewDoc document)
{
    // The selection data is an untyped pointer. Only the type check makes the cast valid, as
    // another kind of selection keeps other data there.
    return view::getSelectionType(document) == "Authoring"_atom
        ? static_cast<Selection*>(view::getDocSelection(document))
        : nullptr;
}

Annots copyOfSelection(ViewDoc document)
{
    const std::span<const PDAnnot> selected = annotsSelectedIn(document);
    return {selected.begin(), selected.end()};
}

void redrawSelection(ViewDoc document)
{
    view::invalidateRect(view::getPageView(document), nullptr);
}

template <class Test> void deselectIf(ViewDoc document, Test test)
{
    Annots rest = copyOfSelection(document);
    // Without a match nothing is selected anew, which matters because selectAnnots would also turn
    // the view to the page of the first annotation.
    if (std::erase_if(rest, test) > 0)
        selectAnnots(document, std::move(rest));
}

// The Edit menu

template <class Test> bool holdsForAllSelected(ViewDoc document, Test test)
{
    const Annots selected = copyOfSelection(document);
    // The test for emptiness is needed, since all_of is true for an empty range and would enable
    // the commands with nothing selected.
    return !selected.empty() && std::ranges::all_of(selected, test);
}

bool canDelete(ViewDoc document, void*)
{
    return holdsForAllSelected(
        document, [&](PDAnnot each) { return authoringHandlerToChange(document, each); });
}

bool canCopy(ViewDoc document, void*)
{
    return holdsForAllSelected(document, [&](PDAnnot each) {
        AuthoringHandlerRecord* handler = authoringHandlerOf(model::getAnnotType(each));
        return handler && handler->canCopyAnnot(handler, document, nullptr, each);
    });
}

bool canCut(ViewDoc document, void* data)
{
    return canCopy(document, data) && canDelete(document, data);
}

// These three answer whether they did all of it.

std::int32_t deleteSelected(ViewDoc document, void*)
{
    const Annots selected = copyOfSelection(document);
    const Gesture gesture{document, selected.size() > 1 ? "Deletion" : nullptr};
    // Emptied before the handlers run, so the listener for removed annotations finds nothing to
    // deselect at each deletion. The loop below works from the copy taken above.
    selectAnnots(document, {});
    return changeEach(
        document, selected, [](AuthoringHandlerRecord* handler, PDAnnot each, PageView pageView) {
            return handler->deleteAnnot(handler, each, pageView);
        });
}

std::int32_t copySelected(ViewDoc document, void*)
{
    announceViewEvent(ViewEvent::pressOutside);
    // The old copies go first, so that the count at the end compares only new copies with the
    // selection. Copying an empty selection thus leaves the clipboard empty and counts as done.
    forgetCopiedAnnots();
    const Annots selected = copyOfSelection(document);
    for (const PDAnnot each : selected) {
        AuthoringHandlerRecord* handler = authoringHandlerOf(model::getAnnotType(each));
        if (const PDAnnotCopy copy = handler->copyAnnot(handler, document, nullptr, each))
            clipboard.push_back({handler, copy, view::annotPage(view::getPageView(document), each),
                model::getAnnotRect(each)});
    }
    // If three are selected and a handler returns no copy for one, this is 2 against 3 and answers
    // no. The two copies stay in the clipboard.
    return clipboard.size() == selected.size();
}

std::int32_t cutSelected(ViewDoc document, void* data)
{
    // Deletes only after every annotation was copied, so a cut can't lose one that has no copy.
    return copySelected(document, data) && deleteSelected(document, data);
}

bool canPaste(ViewDoc document)
{
    if (!isInLayout(document) || clipboard.empty())
        return false;
    const PDPage page = view::getPageViewPage(view::getPageView(document));
    return std::ranges::all_of(clipboard, [&](const Copied& each) {
        return each.handler->canPasteAnnot(each.handler, document, page, nullptr, each.copy);
    });
}

FixedPoint shiftInto(const FixedRect& crop, const FixedRect& rect)
{
    // Gives the smallest shift that brings the rectangle inside. For a crop box from 0 to 600
    // across, a rectangle from 550 to 650 gets -50, and one from -20 to 80 gets 20. If it is
    // larger than the page, the left and top edges win: from 0 to 700 gets 0.
    return {std::max(crop.left - rect.left, std::min(crop.right - rect.right, 0)),
        std::min(crop.top - rect.top, std::max(crop.bottom - rect.bottom, 0))};
}

// Copies lie where their originals did, or as near as the page allows: on the current page, or on
// the originals' own when these are several.
void paste(ViewDoc document)
{
    const Gesture gesture{document, clipboard.size() > 1 ? "Pasting" : nullptr};
    const PDDoc pdf = view::getPDFDocument(document);
    const std::int32_t current = view::getCurrentPageNum(view::getPageView(document));
    // Original pages are kept only if the copies come from more than one page and the document has
    // all of those pages. Copies from pages 0 and 2 all land on the current page of a document
    // with two pages, as 2 is not below the count.
    const bool keepPages = std::ranges::any_of(clipboard, [&](const Copied& each) {
        return each.page != clipboard.front().page;
    }) && std::ranges::all_of(clipboard, [&](const Copied& each) {
        return each.page >= 0 && each.page < model::getPageCount(pdf);
    });
    const auto pageOf = [&](const Copied& each) { return keepPages ? each.page : current; };
    std::map<std::int32_t, FixedRect> areas; // by page
    for (const Copied& each : clipboard) {
        // Copies bound for the same page share one area. They are shifted by the same distance and
        // keep their arrangement, even if only one of them would stick out.
        FixedRect& area = areas.try_emplace(pageOf(each), each.rect).first->second;
        area = enclosingRect(area, each.rect);
    }

    Annots pasted;
    for (const Copied& each : clipboard) {
        const PDPage page = model::acquirePage(pdf, pageOf(each));
        const FixedPoint shift = shiftInto(model::getCropBox(page), areas.at(pageOf(each)));
        // The handler is given the centre of the new place, or null if the copy needs no shift. A
        // rectangle from 550 to 650 with a shift of -50 gets 550 across. std::midpoint doesn't
        // overflow as adding the edges could.
        const FixedPoint centre{std::midpoint(each.rect.left, each.rect.right) + shift.x,
            std::midpoint(each.rect.bottom, each.rect.top) + shift.y};
        pasted.push_back(view::callOut([&] {
            return each.handler->pasteAnnot(
                each.handler, document, page, shift == FixedPoint{} ? nullptr : &centre, each.copy);
        }));
        model::releasePage(page);
    }
    // One failed copy is enough for the beep. The others are still selected, since selectAnnots
    // leaves out what isn't valid.
    if (!std::ranges::all_of(pasted, model::isAnnotValid))
        view::beep(0);
    selectAnnots(document, std::move(pasted));
}

// Selects the widgets of the current page.
void* selectAll(ViewDoc document, void*)
{
    announceViewEvent(ViewEvent::pressOutside);
    const PDPage page = view::getPageViewPage(view::getPageView(document));
    Annots all;
    // Annotations of a type without an authoring handler are passed over, as none of the commands
    // here could work on them.
    for (std::int32_t i = 0; i < model::getPageAnnotCount(page); ++i)
        if (const PDAnnot each = model::getPageAnnot(page, i);
            authoringHandlerOf(model::getAnnotType(each)))
            all.push_back(each);
    selectAnnots(document, std::move(all));
    return view::getDocSelection(document);
}

// The context menu

void append(Menu menu, MenuItem item)
{
    addMenuItem(menu, item, -1);
    releaseMenuItem(item);
}

Menu getAuthoringContextMenu(ViewDoc document)
{
    if (!isInLayout(document))
        return nullptr;
    const Menu menu = newMenu(nullptr, "AVAuthorContextMenu", nullptr);
    // This item is never visible. It marks a place in the menu: addContextMenuItem puts items that
    // don't belong below at its index, so they come before the commands and in the order they were
    // added.
    const MenuItem mark
        = newMenuItem(nullptr, firstItemsEnd, nullptr, false, 0, 0, nullptr, nullptr);
    setMenuItemVisibleTest(
        mark, [](void*) { return false; }, nullptr);
    append(menu, mark);
    // Copies are added, so the originals stay in the menus they belong to.
    for (const char* name : {"Cut", "Copy", "Paste", "Clear", "SelectAll", "Properties"})
        append(menu, copyMenuItem(findMenuItem(name)));
    addItemsOfAuthoringHandlers(document, menu);
    return menu;
}

void addContextMenuItem(Menu menu, MenuItem item, bool below)
{
    addMenuItem(menu, item, below ? -1 : indexOfItem(menu, firstItemsEnd));
}

bool popUpContextMenu(ViewDoc document, void*, std::int32_t x, std::int32_t y)
{
    const Menu menu = getAuthoringContextMenu(document);
    if (!menu)
        return false;
    announceViewEvent(ViewEvent::pressOutside);
    popUpMenu(view::getPageView(document), menu, x, y);
    // The menu is built anew for each click and belongs to the caller, so it is released once
    // popUpMenu returns.
    releaseMenu(menu);
    return true;
}

void registerServer()
{
    // Static because its address is handed to the view, which uses it long after this function has
    // returned.
    static SelectionServer server;
    server.getType = [] { return "Authoring"_atom; };
    server.selected = [](ViewDoc document, void*) { redrawSelection(document); };
    // Frees the Selection that selectAnnots created with new. Nothing else here deletes it.
    server.lost = [](ViewDoc document, void* data) {
        delete static_cast<Selection*>(data);
        redrawSelection(document);
    };
    server.canSelectAll = [](ViewDoc document, void*) { return isInLayout(document); };
    server.selectAll = selectAll;
    server.canDelete = canDelete;
    server.deleteSelected = deleteSelected;
    server.canCopy = canCopy;
    server.copy = copySelected;
    server.canCut = canCut;
    server.cut = cutSelected;
    server.canPaste = canPaste;
    server.paste = paste;
    server.contextMenu = popUpContextMenu;
    view::registerSelectionServer(&server);
    view::serveEmptySelections(&server);
}

void followPages()
{
    // Called before the removal, while the index still leads to the annotation. The plus sign
    // before each listener below makes the lambda a plain function pointer, which the cast needs.
    const auto annotLeaves = [](PDPage page, std::int32_t index, void*) {
        const ViewDoc document = view::findViewDoc(model::getPageDoc(page));
        if (const PDAnnot leaving = model::getPageAnnot(page, index);
            isAnnotSelected(document, leaving))
            deselectIf(document, [&](PDAnnot each) { return each == leaving; });
    };
    const auto pagesGo = [](PDDoc pdf, std::int32_t first, std::int32_t last, void*) {
        const ViewDoc document = view::findViewDoc(pdf);
        // Both ends of the range count: first 2 and last 4 deselect what lies on pages 2, 3 and 4.
        // It has to happen before the pages go, while annotPage can still find them.
        deselectIf(document, [&](PDAnnot each) {
            const std::int32_t page = view::annotPage(view::getPageView(document), each);
            return page >= first && page <= last;
        });
    };
    hostNotifications().add(HostNotification::willRemoveAnnot, nullptr,
        reinterpret_cast<TableRoutine>(+annotLeaves), nullptr);
    hostNotifications().add(HostNotification::willDeletePages, nullptr,
        reinterpret_cast<TableRoutine>(+pagesGo), nullptr);
}

}

void selectAnnots(ViewDoc document, Annots annotations)
{
    const view::CallScope scope;
    const PageView pageView = view::getPageView(document);
    Selection next;
    // The insertion stands last in the condition, so the set never receives an annotation that the
    // list lacks. It also drops duplicates and keeps the first place of each.
    for (const PDAnnot each : annotations)
        if (pageView && model::isAnnotValid(each) && view::annotPage(pageView, each) >= 0
            && next.members.insert(each).second)
            next.list.push_back(each);

    Selection* present = selectionOf(document);
    // Also reached when every annotation given was filtered out. A selection of another kind is
    // left alone.
    if (next.list.empty()) {
        if (present)
            view::clearSelection(document, true);
        return;
    }
    view::setPageViewPageNum(pageView, view::annotPage(pageView, next.list.front()));
    if (!present) {
        // The new object passes to the document, and comes back through the server's lost callback
        // to be deleted.
        view::setDocSelection(document, "Authoring"_atom, new Selection{std::move(next)}, true);
    } else if (present->list != next.list) {
        *present = std::move(next);
        // The object was overwritten in place without a call of setDocSelection, so redrawing and
        // telling the hooks is done by hand. The same annotations in another order count as a
        // change too.
        redrawSelection(document);
        view::tellSelectionHooks(document);
    }
}

std::span<const PDAnnot> annotsSelectedIn(ViewDoc document)
{
    const Selection* selection = selectionOf(document);
    // The span is valid only until the selection changes. Callers that go on to select or to run
    // handlers take a copy.
    return selection ? std::span{selection->list} : std::span<const PDAnnot>{};
}

bool isAnnotSelected(ViewDoc document, PDAnnot annotation)
{
    const Selection* selection = selectionOf(document);
    return selection && selection->members.contains(annotation);
}

bool canEditFieldProperties(ViewDoc document)
{
    return selectionOf(document) != nullptr;
}

void forgetCopiedAnnots()
{
    // The clipboard is emptied before the first handler is called, so one that calls back finds no
    // copy that is about to be destroyed.
    for (const Copied& each : std::exchange(clipboard, {}))
        view::callOut([&] { each.handler->destroyAnnotCopy(each.handler, each.copy); });
}

void addWidgetSelectionEntries(TableBuilder<PeluViewUserInterfaceTable>& table)
{
    registerServer();
    followPages();
    const auto& ui = PeluViewUserInterface;
    table.set(ui.getAuthoringContextMenu, getAuthoringContextMenu);
    table.set(ui.addContextMenuItem, addContextMenuItem);
    table.set(ui.clearAuthoringSelection, [](ViewDoc document) { selectAnnots(document, {}); });
    table.set(ui.getSelectedAuthoringWidgets, [](ViewDoc document, PDAnnot** widgets) {
        return view::handOver(annotsSelectedIn(document), widgets);
    });
    table.set(ui.selectAuthoringWidgets,
        [](ViewDoc document, std::int32_t, const PDAnnot* widgets, std::int32_t count) {
            // Adds to the selection. Annotations that were selected already stay in front, so the
            // view goes to the page of the first of those, and selectAnnots drops any repeats.
            Annots all = copyOfSelection(document);
            all.insert(all.end(), widgets, widgets + count);
            selectAnnots(document, std::move(all));
        });
    table.set(ui.deselectAuthoringWidgets,
        [](ViewDoc document, const PDAnnot* widgets, std::int32_t count) {
            const std::unordered_set<PDAnnot> leaving{widgets, widgets + count};
            deselectIf(document, [&](PDAnnot each) { return leaving.contains(each); });
        });
}

}

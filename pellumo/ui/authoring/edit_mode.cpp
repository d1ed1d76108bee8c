#include "pellumo/ui/authoring/edit_mode.h"

#include "pellumo/model/document.h"
#include "pellumo/model/model.h"
#include "pellumo/model/reading.h"
#include "pellumo/ui/authoring/authoring_handlers.h"
#include "pellumo/ui/authoring/widget_selection.h"
#include "pellumo/ui/controls/window.h"
#include "pellumo/ui/pages/fields_panel.h"
#include "pellumo/ui/pages/property_container.h"
#include "pellumo/ui/ui.h"
#include "pellumo/ui/utf8.h"
#include "pellumo/view/annotations.h"
#include "pellumo/view/call_out.h"
#include "pellumo/view/hooks.h"
#include "pellumo/view/view.h"

#include <map>
#include <memory>
#include <set>

namespace pellumo::ui {
namespace {

constexpr std::uint16_t previewing = 1;
constexpr std::uint16_t offersFieldTools = 2;

struct Mode {
    bool isPreview = false;
    std::set<std::int32_t> changedPages;
};

std::map<ViewDoc, Mode> modes; // of the documents that are in form-edit mode
view::HookList<ViewEventHook> viewEventHooks;
int pendingWork = 0;

void sortLater(void* document)
{
    sortChangedPages(static_cast<ViewDoc>(document));
}

void notePlaced(PDAnnot annotation)
{
    if (modes.empty())
        return;
    const ViewDoc document = view::findViewDoc(
        model::docFromCosDoc(cos::getObjectDoc(model::getAnnotCosObj(annotation))));
    const auto mode = modes.find(document);
    if (mode == modes.end())
        return;
    if (mode->second.changedPages.empty())
        deferCall(sortLater, document);
    mode->second.changedPages.insert(view::annotPage(view::getPageView(document), annotation));
}

// The tools that edit forms belong to the mode of one document; all others are filled in.
void takeToolOf(ViewDoc document)
{
    if (isInLayout(document))
        setActiveTool(getToolByType("Authoring"_atom), true);
    else if (getToolFlag(getActiveTool()))
        setActiveTool(getToolByType("Hand"_atom), true);
}

void followDocuments()
{
    const auto listen = [](auto& hub, auto notification, auto routine) {
        hub.add(notification, nullptr, reinterpret_cast<TableRoutine>(+routine), nullptr);
    };
    listen(hostNotifications(), HostNotification::didAddAnnot,
        [](PDAnnot annotation, PDPage, void*) { notePlaced(annotation); });
    listen(hostNotifications(), HostNotification::didChangeAnnot,
        [](PDAnnot annotation, Atom key, void*) {
            if (key == "Rect"_atom)
                notePlaced(annotation);
        });
    listen(interfaceNotifications(), InterfaceNotification::willCloseViewDoc,
        [](ViewDoc document, void*) {
            finishPendingWork(document);
            cancelDeferredCall(sortLater, document);
            modes.erase(document);
        });
    listen(hostNotifications(), HostNotification::didActivateViewDoc,
        [](ViewDoc document, void*) { takeToolOf(document); });
    view::registerClickProc(
        [](PageView, std::int32_t, std::int32_t, std::int16_t, std::int16_t, void*) {
            announceViewEvent(ViewEvent::pressOutside);
            return false;
        },
        nullptr);
}

// Files that were merged or split have pages that share one list of annotations, where a new widget
// would come to all of them, and widgets that a page lists twice, or that name another page.
void untanglePages(ViewDoc document)
{
    const PDDoc pdf = view::getPDFDocument(document);
    std::set<CosObj> lists;
    for (std::int32_t index = 0; index < model::getPageCount(pdf); ++index) {
        const std::unique_ptr<PDPageRecord, void (*)(PDPage)> page{
            model::acquirePage(pdf, index), model::releasePage};
        const CosObj own = model::getPageCosObj(page.get());
        CosObj list = cos::getDictEntry(own, "Annots"_atom);
        if (cos::getObjectType(list) == CosKind::array && !lists.insert(list).second) {
            list = cos::copyObject(list, cos::getObjectDoc(own), false);
            cos::putDictEntry(own, "Annots"_atom, list);
        }
        std::set<PDAnnot> listed;
        for (std::int32_t i = 0; i < model::getPageAnnotCount(page.get()); ++i) {
            const PDAnnot each = model::getPageAnnot(page.get(), i);
            if (!authoringHandlerOf(model::getAnnotType(each)))
                continue;
            if (!listed.insert(each).second) {
                cos::removeArrayItemAt(list, i--);
                continue;
            }
            const CosObj named = cos::getDictEntry(model::getAnnotCosObj(each), "P"_atom);
            if (cos::getObjectType(named) != CosKind::null && named != own
                && view::annotPage(view::getPageView(document), each) == index)
                cos::putDictEntry(model::getAnnotCosObj(each), "P"_atom, own);
        }
    }
}

// Without a value the mode is left.
void changeMode(ViewDoc document, std::optional<bool> isPreview)
{
    const view::CallScope scope;
    if (view::isViewDocDead(document))
        return;
    const bool toLayout = isPreview == false;
    const bool changesLayout = isInLayout(document) != toLayout;
    const PageView pageView = view::getPageView(document);
    finishPendingWork(document);
    if (changesLayout) {
        view::clearSelection(document, true);
        view::clearFocusAnnot(pageView);
        view::invalidateRect(pageView, nullptr);
    }
    if (isPreview)
        modes[document].isPreview = *isPreview;
    else
        modes.erase(document);
    if (changesLayout && toLayout) {
        untanglePages(document);
        for (std::int32_t page = model::getPageCount(view::getPDFDocument(document)); page-- > 0;)
            view::sortAnnotsInTabOrder(pageView, page);
    }
    setActiveTool(getToolByType(toLayout ? "Authoring"_atom : "Hand"_atom), true);
    if (toLayout)
        showFieldsPanel(document);
    else
        hideFieldsPanel(document);
}

}

bool canOpenFormEditing(ViewDoc document, bool, std::int32_t)
{
    return isDocumentView(document) && !view::isViewDocExternal(document);
}

bool getFormEditMode(ViewDoc document, std::uint16_t* bits)
{
    const auto mode = modes.find(document);
    const bool isActive = mode != modes.end();
    if (bits)
        *bits = isActive ? offersFieldTools | (mode->second.isPreview ? previewing : 0) : 0;
    return isActive;
}

bool isInLayout(ViewDoc document)
{
    const auto mode = modes.find(document);
    return mode != modes.end() && !mode->second.isPreview;
}

void setFormEditMode(ViewDoc document, std::uint16_t mode)
{
    changeMode(document, (mode & previewing) != 0);
}

void leaveFormEditMode(ViewDoc document)
{
    changeMode(document, std::nullopt);
}

void leaveAuthoringUI(ViewDoc document, bool)
{
    selectAnnots(document, {});
    closePropertyContainers();
}

void afterFieldDetection(ViewDoc document, bool)
{
    if (!getFormEditMode(document, nullptr))
        setFormEditMode(document, 0);
}

void announceViewEvent(ViewEvent::Kind kind)
{
    const ViewEvent event{.kind = kind};
    viewEventHooks.visitUntil([&](const auto& hook) {
        view::callOut([&] { hook.proc(&event, hook.clientData); });
        return false;
    });
}

void finishPendingWork(ViewDoc document)
{
    announceViewEvent(ViewEvent::pressOutside);
    if (pendingWork > 0)
        view::notify(
            hostNotifications(), HostNotification::pageViewSettles, view::getPageView(document));
    sortChangedPages(document);
}

void sortChangedPages(ViewDoc document)
{
    const auto mode = modes.find(document);
    if (mode == modes.end())
        return;
    cancelDeferredCall(sortLater, document);
    const std::int32_t count = model::getPageCount(view::getPDFDocument(document));
    bool isReordered = false;
    for (const std::int32_t page : std::exchange(mode->second.changedPages, {}))
        if (page >= 0 && page < count)
            isReordered |= view::sortAnnotsInTabOrder(view::getPageView(document), page);
    if (isReordered)
        updateFieldsPanel(document);
}

void addAuthoringEntries(TableBuilder<PeluViewUserInterfaceTable>& table)
{
    followDocuments();
    addWidgetSelectionEntries(table);
    const auto& ui = PeluViewUserInterface;
    table.set(ui.registerAuthoringHandler, registerAuthoringHandler);
    table.set(
        ui.getViewDocMode, [](ViewDoc document) -> std::int32_t { return isInLayout(document); });
    table.set(ui.setViewEventHook,
        [](ViewEventHook hook, void* clientData) { viewEventHooks.add(hook, clientData); });
    table.set(ui.removeViewEventHook,
        [](ViewEventHook hook, void* clientData) { viewEventHooks.remove(hook, clientData); });
    table.set(ui.getPageCountText, [](ViewDoc document, HostText text) {
        setUTF8(text, "of " + std::to_string(model::getPageCount(view::getPDFDocument(document))));
    });
}

void addAuthoringEntries(TableBuilder<PeluViewTable>& table)
{
    table.set(PeluView.setWorkPending, [](bool pending, std::int32_t) {
        pendingWork = std::max(pendingWork + (pending ? 1 : -1), 0);
    });
}

void addAuthoringEntries(TableBuilder<CoreToolTable>& table)
{
    table.set(CoreTool.setPageTabOrder, [](PDPage page, Atom order) {
        model::setPageTabOrder(page, order);
        if (const PageView pageView = view::getPageView(view::findViewDoc(model::getPageDoc(page))))
            view::sortAnnotsInTabOrder(pageView, model::getPageNumber(page));
    });
}

}

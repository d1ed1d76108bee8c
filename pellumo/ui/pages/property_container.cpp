#include "pellumo/ui/pages/property_container.h"

#include "pellumo/api/form_flags.h"
#include "pellumo/core/atoms.h"
#include "pellumo/model/model.h"
#include "pellumo/text/text.h"
#include "pellumo/text/text_record.h"
#include "pellumo/ui/authoring/widget_selection.h"
#include "pellumo/ui/controls/items.h"
#include "pellumo/ui/dialog/dialog.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/ui/ui.h"
#include "pellumo/ui/views/tree.h"
#include "pellumo/view/call_out.h"
#include "pellumo/view/selection.h"
#include "pellumo/view/view.h"

#include <algorithm>
#include <map>

struct PropertyBarRecord {
    std::shared_ptr<WindowRecord> window; // null until the handler first serves something
    void* client = nullptr;
    bool outOfDate = false; // a page has changed what it may show
};

struct PropertyContainerRecord {
    struct Page {
        PropertyPageRecord* record;
        Atom name;
        std::shared_ptr<WindowRecord> dialog; // null when it could not be made
        pellumo::ui::Button* tab;
        std::string helpTopic;
    };

    PropertyHandlerRecord* handler = nullptr;
    std::map<std::string, std::set<Atom>, std::less<>> interests;
    PropertyBarRecord bar;

    std::shared_ptr<DialogRecord> window; // null until it is first opened
    std::vector<Page> pages;
    Atom front = Atom::none;
    Atom announced = Atom::none; // the front page as the handler knows it
    Atom wanted = Atom::none; // comes to the front once it is shown
    int callsOut = 0; // of the handler, which hears of a new front page afterwards
};

namespace pellumo::ui {
namespace {

using Container = PropertyContainerRecord;
using Page = Container::Page;

constexpr ItemId tabsId = "tabs"_id, pagesId = "page"_id, lockId = "lock"_id;

// Whom the front document's state belongs to.
struct Served {
    ViewDoc document = nullptr;
    Container* container = nullptr;
    bool selection = false; // or else only a tool
    friend bool operator==(const Served&, const Served&) = default;
};

std::vector<std::unique_ptr<Container>> containers;
Served served;
bool checkIsDue = false;
bool outOfDate = false;

bool declares(const Container& container, std::string_view list, Atom atom)
{
    const auto found = container.interests.find(list);
    return found != container.interests.end() && found->second.contains(atom);
}

bool servesSelection(const Container& container, ViewDoc document)
{
    const Atom type = view::getSelectionType(document);
    if (type != Atom::none && declares(container, atomName(type), type))
        return true;
    const auto isDeclared = [&](PDAnnot annotation) {
        return declares(container, "Annots", model::getAnnotType(annotation));
    };
    return std::ranges::any_of(annotsSelectedIn(document), isDeclared)
        || (container.interests.contains("Treeview") && treeWithSelection(document));
}

Served whoServes(ViewDoc document)
{
    if (view::isViewDocDead(document))
        return {};
    for (const bool bySelection : {true, false})
        for (const auto& container : containers) {
            const PropertyHandlerRecord& handler = *container->handler;
            const bool interested = bySelection
                ? servesSelection(*container, document)
                : declares(*container, "Tools", getToolType(getActiveTool()));
            if (interested && (!handler.getSelectionState || view::callOut([&] {
                    return handler.getSelectionState(handler.clientData, document);
                })))
                return {document, container.get(), bySelection};
        }
    return {document};
}

Page* findPage(Container& container, Atom name)
{
    const auto found = std::ranges::find(container.pages, name, &Page::name);
    return found == container.pages.end() ? nullptr : &*found;
}

Control& partOf(Container& container, ItemId id)
{
    return *container.window->root->find([&](Control& each) {
        return each.id == id && each.origin == container.window->root->origin;
    });
}

void announceFront(Container& container)
{
    const PropertyHandlerRecord& handler = *container.handler;
    const Atom front = container.front;
    if (container.callsOut > 0 || std::exchange(container.announced, front) == front)
        return;
    if (front != Atom::none && handler.onPanelActivated)
        reportErrors([&] {
            handler.onPanelActivated(handler.clientData, served.document, &container, front);
        });
}

template <class Proc, class... Arguments>
void callHandler(Container& container, Proc proc, Arguments... arguments)
{
    if (!proc)
        return;
    view::CallScope scope;
    ++container.callsOut;
    reportErrors([&] { proc(container.handler->clientData, arguments...); });
    --container.callsOut;
}

void arrangePages(Container& container)
{
    const auto isShown = [&](Atom name) {
        const Page* page = findPage(container, name);
        return page && page->tab->visible;
    };
    if (isShown(container.wanted)) {
        container.front = std::exchange(container.wanted, Atom::none);
    } else if (!isShown(container.front)) {
        const auto first = std::ranges::find_if(container.pages, isShown, &Page::name);
        container.front = first == container.pages.end() ? Atom::none : first->name;
    }
    for (const Page& page : container.pages) {
        page.tab->turn(page.name == container.front);
        if (page.dialog && page.dialog->root)
            page.dialog->root->visible = page.name == container.front;
    }
    announceFront(container);
}

void selectPage(PropertyContainer container, Atom name)
{
    container->wanted = name;
    arrangePages(*container);
}

void takeInput(Container& container, bool takes)
{
    if (!container.window)
        return;
    for (const ItemId id : {tabsId, pagesId, lockId})
        partOf(container, id).enabled = takes;
    if (!takes)
        forgetTyping(container.window.get());
}

bool isInPagesCall()
{
    return std::ranges::any_of(
        containers, [](const auto& each) { return each->window && each->window->inUse > 0; });
}

void showBar(Container& container)
{
    PropertyBarRecord& bar = container.bar;
    if (!container.handler->createPropertyBar)
        return;
    if (!bar.window) {
        bar.window = makeWindow();
        bar.window->setRoot(std::make_shared<Box>("row", 0));
        callHandler(container, container.handler->createPropertyBar, served.document, &bar);
    }
    bar.window->shown = true;
}

void update(Container& container, bool withPages)
{
    callHandler(container, container.handler->updateForSelection, served.document,
        withPages ? &container : nullptr, container.bar.window ? &container.bar : nullptr);
    if (withPages) {
        container.wanted = Atom::none;
        announceFront(container);
    }
}

void check()
{
    const Served former = std::exchange(served, whoServes(view::getActiveViewDoc()));
    const bool changed = std::exchange(outOfDate, false) || former != served;
    if (Container* left = former.container; left && left != served.container) {
        if (left->bar.window)
            left->bar.window->shown = false;
        update(*left, false);
    }
    for (const auto& container : containers)
        takeInput(*container, container.get() == served.container && served.selection);
    if (Container* container = served.container;
        container && (std::exchange(container->bar.outOfDate, false) || changed)) {
        showBar(*container);
        update(*container,
            changed && served.selection && container->window && container->window->shown);
    }
}

void checkWhenIdle(void*)
{
    if (isInPagesCall()) // a dialog that the page runs has an event loop too
        return deferCall(checkWhenIdle, nullptr);
    checkIsDue = false;
    check();
}

void scheduleCheck(bool withUpdate)
{
    outOfDate |= withUpdate;
    if (!containers.empty() && !std::exchange(checkIsDue, true))
        deferCall(checkWhenIdle, nullptr);
}

void hearOwnItem(Container& container, Control& item)
{
    if (item.id == lockId) {
        callHandler(container, container.handler->setSelectionLocked, served.document, &container,
            container.bar.window ? &container.bar : nullptr, static_cast<Button&>(item).isOn());
        scheduleCheck(true);
    } else if (const Page* page = findPage(container, container.front);
               page && item.id == helpItemId) {
        showHelpTopic(page->helpTopic.c_str());
    }
}

bool buildWindow(Container& container)
{
    container.window = openDialog(nullptr, "properties");
    if (!container.window)
        return false;
    container.window->listener = [&container](Control& item, Notifier) {
        hearOwnItem(container, item);
        return true;
    };
    partOf(container, lockId).visible = container.handler->setSelectionLocked != nullptr;
    callHandler(container, container.handler->createPanels, served.document, &container);
    return true;
}

// Makes the page's dialog, whose items stand in the container's window from then on.
std::shared_ptr<WindowRecord> embedDialog(Container& container, PropertyPageRecord* record)
{
    const Dialog dialog = record->createPage(record);
    if (!dialog)
        return nullptr;
    dialog->listener = [record, &container](Control& item, Notifier notifier) {
        reportErrors([&] { record->onItemNotify(record, &item, notifier, item.id); });
        container.bar.outOfDate = notifier && notifier->type == userChangedNotifier;
        scheduleCheck(false);
        return false;
    };
    Control& pane = partOf(container, pagesId);
    dialog->root->pinned = true;
    pane.add(dialog->root);
    std::uint32_t width = 0, height = 0;
    record->getSize(record, &width, &height);
    pane.wantedSize = {std::max(pane.wantedSize.x, boundedSize(static_cast<std::int32_t>(width))),
        std::max(pane.wantedSize.y, boundedSize(static_cast<std::int32_t>(height)))};
    return dialog->shared_from_this();
}

void addPage(PropertyContainer container, PropertyPageRecord* record, std::int32_t position)
{
    const Atom name = record->getPageId(record);
    const std::unique_ptr<HostTextRecord, void (*)(HostText)> title{
        record->getTitle(record), text::destroyText};
    const auto dialog = embedDialog(*container, record);

    Control& tabs = partOf(*container, tabsId);
    Button& tab = tabs.make<Button>("tab");
    tab.label = unitsOf(title.get());
    tab.onChange = [=] { selectPage(container, name); };
    const auto index = std::clamp<std::ptrdiff_t>(position, 0, std::ssize(container->pages));
    std::rotate(tabs.children.begin() + index, tabs.children.end() - 1, tabs.children.end());
    container->pages.insert(container->pages.begin() + index, {record, name, dialog, &tab});
    arrangePages(*container);
}

void readInterests(Container& container)
{
    const HostCab lists = text::newCab();
    callHandler(container, container.handler->fillInterests, lists);
    const auto readList = [](HostCab all, const char* name, CabType, void* into) {
        const auto readAtom = [](HostCab list, const char* key, CabType, void* atoms) {
            static_cast<std::set<Atom>*>(atoms)->insert(text::getCabAtom(list, key, Atom::none));
            return true;
        };
        if (const HostCab list = text::getCabCab(all, name))
            text::enumerateCab(list, readAtom, &static_cast<Container*>(into)->interests[name]);
        return true;
    };
    text::enumerateCab(lists, readList, &container);
    text::destroyCab(lists);
}

void listenForChanges()
{
    const auto changed = [](ViewDoc, void*) { refreshProperties(); };
    const auto closed = [](ViewDoc document, void*) {
        if (document == served.document)
            served.document = nullptr;
        refreshProperties();
    };
    const auto toolIsOther = [](ViewDoc, Tool, Tool, void*) { refreshProperties(); };
    hostNotifications().add(HostNotification::viewDocCameFront, nullptr,
        reinterpret_cast<TableRoutine>(+changed), nullptr);
    hostNotifications().add(HostNotification::didCloseViewDoc, nullptr,
        reinterpret_cast<TableRoutine>(+closed), nullptr);
    hostNotifications().add(HostNotification::didChangeTool, nullptr,
        reinterpret_cast<TableRoutine>(+toolIsOther), nullptr);
    view::selectionHooks().add(changed, nullptr);
}

void registerPropertyHandler(PropertyHandlerRecord* handler)
{
    if (static bool listening = false; !std::exchange(listening, true))
        listenForChanges();
    Container& container = *containers.emplace_back(std::make_unique<Container>());
    container.handler = handler;
    readInterests(container);
    refreshProperties();
}

std::int32_t getWidgetsLockState(ViewDoc, const PDAnnot* widgets, std::int32_t count)
{
    const auto locked = std::count_if(widgets, widgets + count,
        [](PDAnnot widget) { return model::getAnnotFlags(widget) & annotLocked; });
    return locked == 0 ? 0 : locked == count ? 1 : 3;
}

void setWidgetsLocked(ViewDoc, const PDAnnot* widgets, std::int32_t count, bool locked)
{
    for (const PDAnnot widget : std::span{widgets, widgets + count})
        if (const std::uint32_t flags = model::getAnnotFlags(widget);
            locked != ((flags & annotLocked) != 0))
            model::setAnnotFlags(widget, flags ^ annotLocked);
}

PropertyPageRecord* pageRecord(PropertyContainer container, Atom name)
{
    const Page* page = container ? findPage(*container, name) : nullptr;
    return page ? page->record : nullptr;
}

}

bool hasPropertiesToShow(ViewDoc document)
{
    return whoServes(document).selection;
}

void showSelectionProperties(ViewDoc document)
{
    const Served now = whoServes(document);
    if (!now.selection || isInPagesCall())
        return;
    view::setActiveViewDoc(document);
    check();
    if (!now.container->window && !buildWindow(*now.container))
        return;
    now.container->window->show();
    outOfDate = true;
    check();
    now.container->window->fitToContents();
}

void closePropertyContainers()
{
    for (const auto& container : containers)
        if (container->window)
            container->window->shown = false;
}

void refreshProperties()
{
    scheduleCheck(!isInPagesCall());
}

void endPropertyHandlers()
{
    for (const auto& container : std::exchange(containers, {})) {
        for (const Page& page : std::exchange(container->pages, {})) {
            view::callOut([&] { page.record->deletePage(page.record); });
            destroyWindow(page.dialog.get());
        }
        if (container->bar.window)
            callHandler(*container, container->handler->destroyPropertyBar, &container->bar);
        destroyWindow(container->bar.window.get());
        destroyWindow(container->window.get());
    }
    served = {};
}

void addPropertyEntries(TableBuilder<PeluViewUserInterfaceTable>& table)
{
    const auto& ui = PeluViewUserInterface;
    table.set(ui.registerPropertyHandler, registerPropertyHandler);
    table.set(ui.notifySelectionChanged, [](ViewDoc, Atom) { refreshProperties(); });
    table.set(ui.addInspectorPanel, addPage);
    table.set(ui.resetInspector,
        [](PropertyContainer container, std::int32_t) { arrangePages(*container); });
    table.set(ui.prepareInspector,
        [](PropertyContainer container) { forgetTyping(container->window.get()); });
    table.set(ui.selectInspectorPanel, selectPage);
    table.set(ui.setPanelShown, [](PropertyContainer container, Atom name, bool shown) {
        if (Page* page = findPage(*container, name)) {
            page->tab->visible = shown;
            arrangePages(*container);
        }
    });
    table.set(ui.setPanelIdentifier, [](PropertyContainer container, Atom name, const char* topic) {
        if (Page* page = findPage(*container, name))
            page->helpTopic = topic;
    });
    table.set(ui.getPanelRecord, pageRecord);
    table.set(ui.getWidgetsLockState, getWidgetsLockState);
    table.set(ui.setWidgetsLocked, setWidgetsLocked);
    table.set(ui.getCurrentPanelRecord, [](PropertyContainer container) {
        return container ? pageRecord(container, container->front) : nullptr;
    });
    table.set(ui.getPanelItem, [](PropertyContainer container, Atom name, ItemId id) -> DialogItem {
        const Page* page = container ? findPage(*container, name) : nullptr;
        return page && page->dialog && page->dialog->root ? findItem(*page->dialog->root, id)
                                                          : nullptr;
    });
    table.set(ui.setInspectorTitle, [](PropertyContainer container, HostText title) {
        container->window->title = unitsOf(title);
    });
    table.set(ui.setInspectorLockState, [](PropertyContainer container, std::int32_t state) {
        auto& box = static_cast<Button&>(partOf(*container, lockId));
        box.turn(state & 1);
        box.known = !(state & 2);
    });

    table.set(ui.getPropertyBarHost,
        [](PropertyBar bar) -> HostView { return bar ? bar->window->root.get() : nullptr; });
    table.set(ui.setPropertyBarClient, [](PropertyBar bar, void* client) { bar->client = client; });
    table.set(ui.getPropertyBarClient, [](PropertyBar bar) { return bar ? bar->client : nullptr; });
    table.set(ui.setPropertyBarTitle, [](PropertyBar bar, HostText title) {
        if (bar)
            bar->window->title = unitsOf(title);
    });
    table.set(ui.enablePropertyBar, [](PropertyBar bar, bool enabled) {
        if (bar)
            bar->window->root->enabled = enabled;
    });
}

}

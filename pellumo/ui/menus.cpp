/*
 * Keeps menus as trees of counted records, which plug-ins reach by name and the person by what is
 * shown. A new record has one holder; adding an item to a menu or giving an item a submenu adds
 * another, and the last release takes down what hangs below. Searches by name ignore an item's
 * state, while searches and descriptions for the person ask its tests anew each time. Choosing
 * goes through the same tests and then runs the command. The host's own menus are built on first
 * use and shared from then on.
 */
#include "pellumo/ui/menus.h"

#include "pellumo/speller/domains.h"
#include "pellumo/ui/command.h"
#include "pellumo/ui/controls/control.h"
#include "pellumo/ui/data_sets.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/ui/document_windows.h"
#include "pellumo/ui/host_menus.h"
#include "pellumo/ui/pages/fields_panel.h"
#include "pellumo/ui/pages/preferences_dialog.h"
#include "pellumo/ui/pages/property_container.h"
#include "pellumo/ui/ui.h"
#include "pellumo/ui/utf8.h"
#include "pellumo/view/selection.h"
#include "pellumo/view/undo.h"
#include "pellumo/view/view.h"

#include <algorithm>

// Menus and items live as long as somebody holds them: whoever acquired them, and the menu or item
// that shows them.

struct MenuRecord {
    std::string name;
    // Each entry accounts for one hold on its item, which releaseMenu gives back.
    std::vector<MenuItem> items;
    int holders = 1;
    std::string title;
};

struct MenuItemRecord {
    std::string name;
    std::string title;
    // The item has its own hold on the submenu, given back in releaseMenuItem.
    Menu submenu = nullptr;
    HostImage icon = nullptr;
    pellumo::ui::Command command;
    std::string (*changingTitle)() = nullptr; // in the place of the title
    int holders = 1;
};

struct MenubarRecord {
    std::vector<Menu> menus;
};

namespace pellumo::ui {
namespace {

// Task menus stand apart from the menu bar: acquireMenuItem does not look in them, findMenuItem
// does.
struct HostMenus {
    MenubarRecord menubar;
    std::vector<Menu> taskMenus;
};

// Builds from the top down by recursion. No hold is added, since the one holder of each new
// submenu or item passes to the record that contains it; the top menu's passes to the caller.
Menu buildMenu(const MenuDescription& description)
{
    Menu menu = new MenuRecord{.name = description.name, .title = description.title};
    for (const MenuItemDescription& each : description.items) {
        Menu submenu = each.submenu ? buildMenu(*each.submenu) : nullptr;
        menu->items.push_back(new MenuItemRecord{each.name, each.title, submenu});
    }
    return menu;
}

// The way is a template argument because the lambdas must become plain function pointers and so
// cannot capture it. They ask for the active document at each call, so one item serves whichever
// document is active.
template <view::UndoWay way> MenuItem newUndoItem(const char* name)
{
    return new MenuItemRecord{.name = name,
        .command = {{[](void*) { view::takeStep(view::getActiveViewDoc(), way); }},
            {[](void*) { return view::canTakeStep(view::getActiveViewDoc(), way); }}},
        .changingTitle = [] { return view::titleOfStep(view::getActiveViewDoc(), way); }};
}

// Searches by name use the first text and the person reads the second, so "Clear" is shown as
// "Delete".
template <view::EditCommand command> MenuItem newEditItem(const char* name, const char* title)
{
    return new MenuItemRecord{.name = name,
        .title = title,
        .command = {{[](void*) { view::perform(view::getActiveViewDoc(), command); }},
            {[](void*) { return view::canPerform(view::getActiveViewDoc(), command); }}}};
}

Menu buildEditMenu()
{
    const Command properties{{[](void*) { showSelectionProperties(view::getActiveViewDoc()); }},
        {[](void*) { return hasPropertiesToShow(view::getActiveViewDoc()); }}};
    const Command spelling{{[](void*) { speller::checkSpelling(view::getActiveViewDoc()); }},
        {[](void*) { return speller::canCheckSpelling(view::getActiveViewDoc()); }}};
    // This command has no test of its own, so isMenuItemEnabled goes by its procedure alone and
    // needs no active document.
    const Command preferences{{[](void*) { runPreferencesDialog(); }}};
    return new MenuRecord{.name = "Edit",
        .items
        = {newUndoItem<view::UndoWay::undo>("Undo"), newUndoItem<view::UndoWay::redo>("Redo"),
            newEditItem<view::EditCommand::cut>("Cut", "Cut"),
            newEditItem<view::EditCommand::copy>("Copy", "Copy"),
            newEditItem<view::EditCommand::paste>("Paste", "Paste"),
            newEditItem<view::EditCommand::clear>("Clear", "Delete"),
            newEditItem<view::EditCommand::selectAll>("SelectAll", "Select All"),
            new MenuItemRecord{
                .name = "CheckSpelling", .title = "Check Spelling", .command = spelling},
            new MenuItemRecord{
                .name = "Properties", .title = "Properties...", .command = properties},
            new MenuItemRecord{
                .name = "Preferences", .title = "Preferences...", .command = preferences}},
        .title = "Edit"};
}

// Only a data set has it.
Menu responsesMenu()
{
    const auto newItem = [](const char* name, const char* title, ExecuteProc proc) {
        return new MenuItemRecord{.name = name, .title = title, .command = {{proc}}};
    };
    // Built once. Its first hold is never given back, so the menu lasts as long as the program and
    // allMenus can hand it out without a new hold.
    static const auto menu = new MenuRecord{.name = "Responses",
        .items
        = {newItem("AddReturnedForms", "Add Returned Forms...", [](void*) { addReturnedForms(); }),
            newItem("UpdateResponses", "Update Responses", [](void*) { updateResponses(); }),
            newItem("ExportResponses", "Export Responses...", [](void*) { exportResponses(); }),
            newItem("ArchiveResponses", "Archive Responses...", [](void*) { archiveResponses(); }),
            newItem("ShowInTracker", "Show in Tracker", [](void*) { showInTracker(); })},
        .title = "Responses"};
    return menu;
}

HostMenus& hostMenus()
{
    // Deliberately reached through a reference to a heap object: static destruction at exit then
    // does not take the menus from those who still hold them.
    static auto& menus = *new HostMenus{{{buildEditMenu(), buildMenu(formsMenuDescription())}},
        {buildMenu(formTasksMenuDescription())}};
    return menus;
}

// The menu itself is compared before its submenus, which are searched in depth. The result carries
// no new hold; acquireMenuByName adds it.
Menu findMenu(Menu menu, std::string_view name)
{
    if (menu->name == name)
        return menu;
    for (MenuItem item : menu->items)
        if (item->submenu)
            if (Menu found = findMenu(item->submenu, name))
                return found;
    return nullptr;
}

// Goes in depth, item by item: a match within the submenu of the first item wins over a direct
// match in the second.
MenuItem findItem(Menu menu, std::string_view name)
{
    for (MenuItem item : menu->items) {
        if (item->name == name)
            return item;
        if (item->submenu)
            if (MenuItem found = findItem(item->submenu, name))
                return found;
    }
    return nullptr;
}

MenuItem findItem(const std::vector<Menu>& menus, std::string_view name)
{
    for (Menu menu : menus)
        if (MenuItem found = findItem(menu, name))
            return found;
    return nullptr;
}

// A hidden item is left out together with its whole submenu. A disabled one is still listed, and
// so are the items below it.
void describeItems(Menu menu, const std::string& indentation, std::string& lines)
{
    for (MenuItem item : menu->items) {
        if (!isShown(item))
            continue;
        lines += indentation
            + describeCommand(item->name, titleOf(item), item->command, isMenuItemEnabled(item))
            + "\n";
        if (item->submenu)
            describeItems(item->submenu, indentation + "  ", lines);
    }
}

// The list is a copy, but its menus are borrowed and not held. It depends on the active document
// and on whether a data set is in front, so it should be fetched anew for each use.
std::vector<Menu> allMenus()
{
    std::vector<Menu> menus = hostMenus().menubar.menus;
    menus.insert(menus.end(), hostMenus().taskMenus.begin(), hostMenus().taskMenus.end());
    for (const Menu menu : fieldsPanelMenus(view::getActiveViewDoc()))
        menus.push_back(menu);
    if (dataSetInFront())
        menus.push_back(responsesMenu());
    return menus;
}

// The first that can be chosen, or else the first.
void findShown(Menu menu, std::string_view wanted, MenuItem& found)
{
    for (MenuItem item : menu->items) {
        if (!isShown(item))
            continue;
        // An enabled item with a submenu only leads on to its contents and is no match itself. A
        // disabled one is compared like a plain item, and its contents are not searched. A later
        // match replaces an earlier one only if it is enabled and the earlier is not: of a
        // disabled, an enabled and another enabled "Copy", the second is found.
        if (item->submenu && isMenuItemEnabled(item))
            findShown(item->submenu, wanted, found);
        else if (answersTo(item->name, titleOf(item), wanted)
            && (!found || (!isMenuItemEnabled(found) && isMenuItemEnabled(item))))
            found = item;
    }
}

// Null passes through, so the result of a failed search can be wrapped without a check.
template <class Held> Held hold(Held held)
{
    if (held)
        ++held->holders;
    return held;
}

}

Menubar getMenubar()
{
    return &hostMenus().menubar;
}

// The caller has to give the menu back with releaseMenu.
Menu acquireMenuByName(Menubar menubar, const char* name)
{
    for (Menu menu : menubar->menus)
        if (Menu found = findMenu(menu, name))
            return hold(found);
    return nullptr;
}

MenuItem acquireMenuItem(Menubar menubar, const char* name)
{
    return hold(findItem(menubar->menus, name));
}

// Compares only the task menus themselves, not their submenus. Unlike the acquiring functions it
// adds no hold, so the result must not be released.
Menu getTaskMenu(const char* name)
{
    for (Menu menu : hostMenus().taskMenus)
        if (menu->name == name)
            return menu;
    return nullptr;
}

// Accepts null so that the result of getTaskMenu can be passed straight in. An item that is found
// is held for the caller.
MenuItem getTaskMenuItem(Menu menu, const char* name)
{
    return menu ? hold(findItem(menu, name)) : nullptr;
}

// The item takes a hold of its own on the submenu, and the caller keeps and later releases the one
// it had.
MenuItem newMenuItem(HostText title, const char* name, Menu submenu, bool, char, std::uint16_t,
    HostImage icon, ExtensionID)
{
    return new MenuItemRecord{name, toUTF8(title), hold(submenu), icon};
}

MenuItem copyMenuItem(MenuItem item)
{
    if (!item)
        return nullptr;
    // The record is copied with its count and its submenu pointer. The count starts again at 1,
    // and the shared submenu needs one more hold, or releasing both items would give back a single
    // hold twice.
    const MenuItem copy = new MenuItemRecord{*item};
    copy->holders = 1;
    hold(copy->submenu);
    return copy;
}

Menu newMenu(HostText title, const char* name, ExtensionID)
{
    return new MenuRecord{.name = name, .title = toUTF8(title)};
}

Menu holdMenu(Menu menu)
{
    return hold(menu);
}

void popUpMenu(PageView, Menu menu, std::int32_t, std::int32_t)
{
    if (const MenuItem item = person().chooseInMenu(menu))
        choose(item);
}

void addMenuItem(Menu menu, MenuItem item, std::int32_t position)
{
    auto& items = menu->items;
    // Any position outside the present items appends: in a menu of three, 1 puts the item before
    // the second, while -1 and 3 both put it at the end.
    const bool inside = position >= 0 && static_cast<std::size_t>(position) < items.size();
    items.insert(inside ? items.begin() + position : items.end(), hold(item));
}

void detachMenuItem(Menu menu, MenuItem item)
{
    // Does nothing for an item that is not directly in this menu. The entry is erased before the
    // release, because that release may delete the item and the menu must not list it then.
    if (const std::int32_t index = getMenuItemIndex(menu, item); index >= 0) {
        menu->items.erase(menu->items.begin() + index);
        releaseMenuItem(item);
    }
}

std::int32_t getMenuItemIndex(Menu menu, MenuItem item)
{
    // Compares handles, not names, so a copy of an item is not found.
    const auto found = std::ranges::find(menu->items, item);
    return found == menu->items.end() ? -1 : static_cast<std::int32_t>(found - menu->items.begin());
}

void releaseMenu(Menu menu)
{
    if (!menu || --menu->holders > 0)
        return;
    // Gives back the menu's hold on each item. Items that are held elsewhere live on, and the
    // others go with their submenus.
    std::for_each(menu->items.begin(), menu->items.end(), releaseMenuItem);
    delete menu;
}

void releaseMenuItem(MenuItem item)
{
    if (!item || --item->holders > 0)
        return;
    releaseMenu(item->submenu);
    delete item;
}

void setMenuItemTitle(MenuItem item, HostText title)
{
    item->title = toUTF8(title);
    // The function would otherwise win over the new title in titleOf.
    item->changingTitle = nullptr;
}

void setMenuItemIcon(MenuItem item, HostImage icon)
{
    item->icon = icon;
}

void setMenuItemExecute(MenuItem item, ExecuteProc proc, void* clientData)
{
    // A null procedure takes the command away; an item with neither submenu nor test then counts
    // as disabled.
    item->command.action = {proc, clientData};
}

void setMenuItemEnabledTest(MenuItem item, TestProc proc, void* clientData)
{
    item->command.enabled = {proc, clientData};
}

void setMenuItemMarkedTest(MenuItem item, TestProc proc, void* clientData)
{
    item->command.marked = {proc, clientData};
}

void setMenuItemVisibleTest(MenuItem item, TestProc proc, void* clientData)
{
    item->command.visible = {proc, clientData};
}

bool isMenuItemEnabled(MenuItem item)
{
    const Command& command = item->command;
    // The argument is the answer for an item without a test: it is enabled if it opens a submenu
    // or has something to run.
    return command.enabled(item->submenu || command.action.proc);
}

void executeMenuItem(MenuItem item)
{
    // A command may release its own item. This hold keeps the record alive until execute is back,
    // and the destructor gives it up even when an exception passes through.
    struct Hold {
        MenuItem item;
        ~Hold() { releaseMenuItem(item); }
    } whileItRuns{hold(item)};
    item->command.execute();
}

MenuItem findMenuItem(const char* name)
{
    return findItem(allMenus(), name);
}

MenuItem findShownItem(Menu menu, const std::string& wanted)
{
    MenuItem found = nullptr;
    findShown(menu, wanted, found);
    // A row number is tried only when no name or title matched. It counts all items of the menu,
    // hidden ones too, and a number past the end gives null.
    const std::optional<std::size_t> index = parseRowNumber(wanted);
    return !found && index && *index < menu->items.size() ? menu->items[*index] : found;
}

MenuItem findShownItem(const std::string& wanted)
{
    // The same variable goes through all menus, so an enabled match in a later menu can still
    // replace a disabled one from an earlier menu.
    MenuItem found = nullptr;
    for (Menu menu : allMenus())
        findShown(menu, wanted, found);
    return found;
}

std::int32_t indexOfItem(Menu menu, const char* name)
{
    const auto found = std::ranges::find(menu->items, name, &MenuItemRecord::name);
    return found == menu->items.end() ? -1 : static_cast<std::int32_t>(found - menu->items.begin());
}

std::string titleOf(MenuItem item)
{
    // A title that changes is worked out at each call, so it must not be kept for later.
    return item->changingTitle ? item->changingTitle() : item->title;
}

bool isShown(MenuItem item)
{
    // Without a test an item is visible; isMarked takes the opposite default.
    return item->command.visible(true);
}

bool isMarked(MenuItem item)
{
    return item->command.marked(false);
}

bool choose(MenuItem item)
{
    if (!isShown(item) || !isMenuItemEnabled(item))
        return false;
    // An error in the command is dealt with here, so true means that the item could be chosen, not
    // that its work succeeded.
    reportErrors([&] { executeMenuItem(item); });
    return true;
}

std::string describeMenu(Menu menu, const std::string& indentation)
{
    std::string lines;
    describeItems(menu, indentation, lines);
    return lines;
}

std::string describeCommands()
{
    std::string lines;
    for (Menu menu : allMenus())
        lines += menu->title + "\n" + describeMenu(menu, "  ");
    // The message bar has a part here only while it is shown and names a toolbar.
    if (const Toolbar bar = getMessageBarToolbar(view::getActiveViewDoc()))
        lines += "Document message bar\n" + describeToolbar(bar, "  ");
    return lines + "Toolbar\n" + describeToolbar(getToolbar("HiddenForms"), "  ");
}

}

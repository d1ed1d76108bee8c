/*
 * Builds the two toolbar menus of the fields panel, one for how its tree is sorted and one for the
 * tab order of the document's pages, and handles nodes that are dragged within the tree. The menu
 * items act on whichever view last asked for a menu, so the getters have to run before an item is
 * used. Tab order is written page by page under a counter that other code can query, and the panel
 * is rebuilt only when a page really changed. A drop turns the selected nodes into a flat list of
 * widgets and chains them one behind another next to the target, with the form selection put back
 * at the end.
 */
#include "forms/tools/authoring/fieldspanel/panel_commands.h"

#include "forms/fields/pages/page_annots.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/tools/authoring/editmode/edit_selection.h"
#include "forms/tools/authoring/fieldspanel/panel_controller.h"
#include "forms/util/pdf/held_page.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/screen/annot_views.h"
#include "forms/util/screen/menu_items.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>

namespace {

constexpr std::int32_t atEnd = 9999;

// A count and not a flag, so that nested writes keep it above zero until the outermost one ends.
std::int32_t tabOrderGuard = 0;

// Both menus are built once and shared by the views. Their callbacks capture nothing, so they find
// the document to act on through the view kept here.
struct {
    ViewDoc view = nullptr;
    Menu sortMenu = nullptr;
    Menu orderMenu = nullptr;
} menus;

// Whether any page had another order.
bool writeTabOrder(ViewDoc view, Atom order, bool withInstruction)
{
    if (!CanEditFieldsInPanel(view))
        return false;
    // Held until the function returns, so the alert below is covered as well as the page writes.
    const CountGuard changing{&tabOrderGuard};
    const PDDoc document = PeluView.getPDFDocument(view);
    bool changed = false;
    for (std::int32_t i = 0; i < PDModel.getPageCount(document); ++i) {
        const HeldPage page = HeldPage::own(PDModel.acquirePage(document, i));
        // Pages that already have the order are left untouched. With W wanted and pages in W, R
        // and S, the first is skipped, the second may bring up the alert and is written, the third
        // is just written, and the result is true.
        if (CoreTool.getPageTabOrder(page.get()) == order)
            continue;
        // The exchange yields false only for the first page that differs, so the alert is asked
        // for at most once in a run, and before anything has been written.
        if (!std::exchange(changed, true) && withInstruction)
            ShowAlertOnceByCode(
                view, IDS_TABORDER_INSTRUCTION, "PeluForm:tabOrderInstruction", true, AlertIcon{3});
        CoreTool.setPageTabOrder(page.get(), order);
    }
    return changed;
}

// The mode is a template argument because the callbacks are lambdas without captures: each
// instantiation gets its own pair with the mode compiled in.
template <FieldsPanelController::SortMode mode>
void addSortItem(const char* name, std::int32_t title)
{
    AddMenuItemFromDescription(menus.sortMenu,
        {.titleId = title,
            .name = name,
            .position = atEnd,
            .execute =
                [](void*) {
                    // The panel is looked up at the time of the click, as the view may have none
                    // by then.
                    if (FieldsPanelController* panel = FieldsPanelController::of(menus.view))
                        panel->setSortMode(mode);
                },
            .marked =
                [](void*) {
                    const FieldsPanelController* panel = FieldsPanelController::of(menus.view);
                    return panel && panel->getSortMode() == mode;
                }});
}

// Turns the client data of a menu item back into an order. The item without a string stands for
// pages that have no order, which is Atom::none.
Atom orderOfItem(void* name)
{
    return name ? Core.atomFromString(static_cast<const char*>(name)) : Atom::none;
}

// The menu item keeps the bare pointer and reads it at each later call, so the order must be a
// string literal or null. The const_cast only fits it to the client data type; orderOfItem reads
// it as const again.
void addOrderItem(const char* name, std::int32_t title, const char* order)
{
    AddMenuItemFromDescription(menus.orderMenu,
        {.titleId = title,
            .name = name,
            .position = atEnd,
            .clientData = const_cast<char*>(order),
            .execute =
                [](void* chosen) {
                    const ViewDoc view = menus.view;
                    const Atom wanted = orderOfItem(chosen);
                    // Only the manual order W brings up the instruction. The panel is fetched a
                    // second time after the write, so that no pointer from before the alert is
                    // used for the rebuild.
                    if (FieldsPanelController::of(view)
                        && writeTabOrder(view, wanted, wanted == "W"_atom))
                        if (FieldsPanelController* panel = FieldsPanelController::of(view))
                            panel->rebuild();
                },
            .enabled = [](void*) { return CanEditFieldsInPanel(menus.view); },
            .marked =
                [](void* chosen) {
                    // The mark goes by the first page alone, although a choice writes the whole
                    // document. In a document without pages the unspecified item is marked, since
                    // both sides are then Atom::none.
                    const FieldsPanelController* panel = FieldsPanelController::of(menus.view);
                    return panel && GetFirstPageTabOrder(*panel) == orderOfItem(chosen);
                }});
}

// Null in the other sort modes too, because the place of a node says nothing about tab order
// there.
FieldsPanelController* panelInTabOrder(ViewDoc view)
{
    FieldsPanelController* panel = FieldsPanelController::of(view);
    return panel && panel->getSortMode() == FieldsPanelController::byTabOrder ? panel : nullptr;
}

bool dropsInto(TreePosition position)
{
    return position == TreePosition::firstChild || position == TreePosition::lastChild;
}

// Nodes only change places with their siblings.
bool CanDropNode(const FieldPanelItem& dragged, TreePosition position, TreeNode target)
{
    // A drop into a node is allowed only when that node is already the parent of the dragged one;
    // a drop beside a node needs the same parent for both. Page nodes never move.
    const FieldsPanelController& panel = dragged.panel;
    return panel.getItem(target) && dragged.getKind() != FieldPanelItem::pageKind
        && panel.getParent(dragged.node)
        == (dropsInto(position) ? target : panel.getParent(target));
}

// The widgets that the item's node shows, in their order.
void collectListedWidgets(const FieldPanelItem& item, std::vector<PDAnnot>& widgets)
{
    // The node's own widget comes before those of its children, so a group yields its widgets from
    // top to bottom as the tree lists them.
    if (const PDAnnot annotation = item.getAnnot())
        widgets.push_back(annotation);
    for (const FieldPanelItem* child : item.panel.getChildItems(item.node))
        collectListedWidgets(*child, widgets);
}

// The last of a node's widgets that follow its first without a gap. What is put behind that one
// doesn't part a radio group, and still comes next in the panel.
PDAnnot endOfFirstRun(PDDoc document, std::span<const PDAnnot> widgets)
{
    // Needs at least one widget, and searches the page of the first. With the widgets at
    // annotation indexes 4, 5 and 8, index 5 matches the second, index 6 doesn't match the third,
    // and the one at 5 is returned.
    const HeldPage page
        = HeldPage::own(PDModel.acquirePage(document, GetAnnotPageIndex(widgets.front())));
    const std::int32_t count = PDModel.getPageAnnotCount(page.get());
    std::int32_t index = PDModel.getPageAnnotIndex(page.get(), widgets.front());
    std::size_t last = 0;
    while (last + 1 < widgets.size() && ++index < count
        && PDModel.getPageAnnot(page.get(), index) == widgets[last + 1])
        ++last;
    return widgets[last];
}

}

Menu GetFieldsSortMenu(ViewDoc view)
{
    // Set before the early return, so that a menu built for one view serves the next one that
    // asks.
    menus.view = view;
    if (menus.sortMenu)
        return menus.sortMenu;
    menus.sortMenu = PeluView.newMenu(
        MakeUIStringText(IDS_TREEVIEW_SORT_BY).handle(), "PeluForm:SortByToolBarMenu", extensionID);
    addSortItem<FieldsPanelController::byName>(
        "PeluForm:Panel_AlphaOrder", IDS_TREEVIEW_ALPHA_ORDER);
    addSortItem<FieldsPanelController::byTabOrder>(
        "PeluForm:Panel_TabOrder", IDS_TREEVIEW_TAB_ORDER);
    return menus.sortMenu;
}

Menu GetTabOrderMenu(ViewDoc view)
{
    menus.view = view;
    if (menus.orderMenu)
        return menus.orderMenu;
    menus.orderMenu = PeluView.newMenu(MakeUIStringText(IDS_TREEVIEW_SET_TAB_ORDER).handle(),
        "PeluForm:OrderByToolBarMenu", extensionID);
    addOrderItem("PeluForm:Panel_OrderByStructure", IDS_TREEVIEW_DEFAULT_ORDER, "S");
    addOrderItem("PeluForm:Panel_OrderByRow", IDS_TREEVIEW_ROW_ORDER, "R");
    addOrderItem("PeluForm:Panel_OrderByColumn", IDS_TREEVIEW_COLUMN_ORDER, "C");
    AddMenuSeparator(menus.orderMenu, atEnd);
    addOrderItem("PeluForm:Panel_OrderManually", IDS_TREEVIEW_MANUAL_ORDER, "W");
    addOrderItem("PeluForm:Panel_OrderUnspecified", IDS_TREEVIEW_UNSPECIFIED_ORDER, nullptr);
    AddMenuSeparator(menus.orderMenu, atEnd);
    if (const MenuItem showNumbers
        = PeluView.acquireMenuItem(PeluView.getMenubar(), "PeluForm:Forms_SetTabOrder")) {
        // The menu gets a copy, and the menu bar keeps its own item. Both handles obtained here
        // are released once the copy has been added.
        const MenuItem copy = PeluView.copyMenuItem(showNumbers);
        PeluView.addMenuItem(menus.orderMenu, copy, atEnd);
        PeluView.releaseMenuItem(copy);
        PeluView.releaseMenuItem(showNumbers);
    }
    return menus.orderMenu;
}

void ReleaseFieldsPanelMenus()
{
    PeluView.releaseMenu(menus.sortMenu);
    PeluView.releaseMenu(menus.orderMenu);
    // The null handles make the next getter build its menu again instead of returning a released
    // one.
    menus = {};
}

Atom GetFirstPageTabOrder(const FieldsPanelController& panel)
{
    const PDDoc document = PeluView.getPDFDocument(panel.viewDocument);
    // Without this check there would be no page 0 to acquire.
    if (PDModel.getPageCount(document) == 0)
        return Atom::none;
    return CoreTool.getPageTabOrder(HeldPage::own(PDModel.acquirePage(document, 0)).get());
}

// Shows no instruction, whatever the order, and leaves the panel as it is when no page differed.
void SetAllPagesTabOrder(FieldsPanelController& panel, Atom order)
{
    if (writeTabOrder(panel.viewDocument, order, false))
        panel.rebuild();
}

bool IsPanelChangingTabOrder()
{
    return tabOrderGuard > 0;
}

bool OnTreeCanDrop(ViewDoc view, std::int32_t, TreePosition position, TreeNode target)
{
    const FieldsPanelController* panel = panelInTabOrder(view);
    if (!panel || !CanEditFieldsInPanel(view))
        return false;
    writeTabOrder(view, "W"_atom, false);
    // One node that can't go there refuses the drop for the whole selection.
    return std::ranges::all_of(panel->getSelectedItems(),
        [&](const FieldPanelItem* item) { return CanDropNode(*item, position, target); });
}

bool OnTreeDrop(ViewDoc view, std::int32_t, TreePosition position, TreeNode target)
{
    const FieldsPanelController* panel = panelInTabOrder(view);
    const FieldPanelItem* onto = panel ? panel->getItem(target) : nullptr;
    if (!onto)
        return false;
    std::vector<PDAnnot> moved, targets;
    // The lists are complete before the first move, so the changes to the pages can't disturb the
    // walk through the tree.
    for (const FieldPanelItem* item : panel->getSelectedItems())
        collectListedWidgets(*item, moved);
    collectListedWidgets(*onto, targets);
    // A target without widgets offers no neighbour to move to, and the code below takes the first
    // of them unchecked.
    if (targets.empty())
        return false;

    // The first goes to the target, and each of the others behind the one before it.
    const CountGuard syncing{&FieldsPanelController::syncGuard};
    const PageView pageView = PeluView.getPageView(view);
    const std::vector<PDAnnot> selected = GetFormEditSelection(view);
    // Beside a node, the first widget goes behind the target's first run; into a node, it goes in
    // front of the target's first widget. Moving A and B behind T gives T, A, B, because each
    // widget becomes the neighbour of the next.
    bool after = !dropsInto(position), anyMoved = false;
    PDAnnot neighbour = after ? endOfFirstRun(onto->getPDDoc(), targets) : targets.front();
    for (const PDAnnot annotation : moved) {
        // A widget can't be put next to itself. It stays where it is and still serves as the
        // anchor for the one after it.
        if (annotation != neighbour) {
            MoveAnnotNextTo(pageView, annotation, neighbour, after);
            anyMoved = true;
        }
        neighbour = annotation;
        after = true;
    }
    // They have left their page for a moment, and with it the selection.
    if (!selected.empty())
        SelectWidgetsOnPages(view, selected);
    return anyMoved;
}

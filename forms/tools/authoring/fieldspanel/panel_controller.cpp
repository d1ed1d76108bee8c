/*
 * Keeps the tree of the fields panel in step with its document, and passes what the person does in
 * the tree on to the items behind its nodes. The controller is the client data of the host's tree
 * view: the constructor puts it there, `of` finds it there, and the tree's destroy handler deletes
 * it. Each node likewise owns an item, which is freed with the node. Maps from widgets and names
 * to nodes are trimmed as nodes go. Renames are queued and committed at idle time, and `syncGuard`
 * is raised while the panel changes the selection or the fields itself.
 */
#include "forms/tools/authoring/fieldspanel/panel_controller.h"

#include "forms/fields/base/field.h"
#include "forms/fields/pages/page_annots.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/undo/field_edit_undo.h"
#include "forms/tools/authoring/editmode/edit_selection.h"
#include "forms/tools/authoring/fieldspanel/panel_commands.h"
#include "pellumo/api/as_extra.h"

#include <unordered_set>

namespace {

// For the host's handlers, which are given the tree and a node but no controller.
FieldPanelItem* itemOf(HostView tree, TreeNode node)
{
    return static_cast<FieldPanelItem*>(treeProcs().getNodeData(tree, node));
}

void commitRename(ViewDoc view, const FieldsPanelController::PendingRename& rename)
{
    // A rename holds an id or a name instead of a pointer, because the node and even the widget
    // may be gone by idle time. An id that finds nothing ends the rename; it does not fall back on
    // the name.
    const CWidget* widget = rename.widgetId ? FindWidgetById(*rename.widgetId) : nullptr;
    CPDField* field = !rename.widgetId
        ? FindFieldByName(GetAllFields(PeluView.getPDFDocument(view), true), rename.fieldName)
        : widget ? widget->getField()
                 : nullptr;
    if (!field)
        return;
    // Puts the rename and the new appearances into one step for Undo.
    const UndoGroup oneStep{view};
    // With a widget given, only that one takes the new name; with null the whole field does. A
    // null result means there is nothing to draw anew.
    if (CPDField* renamed
        = field->rename(rename.newName, widget ? widget->getAnnot() : nullptr, true))
        renamed->regenerateAppearances({}, false);
    InvalidatePageViewAnnots(PeluView.getPageView(view));
}

}

// `viewDocument` is read from `tree`, so `tree` must stay declared before it in the class.
FieldsPanelController::FieldsPanelController(HostView treeView)
    : tree(treeView)
    , viewDocument(tree.getViewDocument())
{
    // Set before the handlers, some of which are given this pointer and use it unchecked.
    tree.setClientData(this);
    installHandlers();
}

FieldsPanelController::~FieldsPanelController()
{
    // A rename may still be waiting; without this the idle procedure would run with a freed
    // controller.
    PeluView.unregisterIdleProc(hostCallback<commitPendingRenames>(), this);
    tree.setClientData(nullptr);
}

FieldsPanelController* FieldsPanelController::of(ViewDoc view)
{
    const HostView treeView = view ? PeluViewUserInterface.getFieldsPanelTree(view) : nullptr;
    // Null as well for a tree whose client data has been cleared, as the destructor does.
    return treeView ? static_cast<FieldsPanelController*>(treeProcs().getClientData(treeView))
                    : nullptr;
}

// Every node gets its item before the host can ask for it.
void FieldsPanelController::installHandlers()
{
    using enum FieldPanelItem::StateChange;
    tree.setLabelHandler([](HostView view, TreeNode node, HostText label) {
        ASExtra.copyText(label, itemOf(view, node)->getLabel().handle());
    });
    tree.setIconHandler([](HostView view, TreeNode node) { return itemOf(view, node)->getIcon(); });
    tree.setIsSelectedHandler(
        [](HostView view, TreeNode node) { return itemOf(view, node)->revealIfSelected(); });
    // Activation acts on the pages, so it is ignored while the panel is only following them.
    tree.setActivateHandler([](HostView view, TreeNode node) {
        if (!syncGuard)
            itemOf(view, node)->activate();
    });
    tree.setSelectionHandler(
        [](HostView view, TreeNode node) { itemOf(view, node)->onNodeStateChanged(selection); });
    tree.setExpansionHandler(
        [](HostView view, TreeNode node) { itemOf(view, node)->onNodeStateChanged(expansion); });
    tree.setCanRenameHandler(
        [](HostView view, TreeNode node) { return itemOf(view, node)->canRename(); });
    tree.setRenameHandler([](HostView view, TreeNode node, HostText label) {
        return itemOf(view, node)->rename(CAS::Text::fromTextHandle(label));
    });
    tree.setCanDeleteHandler(OnTreeCanDelete);
    tree.setDeleteHandler(OnTreeDelete);
    tree.setContextMenuHandler([](void* self) {
        return BuildFieldsPanelContextMenu(*static_cast<FieldsPanelController*>(self));
    });
    tree.setCanDropHandler(OnTreeCanDrop);
    tree.setDropHandler(OnTreeDrop);
    tree.setDestroyNodeHandler([](HostView view, TreeNode node) {
        // Takes the item over from the node. It is deleted at the end of the handler, after
        // `forgetNode` has read its annotation.
        const std::unique_ptr<FieldPanelItem> item{itemOf(view, node)};
        item->panel.forgetNode(node);
    });
    tree.setDestroyTreeHandler([](HostView, void* self) {
        const std::unique_ptr<FieldsPanelController> panel{
            static_cast<FieldsPanelController*>(self)};
        // Needs `viewDocument`, so it has to run while the controller still exists; the unique_ptr
        // deletes it right after.
        PeluViewUserInterface.detachFieldsPanel(panel->viewDocument);
    });
}

void FieldsPanelController::forgetNode(TreeNode node)
{
    // Reads the node's item, which therefore must not have been freed yet.
    widgetNodes_.erase(getItem(node)->getAnnot());
    names_.erase(node);
    // Not every node is entered under a name; for the others there is nothing more to undo.
    const auto named = namesOfNodes_.extract(node);
    if (!named)
        return;
    const auto [parent, entry] = named.mapped();
    // Another node may have taken over this name in the meantime, and its entry must stay. So the
    // entry goes only if it still points to this node.
    if (const auto container = containerNodes_.find(entry->first);
        container != containerNodes_.end() && container->second == node)
        containerNodes_.erase(container);
    // Comes last, since `entry` is an iterator into this map and its key was needed above.
    names_[parent].erase(entry);
}

void FieldsPanelController::setSortMode(SortMode mode)
{
    // Also refuses while no order control is set, because that control has to be switched along
    // with the mode.
    if (mode == sortMode_ || !orderControl_.view())
        return;
    // Set before the rebuild, so that the new tree is laid out by it.
    sortMode_ = mode;
    rebuild();
    PeluViewUserInterface.enableControl(orderControl_.view(), mode == byTabOrder);
}

void FieldsPanelController::mirrorSelection()
{
    const CountGuard syncing{&syncGuard};
    const std::vector<PDAnnot> widgets = GetFormEditSelection(viewDocument);
    const std::unordered_set<PDAnnot> selected{widgets.begin(), widgets.end()};
    // Works on a copy of the selection, so deselecting nodes doesn't disturb the loop. Nodes
    // already right are left alone.
    for (const FieldPanelItem* item : getSelectedItems())
        if (!selected.contains(item->getAnnot()))
            tree.deselectNode(item->node);
    for (const PDAnnot annotation : widgets)
        selectWidgetNode(annotation);
}

void FieldsPanelController::selectWidgetNode(PDAnnot annotation)
{
    // `mirrorSelection` holds the guard already, but others may call this directly.
    const CountGuard syncing{&syncGuard};
    if (const auto found = widgetNodes_.find(annotation); found != widgetNodes_.end()) {
        const TreeNode node = found->second;
        tree.scrollToNode(node); // which opens those above it
        tree.selectNode(node);
    }
}

void FieldsPanelController::renameWhenIdle(PendingRename rename)
{
    // Registered with the first rename only: the procedure is registered just as long as the queue
    // holds something, and `commitPendingRenames` ends both together.
    if (pendingRenames_.empty())
        PeluView.registerIdleProc(hostCallback<commitPendingRenames>(), this, 0);
    pendingRenames_.push_back(std::move(rename));
}

void FieldsPanelController::commitPendingRenames(void* controller)
{
    auto& panel = *static_cast<FieldsPanelController*>(controller);
    PeluView.unregisterIdleProc(hostCallback<commitPendingRenames>(), controller);
    const ViewDoc view = panel.viewDocument; // scripts may close the panel
    {
        const CountGuard syncing{&syncGuard};
        // The queue is emptied before the first rename runs. Whatever is queued meanwhile starts a
        // new queue with its own idle call, and the loop no longer touches the controller, which
        // may be gone.
        for (const PendingRename& rename : std::exchange(panel.pendingRenames_, {}))
            commitRename(view, rename);
    }
    // The guard is down again here. Selection changes during the renames were ignored, so the tree
    // catches up now, if there still is one.
    if (FieldsPanelController* still = of(view))
        still->mirrorSelection();
}

FieldPanelItem* FieldsPanelController::getItem(TreeNode node) const
{
    return static_cast<FieldPanelItem*>(tree.getNodeData(node));
}

std::vector<FieldPanelItem*> FieldsPanelController::getChildItems(TreeNode node) const
{
    std::vector<FieldPanelItem*> items;
    // A null node stands for the top level, and the items come in the order shown.
    for (TreeNode child = tree.getRelatedNode(TreeRelation::firstChild, node); child;
         child = tree.getRelatedNode(TreeRelation::next, child))
        items.push_back(getItem(child));
    return items;
}

std::vector<FieldPanelItem*> FieldsPanelController::getSelectedItems() const
{
    // The first call only asks for the number, to size the buffer for the second.
    const std::int32_t count = tree.getSelectedNodes(nullptr, 0);
    std::vector<TreeNode> nodes(static_cast<std::size_t>(count));
    tree.getSelectedNodes(nodes.data(), count);
    std::vector<FieldPanelItem*> items;
    for (const TreeNode node : nodes)
        items.push_back(getItem(node));
    return items;
}

TreeNode FieldsPanelController::getParent(TreeNode node) const
{
    const TreeNode parent = tree.getRelatedNode(TreeRelation::parent, node);
    // The host's root is not shown as a node, so the parent of a top node is given as null, the
    // same value that `getChildItems` takes for the top level.
    return parent == tree.getRootNode() ? nullptr : parent;
}

#include "pellumo/ui/views/tree.h"

#include "pellumo/api/keys.h"
#include "pellumo/text/text_record.h"
#include "pellumo/ui/command.h"
#include "pellumo/ui/controls/window.h"
#include "pellumo/ui/image.h"
#include "pellumo/ui/pages/property_container.h"
#include "pellumo/ui/ui.h"
#include "pellumo/view/call_out.h"

#include <algorithm>

#define PELU_TABLE_TYPE TreeViewTable
#define PELU_ENTRIES "pellumo/api/entries/TreeView.def"
#include "pellumo/core/table_builder.inc"

namespace pellumo::ui {

Tree::Tree(ViewDoc document)
    : Control("tree")
    , document(document)
{
    root_->expanded = true;
}

template <class Proc, class... Arguments> auto Tree::ask(Proc proc, Arguments... arguments)
{
    using Result = decltype(proc(arguments...));
    return proc ? view::callOut([&] { return proc(arguments...); }) : Result();
}

Tree::Held Tree::newNode()
{
    return std::allocate_shared<TreeNodeRecord>(
        std::pmr::polymorphic_allocator<>{&memory_}, &memory_);
}

TreeNode Tree::insert(TreePosition position, TreeNode relative)
{
    TreeNodeRecord& beside = orRoot(relative);
    const bool isChild
        = position == TreePosition::firstChild || position == TreePosition::lastChild;
    const TreeNode parent = isChild ? &beside : beside.parent;
    if (going || !parent || beside.going)
        return nullptr;
    const auto before = position == TreePosition::firstChild ? parent->children.begin()
        : position == TreePosition::lastChild                ? parent->children.end()
        : position == TreePosition::before                   ? beside.place
                                                             : std::next(beside.place);
    const Held node = newNode();
    node->parent = parent;
    node->place = parent->children.insert(before, node);
    return node.get();
}

void Tree::remove(TreeNode given)
{
    const Held node = orRoot(given).shared_from_this();
    if (node->going)
        return;
    node->going = node != root_;
    for (const Held& child : std::vector<Held>{node->children.begin(), node->children.end()})
        remove(child.get());
    if (node == root_)
        return;
    if (selected_.erase(node.get()))
        refreshProperties();
    const Held parent = node->parent->shared_from_this();
    ask(destroyNode, this, node.get());
    parent->children.erase(node->place);
    node->parent = nullptr;
}

TreeNode Tree::related(TreeRelation relation, TreeNode given) const
{
    const TreeNodeRecord& node = orRoot(given);
    switch (relation) {
    case TreeRelation::firstChild:
        return node.children.empty() ? nullptr : node.children.front().get();
    case TreeRelation::lastChild:
        return node.children.empty() ? nullptr : node.children.back().get();
    case TreeRelation::previous:
        return node.parent && node.place != node.parent->children.begin()
            ? std::prev(node.place)->get()
            : nullptr;
    case TreeRelation::next:
        return node.parent && std::next(node.place) != node.parent->children.end()
            ? std::next(node.place)->get()
            : nullptr;
    case TreeRelation::parent:
        return node.parent;
    }
    return nullptr;
}

void Tree::visit(const std::function<bool(TreeNode)>& visitor, bool onlyShown)
{
    std::vector<Held> waiting{root_->children.rbegin(), root_->children.rend()};
    while (!waiting.empty()) {
        const Held node = std::move(waiting.back());
        waiting.pop_back();
        if (node->going)
            continue;
        if (!visitor(node.get()))
            return;
        if (node->expanded || !onlyShown)
            waiting.insert(waiting.end(), node->children.rbegin(), node->children.rend());
    }
}

void Tree::expand(TreeNode node, bool expanded)
{
    if (node && node->parent && !node->going && std::exchange(node->expanded, expanded) != expanded)
        ask(expansionChanged, this, node);
}

void Tree::reveal(TreeNode node)
{
    for (Held each = orRoot(node).shared_from_this(); each->parent;) {
        each = each->parent->shared_from_this();
        expand(each.get(), true);
    }
}

void Tree::select(TreeNode node, bool selected)
{
    if (!node || !node->parent || node->going || isSelected(node) == selected)
        return;
    if (selected)
        selected_.insert(node);
    else
        selected_.erase(node);
    refreshProperties();
    ask(selectionChanged, this, node);
}

std::vector<TreeNode> Tree::selectedNodes()
{
    if (selected_.size() < 2)
        return {selected_.begin(), selected_.end()};
    std::vector<TreeNode> nodes;
    visit([&](TreeNode node) {
        if (isSelected(node))
            nodes.push_back(node);
        return nodes.size() < selected_.size();
    });
    return nodes;
}

void Tree::selectOnly(TreeNode node)
{
    std::vector<Held> others;
    for (const TreeNode other : selectedNodes())
        if (other != node) {
            others.push_back(other->shared_from_this());
            selected_.erase(other);
            refreshProperties();
        }
    // All have left before the first is told, so that the handler can follow them in one step.
    for (const Held& other : others)
        if (!other->going)
            ask(selectionChanged, this, other.get());
    select(node, true);
}

void Tree::beginRenaming(TreeNode node)
{
    const Held held = orRoot(node).shared_from_this();
    moveFocus(this);
    if (held != root_ && ask(canRename, this, node))
        renamed_ = held;
}

void Tree::revealSelection()
{
    visit(
        [&](TreeNode node) {
            ask(standsForSelection, this, node);
            return true;
        },
        true);
}

TreeNodeRecord::Look Tree::lookOf(TreeNodeRecord& node)
{
    if ((!node.look || node.look->generation != generation) && updates == 0) {
        HostTextRecord label;
        ask(getLabel, this, &node, &label);
        const HostImage icon = node.going ? nullptr : ask(getIcon, this, &node);
        node.look = std::make_unique<TreeNodeRecord::Look>(
            narrow(label.units), icon ? icon->name : "", generation);
    }
    return node.look ? *node.look : TreeNodeRecord::Look{};
}

void Tree::describeRows(const std::string& indentation, std::string& lines)
{
    visit(
        [&](TreeNode node) {
            lines += indentation;
            for (TreeNode above = node->parent; above->parent; above = above->parent)
                lines += "  ";
            const auto [label, icon, asked] = lookOf(*node);
            std::string line = escapeBreaks(label);
            if (!icon.empty())
                line += "\t" + icon;
            if (!node->expanded && !node->children.empty())
                line += "\t...";
            lines += markLine(line, isSelected(node), true) + "\n";
            return true;
        },
        true);
}

Tree::Held Tree::findRow(const std::string& row)
{
    Held named, numbered;
    const std::optional<std::size_t> wanted = parseRowNumber(row);
    std::size_t index = 0;
    visit(
        [&](TreeNode node) {
            if (wanted == index++)
                numbered = node->shared_from_this();
            if (lookOf(*node).label == row)
                named = node->shared_from_this();
            return !named;
        },
        true);
    if (!named && !numbered)
        refuse("shows no node '" + escapeBreaks(row) + "'");
    return named ? named : numbered;
}

void Tree::set(const std::string& value)
{
    const Held node = std::exchange(renamed_, {}).lock();
    if (!node || node->going)
        return selectOnly(findRow(value).get());
    HostTextRecord text{widen(value)};
    if (!ask(rename, this, node.get(), &text))
        refuse("doesn't take the name '" + escapeBreaks(value) + "'");
    node->look.reset();
}

bool Tree::pressKey(char16_t key, std::int32_t)
{
    if (key == escapeKey && !renamed_.expired()) {
        renamed_.reset();
    } else if (key == returnKey && selectedCount() == 1) {
        beginRenaming(*selected_.begin());
    } else if ((key == deleteKey || key == backspaceKey) && selectedCount() > 0) {
        if (!ask(canDelete, document, selectedCount()))
            refuse("can't delete what is selected");
        ask(deleteSelected, document, selectedCount());
    } else {
        return false;
    }
    return true;
}

void Tree::contextClick()
{
    const std::unique_ptr<MenuRecord, void (*)(Menu)> menu{
        ask(contextMenu, clientData), releaseMenu};
    if (!menu)
        Control::contextClick();
    popUpMenu(nullptr, menu.get(), 0, 0);
}

void Tree::setRow(const std::string& row, bool selected)
{
    select(findRow(row).get(), selected);
}

void Tree::clickRow(const std::string& row)
{
    const Held node = findRow(row);
    expand(node.get(), !node->expanded);
}

void Tree::doubleClickRow(const std::string& row)
{
    const Held node = findRow(row);
    selectOnly(node.get());
    if (!node->going)
        ask(activate, this, node.get());
}

void Tree::dragRow(const std::string& row, TreePosition position, const std::string& target)
{
    const Held node = findRow(row);
    drag(node.get(), position, findRow(target).get());
}

void Tree::drag(TreeNode node, TreePosition position, TreeNode target)
{
    Held onto = target->shared_from_this();
    if (!isSelected(node))
        selectOnly(node);
    if (position == TreePosition::before && !onto->going) { // handlers know only "beside"
        const TreeNode previous = related(TreeRelation::previous, target);
        position = previous ? TreePosition::after : TreePosition::firstChild;
        onto = (previous ? previous : target->parent)->shared_from_this();
    }
    if (onto->going || !ask(canDrop, document, selectedCount(), position, onto.get()))
        refuse("takes no drop there");
    ask(drop, document, selectedCount(), position, onto.get());
    if (onDrop)
        onDrop();
}

void Tree::willGo()
{
    remove(nullptr);
    ask(destroyTree, this, clientData);
}

Tree* treeWithSelection(ViewDoc document)
{
    const auto hasSelection = [&](Control& each) {
        const auto* tree = dynamic_cast<Tree*>(&each);
        return tree && tree->document == document && tree->selectedCount() > 0 && tree->isShown();
    };
    for (const auto& window : allWindows())
        if (Control* found
            = window->shown && window->root ? window->root->find(hasSelection) : nullptr)
            return static_cast<Tree*>(found);
    return nullptr;
}

namespace {

// The routine of an entry that is one of the tree's operations.
template <auto operation, auto... fixed>
constexpr auto treeCall = []<class... Arguments>(HostView view, Arguments... arguments) {
    return with<Tree>(view, [&](Tree& tree) { return (tree.*operation)(arguments..., fixed...); });
};

std::int32_t getSelectedNodes(HostView view, TreeNode* nodes, std::int32_t capacity)
{
    return with<Tree>(view, [&](Tree& tree) {
        if (nodes && capacity > 0) {
            const std::vector<TreeNode> all = tree.selectedNodes();
            std::copy_n(
                all.begin(), std::min(all.size(), static_cast<std::size_t>(capacity)), nodes);
        }
        return tree.selectedCount();
    });
}

void refresh(HostView view)
{
    with<Tree>(view, [](Tree& tree) { ++tree.generation; });
}

void refreshNode(HostView view, TreeNode node)
{
    with<Tree>(view, [&](Tree& tree) { tree.orRoot(node).look.reset(); });
}

}

void installTreeTable()
{
    TableBuilder<TreeViewTable> table{1};
    const auto& procs = TreeView;
    table.set(procs.getRootNode,
        [](HostView view) { return with<Tree>(view, [](Tree& t) { return &t.orRoot(nullptr); }); });
    table.set(
        procs.beginUpdate, [](HostView view) { with<Tree>(view, [](Tree& t) { ++t.updates; }); });
    table.set(procs.endUpdate, [](HostView view) {
        with<Tree>(view, [](Tree& t) { t.updates = std::max(t.updates - 1, 0); });
    });
    table.set(procs.insertNode, treeCall<&Tree::insert>);
    table.set(procs.removeNode, treeCall<&Tree::remove>);
    table.set(procs.removeAllNodes, treeCall<&Tree::remove, nullptr>);
    table.set(procs.getRelatedNode, treeCall<&Tree::related>);
    table.set(procs.refresh, refresh);
    table.set(procs.refreshNode, refreshNode);
    table.set(procs.getSelectedNodes, getSelectedNodes);
    table.set(procs.enumerateNodes, [](HostView view, TreeVisitProc proc) {
        with<Tree>(view,
            [&](Tree& t) { t.visit([&](TreeNode node) { return proc(node, t.clientData); }); });
    });
    table.set(procs.isNodeExpanded, [](HostView view, TreeNode node) {
        return with<Tree>(view, [&](Tree& t) { return t.orRoot(node).expanded; });
    });
    table.set(procs.setNodeExpanded, treeCall<&Tree::expand>);
    table.set(procs.isNodeSelected, treeCall<&Tree::isSelected>);
    table.set(procs.selectNode, treeCall<&Tree::select, true>);
    table.set(procs.deselectNode, treeCall<&Tree::select, false>);
    table.set(procs.scrollToNode, treeCall<&Tree::reveal>);
    table.set(procs.editNodeLabel, treeCall<&Tree::beginRenaming>);
    table.set(procs.setNodeData, [](HostView view, TreeNode node, void* data) {
        with<Tree>(view, [&](Tree& t) { t.orRoot(node).data = data; });
        refreshNode(view, node);
    });
    table.set(procs.getNodeData, [](HostView view, TreeNode node) {
        return with<Tree>(view, [&](Tree& t) { return t.orRoot(node).data; });
    });
    table.set(procs.setClientData, setter<Tree, &Tree::clientData>);
    table.set(procs.getClientData, getter<Tree, &Tree::clientData>);
    table.set(procs.getViewDocument, getter<Tree, &Tree::document>);
    table.set(procs.setLabelHandler, setter<Tree, &Tree::getLabel>);
    table.set(procs.setIconHandler, setter<Tree, &Tree::getIcon>);
    table.set(procs.setIsSelectedHandler, setter<Tree, &Tree::standsForSelection>);
    table.set(procs.setActivateHandler, setter<Tree, &Tree::activate>);
    table.set(procs.setSelectionHandler, setter<Tree, &Tree::selectionChanged>);
    table.set(procs.setExpansionHandler, setter<Tree, &Tree::expansionChanged>);
    table.set(procs.setCanRenameHandler, setter<Tree, &Tree::canRename>);
    table.set(procs.setRenameHandler, setter<Tree, &Tree::rename>);
    table.set(procs.setCanDeleteHandler, setter<Tree, &Tree::canDelete>);
    table.set(procs.setDeleteHandler, setter<Tree, &Tree::deleteSelected>);
    table.set(procs.setCanDropHandler, setter<Tree, &Tree::canDrop>);
    table.set(procs.setDropHandler, setter<Tree, &Tree::drop>);
    table.set(procs.setContextMenuHandler, setter<Tree, &Tree::contextMenu>);
    table.set(procs.setDestroyNodeHandler, setter<Tree, &Tree::destroyNode>);
    table.set(procs.setDestroyTreeHandler, setter<Tree, &Tree::destroyTree>);
}

}

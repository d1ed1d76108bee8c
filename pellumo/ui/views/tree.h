#pragma once

#include "pellumo/ui/views/views.h"

#include <list>
#include <memory_resource>
#include <unordered_set>

struct TreeNodeRecord : std::enable_shared_from_this<TreeNodeRecord> {
    using Siblings = std::pmr::list<std::shared_ptr<TreeNodeRecord>>;
    struct Look {
        std::string label;
        std::string icon;
        std::uint64_t generation = 0; // of the tree, when it was asked for
    };

    explicit TreeNodeRecord(std::pmr::memory_resource* memory)
        : children(memory)
    {
    }

    TreeNode parent = nullptr;
    Siblings::iterator place; // among the parent's children
    Siblings children;
    void* data = nullptr;
    std::unique_ptr<Look> look; // null until the handlers are asked for it, or anew
    bool expanded = false;
    bool going = false;
};

namespace pellumo::ui {

// An outline whose nodes stand for a plug-in's objects. The host makes it; the plug-in fills it
// through the table TreeView, whose file says what the routines do.
class Tree : public Control {
public:
    static constexpr const char* plural = "trees";

    explicit Tree(ViewDoc document);

    const ViewDoc document;
    void* clientData = nullptr;
    int updates = 0; // that have begun
    std::uint64_t generation = 0; // the looks of earlier ones are out of date
    std::function<void()> onDrop;

    TreeLabelProc getLabel = nullptr;
    TreeIconProc getIcon = nullptr;
    TreeTestProc standsForSelection = nullptr;
    TreeNodeProc activate = nullptr;
    TreeNodeProc selectionChanged = nullptr;
    TreeNodeProc expansionChanged = nullptr;
    TreeTestProc canRename = nullptr;
    TreeRenameProc rename = nullptr;
    TreeDeleteProc canDelete = nullptr;
    TreeDeleteProc deleteSelected = nullptr;
    TreeDropProc canDrop = nullptr;
    TreeDropProc drop = nullptr;
    TreeMenuProc contextMenu = nullptr;
    TreeNodeProc destroyNode = nullptr;
    ViewProc destroyTree = nullptr;

    TreeNodeRecord& orRoot(TreeNode node) const { return node ? *node : *root_; }
    TreeNode insert(TreePosition position, TreeNode relative);
    void remove(TreeNode node); // of the root, all below it
    TreeNode related(TreeRelation relation, TreeNode node) const;
    // Until the visitor answers false. It may change the tree.
    void visit(const std::function<bool(TreeNode)>& visitor, bool onlyShown = false);
    void expand(TreeNode node, bool expanded);
    void reveal(TreeNode node);
    void select(TreeNode node, bool selected);
    bool isSelected(TreeNode node) const { return selected_.contains(node); }
    std::int32_t selectedCount() const { return static_cast<std::int32_t>(selected_.size()); }
    std::vector<TreeNode> selectedNodes();
    void beginRenaming(TreeNode node);
    // For whoever shows the tree: opens the way to what the document has selected.
    void revealSelection();

    // The person's. While a node is being renamed, `set` types its new name.
    void describeRows(const std::string& indentation, std::string& lines) override;
    bool takesValue() override { return true; }
    void set(const std::string& value) override;
    bool pressKey(char16_t key, std::int32_t modifiers) override;
    void contextClick() override;
    void leave() override { renamed_.reset(); }
    void setRow(const std::string& row, bool selected) override;
    void clickRow(const std::string& row) override; // opens or closes it
    void doubleClickRow(const std::string& row) override;
    // Drags the selection, or the row alone when it isn't part of that.
    void dragRow(const std::string& row, TreePosition position, const std::string& target);
    void drag(TreeNode node, TreePosition position, TreeNode target);
    void selectOnly(TreeNode node);
    std::string labelOf(TreeNode node) { return lookOf(*node).label; }

protected:
    void willGo() override;

private:
    using Held = std::shared_ptr<TreeNodeRecord>;

    template <class Proc, class... Arguments> auto ask(Proc proc, Arguments... arguments);
    Held newNode();
    TreeNodeRecord::Look lookOf(TreeNodeRecord& node);
    Held findRow(const std::string& row);

    std::pmr::unsynchronized_pool_resource memory_; // panels are emptied and filled again and again
    Held root_ = newNode();
    std::unordered_set<TreeNode> selected_;
    std::weak_ptr<TreeNodeRecord> renamed_;
};

// A tree on the screen that belongs to the document and has selected nodes, or null.
Tree* treeWithSelection(ViewDoc document);

}

#pragma once

#include "forms/host/dialogkit/views/tree_view.h"
#include "forms/tools/authoring/fieldspanel/panel_items.h"
#include "forms/util/values/count_guard.h"

#include <map>
#include <optional>
#include <unordered_map>

// Fills the tree of one window's fields panel and keeps it as a new filling would have it. It is
// made with `new`, and deletes itself when the tree goes.
class FieldsPanelController {
public:
    enum SortMode { byName = 0, byTabOrder = 1 };
    struct PendingRename {
        std::optional<std::uint32_t> widgetId; // without one, the whole field
        FormString fieldName;
        FormString newName;
    };

    explicit FieldsPanelController(HostView treeView);
    ~FieldsPanelController();
    FieldsPanelController(const FieldsPanelController&) = delete;
    FieldsPanelController& operator=(const FieldsPanelController&) = delete;

    static FieldsPanelController* of(ViewDoc view); // null when its window has no panel

    void rebuild();
    SortMode getSortMode() const { return sortMode_; }
    void setSortMode(SortMode mode); // nothing until there is an order control
    void setOrderControl(HostView control) { orderControl_.setView(control); }
    void populateChildren(TreeNode node);
    void mirrorSelection();

    // The annotation is on its page already, or still.
    void insertNewWidget(CPDField& field, PDAnnot annotation);
    void removeWidget(PDAnnot annotation);
    void removeContainer(const CPDField& field);

    void renameWhenIdle(PendingRename rename);

    FieldPanelItem* getItem(TreeNode node) const; // null for the root, and for null
    std::vector<FieldPanelItem*> getChildItems(TreeNode node) const;
    std::vector<FieldPanelItem*> getSelectedItems() const; // from the top
    TreeNode getParent(TreeNode node) const; // null at the top level

    // Above 0 while tree and pages tell each other of a selection, or the tree is being filled.
    static inline std::int32_t syncGuard = 0;

    CAVTreeViewClass tree;
    const ViewDoc viewDocument;

private:
    struct Place {
        TreePosition position;
        TreeNode relative;
    };
    struct NameOrder {
        bool operator()(const FormString& a, const FormString& b) const { return a.compare(b) < 0; }
    };
    // The children of one node that are known by their field's name. Equal names keep the order in
    // which they came, which is that of a field's widgets.
    using Names = std::multimap<FormString, TreeNode, NameOrder>;

    void installHandlers();
    void forgetNode(TreeNode node);
    static void commitPendingRenames(void* controller);

    void buildByFieldName();
    void buildByPage();
    void addFields(TreeNode parent, CPDField& field);
    void addFieldNode(TreeNode parent, CPDField& field);
    void addWidgetNode(TreeNode parent, const CPDField& field, PDAnnot annotation);
    void addRadioWidgetNode(TreeNode parent, const CPDField& field, PDAnnot annotation);
    template <class Item, class... Arguments> TreeNode newNode(Place place, Arguments&&...);
    template <class Item, class... Arguments>
    TreeNode newNamedNode(TreeNode parent, Place place, const CPDField& field, Arguments...);
    TreeNode findGroup(TreeNode parent, const CPDField& field) const;
    Place placeByName(TreeNode parent, const CPDField& field) const;

    void insertIntoFieldSubtree(CPDField& field, PDAnnot annotation);
    void insertInTabOrder(const CPDField& field, PDAnnot annotation);
    TreeNode findNodeBefore(PDAnnot annotation, std::int32_t page, TreeNode parent) const;
    void placeGroupAnew(TreeNode group, PDAnnot joining);
    void selectWidgetNode(PDAnnot annotation);

    SortMode sortMode_ = byTabOrder;
    CAVBaseView orderControl_;
    std::vector<PendingRename> pendingRenames_;

    // A node leaves these when it goes.
    std::vector<TreeNode> pageNodes_;
    std::unordered_map<PDAnnot, TreeNode> widgetNodes_;
    std::unordered_map<TreeNode, Names> names_; // by the parent
    std::unordered_map<TreeNode, std::pair<TreeNode, Names::iterator>> namesOfNodes_;
    std::map<FormString, TreeNode, NameOrder> containerNodes_;
};

/*
 * Wraps the host's tree control: walking, changing and selecting nodes, and installing the
 * handlers that supply labels and icons or answer user actions. The class has no create, so it is
 * put around a handle obtained elsewhere. Every method passes through call to the tree routine
 * table, and the wrapper keeps no node state of its own. Handlers are installed without a data
 * pointer, so what they need has to be reachable from the tree's client data or from the node
 * data.
 */
#pragma once

#include "forms/host/dialogkit/views/base_view.h"

class CAVTreeViewClass : public CAVBaseView {
public:
    using CAVBaseView::CAVBaseView;

    TreeNode getRootNode() const { return call(treeProcs().getRootNode); }
    /* Pair each beginUpdate with an endUpdate, on early returns too, when a group of changes is
       made. */
    void beginUpdate() { call(treeProcs().beginUpdate); }
    void endUpdate() { call(treeProcs().endUpdate); }
    /* The position is read in relation to the second node, so the two arguments have to be chosen
       together. */
    TreeNode insertNode(TreePosition position, TreeNode relative)
    {
        return call(treeProcs().insertNode, position, relative);
    }
    void removeNode(TreeNode node) { call(treeProcs().removeNode, node); }
    void removeAllNodes() { call(treeProcs().removeAllNodes); }
    TreeNode getRelatedNode(TreeRelation relation, TreeNode node) const
    {
        return call(treeProcs().getRelatedNode, relation, node);
    }
    void refresh() { call(treeProcs().refresh); }
    /* The base view's layout request becomes a refresh here, so code that knows only the base
       class can bring a tree up to date. */
    void layOut() override { refresh(); }
    /* The caller supplies the array, and capacity must not exceed its length, since the host has
       no other way to know where it ends. */
    std::int32_t getSelectedNodes(TreeNode* nodes, std::int32_t capacity) const
    {
        return call(treeProcs().getSelectedNodes, nodes, capacity);
    }
    /* No client data goes along with the procedure, so a visit that gathers results needs another
       place for them, such as the tree's client data. */
    void enumerateNodes(TreeVisitProc proc)
    {
        call(treeProcs().enumerateNodes, makeCallback(proc));
    }
    bool isNodeExpanded(TreeNode node) const { return call(treeProcs().isNodeExpanded, node); }
    void setNodeExpanded(TreeNode node, bool expanded)
    {
        call(treeProcs().setNodeExpanded, node, expanded);
    }
    bool isNodeSelected(TreeNode node) const { return call(treeProcs().isNodeSelected, node); }
    void selectNode(TreeNode node) { call(treeProcs().selectNode, node); }
    void scrollToNode(TreeNode node) { call(treeProcs().scrollToNode, node); }
    void editNodeLabel(TreeNode node) { call(treeProcs().editNodeLabel, node); }
    void setLabelHandler(TreeLabelProc proc)
    {
        call(treeProcs().setLabelHandler, makeCallback(proc));
    }
    void setIconHandler(TreeIconProc proc) { call(treeProcs().setIconHandler, makeCallback(proc)); }
    void setIsSelectedHandler(TreeTestProc proc)
    {
        call(treeProcs().setIsSelectedHandler, makeCallback(proc));
    }
    void setActivateHandler(TreeNodeProc proc)
    {
        call(treeProcs().setActivateHandler, makeCallback(proc));
    }
    void setSelectionHandler(TreeNodeProc proc)
    {
        call(treeProcs().setSelectionHandler, makeCallback(proc));
    }
    void setExpansionHandler(TreeNodeProc proc)
    {
        call(treeProcs().setExpansionHandler, makeCallback(proc));
    }
    void setCanRenameHandler(TreeTestProc proc)
    {
        call(treeProcs().setCanRenameHandler, makeCallback(proc));
    }
    void setRenameHandler(TreeRenameProc proc)
    {
        call(treeProcs().setRenameHandler, makeCallback(proc));
    }
    /* Takes the same procedure type as setDeleteHandler, so the compiler won't notice if the
       question and the action are swapped. The pair for dropping below has the same trait. */
    void setCanDeleteHandler(TreeDeleteProc proc)
    {
        call(treeProcs().setCanDeleteHandler, makeCallback(proc));
    }
    void setDeleteHandler(TreeDeleteProc proc)
    {
        call(treeProcs().setDeleteHandler, makeCallback(proc));
    }
    void setCanDropHandler(TreeDropProc proc)
    {
        call(treeProcs().setCanDropHandler, makeCallback(proc));
    }
    void setDropHandler(TreeDropProc proc) { call(treeProcs().setDropHandler, makeCallback(proc)); }
    void setContextMenuHandler(TreeMenuProc proc)
    {
        call(treeProcs().setContextMenuHandler, makeCallback(proc));
    }
    /* The place to free what setNodeData attached, since this wrapper stores only the pointer and
       frees nothing. */
    void setDestroyNodeHandler(TreeNodeProc proc)
    {
        call(treeProcs().setDestroyNodeHandler, makeCallback(proc));
    }
    void setDestroyTreeHandler(ViewProc proc)
    {
        call(treeProcs().setDestroyTreeHandler, makeCallback(proc));
    }
    void setNodeData(TreeNode node, void* data)
    {
        /* A null node is skipped, so the result of an insertion that gave no node can be passed
           straight in. The data is then not stored anywhere and remains the caller's to free. */
        if (node)
            call(treeProcs().setNodeData, node, data);
    }
    /* Passes the node on without the null test that setNodeData makes. */
    void* getNodeData(TreeNode node) const { return call(treeProcs().getNodeData, node); }
    void setClientData(void* clientData) { call(treeProcs().setClientData, clientData); }
    void* getClientData() const { return call(treeProcs().getClientData); }
    void refreshNode(TreeNode node) { call(treeProcs().refreshNode, node); }
    ViewDoc getViewDocument() const { return call(treeProcs().getViewDocument); }
    void deselectNode(TreeNode node) { call(treeProcs().deselectNode, node); }
};

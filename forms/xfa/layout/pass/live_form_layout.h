#pragma once

#include "forms/xfa/form/nodes/instance_manager.h"
#include "forms/xfa/layout/environment/interactive_env.h"
#include "forms/xfa/layout/nodes/hidden_object_peer.h"
#include "forms/xfa/layout/nodes/live_layout_node.h"
#include "forms/xfa/layout/pass/form_layout.h"

#include <unordered_set>

class XFALayoutEmbeddedObjPeerImpl;
class XFALayoutSubformSetObjPeerImpl;

// The layout of a form that fields of the document mirror. What hasn't changed keeps its nodes, and
// with them its fields; the drivers learn from the damage which others to write.
class XFALiveFormLayout final : public XFAFormLayout,
                                private XFALayoutNodeOwner,
                                private XFAFormInstanceManagerImpl::InstanceListener {
public:
    // What the services are must outlive it. Nodes may outlive it themselves.
    static std::shared_ptr<XFALiveFormLayout> create(
        const XFALayoutServices& services, XFAAppModelImpl* appModel);
    ~XFALiveFormLayout() override;

    XFAInteractiveLayoutEnv& getInteractiveEnv();
    // The node with this id on any of its pages; else null.
    XFALiveLayoutNode findNodeById(std::uint32_t id) const;

    // What is to be written or drawn again.
    bool isDirty() const;
    bool isPageDirty(std::size_t pageIndex) const;
    void clearDirty();
    void clearPageDirty(std::size_t pageIndex);
    // The ids of nodes that have ended, each told once, in their order. Only clearing empties this.
    const std::vector<std::uint32_t>& getRemovedNodeIds() const { return removedNodeIds_; }
    void clearRemovedNodeIds() { removedNodeIds_.clear(); }

    void requestFullRelayout() { needsFullRelayout_ = true; } // with the next pass
    bool hasDirtyNodes() const override; // whether a pass would change anything

    XFALayoutNode createLayoutNode(XFANodeImpl& formNode) override;
    XFALayoutNode createLayoutNodeWithBoxModel(XFANodeImpl& formNode, XFABoxModel box) override;
    XFALayoutNode findExistingLayoutNode(XFANodeImpl& formNode) override;
    void enterPageSet(XFANodeImpl& set) override;
    void noteHiddenNode(XFANodeImpl& node) override;
    void noteSkippedNode(XFANodeImpl& node) override;
    void noteNodePair(XFANodeImpl& host, XFANodeImpl& embedded) override;

protected:
    bool canUpdateIncrementally() override;
    bool updateIncrementally() override;
    void endIncrementalUpdate(bool isDone) override;
    void resetLayout(bool isFull) override;
    void endLayoutPass() override;
    void layoutFinished() override;
    void refreshDirtyPages() override;

private:
    XFALiveFormLayout(const XFALayoutServices& services, XFAAppModelImpl* appModel);

    std::uint32_t addNode(XFALiveLayoutNodeImpl& node) override;
    void removeNode(XFALiveLayoutNodeImpl& node) override;
    XFABoxModel createBox(XFANodeImpl& formNode) override;
    void noteBox(XFALiveLayoutNodeImpl& node) override;
    void noteFormChange(XFALiveLayoutNodeImpl& firstPiece, xqPeerImpl& source, std::uint32_t event,
        const xqString& argument, xqObjImpl* object) override;

    void willAddInstance() override;
    void willRemoveInstance(XFANodeImpl& instance) override;
    void willMoveInstance(XFANodeImpl& instance) override;
    void didAddInstance(XFANodeImpl* instance) override;
    void didRemoveInstance(XFANodeImpl& instance) override;
    void didMoveInstance(XFANodeImpl& instance) override;
    void noteInstanceChange(XFANodeImpl& instance, unsigned damage);
    bool insertPendingInstances();
    struct Place {
        XFALayoutNodeImpl* parent = nullptr; // null when there is none
        XFALayoutNodeImpl* before = nullptr; // null for the end
    };
    Place findInsertionPoint(XFANodeImpl& instance) const;
    XFALiveLayoutNodeImpl* findLaidOutAncestor(XFANodeImpl& node) const; // or null

    struct Change {
        unsigned layoutDamage = 0;
        unsigned renderDamage = 0;
        bool isParentDrawnAnew = false;
    };
    Change classifyChange(
        XFANodeImpl& container, std::uint32_t event, const xqString& argument, xqObjImpl* object);

    bool usesLayoutProxy(XFANodeImpl& node);
    void damageAlwaysMeasured();
    void refreshDirtyNode(XFALiveLayoutNodeImpl& node);
    void keepReusableNodes(XFALayoutNodeImpl& node);
    bool isLayoutUnchanged(XFALiveLayoutNodeImpl& node);

    std::unordered_map<std::uint32_t, XFALiveLayoutNodeImpl*> nodes_; // all that live
    std::unordered_set<XFALiveLayoutNodeImpl*> alwaysMeasured_; // their boxes want it
    std::vector<std::uint32_t> removedNodeIds_;
    std::uint32_t lastNodeId_ = 0;

    // From before the pass, by their form nodes.
    std::unordered_map<const XFANodeImpl*, XFALayoutNode> reusableNodes_;
    bool hasReusedNodes_ = false;
    bool isReuseEnabled_ = true;
    bool needsFullRelayout_ = false;
    bool hasRemovedNodes_ = false; // since the last pass

    // While an instance manager works, other changes are none. These nest.
    int instanceChanges_ = 0;
    std::vector<XFANode> pendingInstances_;
    std::vector<XFAFormInstanceManager> managers_; // that have it for their listener

    xqRef<XFALayoutHiddenObjPeerImpl> hiddenObjects_;
    xqRef<XFALayoutSubformSetObjPeerImpl> subformSets_;
    xqRef<XFALayoutEmbeddedObjPeerImpl> embeddedObjects_;
};

#pragma once

#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/instance_manager.h"
#include "forms/xfa/layout/box/text_resolver.h"
#include "forms/xfa/layout/environment/interactive_env.h"
#include "forms/xfa/layout/environment/layout_driver.h"
#include "forms/xfa/layout/flow/references.h"
#include "forms/xfa/layout/nodes/hidden_object_peer.h"
#include "forms/xfa/layout/nodes/live_layout_node.h"
#include "forms/xfa/layout/pagination/page_iterator.h"
#include "forms/xfa/layout/pagination/page_state.h"
#include "forms/xfa/layout/pass/layout_pass.h"
#include "forms/xfa/layout/pass/page_counts.h"
#include "forms/xfa/layout/script/layout_pseudo_model.h"

#include <memory>
#include <optional>
#include <unordered_set>

class XFALayoutEmbeddedObjPeerImpl;
class XFALayoutSubformSetObjPeerImpl;

// Lays out a merged form into pages, which fields of the document mirror. What hasn't changed keeps
// its nodes, and with them its fields; the drivers learn from the damage which others to write.
//
// A script may run another pass inside this one, or let go of the layout: hold it by a shared_ptr,
// and it lives until its pass has returned.
class XFAFormLayout final : public XFALayoutPass,
                            public std::enable_shared_from_this<XFAFormLayout>,
                            private XFALayoutNodeOwner,
                            private XFAFormInstanceManagerImpl::InstanceListener {
public:
    // What the services are must outlive it. Nodes may outlive it themselves.
    static std::shared_ptr<XFAFormLayout> create(
        const XFALayoutServices& services, XFAAppModelImpl* appModel);
    ~XFAFormLayout() override;

    // Not fully: repairs what is there, if that is enough. Raises XFAError::noRootSubform without a
    // subform, and noPageSet without a page set. A form that has no more room ends with the pages
    // that it has.
    void runLayout(bool isFull);
    bool isTruncated = false; // it ended so
    // While somebody goes through the pages, scripts get no others: those are laid out afterwards.
    bool keepsPages = false;
    // Something was shown or hidden that was laid out before, or left out, or has another size with
    // another text, or the pages say something else beside their fields. Only whoever writes the
    // pages anew clears this.
    bool haveContentsChanged = false;
    void requestFullRelayout() { needsFullRelayout_ = true; } // with the next pass
    bool hasDirtyNodes() const override; // whether a pass would change anything
    // What stands on that page itself, and not in its content areas.
    void relayoutPageAreaContent(std::size_t pageIndex);

    XFAFormModelImpl* getFormModel() const; // or null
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

    // `$layout`. XFAError::layoutInUse when the application model has another one.
    void createLayoutPseudoModel(bool isReady);
    void removeLayoutPseudoModel();

    const XFAPageCounts& getPageCounts() const { return counts_; }
    // The scripts of later passes don't initialize what those make.
    void markCountsRead() { areCountsRead_ = true; }
    void requestRelayout(bool isFull) { counts_.requestRelayout(isFull); }

    // For the layouts of containers, and for their parts of a pass.

    void addPage(const XFALayoutNode& page, bool isOdd = true) override;
    void removeLastPage() override;
    void clearPages() override;

    XFAInteractiveLayoutEnv& getLayoutEnv() override { return env_; }
    XFALayoutPageIterator* getPageIterator() override { return iterator_.get(); }
    XFALayoutReferences& getReferences() override { return references_; }
    XFALayoutNode createLayoutNode(XFANodeImpl& formNode) override;
    XFALayoutNode createLayoutNodeWithBoxModel(XFANodeImpl& formNode, XFABoxModel box) override;
    XFALayoutNode findExistingLayoutNode(XFANodeImpl& formNode) override;
    XFANode resolveLeader(const xqString& reference, XFANodeImpl& context, bool peeks) override;
    void discardPageArea(XFANodeImpl& pageArea) override;
    void enterPageSet(XFANodeImpl& set) override;
    void beginContainer(XFANodeImpl& container) override;
    void endContainer(XFANodeImpl& container) override;
    void noteHiddenNode(XFANodeImpl& node) override;
    void noteSkippedNode(XFANodeImpl& node) override;
    void noteBreakCondition(XFANodeImpl& container, XFANodeImpl& element, bool holds) override;
    void noteNodePair(XFANodeImpl& host, XFANodeImpl& embedded) override;
    bool useRenderProxy(XFANodeImpl& node) override;

private:
    XFAFormLayout(const XFALayoutServices& services, XFAAppModelImpl* appModel);

    // The steps of a pass.

    void prepareLayout(); // how older texts are laid out
    bool repairPages(); // false when only a full pass helps
    bool canRepairPages();
    void resetLayout(bool isFull);
    void layoutRootContent(XFANodeImpl& rootSubform);
    void endRootLayout(XFANodeImpl& root, XFALayoutPageState& state);
    void addCurrentPage(XFALayoutPageState& state);
    void dropCurrentPage(XFALayoutPageState& state);
    void layoutFinished();
    void refreshDirtyPages(); // after the "ready" event has changed something
    void refreshDirtyNode(XFALiveLayoutNodeImpl& node);
    void damageAlwaysMeasured();
    void keepReusableNodes(XFALayoutNodeImpl& node);

    // What its nodes tell.

    std::uint32_t addNode(XFALiveLayoutNodeImpl& node) override;
    void removeNode(XFALiveLayoutNodeImpl& node) override;
    XFABoxModel createBox(XFANodeImpl& formNode) override;
    void noteBox(XFALiveLayoutNodeImpl& node) override;
    void noteFormChange(XFALiveLayoutNodeImpl& firstPiece, xqPeerImpl& source, std::uint32_t event,
        const xqString& argument, xqObjImpl* object) override;

    // What the managers of instances tell.

    void willAddInstance() override;
    void willRemoveInstance(XFANodeImpl& instance) override;
    void willMoveInstance(XFANodeImpl& instance) override;
    void didAddInstance(XFANodeImpl* instance) override;
    void didRemoveInstance(XFANodeImpl& instance) override;
    void didMoveInstance(XFANodeImpl& instance) override;
    void noteInstanceChange(XFANodeImpl& instance, unsigned damage);
    bool insertPendingInstances();
    XFALiveLayoutNodeImpl* findLaidOutAncestor(XFANodeImpl& node) const; // or null

    XFALayoutDriver driver_;
    XFAInteractiveLayoutEnv env_;
    XFALayoutTextResolver textResolver_;
    std::unique_ptr<XFALayoutPageIterator> iterator_;
    XFALayoutReferences references_;
    XFAPageCounts counts_;
    bool areCountsRead_ = false;
    xqRef<XFALayoutPseudoModelImpl> pseudoModel_; // null until it is registered

    std::unordered_map<std::uint32_t, XFALiveLayoutNodeImpl*> nodes_; // all that live
    std::unordered_set<XFALiveLayoutNodeImpl*> alwaysMeasured_; // their boxes want it
    mutable std::optional<std::uint64_t> timesDamagedWhenClean_; // when no page was damaged
    std::vector<std::uint32_t> removedNodeIds_;
    std::uint32_t lastNodeId_ = 0;

    // What may grow with a text that has changed since the last pass, and its size before.
    void noteGrowth();
    std::unordered_map<const XFANodeImpl*, std::pair<XFANode, xqMeasurePoint>> textsChanged_;

    // What the scripts of page breaks said when the pages were laid out.
    struct BreakCondition {
        XFANode container, element;
        bool holds;
    };
    std::vector<BreakCondition> breakConditions_;
    bool haveBreaksChanged();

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

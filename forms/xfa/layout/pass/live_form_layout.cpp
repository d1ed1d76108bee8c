/*
 * Lays out a form so that nodes survive from one pass to the next, and repairs the pages in place
 * when it can. canUpdateIncrementally() turns noted changes into damage and says whether a repair
 * may be tried, and updateIncrementally() relays the dirty pages. When that isn't done,
 * endIncrementalUpdate() lifts unchanged nodes out of the old pages into reusableNodes_,
 * findExistingLayoutNode() hands them out again by form node, and layoutFinished() drops the rest.
 * Layout damage steers these steps; render damage on the pages is what isPageDirty() reports until
 * it is cleared.
 */
#include "forms/xfa/layout/pass/live_form_layout.h"

#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/box/plain_boxes.h"
#include "forms/xfa/layout/box/render_proxy_box.h"
#include "forms/xfa/layout/content/table_layout.h"
#include "forms/xfa/layout/incremental/object_peers.h"
#include "forms/xfa/layout/incremental/relayout.h"
#include "forms/xfa/template/containers/page_area.h"
#include "forms/xfa/template/queries/display_state.h"

#include <algorithm>
#include <utility>

using Node = XFALiveLayoutNodeImpl;

XFALiveFormLayout::XFALiveFormLayout(const XFALayoutServices& services, XFAAppModelImpl* appModel)
    : XFAFormLayout(appModel)
    , hiddenObjects_(new XFALayoutHiddenObjPeerImpl)
    , subformSets_(new XFALayoutSubformSetObjPeerImpl(*this))
    , embeddedObjects_(new XFALayoutEmbeddedObjPeerImpl)
{
    env_ = std::make_unique<XFAInteractiveLayoutEnv>(services, &driver_);
    textResolver_.setLayoutEnv(env_.get());
    textResolver_.setLayout(this);
}

std::shared_ptr<XFALiveFormLayout> XFALiveFormLayout::create(
    const XFALayoutServices& services, XFAAppModelImpl* appModel)
{
    // std::make_shared can't reach the private constructor.
    return std::shared_ptr<XFALiveFormLayout>(new XFALiveFormLayout(services, appModel));
}

XFALiveFormLayout::~XFALiveFormLayout()
{
    // Another layout may have become the listener of a manager since; that one keeps it.
    for (const XFAFormInstanceManager& manager : managers_)
        if (manager->getInstanceListener() == this)
            manager->setInstanceListener(nullptr);
    for (const auto& [id, node] : nodes_)
        node->forgetOwner();
}

XFAInteractiveLayoutEnv& XFALiveFormLayout::getInteractiveEnv()
{
    return static_cast<XFAInteractiveLayoutEnv&>(*env_);
}

// Nodes

std::uint32_t XFALiveFormLayout::addNode(Node& node)
{
    // Ids count up from 1 and aren't given again when a node ends, so that one in removedNodeIds_
    // doesn't also name a newer node.
    nodes_.emplace(++lastNodeId_, &node);
    return lastNodeId_;
}

void XFALiveFormLayout::removeNode(Node& node)
{
    nodes_.erase(node.getNodeId());
    alwaysMeasured_.erase(&node);
    removedNodeIds_.push_back(node.getNodeId());
}

XFALiveLayoutNode XFALiveFormLayout::findNodeById(std::uint32_t id) const
{
    // A node held in reusableNodes_ is still in the map but stands on no page, so it counts as not
    // found.
    const auto found = nodes_.find(id);
    return found != nodes_.end() && getPageIndex(*found->second) ? found->second : nullptr;
}

XFABoxModel XFALiveFormLayout::createBox(XFANodeImpl& formNode)
{
    return CreateXFABoxModel(formNode, getLayoutEnv(), false);
}

void XFALiveFormLayout::noteBox(Node& node)
{
    // A box without resolved references has to leave the set, or its node would be measured with
    // each pass for nothing.
    if (node.getBoxModel() && node.getBoxModel()->hasResolvedReferences())
        alwaysMeasured_.insert(&node);
    else
        alwaysMeasured_.erase(&node);
}

void XFALiveFormLayout::damageAlwaysMeasured()
{
    for (Node* node : alwaysMeasured_)
        node->addLayoutDamage(Node::ValueDamage);
}

bool XFALiveFormLayout::usesLayoutProxy(XFANodeImpl& node)
{
    // Only a field or draw whose two sides are both fixed qualifies; in a row it doesn't, since
    // the row sets the size of its cells.
    auto* const container = castObject<XFAContainerImpl>(&node);
    XFANodeImpl* const parent = node.getParent();
    if ((!node.isKindOf(classField) && !node.isKindOf(classDraw)) || !container || !parent
        || IsXFARow(*parent) || container->isWidthGrowable() || container->isHeightGrowable())
        return false;
    // A barcode makes room for its symbol, whatever its size says.
    if (GetXFATag(PeekXFAChoice(&node, XFATag::ui)) == XFATag::barcode)
        return false;
    // What can split keeps its real box, except with v27Layout inside a parent that can't split.
    return !canSplit(node)
        || (!canSplit(*parent) && isCompatibilityFlagSet(XFACompatibilityFlag::v27Layout));
}

XFALayoutNode XFALiveFormLayout::createLayoutNode(XFANodeImpl& formNode)
{
    if (auto* const design = castObject<XFAPageAreaImpl>(&formNode)) {
        const xqRef<XFAPageAreaImpl> pageArea = getFormModel()->createPageArea(*design);
        return createLayoutNodeWithBoxModel(*pageArea, createBox(*pageArea));
    }
    XFABoxModel box;
    if (useRenderProxy(formNode))
        box = new XFABoxModelRenderProxyImpl(getLayoutEnv());
    else if (usesLayoutProxy(formNode))
        box = new XFABoxModelLayoutProxyImpl;
    else
        return createLayoutNodeWithBoxModel(formNode, createBox(formNode));
    box->layout(formNode);
    return createLayoutNodeWithBoxModel(formNode, std::move(box));
}

XFALayoutNode XFALiveFormLayout::createLayoutNodeWithBoxModel(
    XFANodeImpl& formNode, XFABoxModel box)
{
    return new Node(formNode, std::move(box), this);
}

// Damage to draw or write

bool XFALiveFormLayout::isPageDirty(std::size_t pageIndex) const
{
    const XFALayoutNode page = getPage(pageIndex);
    return page && Node::of(*page).isRenderDamaged();
}

bool XFALiveFormLayout::isDirty() const
{
    if (subformSets_->hasChanged)
        return true;
    for (std::size_t i = 0; i < getPageCount(); ++i)
        if (isPageDirty(i))
            return true;
    // Without pages there is no node that could carry damage, so a truncated layout counts as
    // dirty until clearDirty() resets the flag.
    return getPageCount() == 0 && isTruncated;
}

void XFALiveFormLayout::clearPageDirty(std::size_t pageIndex)
{
    if (const XFALayoutNode page = getPage(pageIndex))
        Node::of(*page).clearRenderDamage(true);
}

void XFALiveFormLayout::clearDirty()
{
    for (std::size_t i = 0; i < getPageCount(); ++i)
        clearPageDirty(i);
    if (getPageCount() == 0)
        isTruncated = false;
    subformSets_->hasChanged = false;
}

// What the pass comes by

void XFALiveFormLayout::enterPageSet(XFANodeImpl& set)
{
    if (set.getTag() == XFATag::subformSet)
        subformSets_->watch(set);
    XFAFormLayout::enterPageSet(set);
}

void XFALiveFormLayout::noteHiddenNode(XFANodeImpl& node)
{
    hiddenObjects_->watch(node);
}

void XFALiveFormLayout::noteSkippedNode(XFANodeImpl& node)
{
    // A manager that already reports here is passed over, so that later passes don't list it again
    // in managers_.
    auto* const manager = castObject<XFAFormInstanceManagerImpl>(&node);
    if (!manager || manager->getInstanceListener() == this)
        return;
    manager->setInstanceListener(this);
    managers_.emplace_back(manager);
}

void XFALiveFormLayout::noteNodePair(XFANodeImpl& host, XFANodeImpl& embedded)
{
    if (&host != &embedded && !isCompatibilityFlagSet(XFACompatibilityFlag::v29Layout))
        embeddedObjects_->addPair(host, embedded);
}

// The steps of a pass

bool XFALiveFormLayout::hasDirtyNodes() const
{
    return hiddenObjects_->hasNodes() || needsFullRelayout_ || !pendingInstances_.empty()
        || hasRemovedNodes_ || XFAFormLayout::hasDirtyNodes();
}

bool XFALiveFormLayout::canUpdateIncrementally()
{
    damageAlwaysMeasured();
    hasLayoutChanged |= hasRemovedNodes_ || !pendingInstances_.empty();
    // Only a full pass puts in what was hidden, and its container must not stay as it is.
    for (const XFANode& node : hiddenObjects_->getNodes())
        if (Node* const container = findLaidOutAncestor(*node))
            container->addLayoutDamage(Node::ChildAddedDamage);
    // Pending instances are put in only when nothing else already calls for a full pass, and the
    // flag is read again because putting them in may raise it.
    return !needsFullRelayout_ && !hiddenObjects_->hasNodes() && insertPendingInstances()
        && !needsFullRelayout_;
}

bool XFALiveFormLayout::updateIncrementally()
{
    // isDirty(true) also looks below the page, and the first page that can't be relaid ends the
    // round.
    const auto repair = [this](XFAPagePart part) {
        for (std::size_t i = 0; const XFALayoutNode page = getPage(i); ++i)
            if (page->isDirty(true) && !RelayoutXFAPage(*this, *page, part))
                return false;
        return true;
    };
    const bool isBodyDone = repair(XFAPagePart::body);
    // The page areas get their turn even when a body failed, hence this order of the operands.
    return repair(XFAPagePart::pageArea) && isBodyDone;
}

void XFALiveFormLayout::endIncrementalUpdate(bool isDone)
{
    reusableNodes_.clear();
    hasReusedNodes_ = false;
    if (isDone || !isReuseEnabled_)
        return;
    for (std::size_t i = 0; const XFALayoutNode page = getPage(i); ++i)
        keepReusableNodes(*page);
}

void XFALiveFormLayout::resetLayout(bool isFull)
{
    // Objects that were hidden before may stand in nodes that are used again, where no pass comes
    // by: they stay watched, and so do the managers of rows.
    std::erase_if(managers_, [this](const XFAFormInstanceManager& manager) {
        return !manager->getModel() || manager->getInstanceListener() != this;
    });
    needsFullRelayout_ = hasRemovedNodes_ = false;
    pendingInstances_.clear();
    hiddenObjects_->clearNodes();
    subformSets_->hasChanged = false;
    // A partial reset leaves reusableNodes_ alone, as endIncrementalUpdate() may just have filled
    // it for this pass.
    if (isFull) {
        reusableNodes_.clear();
        hasReusedNodes_ = false;
        embeddedObjects_->clear();
    }
    XFAFormLayout::resetLayout(isFull);
}

void XFALiveFormLayout::endLayoutPass()
{
    // Every page gets the same damage, whether or not a reused node landed on it: one such node
    // anywhere is enough for the semi-full kind.
    for (std::size_t i = 0; const XFALayoutNode page = getPage(i); ++i)
        Node::of(*page).setRenderDamage(
            hasReusedNodes_ ? Node::SemiFullPageRenderDamage : Node::FullRenderDamage);
    // Left as they are, these would make hasDirtyNodes() and isDirty() true right after the pass.
    hiddenObjects_->clearNodes();
    subformSets_->hasChanged = false;
}

void XFALiveFormLayout::layoutFinished()
{
    reusableNodes_.clear();
    hasReusedNodes_ = hasRemovedNodes_ = false;
    isReuseEnabled_ = true;
    // A script may have added one behind the back of the pass: that is for the next.
    std::erase_if(pendingInstances_, [this](const XFANode& instance) {
        return !IsNodeInModel(instance) || FindLiveLayoutNode(*instance, *this);
    });
    XFAFormLayout::layoutFinished();
}

void XFALiveFormLayout::refreshDirtyPages()
{
    damageAlwaysMeasured();
    for (std::size_t i = 0; const XFALayoutNode page = getPage(i); ++i)
        refreshDirtyNode(Node::of(*page));
}

void XFALiveFormLayout::refreshDirtyNode(Node& node)
{
    // A node that is clean with all below it is left alone, and so is one without a box, children
    // included.
    if (!node.isDirty(true) || !node.getBoxModel())
        return;
    const XFANodeImpl& formNode = *node.getFormNode();
    if (node.isDirty(false) && (formNode.isKindOf(classField) || formNode.isKindOf(classDraw))) {
        // The row decides how large its cells are.
        const xqMeasurement width = node.getWidth(), height = node.getHeight();
        RelayoutXFAFieldOrDraw(*this, node);
        if (node.isInTableRow() && node.getBoxModel())
            node.getBoxModel()->setSize(width, height);
    }
    for (XFALayoutNodeImpl* child : node.children())
        refreshDirtyNode(Node::of(*child));
    // What only a full pass can mend is left to that.
    node.clearLayoutDamage(Node::allLayoutDamage & ~Node::UnrepairableDamage);
}

// Nodes from before the pass

static bool hasGivenColumns(XFALayoutNodeImpl& table)
{
    // True when all widths are given and no row has more cells than there are widths: with two
    // columns, a row of three cells makes it false.
    const XFAColumnWidths columns = XFAColumnWidths::of(*table.getFormNode());
    return columns.unknownCount == 0
        && std::ranges::all_of(table.children(),
            [&](XFALayoutNodeImpl* row) { return row->getChildCount() <= columns.widths.size(); });
}

void XFALiveFormLayout::keepReusableNodes(XFALayoutNodeImpl& node)
{
    XFANodeImpl& formNode = *node.getFormNode();
    // What can split is not kept whole, because its cuts depend on the pages of the pass before.
    if (formNode.getModel() && !canSplit(formNode) && isLayoutUnchanged(Node::of(node))) {
        // remove() may drop the last other reference, so this one keeps the node alive until the
        // map has its own.
        const XFALayoutNode held(&node);
        Node& kept = Node::of(node);
        // What the node shows is still good, only its parent and its place are new; a node that
        // already has to be drawn in full keeps that damage.
        if (!kept.hasRenderDamage(Node::FullRenderDamage))
            kept.setRenderDamage(Node::ParentChangedRenderDamage | Node::TranslateRenderDamage);
        node.remove();
        // If the form node already has an entry, the first node stays in the map and this one is
        // let go.
        reusableNodes_.try_emplace(&formNode, held);
        return;
    }
    // Cells that were stretched would keep a column wide that takes its width from them.
    if ((node.isRow() && formNode.getModel())
        || Node::of(node).hasLayoutDamage(Node::PresenceDamage)
        || (node.isTable() && !hasGivenColumns(node)))
        return;
    for (XFALayoutNodeImpl* child = node.getFirstChild(); child;) {
        // Taken beforehand, since keeping the child removes it from its siblings.
        XFALayoutNodeImpl* const next = child->getNextSibling();
        keepReusableNodes(*child);
        child = next;
    }
}

bool XFALiveFormLayout::isLayoutUnchanged(Node& node)
{
    const XFANodeImpl& formNode = *node.getFormNode();
    // Render damage doesn't count here: a field to be drawn anew can still keep its layout.
    if (formNode.isKindOf(classField) || formNode.isKindOf(classDraw))
        return !node.isSplit() && !node.isDirty(false);
    if (node.hasRenderDamage(Node::FullRenderDamage))
        return false;
    // One changed cell can alter the height of the whole row, so everything in it has to be clean.
    if (node.isRow())
        return !node.isDirty(true);
    // A flowed subform is never kept whole, only looked into by keepReusableNodes(). A positioned
    // one has to be unchanged all the way down.
    return node.isPositionedSubform() && !node.isSplit() && !node.isDirty(false)
        && std::ranges::all_of(node.children(),
            [this](XFALayoutNodeImpl* child) { return isLayoutUnchanged(Node::of(*child)); });
}

XFALayoutNode XFALiveFormLayout::findExistingLayoutNode(XFANodeImpl& formNode)
{
    const auto found = reusableNodes_.find(&formNode);
    if (found == reusableNodes_.end())
        return nullptr;
    hasReusedNodes_ = true;
    // Out of the map at once, so that one node can't be placed twice.
    const XFALayoutNode node = std::move(found->second);
    reusableNodes_.erase(found);
    return node;
}

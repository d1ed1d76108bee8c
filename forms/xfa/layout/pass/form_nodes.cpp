/*
 * Keeps account of the live nodes, and decides whether a pass gets a new node or one from before.
 * keepReusableNodes takes unchanged nodes out of the old pages first; findExistingLayoutNode then
 * hands them out while the pass runs, and createLayoutNode makes new ones, with a proxy where a
 * full box isn't needed. What the pass meets on its way, such as hidden objects or instance
 * managers, is passed on to whoever watches it. Render damage on the pages tells what is to be
 * drawn or written again.
 */
#include "forms/xfa/layout/pass/form_layout.h"

#include "forms/xfa/dom/kinds/rich_text_node.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/box/plain_boxes.h"
#include "forms/xfa/layout/box/render_proxy_box.h"
#include "forms/xfa/layout/content/table_layout.h"
#include "forms/xfa/layout/incremental/object_peers.h"
#include "forms/xfa/template/containers/page_area.h"
#include "forms/xfa/template/content/value.h"

#include <algorithm>
#include <utility>

using Node = XFALiveLayoutNodeImpl;

// Nodes

std::uint32_t XFAFormLayout::addNode(Node& node)
{
    // Counts up before use, so the first id is 1. The map holds plain pointers and keeps no node
    // alive: each has to be taken out by removeNode when it ends.
    nodes_.emplace(++lastNodeId_, &node);
    return lastNodeId_;
}

void XFAFormLayout::removeNode(Node& node)
{
    nodes_.erase(node.getNodeId());
    // damageAlwaysMeasured goes through these pointers, so none may stay behind after its node.
    alwaysMeasured_.erase(&node);
    removedNodeIds_.push_back(node.getNodeId());
}

XFALiveLayoutNode XFAFormLayout::findNodeById(std::uint32_t id) const
{
    const auto found = nodes_.find(id);
    // A node can live without being on a page, for instance while it waits in reusableNodes_; that
    // one isn't found.
    return found != nodes_.end() && getPageIndex(*found->second) ? found->second : nullptr;
}

XFABoxModel XFAFormLayout::createBox(XFANodeImpl& formNode)
{
    // Asks for the full box, without a render proxy, even for a node that createLayoutNode would
    // give one.
    return CreateXFABoxModel(formNode, getLayoutEnv(), false);
}

// Must hear of each change of box, since the set follows the box that the node has now.
void XFAFormLayout::noteBox(Node& node)
{
    if (node.getBoxModel() && node.getBoxModel()->hasResolvedReferences())
        alwaysMeasured_.insert(&node);
    else
        alwaysMeasured_.erase(&node);
}

// Nothing tells here whether a reference has another value by now, so all of these nodes are
// measured again.
void XFAFormLayout::damageAlwaysMeasured()
{
    for (Node* node : alwaysMeasured_)
        node->addLayoutDamage(Node::ValueDamage);
}

// Has a size that says all, as long as nothing is drawn.
static bool usesLayoutProxy(XFALayoutPass& pass, XFANodeImpl& node)
{
    auto* const container = castObject<XFAContainerImpl>(&node);
    XFANodeImpl* const parent = node.getParent();
    if ((!node.isKindOf(classField) && !node.isKindOf(classDraw)) || !container || !parent
        || IsXFARow(*parent) || container->isWidthGrowable() || container->isHeightGrowable())
        return false;
    // Who shows others hears of their changes once the text is made.
    XFANodeImpl* const content = PeekXFAValueContent(node);
    auto* const rich
        = content ? castObject<XFARichTextNodeImpl>(content->peekOneOfChild()) : nullptr;
    if (rich && rich->hasEmbeds())
        return false;
    // A barcode makes room for its symbol, whatever its size says.
    if (GetXFATag(PeekXFAChoice(&node, XFATag::ui)) == XFATag::barcode)
        return false;
    // A node that can't split needs no more than its size. One that can gets the proxy only with
    // the v27 flag, and inside a parent that stays whole.
    return !pass.canSplit(node)
        || (!pass.canSplit(*parent)
            && pass.isCompatibilityFlagSet(XFACompatibilityFlag::v27Layout));
}

XFALayoutNode XFAFormLayout::createLayoutNode(XFANodeImpl& formNode)
{
    if (auto* const design = castObject<XFAPageAreaImpl>(&formNode)) {
        const xqRef<XFAPageAreaImpl> pageArea = getFormModel()->createPageArea(*design);
        return createLayoutNodeWithBoxModel(*pageArea, createBox(*pageArea));
    }
    XFABoxModel box;
    if (useRenderProxy(formNode))
        box = new XFABoxModelRenderProxyImpl(getLayoutEnv());
    else if (usesLayoutProxy(*this, formNode))
        box = new XFABoxModelLayoutProxyImpl;
    else
        return createLayoutNodeWithBoxModel(formNode, createBox(formNode));
    // The proxies are constructed empty here, so they have to be laid out before the node takes
    // them.
    box->layout(formNode);
    return createLayoutNodeWithBoxModel(formNode, std::move(box));
}

XFALayoutNode XFAFormLayout::createLayoutNodeWithBoxModel(XFANodeImpl& formNode, XFABoxModel box)
{
    return new Node(formNode, std::move(box), this);
}

// Damage to draw or write

bool XFAFormLayout::isPageDirty(std::size_t pageIndex) const
{
    // An index past the last page gives no page, and so counts as clean.
    const XFALayoutNode page = getPage(pageIndex);
    return page && Node::of(*page).isRenderDamaged();
}

bool XFAFormLayout::isDirty() const
{
    if (subformSets_->hasChanged)
        return true;
    // Whoever draws thousands of pages asks before each.
    if (timesDamagedWhenClean_ != Node::timesRenderDamaged()) {
        for (std::size_t i = 0; i < getPageCount(); ++i)
            if (isPageDirty(i))
                return true;
        timesDamagedWhenClean_ = Node::timesRenderDamaged();
    }
    // Without pages there is none to carry the damage, so the truncation itself counts until
    // clearDirty resets it.
    return getPageCount() == 0 && isTruncated;
}

void XFAFormLayout::clearPageDirty(std::size_t pageIndex)
{
    if (const XFALayoutNode page = getPage(pageIndex))
        Node::of(*page).clearRenderDamage(true);
}

void XFAFormLayout::clearDirty()
{
    for (std::size_t i = 0; i < getPageCount(); ++i)
        clearPageDirty(i);
    if (getPageCount() == 0)
        isTruncated = false;
    subformSets_->hasChanged = false;
}

// What the pass comes by

void XFAFormLayout::noteHiddenNode(XFANodeImpl& node)
{
    hiddenObjects_->watch(node);
}

void XFAFormLayout::noteSkippedNode(XFANodeImpl& node)
{
    auto* const manager = castObject<XFAFormInstanceManagerImpl>(&node);
    // A manager met again in a later pass is already registered, and would otherwise be listed
    // twice.
    if (!manager || manager->getInstanceListener() == this)
        return;
    manager->setInstanceListener(this);
    managers_.emplace_back(manager);
}

void XFAFormLayout::noteBreakCondition(XFANodeImpl& container, XFANodeImpl& element, bool holds)
{
    breakConditions_.push_back({&container, &element, holds});
}

void XFAFormLayout::noteNodePair(XFANodeImpl& host, XFANodeImpl& embedded)
{
    if (&host != &embedded && !isCompatibilityFlagSet(XFACompatibilityFlag::v29Layout))
        embeddedObjects_->addPair(host, embedded);
}

// Nodes from before the pass

static bool hasGivenColumns(XFALayoutNodeImpl& table)
{
    // Holds if no width is left to be found from the cells, and no row has more cells than there
    // are widths: with three widths, a row of four fails.
    const XFAColumnWidths columns = XFAColumnWidths::of(*table.getFormNode());
    return columns.unknownCount == 0
        && std::ranges::all_of(table.children(),
            [&](XFALayoutNodeImpl* row) { return row->getChildCount() <= columns.widths.size(); });
}

// Fields, draws, rows and positioned subforms can pass, the last only if their children do too.
// Whatever else there is, such as a flowing subform, is laid out again.
static bool isLayoutUnchanged(Node& node)
{
    const XFANodeImpl& formNode = *node.getFormNode();
    if (formNode.isKindOf(classField) || formNode.isKindOf(classDraw))
        return !node.isSplit() && !node.isDirty(false);
    if (node.hasRenderDamage(Node::FullRenderDamage))
        return false;
    if (node.isRow())
        return !node.isSplit() && !node.isDirty(true);
    return node.isPositionedSubform() && !node.isSplit() && !node.isDirty(false)
        && std::ranges::all_of(node.children(),
            [](XFALayoutNodeImpl* child) { return isLayoutUnchanged(Node::of(*child)); });
}

void XFAFormLayout::keepReusableNodes(XFALayoutNodeImpl& node)
{
    XFANodeImpl& formNode = *node.getFormNode();
    // A form node without a model has left the form. What can split is not kept whole, because its
    // pieces depend on the room it finds; its children may still be.
    if (formNode.getModel() && !canSplit(formNode) && isLayoutUnchanged(Node::of(node))) {
        // Holds the node across remove(), which may let go of the last other reference.
        const XFALayoutNode held(&node);
        Node& kept = Node::of(node);
        // Full damage has the node drawn anew anyway; otherwise it is enough to note that its
        // parent and place may differ.
        if (!kept.hasRenderDamage(Node::FullRenderDamage))
            kept.setRenderDamage(Node::ParentChangedRenderDamage | Node::TranslateRenderDamage);
        node.remove();
        reusableNodes_.try_emplace(&formNode, held);
        return;
    }
    // Cells that were stretched would keep a column wide that takes its width from them.
    if ((node.isRow() && formNode.getModel())
        || Node::of(node).hasLayoutDamage(Node::PresenceDamage)
        || (node.isTable() && !hasGivenColumns(node)))
        return;
    // What was locked is, with all in it. A page says so until somebody draws it.
    const bool isDrawnAnew
        = node.getParent() && Node::of(node).hasRenderDamage(Node::FullRenderDamage);
    for (XFALayoutNodeImpl* child = node.getFirstChild(); child;) {
        // Taken before the call, which may remove the child from this list.
        XFALayoutNodeImpl* const next = child->getNextSibling();
        if (isDrawnAnew)
            Node::of(*child).setRenderDamage(Node::FullRenderDamage);
        keepReusableNodes(*child);
        child = next;
    }
}

XFALayoutNode XFAFormLayout::findExistingLayoutNode(XFANodeImpl& formNode)
{
    const auto found = reusableNodes_.find(&formNode);
    if (found == reusableNodes_.end())
        return nullptr;
    hasReusedNodes_ = true;
    const XFALayoutNode node = std::move(found->second);
    // Each node is handed out once, as it can stand in one place only. Asking again gives null,
    // and the caller has to make another.
    reusableNodes_.erase(found);
    return node;
}

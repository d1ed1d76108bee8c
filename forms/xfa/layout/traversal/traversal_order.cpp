/*
 * Keeps the traversal order of the laid-out nodes and finds the way back when a remembered node
 * vanishes from it. getNodes computes the order again only after a layout change, and the other
 * methods go through it.
 */
#include "forms/xfa/layout/traversal/traversal_order.h"

#include "forms/xfa/dom/model/model.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/queries/display_state.h"

const XFALayoutNodeList& XFATraversalOrder::getNodes()
{
    if (!layout_.hasLayoutChanged)
        return nodes_;
    // Collected in locals, so an exception leaves the old order and the changed flag as they were.
    XFALayoutNodeList nodes;
    const std::size_t scriptCount = XFATraversalService::getScriptCount();
    XFATraversalService(layout_).computeTraversalOrder(nodes, XFATraversalService::allPages, false);
    isScripted_ = XFATraversalService::getScriptCount() != scriptCount;
    std::unordered_map<const XFANodeImpl*, std::size_t> places;
    // A node with several pieces keeps the place of its first.
    for (std::size_t i = 0; i < nodes.size(); ++i)
        places.try_emplace(nodes[i]->getFormNode().get(), i);
    // Must run before the old order is replaced below, since noteWhatGoes reads it.
    if (kept_ && wayBack_.empty() && !places.contains(kept_.get()))
        noteWhatGoes();
    nodes_ = std::move(nodes);
    places_ = std::move(places);
    layout_.hasLayoutChanged = false;
    return nodes_;
}

std::optional<std::size_t> XFATraversalOrder::find(const XFANode& node)
{
    getNodes();
    const auto found = places_.find(node.get());
    return found == places_.end() ? std::nullopt : std::optional(found->second);
}

void XFATraversalOrder::keepPlace(const XFANode& node)
{
    wayBack_.clear();
    kept_ = keptRoot_ = node;
    while (keptRoot_ && GetXFATag(keptRoot_->getParent()) != XFATag::none
        && !IsXFAKindOf(keptRoot_->getParent(), XFAModelImpl::classId))
        keptRoot_ = keptRoot_->getParent();
    if (!node || places_.contains(node.get()))
        return;
    try {
        getNodes();
    } catch (const xqException&) { // of a script, which whoever asks for the order gets
    }
}

bool XFATraversalOrder::isKeptNodeRemoved(const XFANode& presentRoot) const
{
    return kept_ && !IsNodeInModel(kept_) && keptRoot_ == presentRoot;
}

// With A, B, C and B removed, wayBack_ holds B, A. A is found at 0, so the answer is 1, where C
// now stands.
std::optional<std::size_t> XFATraversalOrder::findKeptPlace()
{
    if (const auto place = find(kept_))
        return *place + 1;
    for (const XFANode& node : wayBack_)
        if (const auto place = find(node))
            return *place + 1;
    return wayBack_.empty() ? std::nullopt : std::optional<std::size_t>(0);
}

void XFATraversalOrder::noteWhatGoes()
{
    const auto found = places_.find(kept_.get());
    for (std::size_t i = found == places_.end() ? 0 : found->second + 1; i > 0; --i)
        wayBack_.push_back(nodes_[i - 1]->getFormNode());
}

/*
 * Decides whether an object that doesn't fit can take the last rows of the flow before it along to
 * the next area, and then does it. bringKeptEnd climbs to the holder whose keep chain has a flow
 * that can be parted, adds up what would move, and refuses if the next area is too low. partChain
 * then opens new pieces from the holder down to that flow, moveEndOn carries the rows over, and
 * partChain closes the pieces from within and rebuilds the chain. getKeptEnd picks the rows both
 * for measuring and for moving, so the two agree.
 */
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/layout/content/splitter.h"
#include "forms/xfa/layout/flow/flow_layout.h"
#include "forms/xfa/layout/limits.h"
#include "forms/xfa/layout/pass/layout_pass.h"
#include "forms/xfa/template/containers/page_area.h"

#include <algorithm>

// Totals are kept with the table above them, as a signature is with a list. When they need the next
// page, the last rows go there with them, below the repeated header, and all others stay.

namespace {

std::vector<XFALayoutNode> getNodesBehind(XFALayoutNodeImpl& node)
{
    std::vector<XFALayoutNode> nodes;
    for (XFALayoutNodeImpl* next = node.getNextSibling(); next; next = next->getNextSibling())
        nodes.emplace_back(next);
    return nodes;
}

}

bool XFAFlowLayout::bringKeptEnd(
    XFALayoutPageState& state, XFALayoutNodeImpl& node, const xqMeasurement& overflow)
{
    if (isPlacedAsBefore() || isRestricted(keepsSuspended) || isRestricted(noBreaks)
        || isInsertingLeader() || isInsertingTrailer() || hasForcedOverflow_)
        return false;
    XFALayoutSplitter splitter(*this, getLayout());
    if (splitter.mayCut(node)
        && splitter.findSplitHeight(node, node.getHeight() - overflow) > xqMeasurement())
        return false; // it begins here

    // The object may be the first of containers that are kept with what stands before them.
    XFAFlowLayout* holder = this;
    XFANode child = node.getFormNode();
    xqMeasurement height = node.getHeight();
    std::vector<XFAFlowLayout*> beginning;
    XFAFlowLayout* flow = nullptr;
    // Each turn looks for a flow in the holder's chain. Failing that, it goes one container up,
    // but only while the object is the first thing in the holder: one piece, and nothing counted
    // in it but the visible objects of a chain that binds the child.
    for (;; holder = dynamic_cast<XFAFlowLayout*>(holder->getParent())) {
        if (!holder || holder->isBesideOthers_)
            return false;
        const bool chained = holder->isChained(*child);
        flow = chained ? holder->findFlowInChain() : nullptr;
        if (flow)
            break;
        if (holder->pieces_.size() != 1
            || holder->container_.getCount()
                != (chained ? holder->keepChain_.getVisibleCount() : 0))
            return false;
        height += holder->pieces_.back()->getHeight();
        beginning.push_back(holder);
        child = holder->getNode();
    }
    XFAContentAreaImpl* const area
        = state.getContentArea() ? peekContentArea(state, getOverflowTarget()) : nullptr;
    if (!area)
        return false;
    // The sum follows the path back up: the rows, then what stands behind each container on the
    // way, then the visible chain objects after the last piece. findFlowInChain has found that
    // piece in the chain, so the last loop stops before its index reaches 0.
    for (const XFALayoutNode& row : flow->getKeptEnd())
        height += row->getHeight();
    XFABaseLayout* link = flow; // of the holder's chain
    for (; link->getParent() != holder; link = link->getParent())
        for (const XFALayoutNode& behind : getNodesBehind(*link->getLastPiece()))
            height += behind->getHeight();
    const std::vector<XFALayoutNode>& chain = holder->keepChain_.nodes();
    for (std::size_t i = chain.size(); chain[i - 1] != link->getLastPiece(); --i)
        if (!isHidden(*chain[i - 1]->getFormNode()))
            height += chain[i - 1]->getHeight();
    if (const XFANode leader
        = flow->findLeader(XFALeaderKind::leader, XFALeaderOwner::overflow, true))
        height += flow->measureNode(*leader).height;
    if (height > GetXFABoxLength(area->getHeight()) + xfaFitTolerance)
        return false;

    // Nodes are taken out from here on, so a test that can refuse has to stand above.
    if (node.getParent())
        node.remove();
    std::vector<XFALayoutNode> open;
    // Open nodes are lifted off innermost first, which puts the outermost at the end of the list.
    // That one alone is detached and appended to the new piece, as the others stay attached within
    // it; pushing them back in reverse restores the stack.
    for (; state.getTopNode() && state.getTopNode() != holder->pieces_.back(); state.popNode())
        open.push_back(state.getTopNode());
    if (!open.empty())
        open.back()->remove();
    holder->partChain(state, *flow);
    if (!open.empty())
        state.appendToTop(*open.back());
    for (; !open.empty(); open.pop_back())
        state.pushNode(open.back());
    // These containers now begin in the new area, so the limit taken from the old one no longer
    // holds.
    for (XFAFlowLayout* layout : beginning)
        layout->heightLimit_ = state.getContentArea()->getHeight();
    return true;
}

XFAFlowLayout* XFAFlowLayout::findFlowInChain()
{
    // A layout counts only while its last piece is still in the chain. The newest is asked first,
    // as its end is nearest to the object.
    for (auto layout = chainLayouts_.rbegin(); layout != chainLayouts_.rend(); ++layout)
        if (std::ranges::count(keepChain_.nodes(), (*layout)->getLastPiece()) > 0)
            if (XFAFlowLayout* const flow = (*layout)->findFlowToPart())
                return flow;
    return nullptr;
}

XFAFlowLayout* XFAFlowLayout::findFlowToPart()
{
    // A container that is kept intact or has a fixed height isn't parted, and neither is anything
    // within it, since this returns before looking inside.
    if (pieces_.empty() || readKeepIntact() || fixedHeight_.getValue() != 0)
        return nullptr;
    const std::vector<XFALayoutNode> end = getKeptEnd();
    // Of what is kept with the end, too, only the last rows may go.
    for (auto layout = chainLayouts_.rbegin(); layout != chainLayouts_.rend(); ++layout) {
        const XFALayoutNode piece = (*layout)->getLastPiece();
        if (piece->getParent() == pieces_.back()
            && (end.empty() || piece->getY() >= end.front()->getY()))
            if (XFAFlowLayout* const last = (*layout)->findFlowToPart())
                return last;
    }
    return end.empty() ? nullptr : this;
}

// Walks up from the last child and stops at the first visible one that lies wholly above the next,
// is no overflow leader and isn't kept with it. With rows A, B, C, D and only C kept with D, the
// result is C, D. Hidden children and those side by side are taken along. If nothing but a header
// would stay, the result is empty and there is nothing to part. Needs at least one piece.
std::vector<XFALayoutNode> XFAFlowLayout::getKeptEnd()
{
    std::vector<XFALayoutNode> end;
    XFALayoutNodeImpl* next = nullptr;
    for (XFALayoutNodeImpl* child = pieces_.back()->getLastChild(); child;
         child = child->getPreviousSibling()) {
        XFANodeImpl& formNode = *child->getFormNode();
        if (!isHidden(formNode)) {
            const bool isAbove = next && child->getY() + child->getHeight() <= next->getY();
            if (isAbove && !isOverflowLeader(formNode)
                && !isKeptTogether(&formNode, *next->getFormNode())) {
                std::ranges::reverse(end);
                return end;
            }
            next = child;
        }
        end.emplace_back(child);
    }
    return {};
}

// Only for a flow with a kept end, because end.front() is read; findFlowToPart returns no other.
void XFAFlowLayout::moveEndOn(XFALayoutPageState& state)
{
    const std::vector<XFALayoutNode> end = getKeptEnd();
    // The rows leave the piece before container_ is filled from it. pieces_.back() is read anew
    // after the break, when it is the new piece.
    for (const XFALayoutNode& node : end)
        node->remove();
    fill(container_, *pieces_.back(), true, true);
    breakToNextArea(state, end.front()->getFormNode().get());
    for (const XFALayoutNode& node : end) {
        pieces_.back()->appendChild(*node);
        addObject(XFALayoutObj(node));
    }
    dropTrailerReservation(); // this flow has ended
}

void XFAFlowLayout::partChain(XFALayoutPageState& state, XFAFlowLayout& flow)
{
    std::vector<XFAFlowLayout*> path; // from within
    for (XFABaseLayout* layout = &flow; layout != this; layout = layout->getParent())
        path.push_back(static_cast<XFAFlowLayout*>(layout));
    const XFALayoutNode divided = path.back()->getLastPiece();

    // A copy, because keepChain_ is cleared below while its nodes are still needed. The divided
    // piece must be in it, or the step past it would go beyond the end.
    const std::vector<XFALayoutNode> chain = keepChain_.nodes();
    const std::vector<XFALayoutNode> behind(std::ranges::find(chain, divided) + 1, chain.end());
    std::vector<std::vector<XFALayoutNode>> behindEach; // of the path
    for (XFAFlowLayout* layout : path)
        behindEach.push_back(
            layout->getParent() == this ? behind : getNodesBehind(*layout->getLastPiece()));
    for (const auto& nodes : behindEach)
        for (const XFALayoutNode& node : nodes)
            node->remove();
    keepChain_.clear();

    // What goes on in a new piece is placed again when that is done.
    XFAFlowLayout* outer = this;
    // Goes from the outside in, so that the stack ends with the flow on top. For a table in a
    // subform, the subform's piece is pushed first and the table's is popped first.
    for (auto layout = path.rbegin(); layout != path.rend(); outer = *layout++) {
        outer->fill(outer->container_, *outer->pieces_.back(), true, true);
        outer->container_.removeLast();
        state.pushNode((*layout)->pieces_.back());
    }
    flow.moveEndOn(state);
    for (std::size_t i = 0; i < path.size(); ++i) {
        state.popNode();
        for (const XFALayoutNode& piece : path[i]->pieces_)
            path[i]->rearrange(*piece);
        XFAFlowLayout& around = i + 1 < path.size() ? *path[i + 1] : *this;
        around.addObject(XFALayoutObj(path[i]->pieces_.back()));
        for (const XFALayoutNode& node : behindEach[i]) {
            state.appendToTop(*node);
            around.addObject(XFALayoutObj(node));
        }
    }

    // The chain begins anew with the piece in the new area, as what stood before the divided
    // object stays behind. previousNode_ has to follow, or it would go on naming the old piece.
    const XFALayoutNode& last = path.back()->pieces_.back();
    keepChain_.append(last, false);
    for (const XFALayoutNode& node : behind)
        keepChain_.append(node, isHidden(*node->getFormNode()));
    if (previousNode_ == divided)
        previousNode_ = last;
}

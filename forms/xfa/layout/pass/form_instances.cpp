/*
 * Keeps the pages in step with rows that are added, removed or moved, and puts new rows into
 * existing pages where that can be done without a full pass. The will and did calls must come in
 * pairs, since they count instanceChanges_ up and down and noteFormChange ignores notices while it
 * is above zero. Added subforms wait in pendingInstances_ until canRepairPages calls
 * insertPendingInstances, which lays out each by itself and puts it behind its nearest earlier
 * neighbour on a page. If that fails, everything is laid out anew.
 */
#include "forms/xfa/layout/incremental/relayout.h"
#include "forms/xfa/layout/pass/form_layout.h"

#include <algorithm>

// Rows that come and go between two passes. Their managers tell before and after each change, and
// what the form says meanwhile isn't listened to.

using Node = XFALiveLayoutNodeImpl;

namespace {

// The node that the form has before it in the same container, with or without a subform set around
// it; null for the first.
XFANodeImpl* previousLaidOut(XFANodeImpl& node, const XFANodeImpl& container)
{
    // Climbs until there is an earlier sibling, then goes down to the last child of subform sets.
    // With A, a set of B and C, then D, the way back from D is C, B, A. An empty set is stepped
    // over.
    XFANodeImpl* current = &node;
    while (true) {
        while (!current->getPreviousSibling()) {
            current = current->getParent();
            if (!current || current == &container)
                return nullptr;
        }
        current = current->getPreviousSibling();
        while (current->getTag() == XFATag::subformSet && current->getLastChild())
            current = current->getLastChild();
        if (current->getTag() != XFATag::subformSet)
            return current;
    }
}

// A parent without before means to append. Without a parent there is no place, and
// insertPendingInstances gives up.
struct Place {
    XFALayoutNodeImpl* parent = nullptr; // null when there is none
    XFALayoutNodeImpl* before = nullptr; // null for the end
};

// Behind what stands before it, and so in front of the leaders and trailers that follow.
Place findInsertionPoint(Node* container, XFANodeImpl& instance, const XFALayoutNodeOwner& layout)
{
    if (!container)
        return {};
    const XFANodeImpl& formNode = *container->getFormNode();
    for (XFANodeImpl* previous = previousLaidOut(instance, formNode); previous;
         previous = previousLaidOut(*previous, formNode)) {
        Node* const neighbour = FindLiveLayoutNode(*previous, layout);
        // Neighbours without a node, and nodes that the layout has instantiated itself, can't
        // serve as a mark, so the search goes further back.
        if (!neighbour || neighbour->isLayoutInstantiated())
            continue;
        // A neighbour split over two pages ends with its last piece, and the new row belongs
        // behind that one.
        XFALayoutNodeImpl* const last = neighbour->getLastPiece();
        const bool isInContainer
            = last->getParent() && last->getParent()->getFormNode() == &formNode;
        return isInContainer ? Place{last->getParent(), last->getNextSibling()} : Place{};
    }
    // With no earlier neighbour the row goes to the front, but behind the instantiated nodes that
    // open the container. If there are no others, first ends as null and the row is appended.
    XFALayoutNodeImpl* first = container->getFirstChild();
    while (first && Node::of(*first).isLayoutInstantiated())
        first = first->getNextSibling();
    return {container, first};
}

}

Node* XFAFormLayout::findLaidOutAncestor(XFANodeImpl& node) const
{
    for (const XFANodeImpl* parent = node.getParent(); parent; parent = parent->getParent())
        if (Node* const laidOut = FindLiveLayoutNode(*parent, *this))
            return laidOut;
    return nullptr;
}

// Where there is nothing to mark, everything is laid out anew.
void XFAFormLayout::noteInstanceChange(XFANodeImpl& instance, unsigned damage)
{
    haveContentsChanged = true;
    Node* const container = findLaidOutAncestor(instance);
    // Without a container to mark, reuse is off until layoutFinished allows it again, so
    // repairPages keeps no old nodes for the full pass.
    if (container)
        container->addLayoutDamage(damage);
    else
        isReuseEnabled_ = false;
    needsFullRelayout_ |= !container || instance.getTag() == XFATag::subformSet;
}

void XFAFormLayout::willAddInstance()
{
    ++instanceChanges_;
}

void XFAFormLayout::didAddInstance(XFANodeImpl* instance)
{
    --instanceChanges_;
    // A null instance only closes the count that willAddInstance has opened.
    if (!instance)
        return;
    noteInstanceChange(*instance, Node::ChildAddedDamage);
    if (isHidden(*instance))
        noteHiddenNode(*instance);
    else if (instance->getTag() == XFATag::subform)
        pendingInstances_.emplace_back(instance);
}

// Everything is done before the change, while the instance still has the parents by which
// noteInstanceChange finds the container.
void XFAFormLayout::willRemoveInstance(XFANodeImpl& instance)
{
    ++instanceChanges_;
    noteInstanceChange(instance, Node::ChildRemoveDamage);
    // A row that was added since the last pass and goes again must not be laid out.
    std::erase(pendingInstances_, XFANode(&instance));
    const XFALayoutNode first = FindLiveLayoutNode(instance, *this);
    if (!first)
        return;
    hasRemovedNodes_ = true;
    needsFullRelayout_ |= ContainsXFABreakOrKeep(instance);
    // All pieces are gathered and held before the first is removed, so the walk doesn't depend on
    // links that are being cut.
    std::vector<XFALayoutNode> pieces;
    for (XFALayoutNodeImpl* piece = first.get(); piece; piece = piece->getNextPiece())
        pieces.emplace_back(piece);
    for (const XFALayoutNode& piece : pieces) {
        if (piece->getParent())
            Node::of(*piece->getParent()).addLayoutDamage(Node::ChildRemoveDamage);
        piece->remove();
    }
    instance.removePeer(first.get());
}

void XFAFormLayout::didRemoveInstance(XFANodeImpl&)
{
    --instanceChanges_;
}

void XFAFormLayout::willMoveInstance(XFANodeImpl& instance)
{
    ++instanceChanges_;
    noteInstanceChange(instance, Node::ChildAddedDamage);
}

void XFAFormLayout::didMoveInstance(XFANodeImpl&)
{
    --instanceChanges_;
    // Moved rows aren't put in one by one as added ones are; a full pass finds them in their new
    // order.
    needsFullRelayout_ = true;
}

// Goes over a copy, so that a list changed during the layout of a row doesn't disturb the loop.
// Rows already put in stay when a later one fails, which does no harm because resetLayout then
// clears all pages. After success, layoutFinished drops from the list what has a node.
bool XFAFormLayout::insertPendingInstances()
{
    for (const XFANode& instance : std::vector<XFANode>(pendingInstances_)) {
        if (ContainsXFABreak(*instance) || HasXFAKeep(*instance))
            return false;
        const Place place = findInsertionPoint(findLaidOutAncestor(*instance), *instance, *this);
        // A row in front of a node with a keep might part what has to stay together, so that too
        // is left to a full pass.
        if (!place.parent || (place.before && HasXFAKeep(*place.before->getFormNode())))
            return false;
        const XFALayoutNode node = LayoutXFAFormNode(*this, *instance);
        if (!node)
            return false;
        if (place.before)
            place.parent->insertChild(*node, *place.before);
        else
            place.parent->appendChild(*node);
        if (node->isRow())
            Node::of(*node).addLayoutDamage(Node::NewRowDamage);
        Node::of(*node).markNewSubtree();
        Node::of(*place.parent).addLayoutDamage(Node::ChildAddedDamage);
    }
    return true;
}

/*
 * Lays out a container whose children stand at their own coordinates, and sizes its box to reach
 * around them. Each child gets a nested layout with this one as its parent, and the rectangle it
 * covers is added to content_. Once the children are done, finishPiece turns content_ into the
 * size of the box, unless the form states a width or height. When the content goes on in another
 * piece, the current one is finished, a new node is linked behind it, and content_ starts again
 * from nothing. The relayout class runs only the measuring part, on a node that exists already.
 */
#include "forms/xfa/layout/content/position_layout.h"

#include "forms/xfa/layout/content/layouts.h"
#include "forms/xfa/layout/flow/anonymous_layout.h"
#include "forms/xfa/layout/pass/layout_pass.h"
#include "forms/xfa/template/queries/display_state.h"

void XFAPositionLayout::setCurrentPiece(const XFALayoutNode& node)
{
    // The link must be made before piece_ is overwritten, as nothing else here remembers the
    // former piece.
    if (piece_)
        piece_->linkNextPiece(*node);
    piece_ = node;
}

void XFAPositionLayout::layoutLeaf(XFALayoutPageState& state)
{
    XFANodeImpl& node = *getNode();
    if (!takesPartInLayout(node)) {
        skip(node);
        return;
    }
    // A node that was laid out before is used again as it is, with the position it has.
    XFALayoutNode laidOut = getLayout().findExistingLayoutNode(node);
    if (!laidOut) {
        laidOut = getLayout().createLayoutNode(node);
        laidOut->placeByAnchor();
    }
    state.hasPlaced = true;
    state.appendToTop(*laidOut);
    setCurrentPiece(laidOut);
}

void XFAPositionLayout::layoutContainer(XFALayoutPageState& state)
{
    XFANodeImpl& container = *getNode();
    // An existing node brings its contents along, so its children are not laid out a second time.
    if (const XFALayoutNode existing = getLayout().findExistingLayoutNode(container)) {
        state.appendToTop(*existing);
        setCurrentPiece(existing);
        return;
    }
    const XFALayoutNode node = getLayout().createLayoutNode(container);
    node->placeByAnchor();
    content_ = {};
    // The node is appended before it is pushed. The other way round, it would itself be the top
    // that it is appended to.
    state.appendToTop(*node);
    state.pushNode(node);
    setCurrentPiece(node);
    for (const XFANode& child : getChildrenToLayOut(container))
        if (IsNodeInModel(child))
            layoutChild(state, *child);
    // A break may have replaced piece_ meanwhile, so this finishes the last piece. Its content_
    // was gathered while the children were placed and needs no rebuilding.
    finishPiece(false);
    state.popNode();
}

void XFAPositionLayout::layoutChild(XFALayoutPageState& state, XFANodeImpl& child)
{
    applyBreaksBefore(state, child, true);
    // The breaks may have taken the child out of the model, and laying it out may do so too, hence
    // the same test before the breaks after it.
    if (!IsNodeInModel(&child))
        return;
    if (takesPartInLayout(child))
        placeChild(state, child);
    else if (isSubformSet(child))
        XFAAnonymousLayout(getLayout(), this).layoutSet(state, child);
    else
        skip(child);
    if (IsNodeInModel(&child))
        applyBreaksAfter(state, child, true);
}

void XFAPositionLayout::placeChild(XFALayoutPageState& state, XFANodeImpl& child)
{
    using enum XFALayoutStrategy;
    auto strategy = GetEffectiveXFALayoutStrategy(child, getLayout());
    const bool isFlowed = strategy == tb || strategy == lrTb || strategy == rlTb;
    // Where nested flows or tables are restricted, such a child is positioned instead, but only if
    // its contents state places. Without any they would all land on one spot, so it then keeps its
    // strategy.
    if (((isFlowed && isRestricted(noNestedFlow))
            || (strategy == table && isRestricted(noNestedTable)))
        && HasXFAPlaces(child))
        strategy = position;
    const auto nested = CreateXFALayout(strategy, getLayout(), this);
    nested->layoutNode(state, child);
    const XFALayoutNode node = nested->getLastPiece();
    if (!node)
        return;
    node->placeByAnchor(); // its size is known only now
    // A hidden child does not widen the container, except under the flag for older forms.
    if (!isHidden(child)
        || getLayout().isCompatibilityFlagSet(XFACompatibilityFlag::v26HiddenPositioned))
        noteContent(*node);
}

void XFAPositionLayout::noteContent(const XFALayoutNodeImpl& node)
{
    const xqMeasurePoint& at = node.getPosition();
    // A child at (10, 20) that is 30 wide and 5 high reaches to (40, 25). Only this far corner is
    // used for the size, so the room to the left of and above the children counts as well.
    content_.unionWith({at, {at.x + node.getWidth(), at.y + node.getHeight()}});
}

void XFAPositionLayout::finishPiece(bool rebuilds)
{
    if (!piece_ || !piece_->getBoxModel())
        return;
    // Rebuilding measures the children that the piece holds now, instead of relying on what was
    // noted while they were placed.
    if (rebuilds) {
        content_ = {};
        for (XFALayoutNodeImpl* child : piece_->children())
            if (!isHidden(*child->getFormNode()))
                noteContent(*child);
    }
    XFABoxModelLayoutImpl& box = *piece_->getBoxModel();
    // The content size has to come first: where only one length is stated below, the other is read
    // back from the box. With w at 50 and no h, the box becomes 50 wide and keeps the height that
    // its content gave it.
    box.setContentSize(content_.x1(), content_.y1());
    const auto ownLength = [&](XFATag tag) {
        return getNode()->isPropertySpecified(tag) ? GetXFABoxLength(getNode()->getMeasurement(tag))
                                                   : xqMeasurement();
    };
    const xqMeasurement width = ownLength(XFATag::w), height = ownLength(XFATag::h);
    const xqMeasurement none;
    if (width > none || height > none)
        box.setSize(
            width > none ? width : box.getWidth(), height > none ? height : box.getHeight());
}

void XFAPositionLayout::startNewPiece(XFALayoutPageState& state, XFABaseLayout& origin)
{
    // With no piece begun there is nothing to finish or to continue, so the request is just passed
    // to the base class.
    if (!piece_) {
        XFABaseLayout::startNewPiece(state, origin);
        return;
    }
    finishPiece(true);
    XFABaseLayout::startNewPiece(state, origin);
    const XFALayoutNode node = getLayout().createLayoutNode(*getNode());
    node->placeByAnchor();
    setCurrentPiece(node);
    // The new piece starts at no size at all, and gets one from what is placed in it.
    if (node->getBoxModel())
        node->getBoxModel()->setSize({}, {});
    content_ = {};
    state.appendToTop(*node);
    state.pushNode(node);
}

void XFAPositionLayout::addChildPiece(const XFALayoutObj&)
{
    if (!piece_ || !piece_->getBoxModel())
        return;
    // The size must be set before the object for the parent is made, since XFALayoutObj copies
    // width and height at that moment. The object passed in is not used: the parent gets this
    // whole piece.
    piece_->getBoxModel()->setContentSize(content_.x1(), content_.y1());
    if (getParent())
        getParent()->addChildPiece(XFALayoutObj(piece_));
}

void XFAPositionReLayout::relayout(XFALayoutNodeImpl& node)
{
    // Binding makes getNode() return the form node, from which finishPiece reads w and h.
    bind(node.getFormNode().get());
    // Use a fresh object for each node: piece_ is kept after the call, so a second one would link
    // the first node to the next as its continuation.
    setCurrentPiece(&node);
    if (node.getBoxModel())
        node.getBoxModel()->relayout();
    finishPiece(true);
}

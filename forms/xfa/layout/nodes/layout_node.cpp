/*
 * Holds the tree of laid-out pieces and the chains that join the pieces of one object. Positions
 * are relative, so places on the page come from a walk up the tree, and places in the whole object
 * from a walk back along the chain. In a chain just the first piece listens to the form node, and
 * each change to a chain has to keep that so. Questions about what a node is are answered from the
 * tag and layout of its form node, or of those above it.
 */
#include "forms/xfa/layout/nodes/layout_node.h"

#include "forms/xfa/dom/model/model.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"

#include <algorithm>

namespace {

bool isLaidOutAs(const XFANodeImpl& formNode, std::initializer_list<XFALayoutStrategy> strategies,
    XFATag tag = XFATag::subform)
{
    // The tag is compared first, so the layout is read just from nodes of the wanted kind.
    return formNode.getTag() == tag
        && std::ranges::count(strategies,
               const_cast<XFANodeImpl&>(formNode).getEnum<XFALayoutStrategy>(XFATag::layout))
        > 0;
}

xqMeasureRect placed(xqMeasureRect rect, bool inParent, const xqMeasurePoint& position)
{
    return inParent ? OffsetRect(rect, position) : rect;
}

xqMeasurement readLength(XFANodeImpl& formNode, XFATag tag)
{
    return formNode.isPropertySpecified(tag) ? GetXFABoxLength(formNode.getMeasurement(tag))
                                             : xqMeasurement();
}

// Which point of an upright object stands where the form says, in halves of its width and height.
struct Anchor {
    int x, y;

    static Anchor of(XFANodeImpl& formNode)
    {
        const auto type = formNode.isPropertySpecified(XFATag::anchorType)
            ? formNode.getEnum<XFAAnchorType>(XFATag::anchorType)
            : XFAAnchorType::topLeft;
        // This needs the enum to run row by row from topLeft, three to a row. Index 5 gives x 2
        // and y 1, the middle of the right edge.
        const int index = static_cast<int>(valueOf(type) - valueOf(XFAAnchorType::topLeft));
        return {index % 3, index / 3};
    }
    // The same point in the turned object. Any other angle has only a centre.
    Anchor turned(std::int32_t degrees) const
    {
        // At such an angle the centre stays the centre, and any other anchor becomes the top left
        // corner.
        if (degrees % 90 != 0)
            return x == 1 && y == 1 ? *this : Anchor{0, 0};
        Anchor anchor = *this;
        // Each quarter turn goes counterclockwise: top left (0, 0) becomes bottom left (0, 2), and
        // after 180 degrees bottom right (2, 2).
        for (; degrees > 0; degrees -= 90)
            anchor = {anchor.y, 2 - anchor.x};
        return anchor;
    }
};

}

XFALayoutNodeImpl::XFALayoutNodeImpl(XFANodeImpl& formNode, XFABoxModel box)
    : XFATreeImpl(nullptr, formNode.getClassName(), formNode.getTag())
    , formNode_(&formNode)
    , box_(std::move(box))
{
    formNode.addPeer(this);
}

XFALayoutNodeImpl::~XFALayoutNodeImpl()
{
    // The neighbours hold plain pointers to this piece, so they must be joined before it goes. If
    // it was the first, the next one starts to listen.
    leaveChain();
}

void XFALayoutNodeImpl::setBoxModel(XFABoxModel box)
{
    box_ = std::move(box);
}

void XFALayoutNodeImpl::appendChild(XFATreeImpl& child, XFAValidate)
{
    // Taking the child from its old parent may drop the last other reference to it, so this one
    // keeps it alive until it is attached again.
    const XFATree held(&child);
    child.remove();
    attachChild(child, nullptr);
    childAttached(*asNode(&child));
}

void XFALayoutNodeImpl::insertChild(XFATreeImpl& child, XFATreeImpl& before, XFAValidate)
{
    const XFATree held(&child);
    // This is checked before the child is moved, so a failure leaves both trees as they were. A
    // child can't go before itself, as it would have left the parent by then.
    if (before.getParent() != this || &before == &child)
        ThrowEngineError(XFAError::neighbourNotFound);
    child.remove();
    attachChild(child, &before);
    childAttached(*asNode(&child));
}

void XFALayoutNodeImpl::remove(XFADispatchers dispatchers)
{
    // The parent is told while the child is still attached, so an override can count its marks off
    // and pass the change up.
    if (XFALayoutNodeImpl* const parent = getParent())
        parent->childWillLeave(*this);
    XFATreeImpl::remove(dispatchers);
}

void XFALayoutNodeImpl::moveChildrenTo(XFALayoutNodeImpl& target, XFALayoutNodeImpl* first)
{
    while (first) {
        // Appending changes the sibling link, so the next one is read first. The target has to be
        // another node than the present parent.
        XFALayoutNodeImpl* const next = first->getNextSibling();
        target.appendChild(*first);
        first = next;
    }
}

xqMeasurePoint XFALayoutNodeImpl::getAbsolutePosition() const
{
    // A field at x 5, in a subform at 20 whose content starts at 10, in a content area at 36 on a
    // page at 0, stands at 5 + 10 + 20 + 36 = 71.
    xqMeasurePoint position = position_;
    for (const XFALayoutNodeImpl* node = getParent(); node; node = node->getParent()) {
        const XFATag tag = node->formNode_->getTag();
        if (tag == XFATag::subform || tag == XFATag::exclGroup)
            position += node->getContentExtent().getTopLeft();
        position += node->position_;
    }
    return position;
}

void XFALayoutNodeImpl::placeByAnchor()
{
    // The size must be known by now, and a later change of size needs another call. With x 300, a
    // width of 100 and an anchor on the right edge, the left edge goes to 300 - 100 * 2 / 2 = 200.
    const Anchor anchor = Anchor::of(*formNode_).turned(box_ ? box_->getRotation() : 0);
    setPosition({readLength(*formNode_, XFATag::x) - getWidth() * anchor.x / 2,
        readLength(*formNode_, XFATag::y) - getHeight() * anchor.y / 2});
}

xqMeasureRect XFALayoutNodeImpl::getNominalExtent(bool inParent) const
{
    return box_ ? placed(box_->getNominalExtent(), inParent, position_) : xqMeasureRect();
}

xqMeasureRect XFALayoutNodeImpl::getInflatedExtent(bool inParent) const
{
    return box_ ? placed(box_->getInflatedExtent(), inParent, position_) : xqMeasureRect();
}

xqMeasureRect XFALayoutNodeImpl::getMarginExtent(bool inParent) const
{
    return box_ ? placed(box_->getMarginExtent(), inParent, position_) : xqMeasureRect();
}

xqMeasureRect XFALayoutNodeImpl::getContentExtent(bool inParent) const
{
    return box_ ? placed(box_->getContentExtent(), inParent, position_) : xqMeasureRect();
}

xqMeasureRect XFALayoutNodeImpl::getWidgetExtent(bool inParent) const
{
    return box_ ? placed(box_->getWidgetExtent(), inParent, position_) : xqMeasureRect();
}

xqMeasureRect XFALayoutNodeImpl::getCaptionExtent(bool inParent) const
{
    return box_ ? placed(box_->getCaptionExtent(), inParent, position_) : xqMeasureRect();
}

xqMeasurePoint XFALayoutNodeImpl::toWholeContentPoint(const xqMeasurePoint& point) const
{
    // Pieces continue downwards, so only y grows. If the earlier pieces have contents 200 and 150
    // high, a point 10 below the top of this content is at 360.
    xqMeasurePoint whole = point - getContentExtent().getTopLeft();
    for (const XFALayoutNodeImpl* piece = previousPiece_; piece; piece = piece->previousPiece_)
        whole.y += piece->getContentExtent().getHeight();
    return whole;
}

xqMeasurePoint XFALayoutNodeImpl::toWholeCaptionPoint(const xqMeasurePoint& point) const
{
    xqMeasurePoint whole = point - getCaptionExtent().getTopLeft();
    for (const XFALayoutNodeImpl* piece = previousPiece_; piece; piece = piece->previousPiece_)
        if (piece->box_)
            whole.y += piece->box_->getCaptionHeight();
    return whole;
}

void XFALayoutNodeImpl::linkNextPiece(XFALayoutNodeImpl& next)
{
    // The constructor made the new piece a listener. It stops here, or the object would report
    // each change once per piece.
    next.formNode_->removePeer(&next);
    // The new piece may go into the middle: linking C behind A in A, B gives A, C, B.
    next.nextPiece_ = nextPiece_;
    next.previousPiece_ = this;
    if (nextPiece_)
        nextPiece_->previousPiece_ = &next;
    nextPiece_ = &next;
}

void XFALayoutNodeImpl::unlinkPiece()
{
    // A later piece stands alone from now on and must listen for itself. This is asked before the
    // links are cleared, while it still shows; a first piece listens already.
    if (previousPiece_)
        formNode_->addPeer(this);
    leaveChain();
}

void XFALayoutNodeImpl::leaveChain()
{
    // In A, B, C, when B leaves, A goes on listening. When A leaves, B takes over.
    if (previousPiece_)
        previousPiece_->nextPiece_ = nextPiece_;
    else if (nextPiece_)
        formNode_->addPeer(nextPiece_);
    if (nextPiece_)
        nextPiece_->previousPiece_ = previousPiece_;
    nextPiece_ = previousPiece_ = nullptr;
}

XFALayoutNodeImpl* XFALayoutNodeImpl::getFirstPiece()
{
    XFALayoutNodeImpl* piece = this;
    while (piece->previousPiece_)
        piece = piece->previousPiece_;
    return piece;
}

XFALayoutNodeImpl* XFALayoutNodeImpl::getLastPiece()
{
    XFALayoutNodeImpl* piece = this;
    while (piece->nextPiece_)
        piece = piece->nextPiece_;
    return piece;
}

XFALayoutNodeImpl* XFALayoutNodeImpl::getPageNode()
{
    XFALayoutNodeImpl* node = this;
    while (node && node->formNode_->getTag() != XFATag::pageArea)
        node = node->getParent();
    return node;
}

XFALayoutNodeImpl* XFALayoutNodeImpl::getContentAreaNode()
{
    XFALayoutNodeImpl* node = this;
    while (node && node->formNode_->getTag() != XFATag::contentArea)
        node = node->getParent();
    return node;
}

bool XFALayoutNodeImpl::isPageAreaContent() const
{
    // The walk ends at a content area, so neither the area nor what flows in it counts. A page
    // without a parent doesn't either.
    for (const XFALayoutNodeImpl* node = this;
         node->getParent() && node->formNode_->getTag() != XFATag::contentArea;
         node = node->getParent())
        if (node->getParent()->formNode_->getTag() == XFATag::pageArea)
            return true;
    return false;
}

bool IsXFARow(const XFANodeImpl& formNode)
{
    using enum XFALayoutStrategy;
    const XFANodeImpl* const parent = formNode.getParent();
    // A subform with a row layout is a row under any parent, but an exclusion group is one just in
    // a table.
    return isLaidOutAs(formNode, {row, rlRow})
        || (isLaidOutAs(formNode, {row, rlRow}, XFATag::exclGroup) && parent
            && isLaidOutAs(*parent, {table}));
}

bool XFALayoutNodeImpl::isPositionedSubform() const
{
    return isLaidOutAs(*formNode_, {XFALayoutStrategy::position});
}

bool XFALayoutNodeImpl::isTable() const
{
    return isLaidOutAs(*formNode_, {XFALayoutStrategy::table});
}

bool XFALayoutNodeImpl::isRootSubform() const
{
    const XFANodeImpl* const parent = formNode_->getParent();
    return formNode_->getTag() == XFATag::subform && parent
        && parent->isKindOf(XFAModelImpl::classId);
}

XFALayoutNodeImpl* XFALayoutNodeImpl::findRootSubformNode()
{
    for (XFALayoutNodeImpl* node = this; node; node = node->getParent()) {
        if (node->isRootSubform())
            return node;
        // The root is a child of the content area, so a node beside it or the area itself finds it
        // here. The search goes no higher.
        if (node->formNode_->getTag() == XFATag::contentArea) {
            const auto content = node->children();
            const auto root = std::ranges::find_if(content, &XFALayoutNodeImpl::isRootSubform);
            return root == content.end() ? nullptr : *root;
        }
    }
    return nullptr;
}

bool XFALayoutNodeImpl::isDirty(bool deep) const
{
    // A plain node has no damage of its own, but children of other classes may, so the question is
    // passed down. Without children the answer is false.
    return deep && std::ranges::any_of(children(), [](const XFALayoutNodeImpl* child) {
        return child->isDirty(true);
    });
}

bool XFALayoutNodeImpl::isClean(bool deep) const
{
    return !deep || std::ranges::all_of(children(), [](const XFALayoutNodeImpl* child) {
        return child->isClean(true);
    });
}

void XFALayoutNodeImpl::clearDirty(bool deep)
{
    if (deep)
        for (XFALayoutNodeImpl* child : children())
            child->clearDirty(true);
}

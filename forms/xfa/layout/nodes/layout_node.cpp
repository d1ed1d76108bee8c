#include "forms/xfa/layout/nodes/layout_node.h"

#include <algorithm>

namespace {

bool isLaidOutAs(const XFANodeImpl& formNode, std::initializer_list<XFALayoutStrategy> strategies)
{
    return formNode.getTag() == XFATag::subform
        && std::ranges::count(strategies,
               const_cast<XFANodeImpl&>(formNode).getEnum<XFALayoutStrategy>(XFATag::layout))
        > 0;
}

xqMeasureRect placed(xqMeasureRect rect, bool inParent, const xqMeasurePoint& position)
{
    return inParent ? OffsetRect(rect, position) : rect;
}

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
    if (isSplit())
        unlinkPiece();
}

void XFALayoutNodeImpl::setBoxModel(XFABoxModel box)
{
    box_ = std::move(box);
}

void XFALayoutNodeImpl::appendChild(XFATreeImpl& child, XFAValidate)
{
    const XFATree held(&child);
    child.remove();
    attachChild(child, nullptr);
    noteSubtree(*asNode(&child));
}

void XFALayoutNodeImpl::insertChild(XFATreeImpl& child, XFATreeImpl& before, XFAValidate)
{
    const XFATree held(&child);
    if (before.getParent() != this || &before == &child)
        ThrowEngineError(29196);
    child.remove();
    attachChild(child, &before);
    noteSubtree(*asNode(&child));
}

xqMeasurePoint XFALayoutNodeImpl::getAbsolutePosition() const
{
    xqMeasurePoint position = position_;
    for (const XFALayoutNodeImpl* node = getParent(); node; node = node->getParent()) {
        const XFATag tag = node->formNode_->getTag();
        if (tag == XFATag::subform || tag == XFATag::exclGroup)
            position += node->getContentExtent().getTopLeft();
        position += node->position_;
    }
    return position;
}

xqMeasureRect XFALayoutNodeImpl::getNominalExtent(bool inParent) const
{
    return box_ ? placed(box_->getNominalExtent(), inParent, position_) : xqMeasureRect();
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

void XFALayoutNodeImpl::linkNextPiece(XFALayoutNodeImpl& next)
{
    next.formNode_->removePeer(&next);
    next.nextPiece_ = nextPiece_;
    next.previousPiece_ = this;
    if (nextPiece_)
        nextPiece_->previousPiece_ = &next;
    nextPiece_ = &next;
}

void XFALayoutNodeImpl::unlinkPiece()
{
    if (previousPiece_) {
        previousPiece_->nextPiece_ = nextPiece_;
        formNode_->addPeer(this);
    } else if (nextPiece_)
        formNode_->addPeer(nextPiece_);
    if (nextPiece_)
        nextPiece_->previousPiece_ = previousPiece_;
    nextPiece_ = previousPiece_ = nullptr;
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
    for (const XFALayoutNodeImpl* node = this;
         node->getParent() && node->formNode_->getTag() != XFATag::contentArea;
         node = node->getParent())
        if (node->getParent()->formNode_->getTag() == XFATag::pageArea)
            return true;
    return false;
}

bool XFALayoutNodeImpl::isRow() const
{
    return isLaidOutAs(*formNode_, {XFALayoutStrategy::row, XFALayoutStrategy::rlRow});
}

bool XFALayoutNodeImpl::isTable() const
{
    return isLaidOutAs(*formNode_, {XFALayoutStrategy::table});
}

bool XFALayoutNodeImpl::isDirty(bool deep) const
{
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

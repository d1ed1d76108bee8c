/*
 * Tells where a piece stands by climbing its parents, adding up positions or looking for the page
 * area or content area above it.
 */
#include "forms/xfa/layout/layout_node.h"

XFALayoutNodeImpl::XFALayoutNodeImpl(XFANodeImpl& formNode)
    : XFATreeImpl(nullptr, formNode.getClassName(), formNode.getTag())
    , formNode_(&formNode)
{
}

XFALayoutNodeImpl* XFALayoutNodeImpl::getPageNode()
{
    XFALayoutNodeImpl* node = this;
    while (node && node->formNode_->getTag() != XFATag::pageArea)
        node = node->getParent();
    return node;
}

xqMeasurePoint XFALayoutNodeImpl::getAbsolutePosition() const
{
    return getParent() ? getParent()->getAbsolutePosition() + position_ : position_;
}

bool XFALayoutNodeImpl::isPageAreaContent() const
{
    // Whichever comes first on the way up decides: a content area ends the climb with false, a
    // page area as parent gives true. A root, even a page, gives false.
    for (const XFALayoutNodeImpl* node = this;
         node->getParent() && node->formNode_->getTag() != XFATag::contentArea;
         node = node->getParent())
        if (node->getParent()->formNode_->getTag() == XFATag::pageArea)
            return true;
    return false;
}

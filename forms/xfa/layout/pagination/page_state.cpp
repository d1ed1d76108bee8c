/*
 * Keeps a stack of open layout nodes: the page at the bottom, its content area above it, and open
 * containers on top. setPage() starts the stack anew, while setContentArea() only cuts it back to
 * the page.
 */
#include "forms/xfa/layout/pagination/page_state.h"

#include "forms/xfa/template/containers/page_area.h"

#include <utility>

void XFALayoutPageState::reset()
{
    std::vector<XFANode> waiting
        = std::move(endedContainers); // for a place that may be on the next page
    *this = {};
    endedContainers = std::move(waiting);
}

void XFALayoutPageState::setPage(const XFALayoutNode& page, XFAPageSide side)
{
    if (!page)
        return;
    // Held first, since the argument may refer to page_ itself, which reset() clears.
    const XFALayoutNode held = page;
    reset();
    nodes_.push_back(held);
    page_ = held;
    side_ = side;
}

void XFALayoutPageState::setContentArea(const XFALayoutNode& contentArea)
{
    if (!contentArea)
        return;
    // Closes the old content area and what is open in it.
    while (!nodes_.empty() && nodes_.back() != page_)
        nodes_.pop_back();
    nodes_.push_back(contentArea);
    contentArea_ = contentArea;
}

XFAPageAreaImpl* XFALayoutPageState::getPageArea() const
{
    return page_ ? castObject<XFAPageAreaImpl>(page_->getFormNode().get()) : nullptr;
}

XFANodeImpl* XFALayoutPageState::getFormNodeOfContentArea() const
{
    return contentArea_ ? contentArea_->getFormNode().get() : nullptr;
}

bool XFALayoutPageState::isContentAreaEmpty() const
{
    if (!contentArea_)
        return false;
    const XFALayoutNodeImpl* only = contentArea_->getFirstChild();
    // A single child without children and height still counts as empty; with a second child the
    // content area doesn't, whatever their heights.
    return !only
        || (contentArea_->getChildCount() == 1 && !only->hasChildren()
            && only->getHeight() == xqMeasurement());
}

void XFALayoutPageState::appendToTop(XFALayoutNodeImpl& node)
{
    if (!nodes_.empty())
        nodes_.back()->appendChild(node);
}

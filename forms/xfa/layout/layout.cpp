/*
 * Keeps a form's pages in order and answers questions about them by index, by layout node or by
 * form node. Adding a page writes its place into the page node, so finding the page of a piece
 * means climbing to the page node and checking one entry, not searching the list. The lookups by
 * form node start from its peers and build on that check. Queries with an index past the last page
 * give null, a zero measurement or false.
 */
#include "forms/xfa/layout/layout.h"

#include "forms/xfa/layout/nodes/hits.h"
#include "forms/xfa/template/containers/page_area.h"

#include <algorithm>

XFALayout::~XFALayout() = default;

XFALayoutNode XFALayout::getPage(std::size_t index) const
{
    return index < pages_.size() ? pages_[index].node : nullptr;
}

XFAPageAreaImpl* XFALayout::getPageArea(std::size_t index) const
{
    const XFALayoutNode page = getPage(index);
    return page ? castObject<XFAPageAreaImpl>(page->getFormNode().get()) : nullptr;
}

xqMeasurement XFALayout::getPageWidth(std::size_t index) const
{
    const XFALayoutNode page = getPage(index);
    return page ? page->getWidth() : xqMeasurement();
}

xqMeasurement XFALayout::getPageHeight(std::size_t index) const
{
    const XFALayoutNode page = getPage(index);
    return page ? page->getHeight() : xqMeasurement();
}

bool XFALayout::isOddPage(std::size_t index) const
{
    return index < pages_.size() && pages_[index].isOdd;
}

bool XFALayout::isEvenPage(XFALayoutNodeImpl& node) const
{
    const auto index = getPageIndex(node);
    // The index is tested for presence, not for value, so page 0 counts. Without this test a node
    // on no page would pass as even, because isOddPage is false for it too.
    return index && !isOddPage(*index);
}

XFALayoutNode XFALayout::getFirstLayoutNode(const XFANodeImpl& formNode) const
{
    XFALayoutNode first;
    std::size_t firstPage = pages_.size();
    for (std::size_t i = 0; xqPeerImpl* const listener = formNode.getPeer(i); ++i) {
        auto* const piece = castObject<XFALayoutNodeImpl>(listener);
        const auto page = piece ? getPageIndex(*piece) : std::nullopt;
        // Strictly lower, so among pieces on one page the earliest peer wins. With peers on pages
        // 2, 1 and 1, the second replaces the first and the third changes nothing. Peers that are
        // no layout nodes, or stand on no page of this layout, are passed over.
        if (page && *page < firstPage) {
            first = piece;
            firstPage = *page;
        }
    }
    return first;
}

std::optional<std::size_t> XFALayout::getPageIndex(XFALayoutNodeImpl& node) const
{
    const XFALayoutNodeImpl* const page = node.getPageNode();
    // The stored index alone proves nothing: a page taken off by removeLastPage keeps its number,
    // and another page may since have got that place. Only the comparison with the entry shows
    // that the page is still here.
    const bool isHere
        = page && page->pageIndex_ < pages_.size() && pages_[page->pageIndex_].node == page;
    return isHere ? std::optional(page->pageIndex_) : std::nullopt;
}

std::vector<XFALayoutNode> XFALayout::findLayoutNodes(const XFANodeImpl& formNode) const
{
    std::vector<XFALayoutNode> pieces;
    const XFALayoutNode first = getFirstLayoutNode(formNode);
    for (XFALayoutNodeImpl* piece = first.get(); piece; piece = piece->getNextPiece())
        pieces.emplace_back(piece);
    return pieces;
}

bool XFALayout::findNodesAtPoint(
    std::size_t pageIndex, const xqMeasurePoint& point, XFALayoutHitTest& test) const
{
    const XFALayoutNode page = getPage(pageIndex);
    return page && test.collect(*page, point);
}

bool XFALayout::isCompatibilityFlagSet(XFACompatibilityFlag flag) const
{
    // The first page's form node is asked on behalf of the whole template, so without pages every
    // flag reads as unset.
    return !pages_.empty() && pages_.front().node->getFormNode()->hasCompatibilityFlag(flag);
}

bool XFALayout::hasDirtyNodes() const
{
    return std::ranges::any_of(pages_, [](const Page& page) { return page.node->isDirty(true); });
}

void XFALayout::addPage(const XFALayoutNode& page, bool isOdd)
{
    if (!page)
        return;
    // Taken before the push, when the size is still the place that the page is about to get: 0 for
    // the first one.
    page->pageIndex_ = pages_.size();
    pages_.push_back({page, isOdd});
}

void XFALayout::removeLastPage()
{
    if (!pages_.empty())
        pages_.pop_back();
}

// The swap leaves pages_ empty before the old nodes are released, so a getPageIndex call made
// meanwhile finds no entry instead of a half-destroyed list.
void XFALayout::clearPages()
{
    // A node that ends may ask for its page.
    std::vector<Page>().swap(pages_);
}

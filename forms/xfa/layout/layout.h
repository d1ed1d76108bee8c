#pragma once

#include "forms/xfa/layout/nodes/layout_node.h"

#include <optional>
#include <vector>

class XFALayoutHitTest;
class XFAPageAreaImpl;

// The pages of a form, as everybody may read them. A pass fills them: see pass/.
class XFALayout {
public:
    XFALayout() = default;
    virtual ~XFALayout();
    XFALayout(const XFALayout&) = delete;
    XFALayout& operator=(const XFALayout&) = delete;

    std::size_t getPageCount() const { return pages_.size(); }
    XFALayoutNode getPage(std::size_t index) const; // null past the last
    XFAPageAreaImpl* getPageArea(std::size_t index) const; // null past the last, too
    xqMeasurement getPageWidth(std::size_t index) const; // 0 past the last
    xqMeasurement getPageHeight(std::size_t index) const;
    // A front page, which begins a sheet; false past the last.
    bool isOddPage(std::size_t index) const;
    bool isEvenPage(XFALayoutNodeImpl& node) const; // false on no page of this layout

    // None of these walks the pages: they are asked for each field.

    // The first piece on the lowest page that has one; else null.
    XFALayoutNode getFirstLayoutNode(const XFANodeImpl& formNode) const;
    // From 0; nothing for a node that stands on none of its pages.
    std::optional<std::size_t> getPageIndex(XFALayoutNodeImpl& node) const;
    // Each of its pieces once, in their order.
    std::vector<XFALayoutNode> findLayoutNodes(const XFANodeImpl& formNode) const;

    // The point is on the page. False when nothing is there.
    bool findNodesAtPoint(
        std::size_t pageIndex, const xqMeasurePoint& point, XFALayoutHitTest& test) const;

    virtual bool isCompatibilityFlagSet(XFACompatibilityFlag flag) const; // of the template
    virtual bool hasDirtyNodes() const;
    // Since somebody cleared it: the pages may be others.
    bool hasLayoutChanged = true;

    virtual void addPage(const XFALayoutNode& page, bool isOdd = true); // null is nothing
    virtual void removeLastPage();
    virtual void clearPages();

private:
    struct Page {
        XFALayoutNode node;
        bool isOdd;
    };
    std::vector<Page> pages_;
};

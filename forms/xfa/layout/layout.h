#pragma once

#include "forms/xfa/layout/layout_node.h"

#include <optional>

// The pages of a form.
class XFALayout {
public:
    void appendPage(const XFALayoutNode& page) { pages_.push_back(page); }
    std::size_t getPageCount() const { return pages_.size(); }
    XFALayoutNode getPage(std::size_t index) const; // null past the last
    bool isCompatibilityFlagSet(XFACompatibilityFlag flag) const; // of the template

    // Neither of these may walk the pages: they are asked for each field.

    // The first piece on the lowest page that has one; else null.
    XFALayoutNode getFirstLayoutNode(const XFANodeImpl& formNode) const;
    // From 0; nothing for a node that stands on none of its pages.
    std::optional<std::size_t> getPageIndex(XFALayoutNodeImpl& node) const;

private:
    std::vector<XFALayoutNode> pages_;
};

#pragma once

#include "forms/xfa/layout/layout_node.h"

#include <optional>

// The pages of a form. Neither question may walk them: they are asked for each field.
class XFALayout {
public:
    // The first piece on the lowest page that has one; else null.
    XFALayoutNode getFirstLayoutNode(const XFANodeImpl& formNode) const;
    // From 0; nothing for a node that stands on none of its pages.
    std::optional<std::size_t> getPageIndex(XFALayoutNodeImpl& node) const;
};

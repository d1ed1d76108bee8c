#pragma once

#include "forms/xfa/layout/nodes/layout_node.h"

#include <unordered_map>
#include <vector>

// The objects placed last that must stay together, and so move together. It knows their height, and
// whether it has an object, without looking at each.
class XFAKeepChain {
public:
    bool isEmpty() const { return nodes_.empty(); }
    const std::vector<XFALayoutNode>& nodes() const { return nodes_; }
    void append(const XFALayoutNode& node, bool isHidden); // a hidden one has no height
    void clear();
    bool holds(const XFANodeImpl& formNode) const { return formNodes_.contains(&formNode); }
    const xqMeasurement& getHeight() const { return height_; }
    std::size_t getVisibleCount() const { return visibleCount_; }

private:
    std::vector<XFALayoutNode> nodes_;
    std::unordered_map<const XFANodeImpl*, XFALayoutNodeImpl*> formNodes_;
    xqMeasurement height_;
    std::size_t visibleCount_ = 0;
};

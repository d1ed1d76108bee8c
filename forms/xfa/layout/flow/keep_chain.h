#pragma once

#include "forms/xfa/layout/nodes/layout_node.h"

#include <unordered_map>
#include <vector>

// The objects placed last that must stay together, and so move together: those bound by a keep, and
// those of one line. It knows their height, and whether it has an object, without looking at each.
class XFAKeepChain {
public:
    bool isEmpty() const { return nodes_.empty(); }
    const std::vector<XFALayoutNode>& nodes() const { return nodes_; }
    // A hidden one has no height.
    void append(const XFALayoutNode& node, bool isHidden, bool isBesideLast = false);
    void clear();
    void clearAboveLastLine();
    bool holds(const XFANodeImpl& formNode) const { return formNodes_.contains(&formNode); }
    const xqMeasurement& getHeight() const { return height_; }
    const xqMeasurement& getHeightAboveLastLine() const { return above_.height; }
    std::size_t getVisibleCount() const { return visibleCount_; }

private:
    std::vector<XFALayoutNode> nodes_;
    std::unordered_map<const XFANodeImpl*, XFALayoutNodeImpl*> formNodes_;
    xqMeasurement height_;
    std::size_t visibleCount_ = 0;
    struct {
        xqMeasurement height;
        std::size_t count = 0, visibleCount = 0;
    } above_; // the last line
};

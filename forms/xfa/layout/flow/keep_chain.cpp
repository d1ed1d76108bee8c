/*
 * Keeps running totals as objects join, so that the part above the last line can be cut off by
 * subtraction.
 */
#include "forms/xfa/layout/flow/keep_chain.h"

#include <algorithm>

void XFAKeepChain::append(const XFALayoutNode& node, bool isHidden, bool isBesideLast)
{
    // The totals before this line are saved; objects beside it only raise its height, so 5 and 8
    // side by side below 10 give 18.
    if (!isHidden && !isBesideLast)
        above_ = {height_, nodes_.size(), visibleCount_};
    nodes_.push_back(node);
    formNodes_[node->getFormNode().get()] = node.get();
    if (isHidden)
        return;
    height_ = std::max(height_, above_.height + node->getHeight());
    ++visibleCount_;
}

void XFAKeepChain::clear()
{
    *this = {};
}

void XFAKeepChain::clearAboveLastLine()
{
    const auto line = nodes_.begin() + static_cast<std::ptrdiff_t>(above_.count);
    for (auto node = nodes_.begin(); node != line; ++node)
        formNodes_.erase((*node)->getFormNode().get());
    nodes_.erase(nodes_.begin(), line);
    height_ -= above_.height;
    visibleCount_ -= above_.visibleCount;
    above_ = {};
}

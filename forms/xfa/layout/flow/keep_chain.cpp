#include "forms/xfa/layout/flow/keep_chain.h"

void XFAKeepChain::append(const XFALayoutNode& node, bool isHidden)
{
    nodes_.push_back(node);
    formNodes_[node->getFormNode().get()] = node.get();
    if (isHidden)
        return;
    height_ += node->getHeight();
    ++visibleCount_;
}

void XFAKeepChain::clear()
{
    nodes_.clear();
    formNodes_.clear();
    height_ = {};
    visibleCount_ = 0;
}

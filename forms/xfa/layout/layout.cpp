#include "forms/xfa/layout/layout.h"

XFALayoutNode XFALayout::getPage(std::size_t index) const
{
    return index < pages_.size() ? pages_[index] : nullptr;
}

bool XFALayout::isCompatibilityFlagSet(XFACompatibilityFlag flag) const
{
    return !pages_.empty() && pages_.front()->getFormNode()->hasCompatibilityFlag(flag);
}

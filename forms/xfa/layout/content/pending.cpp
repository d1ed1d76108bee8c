#include "forms/xfa/layout/content/splitter.h"

// Nothing can be cut yet.

xqMeasurement XFALayoutSplitter::findSplitHeight(XFALayoutNodeImpl&, const xqMeasurement&)
{
    return {};
}
XFALayoutSplitter::Pieces XFALayoutSplitter::split(XFALayoutNodeImpl& node, const xqMeasurement&)
{
    node.remove();
    return {nullptr, &node};
}
std::vector<XFALayoutNode> XFALayoutSplitter::splitAtPageBreaks(XFALayoutNodeImpl& node)
{
    return {&node};
}

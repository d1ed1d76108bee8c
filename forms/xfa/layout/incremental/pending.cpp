#include "forms/xfa/layout/incremental/relayout.h"

// Nothing is repaired in place yet: a full pass does it all.

bool RelayoutXFAPage(XFALayoutPass&, XFALayoutNodeImpl&, XFAPagePart)
{
    return false;
}
bool RelayoutXFAFieldOrDraw(XFALayoutPass&, XFALayoutNodeImpl&)
{
    return false;
}
XFALayoutNode LayoutXFAFormNode(XFALayoutPass&, XFANodeImpl&)
{
    return nullptr;
}

#include "forms/xfa/layout/choice_font_size.h"

xqTextRegion* GetLayoutNodeTextRegion(const XFALayoutNode&)
{
    return nullptr; // no box has a text yet
}

#pragma once

#include "forms/xfa/layout/nodes/layout_node.h"

class XFALayoutPass;

// What a list box shows: its items from the first one in sight, a line each.
struct XFAShownList {
    XFALayoutNode items; // null when it has none
    std::size_t first = 0;
    std::vector<std::size_t> selected; // counted from the first of all
    bool hidesSelected = false; // any of them, out of the lines that are there in full
};
XFAShownList LayOutShownList(XFALayoutNodeImpl& list, XFALayoutPass& layout);

#pragma once

#include "forms/xfa/layout/nodes/layout_node.h"

class XFAFlowLayout;
class XFALayoutPass;

// Finds where what is laid out can be cut, and cuts it there.
class XFALayoutSplitter {
public:
    XFALayoutSplitter(XFAFlowLayout& flow, XFALayoutPass& layout) // which says what may be cut
        : flow_(flow)
        , layout_(layout)
    {
    }

    // The lowest place at or above that height; 0 or less when it must move as a whole.
    xqMeasurement findSplitHeight(XFALayoutNodeImpl& node, const xqMeasurement& height);
    struct Pieces {
        XFALayoutNode upper; // null when all of it moves; it has no parent then
        XFALayoutNode lower; // null when nothing is left to move
    };
    Pieces split(XFALayoutNodeImpl& node, const xqMeasurement& height);
    // At each page break in the text of a field or draw; without any, the node itself.
    std::vector<XFALayoutNode> splitAtPageBreaks(XFALayoutNodeImpl& node);

private:
    XFAFlowLayout& flow_;
    XFALayoutPass& layout_;
};

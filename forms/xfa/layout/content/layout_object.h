#pragma once

#include "forms/xfa/layout/nodes/layout_node.h"

// A layout node as containers place it, or only the room for one. It keeps the size that it was
// made with, whatever becomes of the node's.
class XFALayoutObj {
public:
    XFALayoutObj() = default;
    explicit XFALayoutObj(XFALayoutNode node)
        : XFALayoutObj(node, node->getWidth(), node->getHeight())
    {
    }
    XFALayoutObj(XFALayoutNode node, const xqMeasurement& width, const xqMeasurement& height)
        : node(std::move(node))
        , width(width)
        , height(height)
    {
    }

    XFALayoutNode node; // may be null
    xqMeasurement width;
    xqMeasurement height;

    void setPosition(const xqMeasurePoint& position) const
    {
        if (node)
            node->setPosition(position);
    }
    xqMeasurePoint getPosition() const { return node ? node->getPosition() : xqMeasurePoint(); }
};

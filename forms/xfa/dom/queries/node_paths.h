#pragma once

#include "forms/xfa/dom/node/node.h"

// Questions to a node that may be missing, as may everything on the way. What they give may be a
// prototype's, and is only to be read.

// Classes of the template and the form, for those who don't need more of them.
enum : xqClassId {
    classFormField = 21506,
    classFormExclGroup = 21508,
    classContainer = 29348, // whatever has a place in the layout
    classDraw = 31812,
    classExclGroup = 31813, // of the template and the form alike
    classField = 31814,
};

inline bool IsXFAKindOf(const XFANode& node, xqClassId id)
{
    return node && node->isKindOf(id);
}
inline XFATag GetXFATag(const XFANode& node)
{
    return node ? node->getTag() : XFATag::none;
}

// A property of a property, and so on; null when one is missing.
XFANodeImpl* PeekXFAPath(const XFANode& node, std::initializer_list<XFATag> path);
// The one-of child of that property: the widget of "ui", the content of "value".
XFANodeImpl* PeekXFAChoice(const XFANode& node, XFATag property);
// The one-of child of that property, with defaults where the node says nothing.
XFANodeImpl* GetXFAChoice(const XFANode& node, XFATag property);
// The text inside that property; empty when it is missing.
xqString PeekXFAText(const XFANode& node, std::initializer_list<XFATag> path = {});

/*
 * Walks from a node down through its properties by tag and gives null or an empty string when a
 * step is missing. The Peek functions build on PeekXFAPath, and GetXFAChoice turns to getElement
 * and getOneOfChild only when peeking finds nothing.
 */
#include "forms/xfa/dom/queries/node_paths.h"

#include "forms/xfa/dom/kinds/generic_node.h"

XFANodeImpl* PeekXFAPath(const XFANode& start, std::initializer_list<XFATag> path)
{
    XFANodeImpl* node = start.get();
    // An empty path gives the start node itself, which is what PeekXFAText uses by default.
    for (const XFATag tag : path)
        node = node && node->getModel() ? node->peekElement(tag) : nullptr;
    return node;
}

XFANodeImpl* PeekXFAChoice(const XFANode& node, XFATag tag)
{
    XFANodeImpl* property = PeekXFAPath(node, {tag});
    return property ? property->peekOneOfChild() : nullptr;
}

XFANodeImpl* GetXFAChoice(const XFANode& node, XFATag tag)
{
    if (XFANodeImpl* choice = PeekXFAChoice(node, tag))
        return choice;
    XFANodeImpl* property
        = node && node->getModel() && node->getChildRelation(tag) ? node->getElement(tag) : nullptr;
    return property ? property->getOneOfChild() : nullptr;
}

xqString PeekXFAText(const XFANode& node, std::initializer_list<XFATag> path)
{
    XFANodeImpl* property = PeekXFAPath(node, path);
    return property && property->getModel() ? GetXFANodeText(*property) : xqString::getEmpty();
}

#include "forms/fields/base/field.h"
#include "forms/xfa/client/document_context.h"

// A field and the node of an XFA form that shows it know each other: the field holds the node, the
// node points back. An exclusion group is one field, to which all of its fields point too.

namespace {

std::vector<XFANode> linkedNodes(const XFANode& node)
{
    std::vector<XFANode> nodes{node};
    if (node.isKindOf(classFormExclGroup))
        for (const XFANode& child : node.getNodes())
            if (child.isKindOf(classFormField))
                nodes.push_back(child);
    return nodes;
}

bool needsLink(const XFANode& node, CPDField* field)
{
    if (!node)
        return true;
    if (node.isKindOf(classFormField))
        return node.getBoundField() != field;
    if (!node.isKindOf(classFormExclGroup))
        return false;
    const std::vector<XFANode> nodes = linkedNodes(node);
    return std::any_of(nodes.begin() + 1, nodes.end(),
        [&](const XFANode& child) { return child.getBoundField() != field; });
}

}

void CPDField::bindXFANode(const XFANode& node)
{
    if (node == xfaNode_ || !needsLink(node, this))
        return;
    unlinkXFANode();
    if (!node)
        return;
    if (CPDField* other = node.getBoundField(); other && other != this)
        other->unlinkXFANode();
    for (XFANode& linked : linkedNodes(node))
        linked.setBoundField(this);
    xfaNode_ = node;
}

void CPDField::unlinkXFANode()
{
    if (xfaNode_.hasModel())
        for (XFANode& linked : linkedNodes(xfaNode_))
            if (linked.getBoundField() == this)
                linked.setBoundField(nullptr);
    xfaNode_ = {};
}

XFANode CPDField::getXFANode(bool create)
{
    if (xfaNode_.hasModel())
        return xfaNode_;
    xfaNode_ = {};
    if (create)
        if (piDocumentContext* context = FindDocumentContext(getDocument()))
            return FindXFANodeForField(context, this);
    return {};
}

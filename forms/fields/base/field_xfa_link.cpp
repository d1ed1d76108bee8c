#include "forms/fields/above/xfa_form.h"
#include "forms/fields/base/field.h"
#include "forms/xfa/dom/queries/node_paths.h"

// A field and the node of an XFA form that shows it know each other: the field holds the node, the
// node points back. An exclusion group is one field, to which all of its fields point too.

namespace {

std::vector<XFANode> linkedNodes(const XFANode& node)
{
    std::vector<XFANode> nodes{node};
    if (IsXFAKindOf(node, classFormExclGroup))
        for (const XFANode& child : node->children().snapshot())
            if (IsXFAKindOf(child, classFormField))
                nodes.push_back(child);
    return nodes;
}

bool needsLink(const XFANode& node, CPDField* field)
{
    if (!node)
        return true;
    if (IsXFAKindOf(node, classFormField))
        return GetBoundField(node) != field;
    if (!IsXFAKindOf(node, classFormExclGroup))
        return false;
    const std::vector<XFANode> nodes = linkedNodes(node);
    return std::any_of(nodes.begin() + 1, nodes.end(),
        [&](const XFANode& child) { return GetBoundField(child) != field; });
}

}

void CPDField::bindXFANode(const XFANode& node)
{
    if (node == xfaNode_ || !needsLink(node, this))
        return;
    unlinkXFANode();
    if (!node)
        return;
    if (CPDField* other = GetBoundField(node); other && other != this)
        other->unlinkXFANode();
    for (const XFANode& linked : linkedNodes(node))
        SetBoundField(linked, this);
    xfaNode_ = node;
}

void CPDField::unlinkXFANode()
{
    if (xfaNode_ && xfaNode_->getModel())
        for (const XFANode& linked : linkedNodes(xfaNode_))
            if (GetBoundField(linked) == this)
                SetBoundField(linked, nullptr);
    xfaNode_ = {};
}

XFANode CPDField::getXFANode(bool create)
{
    if (xfaNode_ && xfaNode_->getModel())
        return xfaNode_;
    xfaNode_ = {};
    if (create)
        if (XFAFormOfFields* context = FindXFAFormOfFields(getDocument()))
            return context->findNode(*this);
    return {};
}

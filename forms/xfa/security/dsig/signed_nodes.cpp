/*
 * Collects the nodes that references select, as subtrees with at most one part left out or as
 * single nodes, and tells whether a node and its content lie wholly within them.
 */
#include "forms/xfa/security/dsig/signed_nodes.h"

#include "forms/engine/xml/element.h"
#include "forms/engine/xml/query/document_order.h"
#include "forms/xfa/security/dsig/dom_signature.h"

#include <algorithm>

void SignedNodes::add(NodeSet&& reference)
{
    if (reference.isExpanded()) {
        for (const xqNode& member : reference.getMembers())
            members_.insert(member.get());
        return;
    }
    const xqNodeImpl* omitted = reference.getOmitted();
    const auto [subtree, isNew] = subtrees_.try_emplace(&reference.getRoot(), omitted);
    // A root that comes again without an omission is covered whole. In other cases its first
    // omission stays.
    if (!isNew && !omitted)
        subtree->second = nullptr;
}

bool SignedNodes::hasSubtree(const xqNodeImpl& root, const xqNodeImpl& node) const
{
    const auto found = subtrees_.find(&root);
    return found != subtrees_.end() && !(found->second && IsAtOrBelow(&node, *found->second));
}

bool SignedNodes::isMember(const xqNodeImpl& node) const
{
    const xqElementImpl* element = asElement(&node);
    // An expanded set can hold an element without one of its attributes, so each attribute but a
    // namespace declaration must be a member too.
    return members_.contains(&node)
        && (!element || std::ranges::all_of(element->getAttributes(), [&](const xqAttr& attribute) {
               return attribute->isNamespaceDeclaration() || members_.contains(attribute.get());
           }));
}

bool SignedNodes::covers(const xqNodeImpl& node) const
{
    for (const xqNodeImpl* outer = &node; outer; outer = GetXPathParent(*outer)) {
        if (hasSubtree(*outer, node))
            return true;
    }
    bool goesInto = true;
    for (const xqNodeImpl* inner = &node; inner; inner = inner->getNextInTree(&node, goesInto)) {
        const bool isLeftOut
            = inner->getNodeType() == XMLNodeType::comment || IsDSigSignatureElement(inner);
        // The walk doesn't go below a covered subtree root either: its content is settled by the
        // subtree, not node by node.
        goesInto = !isLeftOut && !hasSubtree(*inner, *inner);
        if (goesInto && !isMember(*inner))
            return false;
    }
    return true;
}

/*
 * Puts sets of nodes into document order and answers related questions about ancestors, roots and
 * documents. Everything climbs by GetXPathParent(), which also leads from an attribute to its
 * element. SortInDocumentOrder() tries one walk over the whole tree for large sets and otherwise
 * sorts with comesFirst(), which compares the paths of two nodes from their roots and leaves the
 * decision to siblingComesFirst() where they part.
 */
#include "forms/engine/xml/query/document_order.h"

#include "forms/engine/xml/document.h"

#include <algorithm>
#include <unordered_set>

const xqNodeImpl* GetXPathParent(const xqNodeImpl& node)
{
    if (node.getNodeType() == XMLNodeType::attribute)
        return static_cast<const xqAttrImpl&>(node).getOwnerElement();
    return node.getParentNode();
}

namespace {

std::vector<const xqNodeImpl*> pathFromRoot(const xqNodeImpl* node)
{
    std::vector<const xqNodeImpl*> path;
    for (; node; node = GetXPathParent(*node))
        path.push_back(node);
    std::ranges::reverse(path);
    return path;
}

// Attributes come first, the namespace declarations before the others.
bool attributeComesFirst(const xqNodeImpl* a, const xqNodeImpl* b)
{
    const auto* first = static_cast<const xqAttrImpl*>(a);
    const auto* second = static_cast<const xqAttrImpl*>(b);
    if (first->isNamespaceDeclaration() != second->isNamespaceDeclaration())
        return first->isNamespaceDeclaration();
    // Whichever of the two is met first in the element's list wins. Both must belong to the same
    // element.
    const auto& attributes = first->getOwnerElement()->getAttributes();
    const auto found = std::ranges::find_if(attributes,
        [&](const xqAttr& attribute) { return attribute == first || attribute == second; });
    return found != attributes.end() && *found == first;
}

// Looks from the first sibling in both directions: neighbours are found soon.
bool siblingComesFirst(const xqNodeImpl* a, const xqNodeImpl* b)
{
    const bool isFirst = a->getNodeType() == XMLNodeType::attribute;
    const bool isSecond = b->getNodeType() == XMLNodeType::attribute;
    if (isFirst && isSecond)
        return attributeComesFirst(a, b);
    if (isFirst || isSecond)
        return isFirst;
    // Both pointers start at a and move apart by one sibling per round, so the cost depends on the
    // distance: for the 5th and 7th of a thousand siblings, two rounds are enough.
    const xqNodeImpl* forwards = a;
    const xqNodeImpl* backwards = a;
    while (forwards || backwards) {
        forwards = forwards ? forwards->getNextSibling() : nullptr;
        if (forwards == b)
            return true;
        backwards = backwards ? backwards->getPreviousSibling() : nullptr;
        if (backwards == b)
            return false;
    }
    // Reached when b isn't found in either direction; the addresses still give the sort a
    // consistent answer.
    return std::less<>()(a, b);
}

bool comesFirst(const xqNodeImpl* a, const xqNodeImpl* b)
{
    if (a == b)
        return false;
    if (GetXPathParent(*a) == GetXPathParent(*b) && GetXPathParent(*a))
        return siblingComesFirst(a, b);
    const auto pathA = pathFromRoot(a);
    const auto pathB = pathFromRoot(b);
    // For r/x/y and r/z the paths part at x and z, and these siblings decide. If one path ends
    // first, its node is an ancestor of the other and comes before it.
    const auto [inA, inB] = std::ranges::mismatch(pathA, pathB);
    if (inA == pathA.end() || inB == pathB.end())
        return inA == pathA.end();
    // Paths that differ at the start belong to separate trees. Ordering these by the address of
    // their roots keeps the nodes of each tree together.
    return inA == pathA.begin() ? std::less<>()(*inA, *inB) : siblingComesFirst(*inA, *inB);
}

// One walk through the whole document, for sets that are large enough to pay for it.
bool sortByWalk(std::vector<xqNodeImpl*>& nodes)
{
    // The set drops duplicates, so the count at the end is compared with its size and not with
    // that of the vector.
    std::unordered_set<xqNodeImpl*> wanted(nodes.begin(), nodes.end());
    const xqNodeImpl* root = nodes[0];
    while (const xqNodeImpl* parent = GetXPathParent(*root))
        root = parent;
    std::vector<xqNodeImpl*> sorted;
    for (auto* node = const_cast<xqNodeImpl*>(root); node; node = node->getNextInTree(root)) {
        if (wanted.contains(node))
            sorted.push_back(node);
        if (const xqElementImpl* element = asElement(node)) {
            // Two passes over the attributes put the namespace declarations first, in agreement
            // with attributeComesFirst().
            for (const bool declarations : {true, false}) {
                for (const xqAttr& attribute : element->getAttributes()) {
                    if (attribute->isNamespaceDeclaration() == declarations
                        && wanted.contains(attribute.get()))
                        sorted.push_back(attribute.get());
                }
            }
        }
    }
    // The vector is still untouched here, so that the caller can go on to sort it by comparison.
    if (sorted.size() != wanted.size())
        return false; // some belong to another document
    nodes = std::move(sorted);
    return true;
}

}

void SortInDocumentOrder(std::vector<xqNodeImpl*>& nodes)
{
    if (nodes.size() < 2 || (nodes.size() > 64 && sortByWalk(nodes)))
        return;
    // comesFirst() ranks two entries as equal only if they are the same node, so duplicates end up
    // side by side, where unique() finds them.
    std::ranges::sort(nodes, comesFirst);
    nodes.erase(std::unique(nodes.begin(), nodes.end()), nodes.end());
}

bool IsAtOrBelow(const xqNodeImpl* node, const xqNodeImpl& root)
{
    // A null node gives false; the root itself counts as inside.
    while (node && node != &root)
        node = GetXPathParent(*node);
    return node;
}

xqNodeImpl& GetTreeRoot(const xqNodeImpl& node)
{
    const xqNodeImpl* root = &node;
    while (const xqNodeImpl* parent = GetXPathParent(*root))
        root = parent;
    return const_cast<xqNodeImpl&>(*root);
}

xqDocumentImpl* GetDocumentOf(const xqNodeImpl& node)
{
    // getOwnerDocument() is null for a document, hence the case of its own. For other nodes the
    // result is null once their document is gone.
    if (node.getNodeType() == XMLNodeType::document)
        return static_cast<xqDocumentImpl*>(const_cast<xqNodeImpl*>(&node));
    return node.getOwnerDocument();
}

/*
 * Narrows a subtree step by step to the nodes that get written in canonical form. While it can,
 * the set stays a root with at most one omitted subtree, which needs no list. The first call of
 * getMembers() lists the nodes, and from then on keep() and removeSubtree() shrink that list.
 * canonicalize() moves the list away, so it comes last.
 */
#include "forms/xfa/security/dsig/node_set.h"

#include "forms/engine/xml/element.h"
#include "forms/engine/xml/query/document_order.h"

#include <unordered_set>

namespace {

template <class Visit> void forEachAttribute(const xqNodeImpl& node, Visit visit)
{
    if (const xqElementImpl* element = asElement(&node)) {
        for (const xqAttr& attribute : element->getAttributes()) {
            if (!attribute->isNamespaceDeclaration())
                visit(attribute.get());
        }
    }
}

}

const std::vector<xqNode>& NodeSet::getMembers()
{
    if (std::exchange(isExpanded_, true))
        return members_;
    for (xqNodeImpl* node = root_.get(); node;
         node = node->getNextInTree(root_.get(), omitted_ != node)) {
        if (omitted_ == node)
            continue;
        members_.emplace_back(node);
        forEachAttribute(*node, [&](xqNodeImpl* attribute) { members_.emplace_back(attribute); });
    }
    return members_;
}

std::vector<bool> NodeSet::findInSubtrees(std::span<const xqNode> roots)
{
    std::unordered_set<const xqNodeImpl*> isRoot;
    for (const xqNode& root : roots)
        isRoot.insert(root.get());
    std::vector<bool> found(getMembers().size(), true);
    // A given node at or above the root of the set holds all of its members, so the walk can be
    // spared.
    for (const xqNodeImpl* outer = root_.get(); outer; outer = GetXPathParent(*outer)) {
        if (isRoot.contains(outer))
            return found;
    }

    std::size_t member = 0;
    // The members are in the order of the walk, though some may be gone, so one index is enough:
    // with a and c left of a, b, c, the walk passes b unanswered.
    const auto answer = [&](const xqNodeImpl* node, bool isInside) {
        if (member < members_.size() && members_[member] == node)
            found[member++] = isInside || isRoot.contains(node);
    };
    bool isInside = false;
    const xqNodeImpl* end = nullptr; // what follows the subtree that the walk is in
    for (const xqNodeImpl* node = root_.get(); node; node = node->getNextInTree(root_.get())) {
        // Inside a subtree no new one is begun, or a nested root would end the outer one too
        // early.
        if (!isInside || node == end) {
            isInside = isRoot.contains(node);
            end = isInside ? node->getNextInTree(root_.get(), false) : nullptr;
        }
        answer(node, isInside);
        forEachAttribute(*node, [&](const xqNodeImpl* attribute) { answer(attribute, isInside); });
    }
    return found;
}

void NodeSet::keep(const std::vector<bool>& isKept)
{
    std::size_t count = 0;
    for (std::size_t member = 0; member < isKept.size(); ++member) {
        // Swapping forward keeps the order of those that stay, which findInSubtrees() relies on.
        if (isKept[member])
            std::swap(members_[count++], members_[member]);
    }
    members_.resize(count);
}

void NodeSet::removeSubtree(const xqNode& root)
{
    // One omission can be noted without a list, unless it would take the root itself.
    if (!isExpanded_ && !omitted_ && !IsAtOrBelow(root_.get(), *root)) {
        omitted_ = root;
        return;
    }
    std::vector<bool> isKept = findInSubtrees({&root, 1});
    isKept.flip();
    keep(isKept);
}

bool NodeSet::narrowTo(const xqNode& root)
{
    // A root inside the omitted subtree would bring back what was removed.
    if (isExpanded_ || !IsAtOrBelow(root.get(), *root_)
        || (omitted_ && IsAtOrBelow(root.get(), *omitted_)))
        return false;
    root_ = root;
    return true;
}

std::string NodeSet::canonicalize(
    CanonicalMethod method, bool showsHidden, std::span<const xqAtom> inclusivePrefixes) &&
{
    XMLSerializer serializer(root_, showsHidden);
    serializer.setOmitted(omitted_);
    if (isExpanded_)
        serializer.setNodeSet(std::move(members_), false);
    return serializer.serializeToBuffer(
        MakeCanonicalMethod(IsExclusive(method), KeepsComments(method) && hasComments_),
        inclusivePrefixes);
}

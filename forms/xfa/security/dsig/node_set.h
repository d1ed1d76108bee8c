#pragma once

#include "forms/xfa/security/xml/xml_serializer.h"

// The nodes that a reference stands for, on their way through its transforms: a subtree at first,
// of which ever fewer remain. Each step looks at each node once.
class NodeSet {
public:
    explicit NodeSet(xqNode root)
        : root_(std::move(root))
    {
    }

    xqNodeImpl& getRoot() const { return *root_; }
    // Otherwise it is all that is at and below the root, but for one subtree, if any.
    bool isExpanded() const { return isExpanded_; }
    const xqNodeImpl* getOmitted() const { return omitted_.get(); }
    // In document order, with attributes and without namespace declarations.
    const std::vector<xqNode>& getMembers();
    // For each member, whether it is one of these nodes or stands below one.
    std::vector<bool> findInSubtrees(std::span<const xqNode> roots);

    void keep(const std::vector<bool>& isKept); // one answer for each member
    void removeSubtree(const xqNode& root);
    // Keeps that subtree alone without looking at the rest; false when it can't be done so.
    bool narrowTo(const xqNode& root);
    void removeComments() { hasComments_ = false; }

    std::string canonicalize(CanonicalMethod method, bool showsHidden,
        std::span<const xqAtom> inclusivePrefixes = {}) &&;

private:
    xqNode root_;
    xqNode omitted_; // a subtree that is gone, and never holds the root
    bool isExpanded_ = false; // until then, the members aren't listed
    std::vector<xqNode> members_;
    bool hasComments_ = true; // the list may hold them all the same: they just aren't written
};

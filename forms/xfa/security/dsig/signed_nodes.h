#pragma once

#include "forms/xfa/security/dsig/node_set.h"

#include <unordered_map>
#include <unordered_set>

// The nodes that the references of a signature lead to. A digest holds for a copy in any other
// place as well, so who shows a part of a document asks here whether it's that part that was
// signed. The document must not change meanwhile.
class SignedNodes {
public:
    void add(NodeSet&& reference);
    // Of what a reference has made of its nodes, nobody can say which of them it tells.
    void addRemade() { hasRemade_ = true; }
    bool hasRemade() const { return hasRemade_; }

    // With all that is in it, except for signatures and comments.
    bool covers(const xqNodeImpl& node) const;

private:
    bool hasSubtree(const xqNodeImpl& root, const xqNodeImpl& node) const;
    bool isMember(const xqNodeImpl& node) const;

    std::unordered_map<const xqNodeImpl*, const xqNodeImpl*> subtrees_; // and what each leaves out
    std::unordered_set<const xqNodeImpl*> members_; // each for itself alone
    bool hasRemade_ = false;
};

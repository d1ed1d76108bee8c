#pragma once

#include "forms/xfa/dom/tree/tree.h"

#include <unordered_map>

// Pairs the trees of two rows: the n-th of a name and class with the n-th of that name and class.
class XFAOccurrences {
public:
    template <class Trees> explicit XFAOccurrences(const Trees& candidates)
    {
        for (const auto& tree : candidates)
            groups_[{tree->getTreeName(), tree->getClassName()}].trees.emplace_back(&*tree);
    }

    struct Match {
        std::size_t occurrence; // of the tree that was asked for, in its own row
        XFATreeImpl* partner; // null when there are fewer candidates
    };
    // To be asked for every tree of the other row, in order.
    Match next(XFATreeImpl& tree)
    {
        Group& group = groups_[{tree.getTreeName(), tree.getClassName()}];
        const std::size_t occurrence = group.asked++;
        return {
            occurrence, occurrence < group.trees.size() ? group.trees[occurrence].get() : nullptr};
    }

private:
    using Key = std::pair<xqAtom, xqAtom>;
    struct Hash {
        std::size_t operator()(const Key& key) const
        {
            return key.first.hash() * 31 + key.second.hash();
        }
    };
    struct Group {
        std::vector<XFATree> trees;
        std::size_t asked = 0;
    };
    std::unordered_map<Key, Group, Hash> groups_;
};

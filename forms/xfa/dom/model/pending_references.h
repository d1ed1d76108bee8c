#pragma once

#include "forms/xfa/dom/node/node.h"

#include <deque>
#include <unordered_map>
#include <unordered_set>

// What a model keeps until its nodes have found their prototypes.
struct XFAPendingReferences {
    // A node that is taken off `waiting` is passed over when its turn comes.
    struct Queue {
        std::deque<XFANode> order;
        std::unordered_set<const XFANodeImpl*> waiting;
    };

    Queue use;
    Queue usehref;
    std::unordered_map<xqAtom, XFANode> protosById;
    std::optional<std::size_t> nodesMade; // while they are resolved
};

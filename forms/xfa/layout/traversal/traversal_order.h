#pragma once

#include "forms/xfa/layout/traversal/traversal_service.h"

#include <unordered_map>

// The laid-out fields and draws of all pages in the order of the Tab key. It is computed anew when
// the layout has changed; whoever asks may get what a script fails with that tells the order.
class XFATraversalOrder {
public:
    explicit XFATraversalOrder(XFALayout& layout)
        : layout_(layout)
    {
    }

    const XFALayoutNodeList& getNodes();
    std::optional<std::size_t> find(const XFANode& node);
    // What scripts told of it may be otherwise now.
    void forgetScripts() { layout_.hasLayoutChanged |= isScripted_; }

    // Remembers where the node stands that has the focus. When it goes, or hides, the way goes on
    // from there. Never throws.
    void keepPlace(const XFANode& node);
    // Not by a merge, which makes all fields again and the root with them.
    bool isKeptNodeRemoved(const XFANode& presentRoot) const;
    bool hasLostNode() { return kept_ && !find(kept_); }
    // How many stand before the place behind that node; nothing when it is unknown.
    std::optional<std::size_t> findKeptPlace();

private:
    void noteWhatGoes();

    XFALayout& layout_;
    XFALayoutNodeList nodes_;
    std::unordered_map<const XFANodeImpl*, std::size_t> places_;
    bool isScripted_ = false;
    XFANode kept_, keptRoot_; // the root of its form
    std::vector<XFANode> wayBack_; // to the first of all, once the node has gone
};

#pragma once

#include "forms/xfa/dom/node/node.h"

#include <unordered_map>
#include <unordered_set>
#include <vector>

class XFALayout;

// Hears when a subform set becomes relevant to other output, and damages what its subforms show.
class XFALayoutSubformSetObjPeerImpl final : public xqPeerImpl {
public:
    static constexpr xqClassId classId = 31514;
    bool isKindOf(xqClassId id) const override { return id == classId || xqPeerImpl::isKindOf(id); }
    xqClassId getClassId() const override { return classId; }

    explicit XFALayoutSubformSetObjPeerImpl(const XFALayout& layout) // which outlives it
        : layout_(layout)
    {
    }
    void watch(XFANodeImpl& set);
    bool hasChanged = false;

    void peerNotify(xqPeerImpl& source, std::uint32_t event, const xqString& argument,
        xqObjImpl* object) override;

private:
    const XFALayout& layout_;
};

// Knows which objects show others in their texts, and has them tell their peers of a change when
// those have changed: each once, however they show each other.
class XFALayoutEmbeddedObjPeerImpl final : public xqPeerImpl {
public:
    void addPair(XFANodeImpl& host, XFANodeImpl& embedded); // a second time is nothing
    void clear();

    void peerNotify(xqPeerImpl& source, std::uint32_t event, const xqString& argument,
        xqObjImpl* object) override;
    void peerDetached(xqPeerImpl& source) override;

private:
    using Pairs = std::unordered_map<const xqPeerImpl*, std::unordered_set<xqPeerImpl*>>;
    Pairs hosts_; // of what they show
    Pairs embedded_;
    // For one change.
    std::unordered_set<const xqPeerImpl*> told_;
    std::vector<xqPeer> toTell_;
    bool isTelling_ = false;
};

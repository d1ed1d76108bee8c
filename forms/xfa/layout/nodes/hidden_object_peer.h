#pragma once

#include "forms/xfa/dom/node/node.h"

// Whether the node is neither "hidden" nor "inactive".
bool TakesUpXFARoom(XFANodeImpl& node);

// Hears when one of the objects that a pass has left out takes up room again.
class XFALayoutHiddenObjPeerImpl final : public xqPeerImpl {
public:
    static constexpr xqClassId classId = 31507;
    bool isKindOf(xqClassId id) const override { return id == classId || xqPeerImpl::isKindOf(id); }
    xqClassId getClassId() const override { return classId; }

    void watch(XFANodeImpl& node); // twice is once
    bool hasNodes() const { return !nodes_.empty(); }
    const std::vector<XFANode>& getNodes() const { return nodes_; }
    void clearNodes() { nodes_.clear(); }

    void peerNotify(xqPeerImpl& source, std::uint32_t event, const xqString& argument,
        xqObjImpl* object) override;

private:
    std::vector<XFANode> nodes_;
};

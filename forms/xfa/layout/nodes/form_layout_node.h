#pragma once

#include "forms/xfa/layout/nodes/layout_node.h"

// A piece of a form that nothing in the document mirrors. One of a field hears when that changes.
class XFAFormLayoutNodeImpl final : public XFALayoutNodeImpl {
public:
    XFA_CLASS_ID(31504, XFALayoutNodeImpl)

    using XFALayoutNodeImpl::XFALayoutNodeImpl;

    bool isDirty(bool deep) const override;
    void clearDirty(bool deep) override;
    void peerNotify(xqPeerImpl& source, std::uint32_t event, const xqString& argument,
        xqObjImpl* object) override;

private:
    bool needsLayout_ = false;
};

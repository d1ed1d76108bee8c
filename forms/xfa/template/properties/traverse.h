#pragma once

#include "forms/xfa/dom/protos/protoable_node.h"

// "traverse": where one move of the keyboard leads. Since version 2.8 its name is its operation.
class XFATraverseImpl final : public XFAProtoableNodeImpl {
public:
    XFA_CLASS_ID(31771, XFAProtoableNodeImpl)

    using XFAProtoableNodeImpl::XFAProtoableNodeImpl;

    xqAtom getName() override;
    void setName(xqAtom name) override;
    // The operation, in every version.
    xqAtom getTreeName() override;
    void setTreeName(xqAtom name) override { setText(name, XFATag::operation); }
    void setAttribute(const XFAAttribute& value, XFATag tag) override;
};

#pragma once

#include "forms/xfa/dom/protos/protoable_node.h"

// An element that adds nothing but its class.
template <xqClassId id> class XFAPlainNodeImpl final : public XFAProtoableNodeImpl {
public:
    XFA_CLASS_ID(id, XFAProtoableNodeImpl)

    using XFAProtoableNodeImpl::XFAProtoableNodeImpl;
};

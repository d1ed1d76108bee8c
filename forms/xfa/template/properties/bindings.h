#pragma once

#include "forms/xfa/dom/protos/protoable_node.h"

// Whether it starts at a root of the data, and not at the container's own data.
bool IsAbsoluteDataReference(const xqString& reference);
xqString StripCurrentPrefix(const xqString& reference); // "$."

// An element whose "ref" names a place in the data.
class XFABindingNodeImpl : public XFAProtoableNodeImpl {
public:
    XFA_CLASS_ID(31915, XFAProtoableNodeImpl)

    using XFAProtoableNodeImpl::XFAProtoableNodeImpl;

    // Where a relative reference starts, as far as the template alone can tell; else empty.
    xqString getDataContext();
    // The reference with that before it, as both were when this was last called.
    void updateResolvedReference();
    const xqString& getResolvedReference() const { return resolved_; }

    using XFAProtoableNodeImpl::clone;
    XFANode clone(XFANodeImpl* parent, XFADepth depth) override;

private:
    xqString resolved_ = xqString::getEmpty();
};

template <xqClassId id> class XFABindingKindImpl final : public XFABindingNodeImpl {
public:
    XFA_CLASS_ID(id, XFABindingNodeImpl)

    using XFABindingNodeImpl::XFABindingNodeImpl;
};

using XFABindImpl = XFABindingKindImpl<31749>;
using XFABindItemsImpl = XFABindingKindImpl<31917>;
using XFAConnectImpl = XFABindingKindImpl<31750>;
using XFASetPropertyImpl = XFABindingKindImpl<31916>;

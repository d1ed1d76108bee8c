#pragma once

#include "forms/xfa/template/properties/default_copies.h"
#include "forms/xfa/template/properties/plain_node.h"

// Has four edges and corners: top, right, bottom and left. One that is missing is a copy of the one
// opposite, or of the first.
class XFAOutlineImpl : public XFAProtoableNodeImpl {
public:
    using XFAProtoableNodeImpl::XFAProtoableNodeImpl;

    XFANodeImpl* readElement(
        XFATag tag, std::size_t occurrence, XFARead read, XFACheck check) override;
    XFANode createChildNode(XFATag tag, std::size_t occurrence, Attach attach) override;
    void notifyPeers(std::uint32_t event, const xqString& argument, xqObjImpl* object) override;

private:
    XFADefaultCopies copies_;
};

class XFARectangleImpl final : public XFAOutlineImpl {
public:
    XFA_CLASS_ID(29344, XFAOutlineImpl)

    using XFAOutlineImpl::XFAOutlineImpl;
};

// A border or a fill that nobody specified is hidden.
class XFABorderImpl final : public XFAOutlineImpl {
public:
    XFA_CLASS_ID(31815, XFAOutlineImpl)

    using XFAOutlineImpl::XFAOutlineImpl;

    XFAAttribute getDefaultAttribute(XFATag tag) override;
    bool isProtoRestricted(XFATag tag) override;
};

class XFAFillImpl final : public XFAProtoableNodeImpl {
public:
    XFA_CLASS_ID(31821, XFAProtoableNodeImpl)

    using XFAProtoableNodeImpl::XFAProtoableNodeImpl;

    XFAAttribute getDefaultAttribute(XFATag tag) override;
    bool isProtoRestricted(XFATag tag) override;
    XFATag getDefaultChildTag() override { return XFATag::solid; }
};

using XFALinearImpl = XFAPlainNodeImpl<31827>;
using XFAPatternImpl = XFAPlainNodeImpl<31825>;
using XFARadialImpl = XFAPlainNodeImpl<31830>;

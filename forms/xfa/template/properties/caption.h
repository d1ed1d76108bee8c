#pragma once

#include "forms/xfa/template/properties/default_copies.h"

// "caption": without a font of its own, it has that of its field or draw.
class XFACaptionImpl final : public XFAProtoableNodeImpl {
public:
    XFA_CLASS_ID(31816, XFAProtoableNodeImpl)

    using XFAProtoableNodeImpl::XFAProtoableNodeImpl;

    XFANodeImpl* readElement(
        XFATag tag, std::size_t occurrence, XFARead read, XFACheck check) override;
    void notifyPeers(std::uint32_t event, const xqString& argument, xqObjImpl* object) override;

private:
    XFADefaultCopies copies_;
};

// "keep": unless it says otherwise, fields and subforms whose content flows may be split.
class XFAKeepImpl final : public XFAProtoableNodeImpl {
public:
    XFA_CLASS_ID(31879, XFAProtoableNodeImpl)

    using XFAProtoableNodeImpl::XFAProtoableNodeImpl;

    // Also of one that has no "keep".
    static XFAKeepWith getIntact(XFANodeImpl& container);
    XFAAttribute getDefaultAttribute(XFATag tag) override;
};

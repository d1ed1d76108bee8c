#pragma once

#include "forms/xfa/template/content/content.h"

// "value": holds the content of a field, a draw or a caption. Content that is made for it is null,
// and of the kind that suits the widget.
class XFAValueImpl final : public XFAProtoableNodeImpl {
public:
    XFA_CLASS_ID(31801, XFAProtoableNodeImpl)

    using XFAProtoableNodeImpl::XFAProtoableNodeImpl;

    // New content of that kind, which keeps the old one's limit of length.
    XFANode replaceContent(XFATag tag);

    XFATag getDefaultChildTag() override;
    XFANode createChildNode(XFATag tag, std::size_t occurrence, Attach attach) override;
};

// What the node's "value" holds, a shape too: null when there is none, and only to be read.
XFANodeImpl* PeekXFAValueContent(XFANodeImpl& owner);
// The node's own, made where need be.
XFANodeImpl& GetXFAValueContent(XFANodeImpl& owner);
// What its "ui" holds; null when there is none.
XFANodeImpl* PeekXFAWidget(XFANodeImpl& owner);

#pragma once

#include "forms/xfa/template/properties/plain_node.h"

// The widget that suits a value of that kind; defaultUi where none does.
XFATag GetXFAWidgetFor(XFATag content);

// "ui": without a widget, it has the one that suits the value.
class XFAUIImpl final : public XFAProtoableNodeImpl {
public:
    XFA_CLASS_ID(31841, XFAProtoableNodeImpl)

    using XFAProtoableNodeImpl::XFAProtoableNodeImpl;

    XFANodeImpl* getUIChild() { return getOneOfChild(); }
    XFATag getDefaultChildTag() override;
};

// "textEdit": a field's has one line, and one whose value is an exData takes rich text.
class XFATextEditImpl final : public XFAProtoableNodeImpl {
public:
    XFA_CLASS_ID(31840, XFAProtoableNodeImpl)

    using XFAProtoableNodeImpl::XFAProtoableNodeImpl;

    XFAAttribute createAttributeValue(XFATag tag, const xqString& text) override;
    XFAAttribute getDefaultAttribute(XFATag tag) override;
};

class XFAButtonImpl final : public XFAProtoableNodeImpl {
public:
    XFA_CLASS_ID(31835, XFAProtoableNodeImpl)

    using XFAProtoableNodeImpl::XFAProtoableNodeImpl;

    XFAAttribute getDefaultAttribute(XFATag tag) override;
};

using XFADateTimeEditImpl = XFAPlainNodeImpl<31806>;

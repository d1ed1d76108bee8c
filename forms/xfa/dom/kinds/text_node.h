#pragma once

#include "forms/xfa/dom/protos/protoable_node.h"

// Content that is kept as XML alone. It is inherited as a copy, and compared, saved and restored as
// a whole.
class XFAOpaqueNodeImpl : public XFAProtoableNodeImpl {
public:
    using XFAProtoableNodeImpl::XFAProtoableNodeImpl;

    XFANodeImpl* instantiate(XFANodeImpl& parent, XFAProtoMode mode) override;
    bool compareWith(XFANodeImpl& other, XFANodeImpl* container, CompareListener* listener,
        std::uint32_t flags) override;
    void collectDeltas(XFANodeImpl& saved, XFAListImpl* deltas) override;

protected:
    virtual xqString getComparedText();
    virtual bool isSameText(const xqString& own, const xqString& other);
    void replaceContentByText(const xqString& text);
};

// "#text": the characters inside an element.
class XFATextNodeImpl final : public XFAOpaqueNodeImpl {
public:
    XFA_CLASS_ID(29289, XFAOpaqueNodeImpl)

    using XFAOpaqueNodeImpl::XFAOpaqueNodeImpl;

    struct Setting {
        bool notifies = true;
        bool keepsDefault = false;
    };
    xqString getValue() const;
    void setValue(const xqString& text, Setting how);
    void setValue(const xqString& text) { setValue(text, {}); }

    void collectDeltas(XFANodeImpl& saved, XFAListImpl* deltas) override;
    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }

private:
    xqString getComparedText() override { return getValue(); }
    bool isSameText(const xqString& own, const xqString& other) override;
};

using XFATextNode = xqRef<XFATextNodeImpl>;

// The values of the XML node and of all below it, in order; empty for null.
xqString CollectXMLValues(const xqNodeImpl* xml);
// Without the zeros that end its fraction: "1.50e10" is "1.5e10", and "2.00" is "2".
xqString NormalizeDecimalText(const xqString& text);

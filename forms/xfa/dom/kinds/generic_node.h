#pragma once

#include "forms/xfa/dom/protos/protoable_node.h"

// An element of which its grammar says all. It answers to the class id of its row, which no class
// has: never cast by that.
class XFAGenericNodeImpl : public XFAProtoableNodeImpl {
public:
    explicit XFAGenericNodeImpl(const XFANodeInit& init);
    bool isKindOf(xqClassId id) const override
    {
        return id == classId_ || XFAProtoableNodeImpl::isKindOf(id);
    }
    xqClassId getClassId() const override { return classId_; }

    XFAAttribute getDefaultAttribute(XFATag tag) override;
    bool isProtoRestricted(XFATag tag) override;
    void prefixReferences(const xqString& prefix, std::vector<xqAtom>* ids) override;

private:
    xqClassId classId_;
};

// One whose content is a text.
class XFAGenericTextImpl : public XFAGenericNodeImpl {
public:
    using XFAGenericNodeImpl::XFAGenericNodeImpl;

    xqString getValue();
    void setValue(const xqString& text);

    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }
};

// The text inside any element, its own or an inherited one; empty when there is none.
xqString GetXFANodeText(XFANodeImpl& node);
void SetXFANodeText(XFANodeImpl& node, const xqString& text);

#pragma once

#include "forms/xfa/dom/node/node.h"

// "dSigData": an XML signature, or an element inside one.
class XFADSigDataImpl final : public XFANodeImpl {
public:
    XFA_CLASS_ID(29326, XFANodeImpl)

    // Whatever tag `init` has.
    explicit XFADSigDataImpl(const XFANodeInit& init);

    XFAAttribute getAttributeValue(const xqString& name); // null when the element has none
    xqString getContent() const; // all the text inside

    xqAtom getName() override;
    XFAPropertyType getPropertyType(XFATag tag) override;
    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }
};

// With the nodes of all elements inside. None for another element outside a signature.
XFANodeImpl* CreateXFADSigData(const XFANodeInit& init);
// Whether it is a whole signature.
bool IsXFADSigData(const XFANodeImpl* node);

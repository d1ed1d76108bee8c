#pragma once

#include "forms/xfa/dom/node/node.h"

// What the parent tells its peers, with the node that has gone.
namespace XFANotification {
enum : std::uint32_t { childEncrypted = 20, childDecrypted = 21 };
}

// "EncryptedData": what stands in the place of an encrypted node, or an element inside that. It has
// the name of what it hides, so that bindings and expressions still find it.
class XFAEncryptedDataImpl final : public XFANodeImpl {
public:
    XFA_CLASS_ID(29362, XFANodeImpl)

    // Whatever tag `init` has.
    explicit XFAEncryptedDataImpl(const XFANodeInit& init);
    // With the nodes of all elements inside. None for another element outside an EncryptedData.
    static XFANodeImpl* create(const XFANodeInit& init);
    // Whether it is a whole one.
    static bool isEncryptedDataNode(const XFANodeImpl* node);

    XFAAttribute getAttributeString(const xqString& name); // null when the element has none

    xqAtom getName() override;
    XFAPropertyType getPropertyType(XFATag tag) override;
    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }
};

using XFAEncryptedData = xqRef<XFAEncryptedDataImpl>;

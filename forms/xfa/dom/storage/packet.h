#pragma once

#include "forms/xfa/dom/node/node.h"

// A packet that has no model: it stays plain XML, and is named after its element.
class XFAPacketImpl final : public XFANodeImpl {
public:
    XFA_CLASS_ID(29349, XFANodeImpl)

    // Whatever tag `init` has.
    explicit XFAPacketImpl(const XFANodeInit& init);

    xqString getContent() const; // its first child, if that is a text
    void setContent(const xqString& text);
    // The attribute of any name; empty for one that it lacks.
    xqString getAttributeText(const xqString& name);
    void setAttributeText(const xqString& value, const xqString& name);
    void removeAttribute(const xqString& name);

    xqAtom getName() override;
    bool compareWith(XFANodeImpl& other, XFANodeImpl* container, CompareListener* listener,
        std::uint32_t flags) override;
    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }
};

using XFAPacket = xqRef<XFAPacketImpl>;

// "xdp" or "xfa": the element whose children are the packets.
bool IsXFARootElement(const xqNodeImpl& xml);
// The root element of a new document, which becomes the model's.
xqElement NewXFARootElement(XFAModelImpl& model);
// The model's new child, for an element that no factory knows: a signature, encrypted data or a
// packet. An element of another document is copied.
XFANodeImpl& CreatePacketNode(XFAModelImpl& model, xqElementImpl& element);

// "template datasets", "*", or behind "-" those to leave out. Strictly, a packet must be named.
bool IsPacketSelected(xqAtom name, const xqString& list, bool isStrict);

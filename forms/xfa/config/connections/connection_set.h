#pragma once

#include "forms/xfa/config/connections/connection_proxy.h"
#include "forms/xfa/config/packets/packet_model.h"
#include "forms/xfa/dom/protos/protoable_node.h"

// `$connectionSet`: the web services, schemas and sample data that a form was made for.
class XFAConnectionSetModelImpl final : public XFAPacketModelImpl {
public:
    XFA_CLASS_ID(21760, XFAPacketModelImpl)
    static const XFAPacketKind kind;

    explicit XFAConnectionSetModelImpl(const XFANodeInit& init)
        : XFAPacketModelImpl(init, kind)
    {
    }

    void bindProxy(const XFAConnectionSetProxy& proxy); // a copy of it

    XFANodeImpl* findConnection(const xqString& name, XFATag tag); // the first, or null
    // A web service's, through the first proxy for those. False without either; what the proxy
    // raises is passed on.
    bool executeByName(const xqString& name, bool remerges);
    bool executeConnection(
        XFANodeImpl& connection, bool remerges, xqExFull* refusal = nullptr); // the proxy's

    // A policy has no nodes, and stays in the XML.
    XFANodeImpl* loadElement(
        XFANodeImpl& parent, xqNodeImpl& xml, const XFACreatorInfo& creator) override;
    bool checkVersionCompliance(ReferenceMapper& target) override;

private:
    std::vector<std::unique_ptr<XFAConnectionSetProxy>> proxies_;
};

using XFAConnectionSetModel = xqRef<XFAConnectionSetModelImpl>;

class XFAWSDLConnectionImpl final : public XFAProtoableNodeImpl {
public:
    XFA_CLASS_ID(21764, XFAProtoableNodeImpl)

    using XFAProtoableNodeImpl::XFAProtoableNodeImpl;

    bool execute(bool remerges); // false outside a connection set

    // Who listens to the events of this one hears those of the copy too.
    using XFANodeImpl::clone;
    XFANode clone(XFANodeImpl* parent, XFADepth depth) override;
    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }
};

class XFAXMLConnectionImpl final : public XFAProtoableNodeImpl {
public:
    XFA_CLASS_ID(21763, XFAProtoableNodeImpl)

    using XFAProtoableNodeImpl::XFAProtoableNodeImpl;
};

class XFAXSDConnectionImpl final : public XFAProtoableNodeImpl {
public:
    XFA_CLASS_ID(21762, XFAProtoableNodeImpl)

    using XFAProtoableNodeImpl::XFAProtoableNodeImpl;

    // Whether the schema lets a person fill the form in.
    bool isInteractive();
};

using XFAXSDConnection = xqRef<XFAXSDConnectionImpl>;

class XFAConnectionSetModelFactoryImpl final
    : public XFAPacketFactoryImpl<XFAConnectionSetModelImpl> {
public:
    XFA_CLASS_ID(21761, XFAModelFactoryImpl)

    void addProxy(const XFAConnectionSetProxy& proxy); // for the models that it makes from now on
    XFAModel createModel(XFAAppModelImpl& appModel, xqElementImpl& packet) override;

private:
    std::vector<std::unique_ptr<XFAConnectionSetProxy>> proxies_;
};

const XFASchema& GetXFAConnectionSetSchema();
xqRef<XFAConnectionSetModelFactoryImpl> NewXFAConnectionSetModelFactory();
// Null when the document has none, and none is to be made. One that is made has no proxy.
XFAConnectionSetModelImpl* GetXFAConnectionSetModel(
    XFAAppModelImpl& appModel, XFACreate create = XFACreate::no);

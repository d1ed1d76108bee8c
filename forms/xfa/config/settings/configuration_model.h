#pragma once

#include "forms/xfa/config/packets/packet_model.h"
#include "forms/xfa/config/settings/configuration_nodes.h"

// `$config`: how a form wants to be shown and processed. Settings are read with FindXFASetting, or
// with getElement from here on, which gives the defaults too.
//
// What is wrong in a packet is logged and left out, or put right. A further packet is merged into
// the first, but for what "lock" has made read-only there.
class XFAConfigurationModelImpl final : public XFAPacketModelImpl {
public:
    XFA_CLASS_ID(32000, XFAPacketModelImpl)
    static const XFAPacketKind kind;

    explicit XFAConfigurationModelImpl(const XFANodeInit& init)
        : XFAPacketModelImpl(init, kind)
    {
    }

    bool doFixups = true; // an `agent` named "pellumo" is loaded as `pellumo`

    void loadPacket(xqElementImpl& packet, const XFACreatorInfo& creator) override;
    void loadNode(XFANodeImpl& parent, xqNodeImpl& xml, const XFACreatorInfo& creator) override;
    void mergePacket(xqElementImpl& packet, const XFACreatorInfo& creator) override;
    void postLoad() override;

    using XFAModelImpl::createNode;
    XFANode createNode(XFATag tag, XFANodeImpl* parent, xqAtom name, xqAtom namespaceURI,
        bool checksVersion) override;
    bool canCreateChildByName(bool, xqAtom) override { return true; }
    XFATreeImpl* createChildByName(bool isLeaf, xqAtom name) override;

    bool isVersionSupported(XFAVersion version, XFAVersion available) override;
    XFASourceBelow getSourceBelow() override { return XFASourceBelow::update; }
    bool checkVersionCompliance(ReferenceMapper& target) override; // maps the stylesheets' names

private:
    XFANode makeNodeFor(XFANodeImpl& parent, xqNodeImpl& xml);
    void repairValue(XFAConfigurationValueImpl& value, xqNodeImpl& text);
    void checkAttributes(XFANodeImpl& node, xqElementImpl& element);

    xqRef<XFAConfigurationModelImpl> pending_; // of a further packet, until it is merged
};

using XFAConfigurationModel = xqRef<XFAConfigurationModelImpl>;

class XFAConfigurationModelFactoryImpl final
    : public XFAPacketFactoryImpl<XFAConfigurationModelImpl> {
public:
    XFA_CLASS_ID(32003, XFAModelFactoryImpl)

    XFAModel createModel(XFAAppModelImpl& appModel, xqElementImpl& packet) override;
    // "doFixups" or "config_doFixups", which is on for "1" alone. XFAError::invalidOptionPrefix for
    // another prefix.
    void setOptions(const xqString& name, const xqString& value, bool isFixed) override;

private:
    bool doFixups_ = true;
};

xqRef<XFAConfigurationModelFactoryImpl> NewXFAConfigurationModelFactory();
// Null when the document has none, and none is to be made.
XFAConfigurationModelImpl* GetXFAConfigurationModel(
    XFAAppModelImpl& appModel, XFACreate create = XFACreate::no);

#pragma once

#include "forms/engine/locale/locale_data.h"
#include "forms/xfa/config/packets/packet_model.h"

// `$localeSet`: the locales that a form brings with it, as they were when the packet was loaded.
// Every node of its document finds them through resolveLocale, and no other does.
class XFALocaleSetModelImpl final : public XFAPacketModelImpl {
public:
    XFA_CLASS_ID(30976, XFAPacketModelImpl)
    static const XFAPacketKind kind;

    explicit XFALocaleSetModelImpl(const XFANodeInit& init)
        : XFAPacketModelImpl(init, kind)
    {
    }

    // Logs XFAError::cannotCreateLocale for a locale without a name, and sameSeparators for one
    // whose numbers couldn't be read.
    void loadPacket(xqElementImpl& packet, const XFACreatorInfo& creator) override;
    xqRef<const xqLocaleSet> getOwnLocales() override { return locales_; }
    bool isVersionSupported(XFAVersion version, XFAVersion available) override;

private:
    void registerLocales();

    xqRef<xqLocaleSet> locales_ = makeRef<xqLocaleSet>();
};

using XFALocaleSetModel = xqRef<XFALocaleSetModelImpl>;

class XFALocaleSetModelFactoryImpl final : public XFAPacketFactoryImpl<XFALocaleSetModelImpl> {
public:
    XFA_CLASS_ID(30977, XFAModelFactoryImpl)
};

const XFASchema& GetXFALocaleSetSchema();
xqRef<XFALocaleSetModelFactoryImpl> NewXFALocaleSetModelFactory();
// Null when the document has none, and none is to be made.
XFALocaleSetModelImpl* GetXFALocaleSetModel(
    XFAAppModelImpl& appModel, XFACreate create = XFACreate::no);

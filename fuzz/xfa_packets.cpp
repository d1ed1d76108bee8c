// Loads the configuration, the three sets and the device description of an XDP file, reads all
// their values, and saves them. resources/test-packages/small_packets.xdp is a seed.
//
// Needs: forms/engine/base forms/engine/base/io forms/engine/locale forms/engine/xml
// Needs: forms/engine/xml/io forms/engine/xml/query forms/host/files/file.cpp
// Needs: forms/host/files/path.cpp forms/xfa/security/base forms/xfa/security/dsig
// Needs: forms/xfa/security/xml forms/xfa/security/xenc forms/xfa/dom/compare forms/xfa/dom/events
// Needs: forms/xfa/dom/kinds forms/xfa/dom/model forms/xfa/dom/names forms/xfa/dom/node
// Needs: forms/xfa/dom/protos forms/xfa/dom/schema forms/xfa/dom/script forms/xfa/dom/som
// Needs: forms/xfa/dom/storage forms/xfa/dom/tree forms/xfa/dom/values system
// Needs: forms/xfa/config/connections forms/xfa/config/device forms/xfa/config/locales
// Needs: forms/xfa/config/packets forms/xfa/config/settings forms/xfa/config/sources
// Needs: forms/xfa/template/barcodes forms/xfa/template/content forms/package/utf8_text.cpp

#include "forms/xfa/config/connections/effective_policy.h"
#include "forms/xfa/config/device/device_barcodes.h"
#include "forms/xfa/config/sources/source.h"
#include "forms/xfa/config/testing.h"
#include "fuzz/engine.h"

namespace {

void askQuestions(XFANodeImpl& node)
{
    errorOf([&] {
        if (auto* policy = castObject<XFAEffectivePolicyImpl>(&node))
            policy->getTransportSecurity(), policy->getSupportingTokens();
        else if (auto* schema = castObject<XFAXSDConnectionImpl>(&node))
            schema->isInteractive();
        else if (auto* source = castObject<XFASourceImpl>(&node))
            source->getColumnBindings();
        else if (auto* style = castObject<XDCLineStyleImpl>(&node))
            style->getPattern();
        else if (auto* device = castObject<XDCModelImpl>(&node)) {
            device->encodeOutputText("é");
            const XDCBarcodeResolver resolver = NewXDCBarcodeResolver(*device);
            resolver->getModuleWidth("code128", XFABarcodeResolver::Bound::upper);
            resolver->findDefinition("code128").isDataValid("12");
        }
    });
    for (const XFANode& child : node.children().snapshot())
        askQuestions(*child);
}

}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size)
{
    return feedEngine(bytes, size, [](std::string_view text) {
        const XFATesting::Packets document;
        document.load(text);
        if (!document.xfa->getXMLNode())
            return;
        for (XFAModelImpl* model : document.xfa->getChildModels()) {
            XFATesting::readAllValues(*model);
            askQuestions(*model);
        }
        document.load(document.save()); // a configuration is merged into itself
    });
}

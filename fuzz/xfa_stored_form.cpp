// Loads a form as a document stores it, with the settings of its configuration, and writes its
// packets. The files in resources/test-packages/ are seeds.
//
// Needs: forms/engine/base forms/engine/base/io forms/engine/locale forms/engine/xml
// Needs: forms/engine/xml/io forms/engine/xml/query forms/host/files/file.cpp
// Needs: forms/host/files/path.cpp forms/security/base forms/security/dsig forms/security/xml
// Needs: forms/security/xenc forms/xfa/dom/compare forms/xfa/dom/events forms/xfa/dom/kinds
// Needs: forms/xfa/dom/model forms/xfa/dom/names forms/xfa/dom/node forms/xfa/dom/protos
// Needs: forms/xfa/dom/schema forms/xfa/dom/script forms/xfa/dom/som forms/xfa/dom/storage
// Needs: forms/xfa/dom/tree forms/xfa/dom/values system
// Needs: forms/xfa/data/description forms/xfa/data/model forms/xfa/data/nodes
// Needs: forms/xfa/data/records forms/xfa/data/transform
// Needs: forms/xfa/config/device forms/xfa/config/locales forms/xfa/config/packets
// Needs: forms/xfa/config/settings forms/xfa/template/barcodes forms/xfa/template/containers
// Needs: forms/xfa/template/content forms/xfa/template/fields forms/xfa/template/grammar
// Needs: forms/xfa/template/model forms/xfa/template/properties forms/xfa/template/svg
// Needs: forms/xfa/client/packets/config_packet.cpp forms/xfa/client/packets/cos_document.cpp
// Needs: forms/package/utf8_text.cpp

#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/xml/io/xml_loader.h"
#include "forms/xfa/client/above/scripts.h"
#include "forms/xfa/client/packets/cos_document.h"
#include "fuzz/engine.h"

// No script runs here.
void ReleaseXFAScripting(XFAAppModelImpl&, bool) { }

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size)
{
    return feedEngine(bytes, size, [](std::string_view text) {
        xqFixedMemoryStreamFile stream{text};
        piCosDocument form{nullptr};
        form.storedXDP = LoadXML(stream, {.refusesReferences = true});
        if (form.loadPackets())
            form.getSubmitURL(text.size() % 2 == 0);
    });
}

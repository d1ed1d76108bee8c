// Loads a form as a document stores it, with the settings of its configuration, and writes its
// packets. The files in resources/test-packages/ are seeds.
//
// Needs: forms/engine/base forms/engine/base/io forms/engine/locale forms/engine/xml
// Needs: forms/engine/xml/io forms/engine/xml/query forms/host/files/file.cpp
// Needs: forms/host/files/path.cpp forms/xfa/security/base forms/xfa/security/dsig
// Needs: forms/xfa/security/xml forms/xfa/security/xenc forms/xfa/dom/compare forms/xfa/dom/events
// Needs: forms/xfa/dom/kinds forms/xfa/dom/model forms/xfa/dom/names forms/xfa/dom/node
// Needs: forms/xfa/dom/protos forms/xfa/dom/schema forms/xfa/dom/script forms/xfa/dom/som
// Needs: forms/xfa/dom/storage forms/xfa/dom/tree forms/xfa/dom/values system
// Needs: forms/xfa/data/description forms/xfa/data/model forms/xfa/data/nodes
// Needs: forms/xfa/data/records forms/xfa/data/transform forms/xfa/config/device
// Needs: forms/xfa/config/locales forms/xfa/config/packets forms/xfa/config/settings
// Needs: forms/xfa/template/barcodes forms/xfa/template/containers forms/xfa/template/content
// Needs: forms/xfa/template/fields forms/xfa/template/grammar forms/xfa/template/model
// Needs: forms/xfa/template/properties forms/xfa/template/svg
// Needs: forms/document/xfa_form/packets/config_packet.cpp
// Needs: forms/document/xfa_form/packets/cos_document.cpp forms/package/utf8_text.cpp

#include "forms/document/xfa_form/above/scripts.h"
#include "forms/document/xfa_form/packets/cos_document.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/xml/io/xml_loader.h"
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

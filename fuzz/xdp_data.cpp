// The packets of an XDP, or other XML data, become XFDF, which must be well-formed.
//
// Needs: forms/engine/base forms/engine/base/io forms/engine/locale forms/engine/xml
// Needs: forms/engine/xml/io forms/engine/xml/query forms/host/files/file.cpp
// Needs: forms/host/files/path.cpp forms/xfa/security/base forms/xfa/security/dsig
// Needs: forms/xfa/security/xml forms/xfa/security/xenc forms/xfa/dom/compare forms/xfa/dom/events
// Needs: forms/xfa/dom/kinds forms/xfa/dom/model forms/xfa/dom/names forms/xfa/dom/node
// Needs: forms/xfa/dom/protos forms/xfa/dom/schema forms/xfa/dom/script forms/xfa/dom/som
// Needs: forms/xfa/dom/storage forms/xfa/dom/tree forms/xfa/dom/values system
// Needs: forms/xfa/data/description forms/xfa/data/model forms/xfa/data/nodes
// Needs: forms/xfa/data/records forms/xfa/data/transform forms/document/xfa_form/fdf/xdp_data.cpp
// Needs: forms/package/utf8_text.cpp

#include "forms/document/xfa_form/fdf/xdp_data.h"

#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/xml/io/xml_loader.h"
#include "forms/engine/xml/io/xml_writer.h"
#include "fuzz/engine.h"

#include <cstdlib>

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size)
{
    return feedEngine(bytes, size, [](std::string_view text) {
        xqFixedMemoryStreamFile input{text};
        const xqDocument data = LoadXML(input, {.refusesReferences = true});
        const xqDocument xfdf = ConvertXDPToXFDF(*data, text.size() % 4 == 0);
        if (!xfdf)
            return;
        xqMemoryStreamFile output;
        SaveXML(*xfdf, output);
        output.seek(0);
        try {
            LoadXML(output, {.refusesReferences = true});
        } catch (const xqException&) {
            std::abort();
        }
    });
}

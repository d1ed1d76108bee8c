// The packets of an XDP, or other XML data, become XFDF, which must be well-formed.
//
// Needs: forms/engine/base forms/engine/base/io forms/engine/locale forms/engine/xml
// Needs: forms/engine/xml/io forms/engine/xml/query forms/host/files/file.cpp
// Needs: forms/host/files/path.cpp forms/security/base forms/security/dsig forms/security/xml
// Needs: forms/security/xenc forms/xfa/dom/compare forms/xfa/dom/events forms/xfa/dom/kinds
// Needs: forms/xfa/dom/model forms/xfa/dom/names forms/xfa/dom/node forms/xfa/dom/protos
// Needs: forms/xfa/dom/schema forms/xfa/dom/script forms/xfa/dom/som forms/xfa/dom/storage
// Needs: forms/xfa/dom/tree forms/xfa/dom/values system
// Needs: forms/xfa/data/description forms/xfa/data/model forms/xfa/data/nodes
// Needs: forms/xfa/data/records forms/xfa/data/transform forms/xfa/client/fdf/xdp_data.cpp
// Needs: forms/package/utf8_text.cpp

#include "forms/xfa/client/fdf/xdp_data.h"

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

// XFDF becomes PDF objects, and those become XFDF again, which must be well-formed.
//
// Needs: forms/engine/base forms/engine/base/io forms/engine/locale forms/engine/xml
// Needs: forms/engine/xml/io forms/engine/xml/query/document_order.cpp forms/host/files/file.cpp
// Needs: forms/host/files/path.cpp forms/xfa/security/base/elements.cpp
// Needs: forms/document/datafiles/xfdf forms/document/datafiles/xfdf/export
// Needs: forms/document/datafiles/xfdf/import system pellumo/core/atoms.cpp pellumo/core/errors.cpp
// Needs: pellumo/cos pellumo/cos/xml pellumo/support/numbers.cpp pellumo/text/encodings.cpp
// Needs: pellumo/text/single_byte_encodings.cpp forms/package/utf8_text.cpp

#include "forms/document/datafiles/xfdf/xfdf.h"

#include "forms/document/datafiles/xfdf/nodes.h"
#include "fuzz/engine.h"
#include "pellumo/core/errors.h"
#include "pellumo/cos/objects.h"
#include "pellumo/cos/xml/cos_xml.h"

#include <cstdlib>

using namespace pellumo;

namespace {

// Empty when the host refuses it.
std::string throughObjects(std::string_view xml)
{
    std::string written;
    const CosDoc document = cos::newDocument();
    catchError([&] {
        cos::parseXML([&] { return std::exchange(xml, {}); }, document);
        written = cos::writeXML(cos::getDocRoot(document));
    });
    cos::closeDocument(document);
    return written;
}

xqElement readOwn(xqDocumentImpl& document, std::string_view xml)
{
    try {
        return ParseXFDFElement(document, xml);
    } catch (const xqException&) {
        std::abort();
    }
}

}

// Atoms are never given back: with -fork=1 a new process takes over before they run out.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size)
{
    return feedEngine(bytes, size, [](std::string_view text) {
        const xqDocument document = xqDocumentImpl::create(), objects = xqDocumentImpl::create();
        const xqElement root = ParseXFDFElement(*document, text);
        // Appearances are Base64, which no mutation gets through.
        if (root->getLocalName() != "PDF"_xa)
            ConvertXFDFToFDF(*root, *objects, false);
        const std::string written = throughObjects(
            objects->hasChildNodes() ? SerializeXFDFNode(objects.get()).view() : text);
        if (written.empty())
            return;
        const xqDocument xfdf = xqDocumentImpl::create();
        const xqElement holder = &AppendElement(*xfdf, ""_xa, "holder"_xa);
        ConvertFDFToXFDF(*readOwn(*document, written), *holder);
        readOwn(*document, SerializeXFDFNode(holder.get()));
    });
}

/*
 * Converts between FDF and the engine's XML, with the host's reader and writer of Cos XML as the
 * bridge. Towards XML, the FDF is written into a string, which the engine loads. Towards FDF, data
 * that isn't XFDF becomes XFDF first, then the XML form of PDF objects, which parseCosXML reads
 * into a new document. File names are adjusted at both ends, since host and PDF encode them
 * differently.
 */
#include "forms/document/xfa_form/fdf/fdf_xml.h"

#include "forms/document/datafiles/fdf_files.h"
#include "forms/document/datafiles/xfdf/nodes.h"
#include "forms/document/datafiles/xfdf/xfdf.h"
#include "forms/document/xfa_form/fdf/xdp_data.h"
#include "forms/engine/base/at_end.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/xml/io/xml_loader.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/error_reports.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/pelu_support.h"

// The XML between host and engine stays in memory: it holds all that the person has entered.

namespace {

// The FDF's dictionary when its "F" is a string; else null.
CosObj findFileNameHolder(CosDoc fdf)
{
    const CosObj root = Cos.getDocRoot(fdf);
    const CosObj dict = IsDict(root) ? Cos.getDictEntry(root, "FDF"_atom) : root;
    return IsDict(dict) && GetDictValueOfType(dict, "F"_atom, CosKind::string) ? dict : nullptr;
}

// The dictionary has to come from findFileNameHolder, so that "F" is a string. The view points at
// bytes of that object and must be copied before the entry is replaced.
std::string_view fileNameIn(CosObj dict)
{
    std::int32_t length = 0;
    const char* bytes = Cos.getStringBytes(Cos.getDictEntry(dict, "F"_atom), &length);
    return {bytes, static_cast<std::size_t>(length)};
}

// Files are named in the platform's encoding, which the host's writer would take for PDF's own.
void makeFileNameUnicode(CosDoc fdf)
{
    const CosObj dict = findFileNameHolder(fdf);
    // These two bytes are the mark of big-endian UTF-16, so such a name is Unicode already.
    if (!dict || fileNameIn(dict).starts_with("\xFE\xFF"))
        return;
    FormString name{std::string{fileNameIn(dict)}.c_str(), FormString::hostEncoding};
    if (name.isBlank())
        return;
    name.convertTo(FormString::utf16);
    // A name that still passes for PDF's own encoding keeps its entry unchanged.
    if (name.guessKind() != FormString::pdfDocEncoding)
        Cos.putDictEntry(dict, "F"_atom, NewStringObject(fdf, name.bytes()));
}

void giveFileNameBothForms(CosDoc fdf)
{
    const CosObj dict = findFileNameHolder(fdf);
    if (!dict)
        return;
    // A copy, because "F" is replaced before "UF" is written from the same bytes.
    const std::string original{fileNameIn(dict)};
    FormString name{original, FormString::detect};
    if (name.isBlank())
        return;
    name.convertTo(FormString::hostEncoding);
    Cos.putDictEntry(dict, "F"_atom, NewStringObject(fdf, name.bytes()));
    Cos.putDictEntry(dict, "UF"_atom, NewStringObject(fdf, original));
}

// Takes what the host's stream writes. The last argument is the string given to
// newWriteProcsStream, and returning the full count says that nothing was left over.
std::uint32_t appendBytes(const void* bytes, std::uint32_t count, void* text)
{
    static_cast<std::string*>(text)->append(static_cast<const char*>(bytes), count);
    return count;
}

std::string writeCosXML(CosDoc fdf)
{
    std::string text;
    const ByteStream stream = PeluSupport.newWriteProcsStream(hostCallback<appendBytes>(), &text);
    const AtEnd closeStream{[&] { PeluSupport.closeStream(stream); }};
    const CosXMLWriter writer = CoreTool.newCosXMLWriter();
    const AtEnd endWriter{[&] { CoreTool.endCosXMLWriter(writer); }};
    CoreTool.setCosXMLWriterStream(writer, stream);
    CoreTool.writeCosXML(writer, Cos.getDocRoot(fdf));
    return text;
}

OwnedFDF parseCosXML(const xqString& text)
{
    const ByteStream stream
        = PeluSupport.openMemoryReadStream(text.c_str(), static_cast<std::uint32_t>(text.length()));
    // Guards run in reverse order, so the parser declared below ends before its stream closes.
    const AtEnd closeStream{[&] { PeluSupport.closeStream(stream); }};
    OwnedFDF fdf{Cos.newDocument()};
    CoreTool.initFDFDocument(fdf.get(), 1, 2);
    const CosXMLParser parser = CoreTool.newCosXMLParser();
    const AtEnd endParser{[&] { CoreTool.endCosXMLParser(parser); }};
    CoreTool.parseCosXML(parser, stream, fdf.get());
    return fdf;
}

}

bool ConvertFDFToXML(xqDocument& document, CosDoc fdf)
{
    makeFileNameUnicode(fdf);
    const std::string text = writeCosXML(fdf);
    return ReportingEngineErrors([&] {
        xqFixedMemoryStreamFile stream{text};
        // Assigned only once loading has succeeded, so after an error the caller's document is
        // what it was.
        document = LoadXML(stream);
    });
}

CosDoc ConvertXFADataToFDF(xqElementImpl* element, bool annotsOnly)
{
    if (!element)
        return nullptr;
    xqString text;
    ReportingEngineErrors([&] {
        // Declared out here because xfdf may point into it until the objects are written.
        xqDocument converted;
        xqElementImpl* xfdf = element;
        // Another namespace means XDP or other data, which is converted first. In the XFDF
        // namespace the root itself must be "xfdf"; a lone "field" element, say, ends in the
        // error.
        if (element->getNamespaceURI() != GetXFDFNamespace()) {
            converted = ConvertXDPToXFDF(*element->getOwnerDocument(), annotsOnly);
            if (!converted)
                return;
            xfdf = converted->getDocumentElement();
        } else if (element->getLocalName() != "xfdf"_xa) {
            ThrowEngineText("The file holds only a piece of XFDF, without its \"xfdf\" element.");
        }
        const xqDocument objects = xqDocumentImpl::create();
        ConvertXFDFToFDF(*xfdf, *objects, annotsOnly);
        text = SerializeXFDFNode(objects.get());
    });
    // The text is set last, so it is empty after an error or when there was nothing to convert.
    // Parsing stands outside the block, where the host's errors pass on.
    return text.isEmpty() ? nullptr : parseCosXML(text).release();
}

CosDoc ConvertXMLFileToFDF(FileSystem fileSystem, Path path, bool annotsOnly)
{
    OwnedFDF fdf;
    ReportingEngineErrors([&] {
        const xqFileId file = xqFileId::fromHostPath(fileSystem, path);
        if (!file.fileExists())
            return;
        // A server's answer lies in a local file, too. The PDF that a package holds stays there.
        XMLProgressiveLoader loader{
            std::make_shared<xqStreamFile>(file, xqStreamOpenMode{}), {.refusesReferences = true}};
        // The document is complete only after the last element, so its root isn't touched before.
        while (loader.nextLoadedElement()) { }
        fdf.reset(ConvertXFADataToFDF(loader.getDocument()->getDocumentElement(), annotsOnly));
    });
    if (fdf)
        giveFileNameBothForms(fdf.get());
    // Ownership leaves only here, so an error while the name is changed still frees the document.
    return fdf.release();
}

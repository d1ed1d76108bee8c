/*
 * Builds XDP packets from the PDF document instead of taking stored ones: a reference to it, the
 * whole file in Base64, its metadata and its annotations. Each function makes or imports an
 * element in the model's XML document and wraps it in a packet node without inserting it into the
 * tree. The embedded file goes through temporary files, so that a large document needn't be held
 * in memory as text. Metadata and annotations are first parsed or converted in documents of their
 * own, from which just the finished root is copied.
 */
#include "forms/document/xfa_form/packets/made_packets.h"

#include "forms/document/datafiles/fdf_files.h"
#include "forms/document/datafiles/xfdf/xfdf.h"
#include "forms/document/xfa_form/fdf/fdf_xml.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/xml/child_elements.h"
#include "forms/engine/xml/io/xml_loader.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/temp_files.h"
#include "forms/util/pdf/held_page.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/xfa/dom/names/namespaces.h"
#include "forms/xfa/dom/storage/packet.h"
#include "pellumo/api/pd_metadata.h"
#include "pellumo/api/pd_model.h"

namespace {

XFANode packetOf(XFAAppModelImpl& appModel, xqNodeImpl& xml)
{
    return makeRef<XFAPacketImpl>(XFANodeInit{.model = &appModel, .xml = &xml});
}

xqElement newPDFElement(XFAAppModelImpl& appModel, xqAtom name)
{
    return appModel.getXMLDocument()->createElementNS(InternAtom(XFANamespace::xdpPDF), name);
}

// Members go from last to first: the file is closed before it is removed.
struct Base64File {
    TempFilePath path;
    xqStreamFile stream;
};

xqFileId fileIdOf(const TempFilePath& file)
{
    return xqFileId::fromHostPath(file.path().fileSystem(), file.path().handle());
}

void require(std::int32_t hostError)
{
    // Zero means success to the host; anything else leaves the calling function as an exception.
    if (hostError)
        raiseHostError(hostError);
}

std::shared_ptr<xqStreamFile> writeBase64Copy(PDDoc document)
{
    // Declared before the stream that reads it, so that the stream is closed by the time the
    // temporary copy is removed.
    TempFilePath copy;
    require(copy.saveDoc(document, {}));
    const auto encoded = std::make_shared<Base64File>();
    require(encoded->path.createEmpty({}));
    encoded->stream.open(fileIdOf(encoded->path), {.access = xqStreamOpenMode::Access::readWrite});
    xqStreamFile source(fileIdOf(copy), {});
    // The encoding happens while the source is read, so the plain bytes pass through to the other
    // file as Base64 text.
    source.pushTransformer(makeBase64StreamTransformer());
    encoded->stream.copyFrom(source);
    // The pointer leads to the stream but shares ownership of the whole Base64File. The file
    // therefore stays until the last holder of the stream lets go, and is then closed and removed.
    return {encoded, &encoded->stream};
}

// Each annotation of each page, with the window of its note behind it.
class AllAnnotations {
public:
    explicit AllAnnotations(PDDoc document)
    {
        // A page without annotations gets an empty list too, so that the index in the list remains
        // the number of the page.
        for (std::int32_t i = 0; i < PDModel.getPageCount(document); ++i) {
            const HeldPage page = HeldPage::own(PDModel.acquirePage(document, i));
            std::vector<PDAnnot>& annotations = annotations_.emplace_back();
            for (std::int32_t j = 0; j < PDModel.getPageAnnotCount(page.get()); ++j) {
                annotations.push_back(PDModel.getPageAnnot(page.get(), j));
                const CosObj dict = PDModel.getAnnotCosObj(annotations.back());
                // The annotation was added before its object could be looked at, and is taken back
                // if that is no dictionary.
                if (!IsDict(dict))
                    annotations.pop_back();
                else if (const CosObj popup = Cos.getDictEntry(dict, "Popup"_atom); IsDict(popup))
                    annotations.push_back(PDModel.annotFromCosObj(popup));
            }
        }
        // The host gets bare pointers into the lists, so they are taken only once no list grows
        // any more. They hold as long as this object does.
        for (const std::vector<PDAnnot>& annotations : annotations_)
            pages_.push_back({static_cast<std::uint32_t>(annotations.size()), annotations.data()});
    }

    const AnnotsOfPage* pages() const { return pages_.data(); }

private:
    std::vector<std::vector<PDAnnot>> annotations_;
    std::vector<AnnotsOfPage> pages_;
};

}

XFANode MakePDFReference(XFAAppModelImpl& appModel, const xqString& href)
{
    const xqElement pdf = newPDFElement(appModel, "pdf"_xa);
    pdf->setAttribute("href"_xa, InternAtom(href));
    return packetOf(appModel, *pdf);
}

XFANode MakeEmbeddedPDF(XFAAppModelImpl& appModel, PDDoc document)
{
    xqDocumentImpl& xml = *appModel.getXMLDocument();
    const std::shared_ptr<xqStreamFile> base64 = writeBase64Copy(document);
    // The position at the end gives the length of the encoded text. The text node itself is
    // created empty and refers to the bytes from 0 to that length in the file.
    base64->seek({0, xqStreamPos::Origin::end});
    const std::int64_t length = base64->tell();
    const xqCharacterData text = xml.createTextNode(xqString::getEmpty());
    text->setSourceRange(base64, 0, static_cast<std::uint64_t>(length));

    const xqElement pdf = newPDFElement(appModel, "pdf"_xa);
    const xqNode holder = pdf->appendChild(newPDFElement(appModel, "document"_xa));
    // Who reads it again needn't have it in memory either.
    holder->appendChild(xml.createProcessingInstruction("KeepOnDisk"_xa, xqString::getEmpty()));
    holder->appendChild(newPDFElement(appModel, "chunk"_xa))->appendChild(text);
    return packetOf(appModel, *pdf);
}

XFANode MakeMetadataPacket(XFAAppModelImpl& appModel, PDDoc document)
try {
    std::string xmp;
    if (PDMetadata)
        tryHost([&] { xmp = CAS::Text::own(PDMetadata.getDocXMP(document)).utf8(); });
    xqFixedMemoryStreamFile stream(xmp);
    const xqDocument metadata = LoadXML(stream, {.refusesReferences = true});
    const xqElementImpl* root = metadata->getDocumentElement();
    // Metadata that parse well but have another root, such as a bare "RDF", make no packet.
    if (!root || root->getLocalName() != "xmpmeta"_xa)
        return nullptr;
    // A deep copy is needed, because the parsed document goes away on return and the packet must
    // belong to the model's document.
    return packetOf(appModel, *appModel.getXMLDocument()->importNode(*root, true));
} catch (const xqExFull&) { // damaged metadata cost no more than their own packet
    return nullptr;
}

XFANode MakeAnnotationsPacket(XFAAppModelImpl& appModel, PDDoc document)
{
    // Has to outlive the export below, which reads the lists through the pointers it is given.
    const AllAnnotations annotations(document);
    std::uint32_t status = 0;
    const OwnedFDF fdf(
        PDModel.exportAnnotsFDF(document, 0, 0, 0, 0, 0, annotations.pages(), &status));
    xqDocument objects;
    if (!ConvertFDFToXML(objects, fdf.get()))
        return nullptr;
    // The conversion takes two steps: the FDF becomes XML that describes its objects, and from
    // that comes the XFDF.
    const xqDocument xfdf = xqDocumentImpl::create();
    ConvertFDFToXFDF(*objects->getDocumentElement(), *xfdf);
    xqElementImpl* root = xfdf->getDocumentElement();
    if (!root)
        return nullptr;
    // The XDP names its document elsewhere.
    for (const xqElement& child : GetChildElements(root))
        if (child->getLocalName() == "f"_xa || child->getLocalName() == "ids"_xa)
            root->removeChild(child.get());
    return packetOf(appModel, *appModel.getXMLDocument()->importNode(*root, true));
}

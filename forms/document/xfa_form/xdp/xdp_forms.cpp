#include "forms/document/xfa_form/xdp/xdp_forms.h"

#include "forms/document/datafiles/data_errors.h"
#include "forms/document/xfa_form/mirror/stored_values.h"
#include "forms/engine/base/at_end.h"
#include "forms/engine/base/base64.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/xml/child_elements.h"
#include "forms/engine/xml/io/xml_loader.h"
#include "forms/engine/xml/io/xml_writer.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/host/files/replacement.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/held_page.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/data/model/data_model.h"
#include "forms/xfa/dom/model/creator_info.h"
#include "forms/xfa/dom/names/namespaces.h"
#include "forms/xfa/dom/storage/packet.h"
#include "forms/xfa/dom/storage/xml_storage.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

namespace {

xqFileId fileIdOf(const CAS::Path& path)
{
    return xqFileId::fromHostPath(path.fileSystem(), path.handle());
}

// Engine errors say more than callers can use.
template <class Work> void raisingHostErrors(Work work)
{
    try {
        work();
    } catch (const xqException&) {
        RaiseFormDataError(FormDataError::badPackage);
    }
}

// Large forms stay in their file until they are written.
xqDocument loadPackage(const CAS::Path& xdp)
{
    XMLProgressiveLoader loader(std::make_shared<xqStreamFile>(fileIdOf(xdp), xqStreamOpenMode{}));
    while (loader.nextLoadedElement()) { }
    return loader.getDocument();
}

bool isOfOnlineService(xqDocumentImpl& package)
{
    constexpr std::int32_t onlineService = 200;
    XFAXMLStorage storage;
    storage.parseOptions(storage.getProcessingInstruction("xfa"_xa, package), nullptr);
    return XFACreatorInfo(storage.getGenerator(), storage.getAPIVersion()).getCreatorCode()
        == onlineService;
}

// Null when the packet has no form.
const xqCharacterDataImpl* findBase64(const xqElementImpl& packet)
{
    const xqNodeImpl* holder = &packet;
    for (const xqAtom name : {"document"_xa, "chunk"_xa}) {
        const std::vector<xqElement> children = GetChildElements(holder);
        if (children.empty() || children.front()->getLocalName() != name)
            return nullptr;
        holder = children.front().get();
    }
    const xqNodeImpl* text = holder->getFirstChild();
    return text && text->isText() ? static_cast<const xqCharacterDataImpl*>(text) : nullptr;
}

void writeDecoded(const xqCharacterDataImpl& base64, const CAS::Path& pdf)
{
    CAS::Replacement draft{pdf};
    xqStreamFile output(fileIdOf(draft.path()), {.access = xqStreamOpenMode::Access::write});
    std::string piece, decoded;
    Base64Chunk chunk{0, false};
    for (std::size_t offset = 0; offset < base64.getDataLength() && !chunk.isEnded;) {
        constexpr std::size_t step = 64 * 1024;
        const std::size_t left = piece.size();
        piece.resize(left + step);
        const std::size_t count = base64.readRange(piece.data() + left, offset, step);
        if (count == 0)
            raiseHostError(errFile);
        piece.resize(left + count);
        offset += count;
        decoded.clear();
        chunk = DecodeBase64Chunk(piece, decoded);
        output.writeBytes(decoded);
        piece.erase(0, piece.size() - chunk.unconsumed);
    }
    if (!chunk.isEnded)
        output.writeBytes(DecodeBase64(piece));
    output.close();
    draft.commit();
    PeluSupport.setFileTypeCreator(pdf.fileSystem(), pdf.handle(), "PDF ", "ULEP");
}

// As UTF-8, which is what readers of forms expect.
std::string readForm(const CAS::Path& xdp)
{
    xqStreamFile file(fileIdOf(xdp), {});
    const std::string bytes = file.readRest();
    xqFixedMemoryStreamFile stream(bytes);
    const xqDocument document = LoadXML(stream, {.refusesReferences = true});
    if (!document->getDocumentElement())
        RaiseFormDataError(FormDataError::badPackage);
    if (document->getDeclaredEncoding().isEmpty()
        || document->getDeclaredEncoding().compareNoCase("UTF-8") == 0)
        return bytes;
    xqMemoryStreamFile output;
    SaveXML(*document, output);
    return std::string(output.getData());
}

// Its names and texts, however they are written.
void describe(const xqNodeImpl& element, std::string& text)
{
    text.append("<").append(element.getLocalName().view());
    for (const xqRef<xqAttrImpl>& attribute : asElement(&element)->getAttributes())
        if (!attribute->getNodeName().view().starts_with("xmlns"))
            text.append(" ")
                .append(attribute->getLocalName().view())
                .append("=")
                .append(attribute->getNodeValue().view());
    text += '>';
    const std::vector<xqElement> children = GetChildElements(&element);
    for (const xqElement& child : children)
        describe(*child, text);
    for (const xqNodeImpl* child = children.empty() ? element.getFirstChild() : nullptr; child;
         child = child->getNextSibling())
        text.append(child->getNodeValue().view());
    text += "</>";
}

CAS::Path newTempFile()
{
    CAS::Path file;
    if (!file.makeTempFile(false))
        raiseHostError(errFileOpen);
    return file;
}

}

bool HasDataOfForm(const CAS::Path& xdp, PDDoc form)
{
    try {
        const xqDocument package = loadPackage(xdp);
        const xqElementImpl* const data = FirstChildElementNamed(
            FirstChildElementNamed(package->getDocumentElement(), "datasets"_xa), "data"_xa);
        const XFAStoredValues stored(form);
        XFADataModelImpl* const own = data ? stored.getData() : nullptr;
        if (!own || !own->getDataRoot() || !own->getDataRoot()->getXMLNode())
            return false;
        std::string ofPackage, ofForm;
        describe(*data, ofPackage);
        describe(*own->getDataRoot()->getXMLNode(), ofForm);
        return ofPackage == ofForm;
    } catch (const xqException&) {
        return false;
    }
}

FormOfXDP OpenXDPAsPDF(const CAS::Path& xdp, const CAS::Path& pdf)
{
    FormOfXDP form;
    raisingHostErrors([&] {
        const xqDocument package = loadPackage(xdp);
        if (isOfOnlineService(*package)) {
            const CAS::Path built = newTempFile();
            ImportXDPToPDF(xdp, built);
            form.builtFile = built;
            return;
        }
        const xqElementImpl* root = package->getDocumentElement();
        if (!root || !IsXFARootElement(*root))
            return;
        const std::vector<xqElement> packets
            = GetChildElements(root, {}, InternAtom(XFANamespace::xdpPDF));
        if (packets.empty())
            return;
        const xqElementImpl& packet = *packets.front();
        form.frame = NewASTextFromXQString(packet.getAttribute("target"_xa));
        form.reference = NewASTextFromXQString(packet.getAttribute("href"_xa));
        if (const auto* base64 = form.reference.isEmpty() ? findBase64(packet) : nullptr)
            writeDecoded(*base64, pdf);
    });
    return form;
}

CAS::Text FindFormNamedInXDP(const CAS::Path& xdp)
{
    CAS::Text name;
    raisingHostErrors([&] {
        const xqDocument package = loadPackage(xdp);
        const xqElementImpl* const root = package->getDocumentElement();
        if (!root || !IsXFARootElement(*root))
            return;
        for (const xqElement& packet : GetChildElements(root, {}, InternAtom(XFANamespace::xdpPDF)))
            if (name.isEmpty())
                name = NewASTextFromXQString(packet->getAttribute("href"_xa));
    });
    return name;
}

void XFAOpenXDPAsPDF(FileSystem fileSystem, Path path, HostText href, HostText target,
    FileSystem* pdfFileSystem, Path* pdf)
{
    const CAS::Path xdp(path, fileSystem);
    const bool isPlaceGiven = pdf && *pdf;
    CAS::Path place
        = isPlaceGiven ? CAS::Path(*pdf, pdfFileSystem ? *pdfFileSystem : nullptr) : newTempFile();
    const AtEnd remove([&] {
        if (!isPlaceGiven && place.isFile())
            place.removeFile();
    });
    FormOfXDP form = OpenXDPAsPDF(xdp, place);
    if (form.builtFile.hasPath()) {
        form.builtFile.removeFile();
        ImportXDPToPDF(xdp, place);
    }
    ASExtra.copyText(href, form.reference.handle());
    ASExtra.copyText(target, form.frame.handle());
    if (!isPlaceGiven && pdf && pdfFileSystem && place.isFile()) {
        *pdfFileSystem = place.fileSystem();
        *pdf = place.release();
    }
}

void ImportXDPToPDF(const CAS::Path& xdp, const CAS::Path& pdf)
{
    raisingHostErrors([&] {
        const std::string xml = readForm(xdp);
        const PDDoc document = PDModel.createDoc();
        const AtEnd close([&] { PDModel.closeDoc(document); });
        constexpr FixedRect letter{0, 792 << 16, 612 << 16, 0};
        HeldPage::own(PDModel.createPage(document, -1, letter));
        const CosDoc objects = PDModel.getCosDoc(document);
        const CosObj catalog = Cos.getDocRoot(objects);
        Cos.putDictEntry(GetOrCreateDictEntry(catalog, formDictKey, true), "XFA"_atom,
            MakeCosStringOrStream(objects, xml, 0));
        Cos.putDictEntry(catalog, "NeedsRendering"_atom, Cos.newBoolean(objects, false, true));
        PDModel.saveDoc(document, SaveParams::full, pdf.handle(), pdf.fileSystem());
    });
}

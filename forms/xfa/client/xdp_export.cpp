/*
 * Writes a form out as XML, either as an XDP made of chosen packets or as the bare data. For an
 * XDP, collectXDPPackets picks the nodes and settles their order, and writeXDPPackets saves them
 * to the caller's stream; exportDataXML opens a file of its own. Both set the encoding before
 * anything is written, and both can send their output through a stylesheet that the form carries,
 * with plain XML where it has none.
 */
#include "forms/xfa/client/xdp_export.h"

#include "forms/engine/base/char_sets.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/xml/io/xml_writer.h"
#include "forms/engine/xml/query/xslt.h"
#include "forms/security/xenc/encrypted_data_node.h"
#include "forms/xfa/client/document_context.h"
#include "forms/xfa/client/engine/error_reports.h"
#include "forms/xfa/data/model/data_model.h"
#include "forms/xfa/dom/names/namespaces.h"
#include "forms/xfa/dom/storage/xml_storage.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

namespace {

// An encoding that is unknown, or for which no converter can be made, leaves the stream as it was
// instead of failing.
void setEncoding(xqStreamFile& stream, const xqString& given)
{
    const xqString name = NormaliseXDPEncodingName(given);
    if (const auto converter
        = name.isEmpty() ? nullptr : GetCharConverterService().createConverter(name))
        stream.setCharConverter(converter.get());
}

// False when the form has no stylesheet for its data.
bool writeTransformed(XFAAppModelImpl& appModel, xqStreamFile& output,
    const std::function<void(xqStreamFile&)>& write)
{
    xqDocumentImpl* document = appModel.getXMLDocument();
    const xqElement element
        = document ? document->getElementByIdNS(""_xa, "XFADataOutputXSL"_xa) : nullptr;
    // Nothing has gone to `output` yet, so after false the caller can still write plain XML to the
    // same stream.
    if (!element)
        return false;
    xqMemoryStreamFile input, stylesheet;
    write(input);
    SaveXML(*document, stylesheet, element.get());
    // Both streams stand at their end after the writing, and the transformation has to read them
    // from the start.
    input.seek(0);
    stylesheet.seek(0);
    xqCompiledStylesheet(stylesheet).transform(input, output);
    return true;
}

// The element is created by the form's XML document but inserted nowhere, so the export leaves the
// form's tree as it was. Needs a model that has an XML document.
XFANode makePDFReference(XFAAppModelImpl& appModel, const xqString& href)
{
    const xqElement element
        = appModel.getXMLDocument()->createElementNS(InternAtom(XFANamespace::xdpPDF), "pdf"_xa);
    element->setAttribute("href"_xa, InternAtom(href));
    return makeRef<XFAPacketImpl>(XFANodeInit{.model = &appModel, .xml = element.get()});
}

}

bool IsXDPPacketSelected(const std::vector<xqString>& names, xqAtom packet, bool isExplicit)
{
    // IsPacketSelected takes one list separated by spaces, so the names \"-\" and \"pdf\" become
    // \"- pdf\". No names at all select nothing.
    xqString list;
    for (const xqString& name : names)
        list.append(list.isEmpty() ? "" : " ").append(name);
    return !names.empty() && IsPacketSelected(packet, list, isExplicit);
}

xqString NormaliseXDPEncodingName(const xqString& given)
{
    xqString name = given;
    // Only the first underscore is replaced, which is enough for the names below: \"Shift_JIS\"
    // becomes \"Shift-JIS\", and \"ksc_5601\" becomes \"ksc-5601\", which matches without regard
    // to case and gives \"Korean\".
    if (const auto underscore = name.findChar('_'))
        name.setCharAt('-', *underscore);
    for (const auto& [known, converter] : {std::pair{"utf-16", "utf-16"},
             {"Shift-JIS", "Shift-JIS"}, {"BigFive", "BigFive"}, {"Big-5", "BigFive"},
             {"GBK", "GBK"}, {"GB18030", "GB18030"}, {"UHC", "Korean"}, {"KSC-5601", "Korean"}})
        if (name.compareNoCase(known) == 0)
            return converter;
    return xqString::getEmpty();
}

xqString piDocumentContext::getDocumentPathText(const CAS::Path& reference) const
{
    CAS::Path path;
    path.fromFile(PDModel.getDocFile(document_));
    // A document that has no path, such as one not backed by a file, gives an empty text.
    if (!path.hasPath())
        return {};
    CAS::Text text;
    text.ensure();
    // The reference is passed on only when the document lies on the default file system; for
    // another one the host gets null in its place.
    const bool isLocal = path.fileSystem() == PeluSupport.getDefaultFileSystem();
    PeluSupport.getPathDisplayText(
        path.fileSystem(), path.handle(), isLocal ? reference.handle() : nullptr, text.handle());
    return xqString(text.utf8());
}

std::vector<XFANode> piDocumentContext::collectXDPPackets(const XDPExportOptions& options)
{
    const auto selects
        = [&](xqAtom name) { return IsXDPPacketSelected(options.packetNames, name, false); };
    // `last` holds the metadata and annotation packets back until the end, so that they follow the
    // PDF packet wherever they stood in the form.
    std::vector<XFANode> packets, last;
    for (XFANodeImpl* child : getAppModel()->children()) {
        const xqAtom name = child->getName();
        const bool isPacket = child->getTag() == XFATag::packet;
        if (isPacket && (name == "pdf"_xa || name == "xmpmeta"_xa || name == "xfdf"_xa)) {
            // A \"pdf\" packet in the form is passed over even when selected, because a new one is
            // made below; keeping both would write two.
            if (name != "pdf"_xa && selects(name))
                last.emplace_back(child);
        } else if (child->getTag() == XFATag::dataModel || name == "datasets"_xa) {
            // The data goes out whole when \"datasets\" is selected. With \"dataDescription\"
            // alone, just the groups of that name are taken out of it, without the data around
            // them.
            if (selects("datasets"_xa))
                packets.emplace_back(child);
            else if (selects("dataDescription"_xa))
                for (XFANodeImpl* group : child->children())
                    if (group->getName() == "dataDescription"_xa)
                        packets.emplace_back(group);
        } else if (isPacket || castObject<XFAModelImpl>(child)
            || XFAEncryptedDataImpl::isEncryptedDataNode(child)) {
            // An \"xsl\" packet answers to \"stylesheet\" as well as to its own name.
            if (selects(name) || (isPacket && name == "xsl"_xa && selects("stylesheet"_xa)))
                packets.emplace_back(child);
        }
    }
    // An event packet that already has a parent is not added here, since the loop above may have
    // met it in the tree.
    if (execEventPacket && !execEventPacket->getParent() && selects("execEvent"_xa))
        packets.push_back(execEventPacket);
    // With an href the reference is added whether or not \"pdf\" is selected; the selection
    // decides only about embedding the document.
    if (!options.href.isEmpty())
        packets.push_back(makePDFReference(*getAppModel(), options.href));
    else if (selects("pdf"_xa))
        packets.push_back(makeEmbeddedPDFPacket());
    packets.insert(packets.end(), last.begin(), last.end());
    return packets;
}

bool piDocumentContext::writeXDPPackets(xqStreamFile& stream, const std::vector<XFANode>& packets,
    bool usesStylesheet, const xqString& encoding)
{
    return ReportingEngineErrors([&] {
        setEncoding(stream, encoding);
        // The plain XDP is merely the input of the stylesheet, so the entity options are used just
        // for the direct save. That one also serves when a stylesheet was asked for and the form
        // has none.
        if (!usesStylesheet || !writeTransformed(*getAppModel(), stream, [&](xqStreamFile& plain) {
                XFAXMLStorage().saveXDP({}, plain, packets);
            }))
            XFAXMLStorage().saveXDP({}, stream, packets,
                "entityChars='\r' minEntityCharRange='127' maxEntityCharRange='65535'"_xq);
    });
}

XFANode piDocumentContext::getExportedDataNode() const
{
    XFADataModelImpl* data = GetXFADataModel(*getAppModel());
    XFANodeImpl* root = data ? data->getAliasNode() : nullptr;
    if (!root)
        return nullptr;
    // While a submission has it encrypted, it is marked and stands behind what hides it.
    for (XFANodeImpl* holder : {static_cast<XFANodeImpl*>(data), root})
        if (XFANodeImpl* before = holder->getPreviousSibling();
            holder->isMarked() && XFAEncryptedDataImpl::isEncryptedDataNode(before))
            return before;
    // Works on a copy of the child list, so dropping marked records doesn't touch the tree. Of
    // three records with two marked, the third is exported by itself; a single record is taken
    // even if marked; with none or several left, the root is exported.
    std::vector<XFANode> records = root->children().snapshot();
    if (records.size() > 1)
        std::erase_if(records, [](const XFANode& record) { return record->isMarked(); });
    return records.size() == 1 ? records[0] : XFANode(root);
}

bool piDocumentContext::exportDataXML(const CAS::Path& path, const xqString& encoding)
{
    const XFANode data = getExportedDataNode();
    // Checked before the stream is opened, so a form without data doesn't touch the file at the
    // path.
    if (!data)
        return false;
    xqStreamFile stream(xqFileId::fromHostPath(path.fileSystem(), path.handle()),
        {.access = xqStreamOpenMode::Access::write});
    setEncoding(stream, encoding);
    const auto write = [&](xqStreamFile& output) {
        const xqXMLSaveOptions withoutMarked;
        data->saveXML(output, &withoutMarked);
    };
    // No ReportingEngineErrors stands around this, unlike in writeXDPPackets: what the streams or
    // the stylesheet raise goes on to the caller.
    if (!writeTransformed(*getAppModel(), stream, write))
        write(stream);
    stream.close();
    return true;
}

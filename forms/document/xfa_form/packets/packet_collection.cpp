/*
 * Exports a form as XDP: exportXDP makes sure the packets are loaded, collects those chosen and
 * writes them, through the form's output stylesheet if asked. Collecting walks the children of the
 * model once, then appends what is made from the PDF document or was set aside on the way. Errors
 * of the engine on this path are reported and turn into a false result.
 */
#include "forms/document/datafiles/xfdf/xfdf.h"
#include "forms/document/xfa_form/packets/cos_document.h"
#include "forms/document/xfa_form/packets/data_output.h"
#include "forms/document/xfa_form/packets/made_packets.h"
#include "forms/document/xfa_form/saving/passwords.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/util/screen/error_reports.h"
#include "forms/xfa/dom/names/namespaces.h"
#include "forms/xfa/dom/storage/xml_storage.h"
#include "forms/xfa/form/model/scoped.h"
#include "forms/xfa/security/xenc/encrypted_data_node.h"
#include "pellumo/api/dig_sig_priv.h"
#include "pellumo/api/pd_model.h"

XFANode piCosDocument::makeEmbeddedPDF()
{
    const PDDoc document = PDModel.docFromCosDoc(cosDoc_);
    // Its packets would stand in the clear beside it.
    if (DigSigPrivHFT && PDModel.getCryptHandlerName(document) != Atom::none)
        ThrowEngineError(IDS_VUV_SAVEXDP_EXCEPTION);
    // The data beside it have what a password field takes, and the person goes on with the form.
    const HiddenPasswords withoutPasswords(document);
    // The packets in the document are brought up to date before it is copied, with the passwords
    // already hidden. The guards here last until the copy is finished, since the returned packet
    // is made before they are destroyed.
    embedXDPStream(true);
    const DocFlagsGuard flags(document);
    const Scoped saving(isSavingInternally, true);
    return MakeEmbeddedPDF(*appModel_, document);
}

std::vector<XFANode> piCosDocument::collectXDPPackets(const XDPExportOptions& options)
{
    const auto selects
        = [&](xqAtom name) { return IsXDPPacketSelected(options.packetNames, name, false); };
    std::vector<XFANode> packets;
    XFANode pdf, annotations; // as they are stored
    for (XFANodeImpl* child : appModel_->children()) {
        const xqAtom name = child->getName();
        const bool isPacket = child->getTag() == XFATag::packet;
        if (isPacket && name == "xmpmeta"_xa) {
            // A stored metadata packet is passed over even when chosen, because the one added
            // further down comes from the document's present metadata.
            continue;
        } else if (isPacket && child->getNS().view() == XFANamespace::xdpPDF) {
            pdf = child;
        } else if (isPacket && child->getNS() == GetXFDFNamespace()) {
            annotations = child;
        } else if (child->getTag() == XFATag::dataModel || name == "datasets"_xa) {
            // The data go whole or not at all, except that their descriptions can be had alone.
            // When both names are chosen, the descriptions go out once, inside the datasets.
            if (selects("datasets"_xa))
                packets.emplace_back(child);
            else if (selects("dataDescription"_xa))
                for (XFANodeImpl* group : child->children())
                    if (group->getName() == "dataDescription"_xa)
                        packets.emplace_back(group);
        } else if (isPacket || castObject<XFAModelImpl>(child)
            || XFAEncryptedDataImpl::isEncryptedDataNode(child)) {
            // The packet is named "xsl" in the form, but callers may also ask for it as
            // "stylesheet".
            if (selects(name) || (isPacket && name == "xsl"_xa && selects("stylesheet"_xa)))
                packets.emplace_back(child);
        }
    }

    const PDDoc document = PDModel.docFromCosDoc(cosDoc_);
    const auto add = [&](const XFANode& packet) {
        if (packet)
            packets.push_back(packet);
    };
    // A reference takes the place of the embedded file, whatever names were chosen.
    if (!options.href.isEmpty())
        add(MakePDFReference(*appModel_, options.href));
    else if (selects("pdf"_xa))
        add(isLoaded ? makeEmbeddedPDF() : pdf);
    if (selects("xmpmeta"_xa))
        add(MakeMetadataPacket(*appModel_, document));
    if (selects("xfdf"_xa))
        add(isLoaded ? MakeAnnotationsPacket(*appModel_, document) : annotations);
    return packets;
}

bool piCosDocument::writeXDPPackets(xqStreamFile& stream, const std::vector<XFANode>& packets,
    bool usesStylesheet, const xqString& encoding)
{
    return ReportingEngineErrors([&] {
        SetXDPEncoding(stream, encoding);
        // False also means that the form has no output stylesheet and the stream is still
        // untouched, so the packets can be written directly.
        if (!usesStylesheet || !WriteTransformedData(*appModel_, stream, [&](xqStreamFile& plain) {
                XFAXMLStorage().saveXDP({}, plain, packets);
            }))
            XFAXMLStorage().saveXDP({}, stream, packets,
                "entityChars='\r' minEntityCharRange='127' maxEntityCharRange='65535'"_xq);
    });
}

bool piCosDocument::exportXDP(
    xqStreamFile& stream, XDPExportOptions options, bool usesStylesheet, const xqString& encoding)
{
    if (!options.packetNames)
        options.packetNames = {"datasets"_xq};
    // Stays false when the packets can't be loaded or an error ends the work early.
    bool isWritten = false;
    ReportingEngineErrors([&] {
        if (appModel_ || loadPackets())
            isWritten
                = writeXDPPackets(stream, collectXDPPackets(options), usesStylesheet, encoding);
    });
    return isWritten;
}

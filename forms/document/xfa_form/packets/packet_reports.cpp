/*
 * Renders chosen packets of a form as one canonical text, so that two states of the form can be
 * compared as strings. The public functions pick the packet names; buildPacketReport decides
 * between the loaded form and the stored one, and makePacketReport collects, sorts and serialises.
 * A report that was made is also logged, while an error gives no value at all.
 */
#include "forms/document/xfa_form/packets/canonical_form.h"
#include "forms/document/xfa_form/packets/cos_document.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/xml/io/xml_loader.h"
#include "forms/util/files/modification_log.h"
#include "forms/util/screen/error_reports.h"
#include "forms/xfa/dom/storage/xml_storage.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/security/xml/xml_serializer.h"
#include "pellumo/api/pd_model.h"

// What the host compares to find out how a form was changed, for instance since it was signed.

namespace {

std::string canonicalTextOf(xqNodeImpl* xml)
{
    return XMLSerializer(xml).serializeToBuffer(CanonicalMethod::exclusiveWithComments);
}

void sortByName(std::vector<XFANode>& packets)
{
    std::vector<std::pair<xqString, XFANode>> named;
    for (const XFANode& packet : packets)
        named.emplace_back(ConcatStrings(packet->getXMLNode()->getNamespaceURI(),
                               packet->getXMLNode()->getLocalName().view()),
            packet);
    // The key is the namespace followed by the local name, without regard to case, so the order in
    // which packets are stored doesn't show in the report. Packets with equal keys keep their
    // order.
    std::ranges::stable_sort(
        named, [](const auto& a, const auto& b) { return a.first.compareNoCase(b.first) < 0; });
    std::ranges::transform(named, packets.begin(), [](const auto& each) { return each.second; });
}

}

std::string piCosDocument::makePacketReport(const XDPExportOptions& options, EqualRows rows)
{
    std::vector<XFANode> packets = collectXDPPackets(options);
    // The live form model is exchanged for a packet with canonical XML built from it. This one has
    // no parent, which tells it from a stored packet below.
    for (XFANode& packet : packets)
        if (auto* form = castObject<XFAFormModelImpl>(packet.get()))
            packet = makeRef<XFAPacketImpl>(XFANodeInit{
                .model = appModel_.get(), .xml = BuildCanonicalFormXML(*form, rows).get()});
    sortByName(packets);
    // A form asked for alone is given as its bare element, with no XDP around it.
    if (packets.size() == 1 && packets[0]->getTag() == XFATag::packet && !packets[0]->getParent()
        && packets[0]->getName() == "form"_xa)
        return canonicalTextOf(packets[0]->getXMLNode());

    // Saving and parsing again puts the packets under one root, in a document apart from the form,
    // so whitespace can be removed there without touching the form.
    xqMemoryStreamFile xdp;
    XFAXMLStorage().saveXDP({}, xdp, packets);
    xdp.seek(0);
    const xqDocument document = LoadXML(xdp);
    document->getDocumentElement()->removeWhitespaceChildren(false); // between the packets
    return canonicalTextOf(document->getDocumentElement());
}

std::optional<std::string> piCosDocument::buildPacketReport(
    const XDPPacketNames& names, EqualRows rows)
{
    std::string report;
    const bool isDone = ReportingEngineErrors([&] {
        if (isLoaded) {
            report = makePacketReport({names, {}}, rows);
        } else if (piCosDocument stored(cosDoc_); stored.loadPackets()) {
            // A form that isn't loaded is read by a temporary object from the same document, and
            // this one stays unloaded. If nothing can be loaded, the report is empty but still
            // counts as done.
            report = stored.makePacketReport({names, {}}, rows);
        }
    });
    return isDone ? std::optional(std::move(report)) : std::nullopt;
}

std::optional<std::string> piCosDocument::getDocModAnalysis(std::int32_t kind)
{
    using Names = std::vector<xqString>;
    // These kinds ask for no comparison: the result is an empty text, not a missing one, and
    // nothing is logged.
    if (kind == -1 || kind == 0)
        return std::string();
    XDPPacketNames names;
    constexpr int withEqualRows = 4;
    // Both kinds cover the same packets and differ in how equal rows are counted. Kind 2 has
    // descriptions in place of the data and no form, so a value filled in doesn't change its
    // report through them; kind 3 leaves out the annotations as well.
    if (kind == 1 || kind == withEqualRows)
        names = Names{"template", "config", "sourceSet", "connectionSet", "stylesheet", "datasets",
            "xfdf", "localeSet", "form"};
    else if (kind == 2)
        names = Names{"template", "config", "sourceSet", "connectionSet", "stylesheet", "xfdf",
            "localeSet", "dataDescription"};
    else if (kind == 3)
        names = Names{"template", "config", "sourceSet", "connectionSet", "stylesheet", "localeSet",
            "dataDescription"};
    const auto report = buildPacketReport(
        names, kind == withEqualRows ? EqualRows::countEach : EqualRows::countOnce);
    if (report)
        LogModificationAnalysis(PDModel.docFromCosDoc(cosDoc_), "LogDocModAnalysis", *report);
    return report;
}

std::optional<std::string> piCosDocument::getChangeAnalysis()
{
    const auto report
        = buildPacketReport(std::vector<xqString>{"-", "xmpmeta", "pdf"}, EqualRows::countOnce);
    if (report)
        LogModificationAnalysis(PDModel.docFromCosDoc(cosDoc_), "LogChangeAnalysis", *report);
    return report;
}

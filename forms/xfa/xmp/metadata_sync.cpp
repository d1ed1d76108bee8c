/*
 * Brings the root "desc" of a template and the XMP in xmp_ into step, then publishes the
 * descriptions of the nodes below. The text from ReadXDPMetadataPacket() is what the constructor
 * expects, the setters keep what is to be claimed, and synchronize() does the rest, so the setters
 * have to come before it. isXMPCurrent() picks the direction: the template is written to xmp_, or
 * xmp_ to the template if that is allowed. The writers share pdfaPart_, which keeps dates and
 * promoted descriptions out unless it is 0.
 */
#include "forms/xfa/xmp/metadata_sync.h"

#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/xml/io/xml_writer.h"
#include "forms/xfa/dom/model/app_model.h"
#include "forms/xfa/template/content/content.h"
#include "forms/xfa/xmp/template_descriptions.h"

namespace {

// In these expressions "#" selects by the kind of element, not by its name, and without an index
// the first match is meant.
constexpr char rootSubform[] = "$template.#subform";
constexpr char rootDesc[] = "$template.#subform.#desc";
constexpr std::string_view uuidScheme = "uuid:";
constexpr char refinement[] = "element-refinement";

// Null when the form has no such packet, which both callers check.
XFANodeImpl* findPacket(XFAAppModelImpl& appModel)
{
    return castObject<XFANodeImpl>(appModel.resolveNode("xmpmeta"_xq).get());
}

xqString attributeOf(XFAAppModelImpl& appModel, XFATag tag)
{
    const XFAAttribute value = appModel.peekAttribute(tag);
    return value ? value->toString() : xqString{};
}

// Empty for an item of another kind.
xqString textItemOf(XFANodeImpl& desc, const xqString& name)
{
    auto* item = castObject<XFATextImpl>(FindDescItem(desc, name));
    return item ? item->getText() : xqString{};
}

void setUnlessEmpty(XMPWrapper& xmp, const xqString& ns, const xqString& name, const xqString& text)
{
    if (!text.isEmpty())
        xmp.SetProperty(ns, name, XMPValueKind::text, text);
}

xqString pathOfDate(std::int32_t index)
{
    return index == 1 ? "date[1]" : "date[2]";
}

// By its qualifier, or else by its place.
xqString itemNameOfDate(const XMPWrapper& xmp, std::int32_t index)
{
    const xqString dc = XMPWrapper::DublinCoreNamespace();
    xqString meaning;
    xmp.GetQualifier(dc, pathOfDate(index), dc, refinement, meaning);
    // "dc:issued" loses its first three characters and names the item "issued". A sole date with
    // that qualifier thus doesn't land in "created", where its place would put it.
    if (meaning == "dc:created" || meaning == "dc:issued")
        return meaning.substring(3);
    return index == 1 ? "created" : "issued";
}

}

xqString ReadXDPMetadataPacket(XFAAppModelImpl& appModel)
{
    XFANodeImpl* packet = findPacket(appModel);
    if (!packet)
        return xqString::getEmpty();
    xqMemoryStreamFile stream;
    // Neither blanks nor a declaration are added, as the text is there to be parsed again.
    const xqXMLSaveOptions options{
        .format = xqXMLSaveOptions::Format::compact, .indentation = 0, .hasDeclaration = false};
    packet->saveXML(stream, &options);
    return stream.getText();
}

XFAMetadataSync::XFAMetadataSync(XFAAppModelImpl& appModel, const xqString& packet,
    const xqString& metadataDate, bool updateTemplate)
    : metadataDate_{metadataDate}
    , xmp_{packet}
    , updateTemplate_{updateTemplate}
    , appModel_{appModel}
{
}

// The text is kept in either case, but later only writeTemplateDescToXMP() writes it. When the XMP
// is current it stays unpublished, unlike the producer, which reconcile() writes in both
// directions.
void XFAMetadataSync::setCreatorTool(const xqString& text, bool writesNow)
{
    creatorTool_ = text;
    if (writesNow)
        setUnlessEmpty(xmp_, XMPWrapper::XMPBasicNamespace(), "CreatorTool", text);
}

void XFAMetadataSync::setProducer(const xqString& text, bool writesNow)
{
    producer_ = text;
    if (writesNow)
        setUnlessEmpty(xmp_, XMPWrapper::PDFNamespace(), "Producer", text);
}

// Only stores the claim. The part also steers what reconcile() and the writers leave out, so it
// must be set before they run.
void XFAMetadataSync::setPDFAIdentification(
    std::uint32_t part, const xqString& conformance, const xqString& amendment)
{
    pdfaPart_ = part;
    pdfaConformance_ = conformance;
    pdfaAmendment_ = amendment;
}

xqString XFAMetadataSync::synchronize(std::uint32_t format)
{
    reconcile(false);
    // Has to follow reconcile(), which may scrub the promoted descriptions and would take these
    // with them.
    writeSubformDescs();
    return xmp_.SerializeToBuffer(format);
}

void XFAMetadataSync::reconcile(bool storesPacket)
{
    if (!isXMPCurrent()) {
        writeTemplateDescToXMP();
        // The stored packet has the items of the root alone, since those of lower nodes are added
        // by writeSubformDescs(), which isn't called here.
        if (storesPacket)
            storeXMPPacket(xmp_.SerializeToBuffer(0));
        return;
    }
    setProducer(producer_, true);
    // The packet may bring dates and promoted descriptions of its own, so they are removed in this
    // direction too. As that happens before the template is updated, the template keeps its own
    // dates.
    if (pdfaPart_) {
        xmp_.ScrubProperties(XMPWrapper::PromotedDescNamespace());
        xmp_.DeleteProperty(XMPWrapper::DublinCoreNamespace(), "date");
        writePDFAIdentification();
    }
    if (updateTemplate_)
        updateTemplateFromXMP();
}

// Without a root desc there is nothing that could win over the XMP. XMP without a date loses, XMP
// with a date wins against a form without a time stamp, and a tie goes to the XMP: "2024" equals
// "2024-01-01T00:00:00Z".
bool XFAMetadataSync::isXMPCurrent()
{
    if (!findInTemplate(rootDesc))
        return true;
    xqString metadataDate;
    xmp_.GetProperty(XMPWrapper::XMPBasicNamespace(), "MetadataDate", metadataDate);
    if (metadataDate.isEmpty())
        return false;
    const xqString timeStamp = attributeOf(appModel_, XFATag::timeStamp);
    return timeStamp.isEmpty() || XMPWrapper::CompareDateTime(metadataDate, timeStamp) >= 0;
}

void XFAMetadataSync::storeXMPPacket(const xqString& packet)
{
    XFANodeImpl* node = findPacket(appModel_);
    if (!node)
        return;
    // The element is emptied first, so that no old property stays beside the loaded ones.
    for (xqNodeImpl* xml = node->getXMLNode(); xml->hasChildNodes();)
        xml->removeChild(xml->getFirstChild());
    xqFixedMemoryStreamFile stream{packet};
    node->loadXML(stream, true, XFALoadMode::replaceAll);
}

void XFAMetadataSync::writeTemplateDescToXMP()
{
    if (!appModel_.findModel(XFATag::template_))
        return;
    xmp_.SetProperty(XMPWrapper::XMPBasicNamespace(), "MetadataDate", XMPValueKind::text,
        metadataDate_.isEmpty() ? XMPWrapper::CurrentDateTimeUTC() : metadataDate_);
    setCreatorTool(creatorTool_, true);
    if (pdfaPart_)
        writePDFAIdentification();
    setProducer(producer_, true);
    if (const xqString uuid = attributeOf(appModel_, XFATag::uuid); !uuid.isEmpty())
        xmp_.SetProperty(XMPWrapper::XMPMMNamespace(), "DocumentID", XMPValueKind::text,
            ConcatStrings(xqString{uuidScheme}, uuid));

    // PublishDescItem() leaves an existing property alone, and creators are appended to their
    // array. What the packet said must therefore go before the template's values are written, or
    // it would survive.
    xmp_.ScrubProperties(XMPWrapper::PromotedDescNamespace());
    for (const char* name : {"date", "description", "creator", "title"})
        xmp_.DeleteProperty(XMPWrapper::DublinCoreNamespace(), name);
    if (XFANodeImpl* desc = findInTemplate(rootDesc)) {
        writeDublinCore(*desc);
        // The parent is the root subform. Its items are published here because writeSubformDescs()
        // starts with its children.
        writeNodeDesc(*desc->getParent());
    }
}

void XFAMetadataSync::writeDublinCore(XFANodeImpl& desc)
{
    const xqString dc = XMPWrapper::DublinCoreNamespace();
    // Counts the dates that were written, not the names tried, so the array has no gap: "issued"
    // alone becomes date[1].
    std::int32_t dates = 0;
    for (const char* name : {"created", "issued"}) {
        const xqString date = pdfaPart_ ? xqString{} : textItemOf(desc, name);
        if (date.isEmpty())
            continue;
        // The array is made along with its first date, so a desc without dates leaves no empty
        // array behind.
        if (++dates == 1)
            xmp_.SetProperty(dc, "date", XMPValueKind::orderedArray);
        xmp_.SetArrayItem(dc, "date", dates, date, XMPWrapper::ItemKind::text);
        // Lets itemNameOfDate() tell on the way back which item this was.
        xmp_.SetQualifier(dc, pathOfDate(dates), dc, refinement, ConcatStrings("dc:"_xq, name));
    }
    for (const char* name : {"description", "title"}) {
        if (const xqString text = textItemOf(desc, name); !text.isEmpty())
            xmp_.SetLocalizedText(dc, name, text);
    }
    if (const xqString creator = textItemOf(desc, "creator"); !creator.isEmpty())
        xmp_.AppendArrayItem(dc, "creator", XMPValueKind::orderedArray, creator);
}

void XFAMetadataSync::writeSubformDescs()
{
    XFANodeImpl* subform = findInTemplate(rootSubform);
    if (!subform)
        return;
    for (const XFANode& child : subform->children().snapshot()) {
        // The desc of the root is left to writeTemplateDescToXMP(), so its items are published
        // only when the template wins.
        if (child->getTag() != XFATag::desc)
            writeDescTree(*child);
    }
}

// A node comes before its children, and the first property of a name stays. Of two items with the
// same name, the outer or earlier one is therefore published.
void XFAMetadataSync::writeDescTree(XFANodeImpl& node)
{
    writeNodeDesc(node);
    for (const XFANode& child : node.children().snapshot())
        writeDescTree(*child);
}

void XFAMetadataSync::writeNodeDesc(XFANodeImpl& node)
{
    XFANodeImpl* desc = pdfaPart_ ? nullptr : node.peekElement(XFATag::desc);
    if (!desc)
        return;
    for (const XFANode& item : desc->children().snapshot())
        PublishDescItem(xmp_, *item, node);
}

void XFAMetadataSync::writePDFAIdentification()
{
    const xqString ns = XMPWrapper::PDFAIdNamespace();
    xmp_.SetProperty(ns, "part", XMPValueKind::integer, static_cast<std::int32_t>(pdfaPart_));
    xmp_.SetProperty(ns, "conformance", XMPValueKind::text, pdfaConformance_);
    setUnlessEmpty(xmp_, ns, "amd", pdfaAmendment_);
}

void XFAMetadataSync::updateTemplateFromXMP()
{
    if (!appModel_.findModel(XFATag::template_))
        return;
    xqString text;
    // Both sides then bear the same date, so the next comparison is a tie.
    if (xmp_.GetProperty(XMPWrapper::XMPBasicNamespace(), "MetadataDate", text))
        appModel_.setText(text, XFATag::timeStamp);
    // "uuid:new" gives "new", while an ID of another scheme, such as "xmp.did:1", is taken whole.
    if (xmp_.GetProperty(XMPWrapper::XMPMMNamespace(), "DocumentID", text))
        appModel_.setText(
            text.substring(text.view().starts_with(uuidScheme) ? uuidScheme.size() : 0),
            XFATag::uuid);

    // Items can be added to a desc, but the desc itself isn't made.
    XFANodeImpl* desc = findInTemplate(rootDesc);
    if (!desc)
        return;
    // An index without a value leaves the items alone: a single date without a qualifier changes
    // "created" and keeps "issued".
    for (const std::int32_t index : {1, 2})
        UpdateDescItemFromXMP(xmp_, "date", index, *desc, itemNameOfDate(xmp_, index));
    for (const char* name : {"description", "creator", "title"})
        UpdateDescItemFromXMP(xmp_, name, 1, *desc, name);
}

// Null both without a template and without a match, so one check is enough for the callers.
XFANodeImpl* XFAMetadataSync::findInTemplate(const xqString& expression) const
{
    XFAModelImpl* model = appModel_.findModel(XFATag::template_);
    return model ? castObject<XFANodeImpl>(model->resolveNode(expression).get()) : nullptr;
}

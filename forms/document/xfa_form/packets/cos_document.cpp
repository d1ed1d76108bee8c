/*
 * Loads the XFA packets that a PDF stores into fresh models, and answers questions about the
 * result. loadPackets gets the parsed XDP, replaces the old models, lets takePacket look at each
 * packet and then remembers the packets' text, by which later changes can be told. The submit
 * address comes from the loaded configuration and data together, so it needs the models. Producer
 * and creator tool come from the document's metadata instead, which are read once, when first
 * asked for.
 */
#include "forms/document/xfa_form/packets/cos_document.h"

#include "forms/document/xfa_form/above/scripts.h"
#include "forms/document/xfa_form/packets/stored_form.h"
#include "forms/engine/xml/child_elements.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/stream_data.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/dom/names/namespaces.h"
#include "forms/xfa/dom/storage/xml_storage.h"
#include "forms/xfa/template/model/template_model.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>

namespace {

constinit CachedAtom metadataKey{"Metadata"};

std::optional<xqString> textBetween(std::string_view text, std::string_view tag)
{
    // Finds the tag just where it has no attributes. An element without text gives an empty
    // string, while a missing or unclosed one gives nothing.
    const std::string startTag = "<" + std::string(tag) + ">";
    const std::size_t found = text.find(startTag);
    if (found == text.npos)
        return std::nullopt;
    const std::string_view rest = text.substr(found + startTag.size());
    const std::size_t end = rest.find("</" + std::string(tag) + ">");
    return end == rest.npos ? std::nullopt : std::optional(xqString(rest.substr(0, end)));
}

}

void piCosDocument::releaseModels()
{
    // Scripting is released while the model still exists, as the call needs it.
    if (appModel_)
        ReleaseXFAScripting(*appModel_);
    appModel_ = nullptr;
}

void piCosDocument::resetModels()
{
    releaseModels();
    adjustsData = true;
    configLocale = {};
    submitUrls.clear();
    storedPackets_.clear();
    appModel_ = makeRef<XFAAppModelImpl>();
    appModel_->addFactory(CreateXFATemplateModelFactory());
    // The factory is also kept as a member, since the configuration sets its options and an import
    // asks it which packet holds data.
    appModel_->addFactory(dataFactory_ = makeRef<XFADataModelFactoryImpl>());
}

bool piCosDocument::loadPackets()
{
    const xqDocument xdp = storedXDP ? std::exchange(storedXDP, nullptr) : ParseStoredXDP(cosDoc_);
    // Returns before resetModels, so models from an earlier load stay when there is no form.
    if (!xdp)
        return false;
    // Asked before the models are built on the same XML.
    const bool hasMendedData = std::ranges::any_of(GetChildElements(xdp->getDocumentElement()),
        [](const xqElement& packet) { return packet->isDirtyBelow(); });
    resetModels();
    if (!XFAXMLStorage().loadDocument(
            *appModel_, *xdp, [&](const XFAPacket& packet) { takePacket(*packet); }, true)) {
        // Leaves no half-built model behind: getAppModel gives null after this.
        releaseModels();
        return false;
    }
    appModel_->clearErrorList();
    storedPackets_ = WriteXDPPieces(*appModel_);
    // With a signed field in the document the remembered text stays, so that mending alone doesn't
    // cause the data to be written again.
    if (hasMendedData && !HasSignedField(PDModel.docFromCosDoc(cosDoc_)))
        for (StoredPacket& packet : storedPackets_)
            if (packet.name == "datasets") // to be written as they are now
                packet.xml.clear();
    return true;
}

void piCosDocument::takePacket(const XFAPacketImpl& packet)
{
    xqElementImpl* xml = packet.getXMLElement();
    if (xml->getLocalName() == "stylesheet"_xa) {
        // Stylesheets for the form's data are found by their id.
        xqDocumentImpl& document = *xml->getOwnerDocument();
        // The attribute has to be known as an id before the ids below are registered.
        document.setIdAttributeForNamespace(xml->getNamespaceURI(), "id"_xa);
        document.registerIds(*xml);
    } else if (xml->getLocalName() == "config"_xa) {
        readConfig(*xml);
    }
}

xqString piCosDocument::getSubmitURL(bool withoutDataURL) const
{
    XFADataModelImpl* data = appModel_ ? GetXFADataModel(*appModel_) : nullptr;
    const auto valueBelow = [](XFANodeImpl& parent, xqAtom name, xqAtom space) {
        // The first child that fits is taken, and an empty namespace fits any. Nothing is returned
        // when there is none, to tell that from an empty value.
        for (XFANodeImpl* child : parent.children())
            if (auto* value = castObject<XFADataValueImpl>(child);
                value && value->getName() == name && (space.isEmpty() || value->getNS() == space))
                return std::optional(value->getValue());
        return std::optional<xqString>();
    };
    if (data) {
        const xqAtom space = InternAtom(XFANamespace::serverContext);
        for (XFANodeImpl* variables : data->children())
            if (variables->getName() == "variables"_xa && variables->getNS() == space)
                if (const auto text = valueBelow(*variables, "submitUrlIndex"_xa, space)) {
                    // With three addresses, "2" picks the third. Text without a number counts as 0
                    // and so picks the first, and an index out of range falls through to the first
                    // below.
                    const long index = std::strtol(text->c_str(), nullptr, 10);
                    if (index >= 0 && static_cast<std::size_t>(index) < submitUrls.size())
                        return submitUrls[static_cast<std::size_t>(index)];
                }
        // The data's own address counts just when the configuration has none and the caller allows
        // it.
        if (XFANodeImpl* root = data->getAliasNode(); root && submitUrls.empty() && !withoutDataURL)
            return valueBelow(*root, "FSTARGETURL_"_xa, {}).value_or(xqString());
    }
    return submitUrls.empty() ? xqString() : submitUrls.front();
}

const piCosDocument::Makers& piCosDocument::getMakers() const
{
    // The values are put in place before the reading, so a failure leaves them empty and isn't
    // tried again. Without a document nothing is kept, but what was read earlier is still given.
    if (!makers_ && cosDoc_) {
        makers_.emplace();
        tryHost([&] {
            const CosObj metadata = Cos.getDictEntry(Cos.getDocRoot(cosDoc_), metadataKey);
            if (Cos.getObjectType(metadata) != CosKind::stream)
                return;
            const std::string text = ReadStreamData(metadata);
            makers_->producer = textBetween(text, "pdf:Producer").value_or(xqString());
            const auto tool = textBetween(text, "xap:CreatorTool");
            makers_->creatorTool
                = tool ? *tool : textBetween(text, "xmp:CreatorTool").value_or(xqString());
        });
    }
    // Static, because a reference to it is returned.
    static const Makers unknown;
    return makers_ ? *makers_ : unknown;
}

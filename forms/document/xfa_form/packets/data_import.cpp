/*
 * Fills a form with data from elsewhere: an XML file, an XDP, a saved state or the document's own
 * fields. Imports end in replaceData, which refuses data that don't suit the form before takeData
 * changes anything. takeData merges the data and resets the form model, so the form has to be
 * merged anew afterwards. Models must be there already, except for loadDataForExport, which loads
 * or makes them itself.
 */
#include "forms/document/xfa_form/above/scripts.h"
#include "forms/document/xfa_form/fdf/field_data.h"
#include "forms/document/xfa_form/packets/cos_document.h"
#include "forms/document/xfa_form/packets/data_output.h"
#include "forms/document/xfa_form/packets/known_data.h"
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/base/messages.h"
#include "forms/engine/xml/child_elements.h"
#include "forms/engine/xml/io/xml_loader.h"
#include "forms/host/tables/host_calls.h"
#include "forms/xfa/data/nodes/data_xml.h"
#include "forms/xfa/dom/storage/packet.h"
#include "forms/xfa/dom/storage/xdp_pieces.h"
#include "forms/xfa/dom/storage/xml_storage.h"
#include "forms/xfa/form/model/form_model.h"
#include "pellumo/api/packed_data.h"
#include "pellumo/api/pd_model.h"

namespace {

// The packet of an XDP, or else all of the XML. Null for an XDP without data.
xqElementImpl* findData(xqDocumentImpl& document, XFADataModelFactoryImpl& factory)
{
    xqElementImpl* root = document.getDocumentElement();
    if (root && IsXFARootElement(*root)) {
        const std::vector<xqElement> packets = GetChildElements(root);
        const auto found = std::ranges::find_if(
            packets, [&](const xqElement& packet) { return factory.isPacketElement(*packet); });
        // The first packet that the data factory knows as its own is taken.
        root = found == packets.end() ? nullptr : found->get();
    }
    // Any other root is taken as the data itself.
    if (!root || !IsDataElement(*root, "datasets"_xa))
        return root;
    // The form has descriptions of its own.
    bool hasData = false;
    // The loop runs over a list of its own, so children can be removed on the way.
    for (const xqElement& child : GetChildElements(root)) {
        hasData |= IsDataElement(*child, "data"_xa);
        if (IsDataElement(*child, "dataDescription"_xa))
            root->removeChild(child.get());
    }
    // A packet that held nothing but descriptions counts as one without data.
    return hasData ? root : nullptr;
}

// What fills in nothing would only empty the form.
bool isMeantFor(XFAAppModelImpl& form, xqElementImpl& packet)
{
    // Can't be null: findData lets "datasets" through just when it has a "data" child.
    xqElementImpl* const data = IsDataElement(packet, "datasets"_xa)
        ? FirstChildElementNamed(&packet, "data"_xa)
        : &packet;
    // Children of "data" are the records. Any other element is itself the one record.
    const std::vector<xqElement> records = IsDataElement(*data, "data"_xa)
        ? GetChildElements(data)
        : std::vector<xqElement>{xqElement(data)};
    // One record that fits is enough, and "data" without any records passes, too.
    return records.empty() || std::ranges::any_of(records, [&](const xqElement& record) {
        return MayBeDataOfForm(form, *record);
    });
}

}

void piCosDocument::importXFAData(xqStreamFile& file)
{
    if (!appModel_ || !appModel_->getXMLElement())
        ThrowEngineMessage(xqMessage(EngineError::hostText, "in importXFAData"));
    // The file is read and transformed in full first, so an error there comes before the form is
    // touched.
    replaceData(*ReadTransformedData(*appModel_, file));
}

void piCosDocument::loadPacketsFromFile(xqStreamFile& file)
{
    const xqDocument source = LoadXML(file, {.refusesReferences = true});
    const xqElementImpl* root = source->getDocumentElement();
    // Without a template the file can't replace the form, just its data.
    if (!root || !IsXFARootElement(*root) || !FirstChildElementNamed(root, "template"_xa))
        return replaceData(*source);
    // What is broken raises its error here, while the open form is still there.
    piCosDocument trial(cosDoc_);
    // The trial has models of its own, which its destructor releases, also when an error is
    // raised.
    trial.resetModels();
    for (const XFAModelFactory& factory : appModel_->getFactories())
        if (factory != dataFactory_) // whose options are the open form's
            trial.appModel_->addFactory(factory);
    // The trial gets a deep copy, as the source itself is what loadPackets uses up below.
    trial.storedXDP = xqDocumentImpl::create();
    trial.storedXDP->appendChild(trial.storedXDP->importNode(*root, true));
    XFAXMLStorage().loadDocument(
        *trial.appModel_, *trial.storedXDP,
        [&](const XFAPacket& packet) { trial.takePacket(*packet); }, true);
    // What the document stores is still the old form.
    const std::vector<StoredPacket> stored = storedPackets_;
    storedXDP = source;
    loadPackets();
    storedPackets_ = stored;
}

void piCosDocument::replaceData(xqDocumentImpl& source)
{
    xqElementImpl* packet = findData(source, *dataFactory_);
    if (!packet || !isMeantFor(*appModel_, *packet))
        ThrowEngineText("The file holds no data for the form's fields.");
    takeData(*packet);
}

void piCosDocument::takeData(xqElementImpl& packet)
{
    // Makes the data model if the form has had no data so far.
    XFADataModelImpl& data
        = *GetXFADataModel(*appModel_, XFADataModelCreation::inApplicationDocument);
    data.mergePacket(packet, {});
    // Comes after the merge; there may be no form model yet.
    if (XFAFormModelImpl* form = GetXFAFormModel(appModel_.get()))
        form->reset();
    ReleaseXFAScripting(*appModel_, true);
    data.getDataWindow().reset();
}

std::string piCosDocument::writeState()
{
    std::string state;
    for (const XDPPiece& piece : WriteXDPPieces(*appModel_, [](XFANodeImpl& packet) {
             return packet.getTag() == XFATag::dataModel || packet.getTag() == XFATag::form;
         }))
        state += piece.xml;
    // The pieces are joined without the end tag of the root. It is added here, or loadState could
    // not parse the text.
    return state + "</" + std::string(appModel_->getXMLElement()->getNodeName().view()) + ">";
}

void piCosDocument::loadState(std::string_view state)
{
    xqFixedMemoryStreamFile stream(state);
    const xqDocument source = LoadXML(stream, {.refusesReferences = true});
    const xqElementImpl* const root = source->getDocumentElement();
    xqElementImpl* const datasets = FirstChildElementNamed(root, "datasets"_xa);
    // A state without data leaves the present data, and the form model, as they are.
    if (xqElementImpl* const data
        = datasets ? FirstChildElementNamed(datasets, "data"_xa) : nullptr)
        takeData(*data);
    // Has to follow takeData, whose reset of the form model would undo what is restored here.
    if (xqElementImpl* const form = FirstChildElementNamed(root, "form"_xa))
        CreatePacketNode(*appModel_, *form);
}

void piCosDocument::loadDataForExport(bool withPasswords)
{
    bool hasPackets = false;
    // Packets that are too large to unpack leave a form whose data are in its fields.
    const std::int32_t error = tryHost([&] { hasPackets = loadPackets(); });
    if (error && error != errDecodesTooLarge)
        raiseHostError(error);
    // Holds for a document without a form and for packets that were too large. Either way a fresh
    // model is needed, as the calls below use it.
    if (!hasPackets)
        resetModels();
    // Data that the file stores come before those of the fields.
    if (GetXFADataModel(*appModel_))
        return;
    AddFieldData(*GetXFADataModel(*appModel_, XFADataModelCreation::inApplicationDocument),
        *MakeXFDFOfFields(
            PDModel.docFromCosDoc(cosDoc_), RichTextInXFDF::whereItIsTheValue, withPasswords));
    storedPackets_ = WriteXDPPieces(*appModel_); // or they would go into the document, too
    // From here on the models count as an open form, no longer as what the file stores.
    isLoaded = true;
}

/*
 * Writes the packets of a form back into the document's XFA entry and touches as little of the
 * file as it can. packetsToStore turns the app model into pieces and puts the stored text back for
 * those that say the same as before. embedXDPStream compares the result with storedPackets_ and
 * has newEntry build another entry only if something differs. storedPackets_ must therefore
 * describe what the entry holds. SubmittedPackets swaps the entry for as long as it lives, leaves
 * storedPackets_ alone and keeps embedXDPStream from writing meanwhile.
 */
#include "forms/document/xfa_form/packets/cos_document.h"
#include "forms/document/xfa_form/packets/stored_form.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/xml/io/xml_loader.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/pdf/release.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/security/xml/xml_serializer.h"
#include "pellumo/api/pd_model.h"

#include <map>
#include <numeric>
#include <ranges>

namespace {

// Other packets are only put back where they were: what scripts make of them lasts no longer than
// the form is open.
bool isAddedToFile(std::string_view name)
{
    for (const std::string_view known : {"template", "config", "sourceSet", "connectionSet",
             "stylesheet", "datasets", "form", "EncryptedData"})
        if (name == known)
            return true;
    return false;
}

std::string nameIn(CosObj string)
{
    // The length goes along because a PDF string may hold zero bytes.
    std::int32_t length = 0;
    const char* bytes = Cos.getStringBytes(string, &length);
    const FormString name(std::string(bytes, static_cast<std::size_t>(length)), FormString::detect);
    return std::string(XQStringFromFormString(name).view());
}

std::string canonicalXML(const std::string& packet)
{
    xqFixedMemoryStreamFile stream(packet);
    const xqDocument document = LoadXML(stream, {.refusesReferences = true});
    return XMLSerializer(document->getDocumentElement())
        .serializeToBuffer(CanonicalMethod::exclusive);
}

// Whether only the order of attributes, or blanks in tags, differ. The sum of all other characters
// tells most changes without reading large data again.
bool saySame(const std::string& a, const std::string& b)
{
    const auto sum = [](const std::string& text) {
        // Adding takes no account of order, and blanks add nothing: "a b" and "b  a" both give 97
        // + 98 = 195. As a signed char, a byte above 127 would be negative and pass for a blank.
        return std::accumulate(text.begin(), text.end(), std::size_t(0),
            [](std::size_t all, unsigned char c) { return c <= ' ' ? all : all + c; });
    };
    // Different sums settle it without parsing. Only texts that differ and have equal sums go on
    // to the slow comparison. A packet whose quotes change from ' to " has another sum and so
    // counts as changed.
    if (a == b || sum(a) != sum(b))
        return a == b;
    try {
        return canonicalXML(a) == canonicalXML(b);
    } catch (const xqExFull&) { // it needs the prefixes of the form around it
        // A packet that can't be parsed alone counts as changed and is stored with its new text.
        return false;
    }
}

}

std::vector<piCosDocument::StoredPacket> piCosDocument::packetsToStore()
{
    std::vector<StoredPacket> packets = WriteXDPPieces(*appModel_);
    // Pieces without a name, such as the opening of the root element, stay in any case.
    std::erase_if(packets, [&](const StoredPacket& packet) {
        return !packet.name.empty() && !isAddedToFile(packet.name)
            && std::ranges::count(storedPackets_, packet.name, &StoredPacket::name) == 0;
    });
    // What has been made anew with the same content stays as it is stored: a signed form counts as
    // changed otherwise.
    std::map<std::string, std::vector<StoredPacket*>> stored;
    // Going backwards puts the first stored packet of a name at the back of its list. With "odd"
    // stored as A and then B, the list is B, A: the first new "odd" meets A, the second meets B.
    // The pointers lead into storedPackets_, which must not change until the loop below is done.
    for (StoredPacket& packet : storedPackets_ | std::views::reverse)
        stored[packet.name].push_back(&packet);
    for (StoredPacket& packet : packets)
        if (auto& sameNames = stored[packet.name]; !sameNames.empty()) {
            if (!packet.name.empty() && saySame(sameNames.back()->xml, packet.xml))
                packet = *sameNames.back();
            // This one is used up even if its text differed, so that the next packet of the name
            // meets the next stored one.
            sameNames.pop_back();
        }
    return packets;
}

std::vector<CosObj> piCosDocument::findStoredStreams(CosObj entry) const
{
    std::vector<CosObj> streams;
    // The entry holds a name and a stream for each stored piece, and one more pair for the end
    // tag, which storedPackets_ leaves out. Three stored pieces need 4 pairs, or 8 items. With any
    // mismatch the result is empty and newEntry reuses nothing.
    const std::size_t pairs = IsArray(entry) ? Cos.getArrayLength(entry) / 2U : 0;
    if (pairs != storedPackets_.size() + 1)
        return {};
    for (std::size_t i = 0; i < pairs; ++i) {
        const auto place = static_cast<std::int32_t>(2 * i);
        const CosObj name = Cos.getArrayItem(entry, place);
        streams.push_back(Cos.getArrayItem(entry, place + 1));
        // The first and last pair hold the start and end of the root element; their names may be
        // anything.
        const bool isPacket = i > 0 && i + 1 < pairs;
        if (Cos.getObjectType(name) != CosKind::string
            || Cos.getObjectType(streams.back()) != CosKind::stream
            || (isPacket && nameIn(name) != storedPackets_[i].name))
            return {};
    }
    return streams;
}

// Everything new is made before the document changes: half a form would be none.
CosObj piCosDocument::newEntry(const std::vector<StoredPacket>& packets, bool keepsStream)
{
    const CosObj entry = GetCatalogXFAEntry(cosDoc_);
    const std::string end
        = "</" + std::string(appModel_->getXMLElement()->getNodeName().view()) + ">\n";
    // A single stream stays one if the caller wants that; otherwise an array takes its place.
    if (keepsStream && Cos.getObjectType(entry) == CosKind::stream) {
        std::string xdp;
        for (const StoredPacket& packet : packets)
            xdp += packet.xml + "\n";
        return NewPacketStream(cosDoc_, xdp + end);
    }

    const std::vector<CosObj> before = findStoredStreams(entry);
    std::vector<CosObj> known(packets.size());
    if (!before.empty()) {
        // Packets of the same name keep their order.
        std::size_t next = 0;
        for (std::size_t i = 0; i < packets.size(); ++i) {
            // The search starts behind the last match, so no stream is used twice. With A, B, C
            // stored and A, X, C to write, A takes place 0, X finds nothing and C still finds
            // place 2.
            const auto same = std::find(storedPackets_.begin() + static_cast<std::ptrdiff_t>(next),
                storedPackets_.end(), packets[i]);
            if (same == storedPackets_.end())
                continue;
            next = static_cast<std::size_t>(same - storedPackets_.begin()) + 1;
            known[i] = before[next - 1];
        }
        // The end tag's stream follows those of the packets, so known is then one longer than
        // packets.
        known.push_back(before.back());
    }
    return NewXFAEntry(cosDoc_, packets, end, known);
}

void piCosDocument::embedXDPStream(bool keepsStream)
{
    const CosObj form = GetFormDict(cosDoc_);
    const bool isStored = !IsNull(GetCatalogXFAEntry(cosDoc_));
    // With keepsStream, a document that has no XFA entry doesn't get one.
    if (!appModel_ || isSubmitting_ || !IsDict(form) || (keepsStream && !isStored))
        return;
    std::vector<StoredPacket> packets = packetsToStore();
    if (packets == storedPackets_ && isStored)
        return;
    const DocFlagsGuard flags(PDModel.docFromCosDoc(cosDoc_));
    // The former entry has to be fetched before it is replaced, and is released only after the new
    // one, which may share streams with it, is in place. If newEntry throws, the dictionary and
    // storedPackets_ are as before.
    const CosObj former = GetCatalogXFAEntry(cosDoc_);
    Cos.putDictEntry(form, "XFA"_atom, newEntry(packets, keepsStream));
    ReleaseWithParts(former);
    storedPackets_ = std::move(packets);
}

piCosDocument::SubmittedPackets::SubmittedPackets(piCosDocument& form)
    : form_(form)
    , entry_(GetCatalogXFAEntry(form.cosDoc_))
{
    const DocFlagsGuard flags(PDModel.docFromCosDoc(form_.cosDoc_));
    const CosObj submitted = form_.newEntry(form_.packetsToStore(), true);
    // The entry is held while it is out of the dictionary; the destructor lets go of it once it is
    // back.
    if (!IsNull(entry_))
        Cos.acquireObject(entry_);
    Cos.putDictEntry(GetFormDict(form_.cosDoc_), "XFA"_atom, submitted);
    // This comes last: if anything above throws, the destructor doesn't run and nothing would
    // reset it.
    form_.isSubmitting_ = true;
}

piCosDocument::SubmittedPackets::~SubmittedPackets()
{
    form_.isSubmitting_ = false;
    tryHost([&] {
        const DocFlagsGuard flags(PDModel.docFromCosDoc(form_.cosDoc_));
        const CosObj submitted = GetCatalogXFAEntry(form_.cosDoc_);
        Cos.putDictEntry(GetFormDict(form_.cosDoc_), "XFA"_atom, entry_);
        ReleaseWithParts(submitted);
        if (!IsNull(entry_))
            Cos.releaseObject(entry_);
    });
}

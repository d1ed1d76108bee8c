/*
 * Finds, reads and checks the packets that a document keeps under its XFA entry. ReadStoredXDP
 * joins the decoded streams into one text, parse makes a tree of it and mends its letters, and
 * checkPackets decides whether the form can be used. ReadCatalogXFA runs these steps and reports
 * errors to the user, while ReadStoredXDP and ParseStoredXDP let them through to the caller.
 * Missing pieces count as damage: the text is read whole or an exception is thrown.
 */
#include "forms/document/xfa_form/packets/stored_form.h"

#include "forms/document/xfa_form/packets/misread_letters.h"
#include "forms/engine/base/at_end.h"
#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/base/messages.h"
#include "forms/engine/xml/child_elements.h"
#include "forms/engine/xml/io/xml_loader.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/values/stream_data.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/error_reports.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/storage/packet.h"
#include "pellumo/api/dig_sig_priv.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/lost_entries.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

#include <unordered_map>
#include <unordered_set>

namespace {

constinit CachedAtom xfaKey{"XFA"};

constexpr std::uint16_t packetsDamaged = 12590;

// Forms of old versions.
bool moveOldData(xqNodeImpl& datasets)
{
    xqNodeImpl* data = datasets.getFirstChild();
    if (!data || data->getNodeName() != "PeluformData"_xa)
        return false;
    // The element takes the namespace of datasets, so that it is found like any other xfa:data.
    data->setName(GetXMLName(datasets.getNamespaceURI(), "xfa:data"_xa));
    return true;
}

// Whether it is a packet that a form can have only once.
bool isCounted(xqAtom name)
{
    for (const xqAtom known : {"template"_xa, "config"_xa, "sourceSet"_xa, "connectionSet"_xa,
             "localeSet"_xa, "form"_xa, "xfa:datasets"_xa})
        if (name == known)
            return true;
    return false;
}

// The packets are compared by their full names, prefix included. Packets that aren't counted may
// come any number of times.
void checkPackets(StoredForm& form, bool showsAlert)
{
    std::unordered_set<xqAtom> seen;
    for (const xqElement& root : GetChildElements(form.xdp.get()))
        if (IsXFARootElement(*root))
            for (const xqElement& packet : GetChildElements(root.get())) {
                const xqAtom name = packet->getNodeName();
                if (!isCounted(name))
                    continue;
                if (!seen.insert(name).second) {
                    if (showsAlert)
                        ShowEngineAlert(
                            xqMessage(XFAError::packetRepeated, name).getText(), EngineAlert::note);
                    // Leaving here skips the line that sets isUsable, so a form with a repeated
                    // packet isn't used, whether or not an alert was shown.
                    return;
                }
                if (name == "xfa:datasets"_xa && moveOldData(*packet))
                    form.hadOldData = true;
            }
    form.isUsable = seen.contains("template"_xa);
}

xqDocument parse(std::string_view xdp)
{
    xqFixedMemoryStreamFile stream(xdp);
    xqDocument form = LoadXML(stream, {.refusesReferences = true});
    // The text is needed besides the tree: once parsed, &#xC3; and &#195; are the same letter, but
    // only the first may be mended.
    MendMisreadLetters(*form, xdp);
    return form;
}

// Whether the file names a form, and has none or something else in its place.
bool isFormLost(CosDoc document)
{
    const CosObj form = GetFormDict(document);
    // A form dictionary that never had the key belongs to a plain PDF form and isn't lost.
    return IsDict(form) && IsNull(GetCatalogXFAEntry(document))
        && (Cos.dictHasKey(form, xfaKey) || isDictEntryLost(form, xfaKey));
}

}

CosObj GetCatalogXFAEntry(CosDoc document)
{
    const CosObj form = GetFormDict(document);
    const CosObj entry = IsDict(form) ? Cos.getDictEntry(form, xfaKey) : Cos.getNullObject();
    const CosKind kind = Cos.getObjectType(entry);
    // Anything but a stream or an array counts as no entry, so callers only have to ask for null.
    return kind == CosKind::stream || kind == CosKind::array ? entry : Cos.getNullObject();
}

std::string ReadStoredXDP(CosDoc document)
{
    std::string xdp;
    const CosObj entry = GetCatalogXFAEntry(document);
    if (IsNull(entry))
        return xdp;
    // The same stream may be there any number of times.
    std::unordered_map<CosObj, std::size_t> places;
    for (std::int32_t i = 0; IsArray(entry) && i < Cos.getArrayLength(entry); ++i)
        ++places[Cos.getArrayItem(entry, i)];
    const auto append = [&](CosObj piece) {
        const ByteStream stream = Cos.openStreamData(piece, CosData::decoded);
        if (!stream)
            throw xqExFull(packetsDamaged);
        const AtEnd close([&] { PeluSupport.closeStream(stream); });
        const std::size_t count = std::max<std::size_t>(places[piece], 1);
        // The room left is shared among the places where the stream is still to come: with 900
        // bytes left and three places, it may have 300. So a stream that is repeated many times
        // meets its limit at the first reading.
        const std::string data = ReadWholeStream(stream, (maxStreamData - xdp.size()) / count);
        --places[piece];
        if (data.empty())
            throw xqExFull(packetsDamaged);
        xdp += data;
    };
    if (IsArray(entry)) {
        // A file that was cut off still names the packets whose streams it has lost.
        bool awaitsStream = false;
        for (std::int32_t i = 0; i < Cos.getArrayLength(entry); ++i) {
            const CosObj item = Cos.getArrayItem(entry, i);
            const bool isStream = Cos.getObjectType(item) == CosKind::stream;
            if (isStream)
                append(item);
            else if (awaitsStream || IsNull(item))
                throw xqExFull(packetsDamaged);
            awaitsStream = !isStream;
        }
        // The last name has no stream behind it.
        if (awaitsStream)
            throw xqExFull(packetsDamaged);
    } else
        append(entry);
    return xdp;
}

xqDocument ParseStoredXDP(CosDoc document)
{
    if (IsNull(GetCatalogXFAEntry(document)))
        return nullptr;
    return parse(ReadStoredXDP(document));
}

StoredForm ReadCatalogXFA(CosDoc document, bool showsAlert, bool asksSignatures)
{
    StoredForm form;
    // This only tells the user. The entry is null in this case, so the next condition returns the
    // empty form.
    if (isFormLost(document))
        ReportEngineException(xqExFull(packetsDamaged));
    if (IsNull(GetCatalogXFAEntry(document))
        || (asksSignatures && DigSigPrivHFT
            && !DigSigPrivHFT.checkXFADocument(PDModel.docFromCosDoc(document))))
        return form;
    ReportingEngineErrors([&] {
        const std::string xdp = ReadStoredXDP(document);
        // A parsing error is reported at once by the inner call. The exception then adds the
        // general message through the outer one and skips checkPackets, so the user sees both what
        // is wrong and what it means.
        if (!ReportingEngineErrors([&] { form.xdp = parse(xdp); }))
            throw xqExFull(packetsDamaged);
        checkPackets(form, showsAlert);
    });
    return form;
}

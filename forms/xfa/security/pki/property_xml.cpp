/*
 * Turns cabinets of signature properties into XML and back. Writing lists the entries of a
 * cabinet, gives each an element that carries its type, and descends into nested cabinets. Reading
 * walks the same structure, uses that type to choose how the text is put back, and passes over
 * elements of other namespaces. Both directions depend on the same type names, so a kind that is
 * added to one has to be added to the other.
 */
#include "forms/xfa/security/pki/property_xml.h"

#include "forms/host/tables/host_callback.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/security/base/elements.h"
#include "pellumo/api/as_extra.h"

namespace {

// Limits the recursion when reading, since the XML may be nested as deeply as its writer liked.
// Counting starts at 0, so the levels 0 to 31 are read.
constexpr int maximumDepth = 32;

xqAtom propertyNamespace()
{
    return "http://ns.pellumo.example/pdf/2006"_xa;
}

struct Entry {
    std::string key;
    CabType type;
};

// Runs inside the host's enumeration, so it does no more than copy the key and note the kind; the
// values are fetched afterwards.
bool listEntry(HostCab, const char* key, CabType type, void* entries)
{
    static_cast<std::vector<Entry>*>(entries)->push_back({key, type});
    return true;
}

struct TypedText {
    xqAtom type;
    xqString text;
};

TypedText textOf(const CAS::Cab& cabinet, const Entry& entry)
{
    const char* key = entry.key.c_str();
    xqString number;
    // Each kind needs its own getter, and the name beside it is what putValue will look for. A
    // kind that isn't listed gives an empty text, which makes the caller leave out the entry.
    switch (entry.type) {
    case CabType::boolean:
        return {"boolean"_xa, cabinet.getBool(key, false) ? "true" : "false"};
    case CabType::integer:
        return {"integer"_xa, number.assignLong(cabinet.getInt(key, 0))};
    case CabType::atom:
        return {"atom"_xa, Core.getAtomString(cabinet.getAtom(key, Atom::none))};
    case CabType::real:
        return {"double"_xa,
            number.assignDouble(ASExtra.getCabDouble(cabinet.handle(), key, 0), 8, false)};
    case CabType::string:
        return {"string"_xa, cabinet.getString(key)};
    case CabType::text:
        return {"text"_xa, xqString(cabinet.getText(key).utf8())};
    case CabType::unsignedInteger:
        return {"unsigned"_xa,
            number.assignUnsignedLong(ASExtra.getCabUnsigned(cabinet.handle(), key, 0))};
    default:
        return {};
    }
}

xqElementImpl& appendTyped(xqElementImpl& parent, xqAtom name, xqAtom type)
{
    xqElementImpl& element = AppendElement(parent, propertyNamespace(), name);
    element.setAttribute("type"_xa, type);
    return element;
}

// The entries are listed first: no error of the engine may pass through the host.
void WriteCabinetEntryXML(const CAS::Cab& cabinet, xqElementImpl& parent)
{
    std::vector<Entry> entries;
    ASExtra.enumerateCab(cabinet.handle(), hostCallback<listEntry>(), &entries);
    for (const Entry& entry : entries) {
        const xqAtom name = InternAtom(entry.key);
        // A nested cabinet gets its element even if it turns out to be empty, whereas another
        // entry gets one only if it has text.
        if (entry.type == CabType::cabinet)
            WriteCabinetEntryXML(
                cabinet.getCab(entry.key), appendTyped(parent, name, "cabinet"_xa));
        else if (const auto [type, text] = textOf(cabinet, entry); !text.isEmpty())
            AppendText(appendTyped(parent, name, type), text);
    }
}

void putValue(CAS::Cab& cabinet, const char* key, xqAtom type, const xqString& text)
{
    std::int64_t whole = 0;
    double real = 0;
    // Both readings are made beforehand and only the branch that fits the type uses one. Whole
    // numbers are read with 64 bits so that an unsigned value such as 4294967295 survives until it
    // is narrowed. A type that is missing or unknown puts nothing.
    text.toLong(whole);
    text.toDouble(real);
    // Only the word false, in upper or lower case, is false; any other text counts as true.
    if (type == "boolean"_xa)
        cabinet.putBool(key, text.compareNoCase("false") != 0);
    else if (type == "unsigned"_xa)
        cabinet.putUnsigned(key, static_cast<std::uint32_t>(whole));
    else if (type == "integer"_xa)
        cabinet.putInt(key, static_cast<std::int32_t>(whole));
    else if (type == "double"_xa)
        cabinet.putDouble(key, real);
    else if (type == "string"_xa)
        cabinet.putString(key, text.c_str());
    else if (type == "text"_xa)
        cabinet.putTextAdopt(key, NewASTextFromXQString(text));
    else if (type == "atom"_xa)
        ASExtra.putCabAtom(cabinet.handle(), key, Core.atomFromString(text.c_str()));
}

void ReadCabinetEntryXML(CAS::Cab& cabinet, const xqElementImpl* parent, int depth)
{
    // What lies deeper is dropped without an error, and a cabinet at the limit is put without its
    // contents.
    if (depth == maximumDepth)
        return;
    for (const xqElement& element : GetChildElements(parent)) {
        // A SignatureProperty is a mere wrapper: its contents go into the same cabinet and it adds
        // no key. It still counts as a level, so that wrappers within wrappers come to an end too.
        if (IsElementNamed(element.get(), GetDSigNamespace(), "SignatureProperty"_xa))
            ReadCabinetEntryXML(cabinet, element.get(), depth + 1);
        if (element->getNamespaceURI() != propertyNamespace())
            continue;
        const char* key = element->getLocalName().c_str();
        const xqAtom type = element->getAttribute("type"_xa);
        if (type == "cabinet"_xa) {
            CAS::Cab inner = CAS::Cab::create();
            ReadCabinetEntryXML(inner, element.get(), depth + 1);
            // Put only after it has been filled, since the move gives the inner cabinet away.
            cabinet.putCab(key, std::move(inner));
        } else if (const xqString text(GetChildText(element.get())); !text.isEmpty()) {
            putValue(cabinet, key, type, text);
        }
    }
}

}

bool WriteSignatureProperty(xqElementImpl& properties, xqAtom name, const CAS::Cab& cabinet)
{
    if (cabinet.numKeys() == 0)
        return false;
    xqElementImpl& property = AppendElement(properties, GetDSigNamespace(), "SignatureProperty"_xa);
    // The outermost element bears the given name and the type cabinet, so that reading it back
    // yields a cabinet under that name.
    WriteCabinetEntryXML(cabinet, DeclareOwnNamespace(appendTyped(property, name, "cabinet"_xa)));
    return true;
}

CAS::Cab ReadSignatureProperties(const xqElementImpl* properties)
{
    CAS::Cab cabinet = CAS::Cab::create();
    ReadCabinetEntryXML(cabinet, properties, 0);
    return cabinet;
}

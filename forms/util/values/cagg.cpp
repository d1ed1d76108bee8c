/*
 * Builds, copies, moves and compares values and gives typed access to what they hold. The
 * accessors share one path: convert the value in place, then return a reference into the payload
 * variant, so the value keeps the new type afterwards. Texts, dictionaries and arrays are shared
 * by copies until edit() is called; streams and copied actions sit in counted records that copies
 * go on sharing. Dictionaries are keyed by atom or by text, and the two functions at the end
 * translate between these, so that either kind can be reached with either key.
 */
#include "forms/util/values/cagg.h"

#include "forms/host/tables/host_calls.h"
#include "forms/host/values/text.h"
#include "pellumo/api/core.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>
#include <string_view>
#include <utility>

namespace {

// A sign, a space or an empty key makes it a word and not a number.
bool isNumericKey(const FormString& key)
{
    const std::string_view text = key.bytes();
    return key.kind() == FormString::pdfDocEncoding && !text.empty()
        && text.find_first_not_of("0123456789") == text.npos;
}

}

bool CompareStringDictKeys::operator()(const FormString& a, const FormString& b) const
{
    const bool aIsNumeric = isNumericKey(a), bIsNumeric = isNumericKey(b);
    if (aIsNumeric != bIsNumeric)
        return aIsNumeric;
    // Words go by encoding first, so the same letters held in two encodings are two different
    // keys.
    if (!aIsNumeric)
        return a.kind() != b.kind() ? a.kind() < b.kind() : a.bytes() < b.bytes();
    // With leading zeros cut, the longer run of digits is the larger number, and runs of equal
    // length compare as text: "9" comes before "10". No integer is parsed, so a key of 30 digits
    // can't overflow. "000" is cut to nothing, and so is "0", which makes them one key.
    const auto digits = [](const FormString& key) {
        std::string_view text = key.bytes();
        text.remove_prefix(std::min(text.find_first_not_of('0'), text.size()));
        return text;
    };
    const std::string_view first = digits(a), second = digits(b);
    return first.size() != second.size() ? first.size() < second.size() : first < second;
}

// Runs when the last value that shares the record goes. A stream that isn't owned stays open.
CAgg::CountedStm::~CountedStm()
{
    if (owned && stream)
        PeluSupport.closeStream(stream);
}

CAgg::CPDActionClipboardData::~CPDActionClipboardData()
{
    if (data)
        PDModel.destroyActionCopy(data);
}

CAgg::CAgg() = default;
CAgg::CAgg(const CAgg& other) = default;
CAgg::~CAgg() = default;

CAgg::CAgg(CAgg&& other) noexcept
    : payload_(std::move(other.payload_))
{
    // A moved-from variant keeps its old alternative with a hollowed payload, so the source has to
    // be set to Empty explicitly.
    other.payload_.emplace<std::monostate>();
}

CAgg& CAgg::operator=(const CAgg& other)
{
    // The copy is complete before the old contents are released, so an entry of this value can be
    // the source.
    return *this = CAgg(other);
}

CAgg& CAgg::operator=(CAgg&& other) noexcept
{
    // An empty value can't contain the other one, so the payload can be moved directly.
    if (getType() == Type::Empty) {
        payload_ = std::move(other.payload_);
        other.payload_.emplace<std::monostate>();
        return *this;
    }
    // The other one may live inside this value.
    const Payload old = std::exchange(payload_, std::exchange(other.payload_, {}));
    // The old payload is destroyed on return, when the new one is in place and the source is
    // already Empty.
    return *this;
}

CAgg::CAgg(const CAS::Text& text)
    : payload_(CopyOnWrite(text))
{
}

CAgg::CAgg(HeldPage page)
    : payload_(std::move(page))
{
}

CAgg::CAgg(StringDict entries)
    : payload_(CopyOnWrite(std::move(entries)))
{
}

CAgg::CAgg(AtomDict entries)
    : payload_(CopyOnWrite(std::move(entries)))
{
}

CAgg::CAgg(Array elements)
    : payload_(CopyOnWrite(std::move(elements)))
{
}

template <IsCAggPayload Value>
CAgg::CAgg(Value value)
    : payload_(std::in_place_type<Value>, std::move(value))
{
}

// The constructor template is defined in this source file, so a type added to IsCAggPayload also
// needs an instantiation here, or its users won't link.
template CAgg::CAgg(CosObj);
template CAgg::CAgg(CosDoc);
template CAgg::CAgg(PDAnnot);
template CAgg::CAgg(PDDoc);
template CAgg::CAgg(FormString);
template CAgg::CAgg(Atom);
template CAgg::CAgg(std::int32_t);
template CAgg::CAgg(bool);
template CAgg::CAgg(double);
template CAgg::CAgg(ColorSpec);
template CAgg::CAgg(HostTimeRec);
template CAgg::CAgg(FixedRect);
template CAgg::CAgg(FixedPoint);
template CAgg::CAgg(FixedQuad);
template CAgg::CAgg(FixedMatrix);
template CAgg::CAgg(CosObjShadow);
template CAgg::CAgg(HostIcon);
template CAgg::CAgg(Int4);
template CAgg::CAgg(DoubleRect);

void CAgg::clear()
{
    *this = CAgg();
}

bool CAgg::equals(const CAgg& other) const
{
    // Nothing is converted for the comparison: the integer 1 and the double 1.0 are unequal.
    if (getType() != other.getType())
        return false;
    // Payloads that stand for something in the host are compared by what they refer to: two holds
    // on one page are equal when document and page number agree. Stream records are equal when
    // they are the same record or have the same stream; two separate records without a stream
    // differ. Copied actions are equal only as the same record.
    return std::visit(
        [&]<class Value>(const Value& a) {
            const Value& b = std::get<Value>(other.payload_);
            if constexpr (std::same_as<Value, CosObj>)
                return Cos.objectsEqual(a, b);
            else if constexpr (std::same_as<Value, CosObjShadow>)
                return Cos.objectsEqual(a.getObject(), b.getObject());
            else if constexpr (std::same_as<Value, PDAnnot>)
                return PDModel.annotsEqual(a, b);
            else if constexpr (std::same_as<Value, HeldPage>)
                return a.get() == b.get()
                    || (a && b && PDModel.getPageDoc(a.get()) == PDModel.getPageDoc(b.get())
                        && PDModel.getPageNumber(a.get()) == PDModel.getPageNumber(b.get()));
            else if constexpr (std::same_as<Value, std::shared_ptr<CountedStm>>)
                return a == b || (a->stream && a->stream == b->stream);
            else if constexpr (std::same_as<Value, CopyOnWrite<CAS::Text>>)
                return a.read().compare(b.read()) == 0;
            else if constexpr (requires { a.read(); })
                return a.read() == b.read();
            else
                return a == b;
        },
        payload_);
}

CosObj& CAgg::asCosObj(CosDoc document)
{
    convertTo(Type::CosObj, document);
    return std::get<CosObj>(payload_);
}

CAS::Text& CAgg::asText()
{
    convertTo(Type::Text);
    // edit() separates this value from its copies first, so writing through the reference doesn't
    // reach them. It is needed even if the caller just reads, because the reference allows
    // writing.
    return std::get<CopyOnWrite<CAS::Text>>(payload_).edit();
}

FormString& CAgg::asFormString()
{
    convertTo(Type::String);
    return std::get<FormString>(payload_);
}

Atom& CAgg::asAtom()
{
    convertTo(Type::Atom);
    return std::get<Atom>(payload_);
}

std::int32_t& CAgg::asInt()
{
    convertTo(Type::Int);
    return std::get<std::int32_t>(payload_);
}

bool& CAgg::asBool()
{
    convertTo(Type::Bool);
    return std::get<bool>(payload_);
}

double& CAgg::asDouble()
{
    convertTo(Type::Double);
    return std::get<double>(payload_);
}

ColorSpec& CAgg::asColor()
{
    convertTo(Type::Color);
    return std::get<ColorSpec>(payload_);
}

HostTimeRec& CAgg::asDate()
{
    convertTo(Type::Date);
    return std::get<HostTimeRec>(payload_);
}

FixedRect& CAgg::asFixedRect()
{
    convertTo(Type::FixedRect);
    return std::get<FixedRect>(payload_);
}

CosObjShadow& CAgg::asCosObjShadow(CosDoc document)
{
    convertTo(Type::CosObjShadow, document);
    return std::get<CosObjShadow>(payload_);
}

CAgg::StringDict& CAgg::asStringDict()
{
    convertTo(Type::StringDict);
    return std::get<CopyOnWrite<StringDict>>(payload_).edit();
}

CAgg::AtomDict& CAgg::asAtomDict()
{
    convertTo(Type::AtomDict);
    return std::get<CopyOnWrite<AtomDict>>(payload_).edit();
}

CAgg::Array& CAgg::asArray()
{
    convertTo(Type::Array);
    return std::get<CopyOnWrite<Array>>(payload_).edit();
}

ByteStream& CAgg::asStream()
{
    convertTo(Type::Stream);
    // Assigning through this reference changes the stream for the copies too, because they share
    // the record.
    return std::get<std::shared_ptr<CountedStm>>(payload_)->stream;
}

ByteStream& CAgg::asStreamWithOwnership(bool owned)
{
    // Has to come first, since it makes the record in which the flag is then set.
    ByteStream& stream = asStream();
    std::get<std::shared_ptr<CountedStm>>(payload_)->owned = owned;
    return stream;
}

ActionClipboard& CAgg::asActionClipboard()
{
    convertTo(Type::ActionClipboard);
    return std::get<std::shared_ptr<CPDActionClipboardData>>(payload_)->data;
}

HostIcon& CAgg::asIcon()
{
    convertTo(Type::Icon);
    return std::get<HostIcon>(payload_);
}

CAgg& CAgg::getEntry(Atom key)
{
    // A dictionary with text keys keeps them and the atom is translated. Other values end up with
    // atom keys; getEntryByString makes the opposite choice.
    if (getType() == Type::StringDict)
        return asStringDict()[TextFromAtom(key)];
    return asAtomDict()[key];
}

CAgg& CAgg::getEntryByString(const FormString& key)
{
    if (getType() == Type::AtomDict)
        return asAtomDict()[AtomFromText(key)];
    return asStringDict()[key];
}

CAgg& CAgg::getEntryByCString(const char* key)
{
    return getEntryByString(FormString(key, FormString::detect));
}

const CAgg* CAgg::find(Atom key) const
{
    const auto findIn = [](const auto& dictionary, const auto& key) {
        const auto entry = dictionary.find(key);
        return entry == dictionary.end() ? nullptr : &entry->second;
    };
    if (const auto* entries = std::get_if<CopyOnWrite<AtomDict>>(&payload_))
        return findIn(entries->read(), key);
    // As text the key follows the dictionary's own order, so the atom "007" finds the entry "7".
    if (const auto* entries = std::get_if<CopyOnWrite<StringDict>>(&payload_))
        return findIn(entries->read(), TextFromAtom(key));
    return nullptr;
}

void CAgg::removeKey(Atom key)
{
    // Converts like the other accessors: a dictionary with text keys has atom keys afterwards,
    // even when the key was absent.
    asAtomDict().erase(key);
}

CAgg& CAgg::elementAt(std::uint32_t index)
{
    Array& elements = asArray();
    if (index >= elements.size()) {
        if (index >= maxLength)
            raiseHostError(errBadParameter);
        // New places are Empty: index 5 in an array of two gives six elements, with 2 to 5 empty.
        elements.resize(index + 1);
    }
    return elements[index];
}

void CAgg::mergeFrom(CAgg source, bool deep)
{
    // Entries are moved out of the source, which is this call's own copy. In a deep merge the type
    // of the incoming entry decides; what stands under its key is turned into a dictionary by the
    // nested call.
    const auto merge = [deep](auto& target, auto& entries) {
        for (auto& [key, entry] : entries) {
            const bool isDictionary
                = entry.getType() == Type::StringDict || entry.getType() == Type::AtomDict;
            const auto old = target.find(key);
            if (deep && isDictionary && old != target.end())
                old->second.mergeFrom(std::move(entry), deep);
            else
                target[key] = std::move(entry);
        }
    };
    // The kind of keys in the source decides the kind in the result. A source that is an array
    // arrives under the text keys "0", "1" and so on.
    if (source.getType() == Type::AtomDict)
        merge(asAtomDict(), source.asAtomDict());
    else
        merge(asStringDict(), source.asStringDict());
}

Atom AtomFromText(const FormString& text)
{
    const FormString name = text.as(FormString::pdfText);
    if (name.kind() != FormString::utf16)
        return Core.atomFromString(name.bytes().data());
    // UTF-16 text has zero bytes inside and can't be passed as a C string, so it goes as UTF-8.
    return Core.atomFromString(name.toText().utf8().c_str());
}

FormString TextFromAtom(Atom atom)
{
    const char* name = atom == Atom::none ? "" : Core.getAtomString(atom);
    const FormString text(name, FormString::pdfDocEncoding);
    // ASCII reads the same in PDFDocEncoding and in UTF-8, so such a name needs no further test.
    if (std::all_of(name, name + text.bytes().size(), [](char c) { return c > 0; }))
        return text;
    CAS::Text unicode = CAS::Text::fromUTF8(text.bytes());
    const FormString decoded = FormString::fromText(unicode.handle());
    // The decoded text is taken only if it leads back to the same atom. The bytes C3 A9 would
    // decode to one accented letter that PDFDocEncoding has itself, so they remain two characters.
    const bool isUTF8 = decoded.kind() == FormString::utf16 && AtomFromText(decoded) == atom;
    return isUTF8 ? decoded : text;
}

/*
 * Carries values into host cabinets and back. toCab walks an array or a dictionary and passes its
 * entries to PutCAggIntoCab, which reduces them to types that a cabinet can hold and calls toCab
 * again for nested containers. setFromCab goes the other way through AddCabEntryToCAgg, which
 * calls it again for inner cabinets. Dictionary keys are escaped on the way in and unescaped on
 * the way out.
 */
#include "forms/util/values/cagg.h"

#include "forms/host/tables/host_callback.h"
#include "forms/host/values/cab.h"
#include "forms/host/values/text.h"
#include "forms/util/strings/marked_string.h"
#include "forms/util/strings/numbers.h"
#include "forms/util/values/cab_entries.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/ascii.h"

#include <string>
#include <string_view>
#include <utility>

namespace {

using Type = CAgg::Type;

// Stands for the empty key. No other key is escaped to this, since an underscore is written as
// "_005f" and s is no hex digit.
constexpr const char* emptyKey = "_sSs_";

// ASCII letters and digits stand for themselves, every other UTF-16 unit is written as "_%04x".
std::string EscapeCabKey(const FormString& key)
{
    // "a b" becomes "a_0020b".
    std::string escaped;
    for (const char16_t unit : key.units()) {
        if (isASCIILetterOrDigit(unit))
            escaped += static_cast<char>(unit);
        else
            escaped += FormatString("_%04x", unit);
    }
    return escaped.empty() ? emptyKey : escaped;
}

FormString unescapeCabKey(std::string_view key)
{
    std::u16string units;
    if (key == emptyKey)
        key = {};
    while (!key.empty()) {
        // An underscore with no readable number after it stands for itself. "_0041b" gives "Ab":
        // five characters are consumed for the first unit, one for the second.
        const auto unit = key[0] == '_' ? readHex(key.substr(1), 4) : std::nullopt;
        units += static_cast<char16_t>(unit.value_or(static_cast<unsigned char>(key[0])));
        key.remove_prefix(unit ? 5 : 1);
    }
    // The two bytes in front are the byte order mark of big-endian UTF-16.
    return FormString("\xFE\xFF" + toBigEndian(units), FormString::utf16).as(FormString::pdfText);
}

// The cabinet's view of a stream is the handle; the value keeps the stream open for it.
struct StreamCell {
    // Has to stay the first member: AddCabEntryToCAgg reads the cell through a pointer to a
    // stream.
    ByteStream stream;
    CAgg value;
    static void destroy(void* cell) { delete static_cast<StreamCell*>(cell); }
};

void AddCabEntryToCAgg(HostCab cabinet, const char* key, CabType type, CAgg& target)
{
    // Called just where something is stored, so a pointer of another kind or an unknown type
    // leaves no entry behind.
    const auto entry = [&]() -> CAgg& { return target.getEntryByString(unescapeCabKey(key)); };
    switch (type) {
    case CabType::boolean:
        entry() = ASExtra.getCabBool(cabinet, key, false);
        break;
    case CabType::integer:
        entry() = ASExtra.getCabInt(cabinet, key, 0);
        break;
    case CabType::atom:
        entry() = ASExtra.getCabAtom(cabinet, key, Atom::none);
        break;
    case CabType::real:
        entry() = ASExtra.getCabDouble(cabinet, key, 0.0);
        break;
    case CabType::string:
        entry() = FormString(ASExtra.getCabString(cabinet, key), FormString::detect);
        break;
    case CabType::text:
        entry() = FormString::fromText(ASExtra.getCabText(cabinet, key));
        break;
    case CabType::pointer:
        if (void* cell = ASExtra.getCabPointer(cabinet, key, "ASStm")) {
            CAgg& value = entry();
            // Emptied first, so that asStream makes a new record instead of changing one that
            // copies share. The new record doesn't own the stream, and a null stream leaves the
            // value Empty.
            value.clear();
            if (const ByteStream stream = *static_cast<ByteStream*>(cell))
                value.asStream() = stream;
        } else if (void* icon = ASExtra.getCabPointer(cabinet, key, "AVIcon")) {
            entry() = static_cast<HostIcon>(icon);
        }
        break;
    case CabType::cabinet:
        entry().setFromCab(ASExtra.getCabCab(cabinet, key));
        break;
    case CabType::null:
        entry().clear();
        break;
    case CabType::unsignedInteger:
        entry() = static_cast<std::int32_t>(ASExtra.getCabUnsigned(cabinet, key, 0));
        break;
    default:
        break;
    }
}

}

void PutCAggIntoCab(CAS::Cab& cabinet, const char* key, CAgg value)
{
    cabinet.ensure();
    // Empty values and copied actions become a stream value without a stream, because Stream is
    // the first of these types in defaultOrder. AddCabEntryToCAgg turns that back into Empty. A
    // page becomes its number.
    value.convertToAnyOf({Type::Array, Type::StringDict, Type::String, Type::Atom, Type::Bool,
        Type::Int, Type::Double, Type::Stream, Type::Icon});
    switch (value.getType()) {
    case Type::String:
        ASExtra.putCabText(cabinet.handle(), key, value.asFormString().toText().release());
        break;
    case Type::Atom:
        ASExtra.putCabAtom(cabinet.handle(), key, value.asAtom());
        break;
    case Type::Int:
        ASExtra.putCabInt(cabinet.handle(), key, value.asInt());
        break;
    case Type::Bool:
        ASExtra.putCabBool(cabinet.handle(), key, value.asBool());
        break;
    case Type::Double:
        ASExtra.putCabDouble(cabinet.handle(), key, value.asDouble());
        break;
    case Type::StringDict:
    case Type::Array:
        ASExtra.putCabCab(cabinet.handle(), key, value.toCab().release());
        break;
    case Type::Stream: {
        // Read before the value moves into the cell, since the move empties it.
        const ByteStream stream = value.asStream();
        ASExtra.putCabPointer(cabinet.handle(), key, "ASStm",
            new StreamCell{stream, std::move(value)}, hostCallback<StreamCell::destroy>());
        break;
    }
    case Type::Icon:
        // Without a destroy callback the icon isn't freed along with the cabinet.
        ASExtra.putCabPointer(cabinet.handle(), key, "AVIcon", value.asIcon(), nullptr);
        break;
    default:
        break;
    }
}

CAS::Cab CAgg::toCab() const
{
    CAS::Cab cabinet = CAS::Cab::create();
    // The copy shares its contents with this value, and read() below leaves them shared where
    // asArray() would separate them.
    CAgg container = *this;
    container.convertToAnyOf({Type::Array, Type::StringDict});
    if (container.getType() == Type::Array) {
        std::int32_t index = 0;
        for (const CAgg& element : std::get<CopyOnWrite<Array>>(container.payload_).read())
            PutCAggIntoCab(cabinet, std::to_string(index++).c_str(), element);
    } else {
        for (const auto& [key, entry] :
            std::get<CopyOnWrite<StringDict>>(container.payload_).read())
            PutCAggIntoCab(cabinet, EscapeCabKey(key).c_str(), entry);
    }
    return cabinet;
}

void CAgg::setFromCab(HostCab cabinet)
{
    convertTo(Type::StringDict);
    std::int32_t position = 0;
    bool isArray = true;
    for (const auto& [key, type] : ListCabEntries(cabinet)) {
        // Holds as long as the keys run "0", "1", "2" in the cabinet's own order; "1", "0" stays a
        // dictionary. A cabinet without entries passes the test as well and gives an array.
        isArray = isArray && key == std::to_string(position++);
        AddCabEntryToCAgg(cabinet, key.c_str(), type, *this);
    }
    if (isArray)
        convertTo(Type::Array);
}

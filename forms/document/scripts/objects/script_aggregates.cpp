/*
 * Converts values between scripts and CAgg in both directions, and finds the CosObj behind a
 * script object. Reading runs through one ValueReader per conversion, which recurses over arrays
 * and dictionaries while sharing one path and one count. Writing recurses through
 * CAggToScriptValue and the helpers that build arrays, dictionaries and shadow objects. A
 * CosObjShadow travels as private data of a script object, so what writing makes of it is
 * recognized when it is read again. Scripts may run during a read, so its result reaches the
 * caller's aggregate only after the document has been checked once more.
 */
#include "forms/document/scripts/objects/script_aggregates.h"

#include "forms/document/scripts/objects/stream_object.h"
#include "forms/host/script_engine/brackets.h"
#include "forms/host/script_engine/script_values.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/values/cagg.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/eshft.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <algorithm>
#include <string_view>

namespace {

using Type = CAgg::Type;
using CosObjProvider = CosObj (*)(ScriptObject object);

// Bounds the recursion of ValueReader::read. What lies inside 64 nested objects is refused, even a
// plain number, because the check comes before the look at its type.
constexpr std::size_t maxDepth = 64;
// 32768 values pass and the next one raises. Objects and arrays count as well as what they hold,
// and so do undefined elements.
constexpr std::int32_t maxValues = 1 << 15;
constexpr const char* shadowKey = "*";

CosObjShadow* shadowOf(ScriptObject object)
{
    return static_cast<CosObjShadow*>(ESHFT.getPrivateData(object, shadowKey));
}

// Reached through the private data "CosObjProvider", by way of GetScriptObjectCosObj. Its
// signature has to stay that of CosObjProvider, since the pointer is stored as void* and the
// compiler cannot check the cast back.
CosObj CosObjShadowProvider(ScriptObject object)
{
    const CosObjShadow* shadow = shadowOf(object);
    return shadow ? shadow->getObject() : Cos.getNullObject();
}

// The script object owns its shadow, which ends here. The key is cleared so that a later shadowOf
// gets null and not a dangling pointer.
bool CosObjShadowFinalizer(ScriptObject object)
{
    delete shadowOf(object);
    ESHFT.setPrivateData(object, shadowKey, nullptr);
    return true;
}

bool hasMethod(ScriptObject object, const char* name)
{
    const ScriptObject member = ESHFT.getNamedProperty(object, name);
    return member && ESHFT.isFunction(member);
}

// One conversion of a script's value. Objects that stand in many places are converted as often, so
// it is the values in all that are counted.
class ValueReader {
public:
    CAgg read(ScriptValue value, bool textKeys)
    {
        // Both limits are tested before the value is looked at, so that a huge array of undefined
        // elements ends here too.
        if (++count_ > maxValues || path_.size() >= maxDepth)
            raiseHostError(errOutOfMemory);
        switch (ESHFT.getValueType(value)) {
        case ScriptType::boolean:
            return ESHFT.toBool(value);
        case ScriptType::number:
            return ESHFT.toNumber(value);
        case ScriptType::string:
            return ScriptValueToText(value);
        case ScriptType::object:
            break;
        default:
            return {};
        }
        const StScriptContext context{ESHFT.getValueContext(value)};
        const ScriptObject object = ESHFT.toObject(value, true);
        // Only the objects that enclose this one are compared. In {a: x, b: x} both entries get a
        // full x, while loop.self = loop gives an empty entry.
        if (std::ranges::find(path_, object) != path_.end())
            return {};
        path_.push_back(object);
        CAgg aggregate = readObject(value, object, textKeys);
        path_.pop_back();
        return aggregate;
    }

private:
    CAgg readObject(ScriptValue value, ScriptObject object, bool textKeys)
    {
        // The order of the tests matters: String objects, dates and streams are objects as well,
        // and would end as dictionaries of their properties if they were not picked out first.
        const std::string_view className = ESHFT.getClassName(ESHFT.getObjectClass(object));
        if (className == "Icon" || className == "CosObj")
            return GetScriptObjectCosObj(object);
        if (const CosObjShadow* shadow = shadowOf(object))
            return *shadow;
        if (className == "String")
            return ScriptValueToText(value);
        if (HostTimeRec time; ScriptDateToTimeRec(value, time))
            return time;
        // Having either method is enough, so a script can pass {read: () => '41'} as a stream.
        if (className == "Stream" || hasMethod(object, "read") || hasMethod(object, "write")) {
            CAgg stream;
            stream.asStreamWithOwnership(true) = GetObjectReadStream(object);
            return stream;
        }
        if (!ESHFT.isArray(object))
            return readDictionary(object, textKeys);
        CAgg::Array elements;
        ForEachScriptElement(
            object, [&](ScriptValue element) { elements.push_back(read(element, false)); });
        return elements;
    }

    // State for one enumeration, handed to `add` as its data pointer. `entries` has to stay below
    // `textKeys`, because its initializer reads it and members are initialized in the order of
    // their declaration.
    struct Dictionary {
        ValueReader& reader;
        bool textKeys;
        CAgg entries = textKeys ? CAgg{CAgg::StringDict{}} : CAgg{CAgg::AtomDict{}};

        static bool add(ScriptObject, const char* name, ScriptValue value, void* data)
        {
            auto& [reader, textKeys, entries] = *static_cast<Dictionary*>(data);
            const FormString key{name, FormString::utf16};
            CAgg entry = reader.read(value, textKeys);
            (textKeys ? entries.getEntryByString(key) : entries.getEntry(AtomFromText(key)))
                = std::move(entry);
            return true;
        }
    };

    CAgg readDictionary(ScriptObject object, bool textKeys)
    {
        // The callback gets this same reader, so nested values count towards the same limits and
        // see the same path.
        Dictionary dictionary{*this, textKeys};
        if (!ESHFT.enumeratePropertiesUnicode(object, hostCallback<Dictionary::add>(), &dictionary))
            raiseHostError(errGeneral);
        // Without the move the whole tree would be copied, since a plain return moves a local
        // variable but not a member of one.
        return std::move(dictionary.entries);
    }

    // The objects being read now, outermost first; the size is the depth of nesting. An exception
    // leaves entries behind, which does not matter as the reader is dropped with it.
    std::vector<ScriptObject> path_;
    std::int32_t count_ = 0;
};

// Recurses together with CAggToScriptValue: the fresh undefined value is the slot that the call
// fills.
ScriptValue newValueOf(ScriptContext context, const CAgg& aggregate)
{
    const ScriptValue value = ESHFT.newUndefinedValue(context, true);
    CAggToScriptValue(value, aggregate);
    return value;
}

void setMember(ScriptObject object, const char* name, const CAgg& aggregate)
{
    const ScriptContext context = ESHFT.getObjectContext(object);
    ESHFT.setProperty(
        object, ESHFT.newStringValue(context, true, name), newValueOf(context, aggregate));
}

// The new object owns a copy of the shadow until CosObjShadowFinalizer deletes it. The provider is
// set beside it so that GetScriptObjectCosObj can resolve the object without knowing its class.
ScriptObject newShadowObject(ScriptContext context, const CosObjShadow& shadow)
{
    const ScriptObject object = ESHFT.newObjectOfClass(context, true, "CosObjShadow", nullptr);
    ESHFT.setPrivateData(object, shadowKey, new CosObjShadow{shadow});
    ESHFT.setPrivateData(object, "CosObjProvider", reinterpret_cast<void*>(CosObjShadowProvider));
    ESHFT.setFinalizer(object, hostCallback<CosObjShadowFinalizer>());
    return object;
}

ScriptObject newDictionaryObject(ScriptContext context, const CAgg::StringDict& entries)
{
    const ScriptObject object = ESHFT.newObjectOfClass(context, true, "Aggregate", nullptr);
    // The UTF-16 form of the key is a temporary that lasts until setMember returns, so its pointer
    // must not be kept beyond that call.
    for (const auto& [key, entry] : entries)
        setMember(object, key.as(FormString::utf16).data(), entry);
    return object;
}

ScriptObject newArrayObject(ScriptContext context, const CAgg::Array& elements)
{
    std::vector<ScriptValue> values;
    for (const CAgg& element : elements)
        values.push_back(newValueOf(context, element));
    return NewScriptArray(context, values);
}

// Scripts get an icon as a stream object of its data, with `width` and `height` as extra members.
// The result is cleared when the data cannot be had.
void setIcon(ScriptValue result, ScriptContext context, HostIcon icon)
{
    std::int32_t width, height;
    ByteStream data;
    if (!PeluViewUserInterface.getIconData(icon, &width, &height, &data))
        return ESHFT.clearValue(result);
    const ScriptObject object = NewStreamObject(context, true, data, true);
    setMember(object, "width", width);
    setMember(object, "height", height);
    ESHFT.setObjectResult(result, object);
}

}

void ScriptValueToCAgg(CAgg& aggregate, ScriptValue value, bool textKeys)
{
    const StScriptContext context{ESHFT.getValueContext(value)};
    const ScriptObject global = ESHFT.getGlobalObject(context.get());
    const PDDoc document = ESHFT.getObjectDoc(global);
    // Read into a local first, so that an error leaves `aggregate` as it was.
    CAgg read = guardCallback([&] { return ValueReader{}.read(value, textKeys); });
    if (ESHFT.getObjectDoc(global) != document) // closed, with the PDF objects that were read
        raiseHostError(errGeneral);
    aggregate = std::move(read);
}

void CAggToScriptValue(ScriptValue result, const CAgg& aggregate)
{
    if (aggregate.getType() == Type::Empty)
        return ESHFT.clearValue(result);
    CAgg value = aggregate;
    // The conversion works in place, hence the copy. The list names the types that the switch
    // below handles; elements of arrays and dictionaries are converted when their own turn comes.
    value.convertToAnyOf({Type::StringDict, Type::Array, Type::Double, Type::Bool, Type::String,
        Type::Date, Type::CosObjShadow, Type::Stream, Type::Icon});

    const StScriptContext bracket{ESHFT.getValueContext(result)};
    const ScriptContext context = bracket.get();
    const auto set = [&](ScriptObject object) { ESHFT.setObjectResult(result, object); };
    switch (value.getType()) {
    case Type::String:
        return SetScriptText(result, value.asFormString());
    case Type::Bool:
        return ESHFT.setBoolResult(result, value.asBool());
    case Type::Double:
        return ESHFT.setNumberResult(result, value.asDouble());
    case Type::Date:
        // A date with month 0 or day 0 names no day, so it becomes null instead of some
        // neighbouring date.
        if (value.asDate().month < 1 || value.asDate().day < 1)
            return set(nullptr);
        return TimeRecToScriptDate(result, value.asDate());
    case Type::CosObjShadow:
        return set(newShadowObject(context, value.asCosObjShadow(nullptr)));
    case Type::StringDict:
        return set(newDictionaryObject(context, value.asStringDict()));
    case Type::Array:
        return set(newArrayObject(context, value.asArray()));
    case Type::Stream:
        return set(NewSharedStreamObject(context, value));
    case Type::Icon:
        return setIcon(result, context, value.asIcon());
    default:
        return set(nullptr);
    }
}

// The "Dead" mark comes first, so that an object marked so gives the null object even if it still
// holds a CosObj or a provider.
CosObj GetScriptObjectCosObj(ScriptObject object)
{
    if (ESHFT.getPrivateData(object, "Dead"))
        return Cos.getNullObject();
    if (const void* held = ESHFT.getPrivateData(object, "CosObj"))
        return *static_cast<const CosObj*>(held);
    const auto provide
        = reinterpret_cast<CosObjProvider>(ESHFT.getPrivateData(object, "CosObjProvider"));
    return provide ? provide(object) : Cos.getNullObject();
}

ScriptObject NewCosScriptObject(
    ScriptContext context, const char* className, PDDoc document, CosObj object)
{
    // The record lives on the stack, so the creator has to take what it needs from it before the
    // call returns.
    ScriptCosObjRecord record{document, object};
    return ESHFT.newObjectFromCreator(context, className, &record);
}

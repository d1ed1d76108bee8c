/*
 * Builds the members of script objects out of native routines and lets native code use script
 * objects in turn. The define functions wrap a routine in an engine function, which comes back
 * through callNative whenever a script uses it. From there callMember checks nesting and the
 * reading-only mode, and callRoutine passes the arguments on in the form that the kind of member
 * expects. In the other direction, properties are read, written and listed through attempt and
 * callIntrinsic, whose empty result stands for a failure. A failed getProperty, setProperty or
 * callMethod goes to the exception hooks, while the simpler queries just answer with zero, null or
 * false.
 */
#include "pellumo/core/errors.h"
#include "pellumo/script/engine.h"

#include <algorithm>
#include <charconv>
#include <new>

namespace pellumo::script {
namespace {

// Native members call scripts, which call native members: this many fit on the stack.
constexpr std::size_t deepestNativeCall = 200;

// Counts the native calls that are under way, one inside of another. callNative raises it and puts
// the former value back, even after an exception.
std::size_t runningMembers = 0;

Value ownValueOf(ScriptObject object)
{
    return Value{object->context, HeldObject{object}};
}

// All routines are stored as one pointer type, so the kind alone tells which type this one really
// has. A wrong kind would call it with the wrong parameters. The caller has to set the context of
// the result beforehand, since everything here is made in that context.
bool callRoutine(const NativeMember& member, ScriptObject object, std::size_t count,
    const JSValueRef* arguments, Value& result)
{
    ScriptContext context = result.context;
    const char* name = member.name.c_str();
    if (member.kind == NativeMember::getter)
        return reinterpret_cast<ScriptGetter>(member.routine)(object, name, &result);
    if (member.kind == NativeMember::setter) {
        // A setter that is called without an argument still gets a value to point to, one made
        // from the context alone.
        Value value = count > 0 ? fromEngine(context, arguments[0]) : Value{context};
        return reinterpret_cast<ScriptSetter>(member.routine)(object, name, &value);
    }
    // A method gets its arguments as one script array, which is empty when there are none.
    const JSObjectRef list = js().JSObjectMakeArray(context->engine, count, arguments, nullptr);
    if (!list)
        throw std::bad_alloc{};
    return reinterpret_cast<ScriptMethod>(member.routine)(
        object, name, objectOf(context, list), &result);
}

// Decides what may still run while ReadingOnly is on. A getter may and a setter may not. A method
// may when its name begins like a query, as "getField" does, or when its object belongs to one of
// the classes that only compute.
bool isReading(const NativeMember& member, ScriptObject object)
{
    constexpr std::string_view readers[] = {"get", "is", "has", "resolve", "toString", "valueOf"};
    constexpr std::string_view computingClasses[] = {"Util", "XMLData", "Stream", "Aggregate"};
    const std::string_view name = member.name;
    if (member.kind != NativeMember::method)
        return member.kind == NativeMember::getter;
    return (name != "getURL" // which opens it
               && std::ranges::any_of(readers, [&](auto start) { return name.starts_with(start); }))
        || (object->hostClass && std::ranges::count(computingClasses, object->hostClass->name) > 0);
}

// The exception that ReadingOnly::mayFillLists allows: these four methods, and only on host
// objects, so that a script's own object with such a method doesn't count.
bool fillsList(const NativeMember& member, ScriptObject object)
{
    constexpr std::string_view changes[]
        = {"setItems", "clearItems", "insertItemAt", "deleteItemAt"};
    return member.kind == NativeMember::method && object->hostClass
        && std::ranges::count(changes, member.name) > 0;
}

// False leaves what the script is to get pending, if anything.
bool callMember(const NativeMember& member, ScriptObject object, std::size_t count,
    const JSValueRef* arguments, Value& result)
{
    const auto fail = [&](ScriptError code, ScriptErrorExtra extra = {}) {
        return raiseError(object, member.name.c_str(), nullptr, code, extra);
    };
    // The present call is already counted, so the 200th nested one still runs and the 201st fails.
    // The script gets an ordinary error that it can catch, before the stack is used up.
    if (runningMembers > deepestNativeCall)
        return fail(ScriptError::failed, "calls are nested too deeply");
    // A change that isn't allowed now is passed over without an error. The script gets the
    // untouched result and goes on.
    if (ReadingOnly::isOn && !isReading(member, object)
        && !(ReadingOnly::mayFillLists && fillsList(member, object)))
        return true;
    try {
        bool hasSucceeded = false;
        // An error code becomes a script error only if no exception is pending yet; otherwise the
        // pending one, which says more, reaches the script. In that case hasSucceeded is still
        // false, as the assignment was never reached.
        const std::int32_t code = catchError(
            [&] { hasSucceeded = callRoutine(member, object, count, arguments, result); });
        return code && !pendingException() ? fail(ScriptError::hostError, code) : hasSucceeded;
    } catch (const std::bad_alloc&) {
        return fail(ScriptError::noMemory);
    }
}

void define(ScriptObject object, std::u16string_view intrinsic, NativeMember::Kind kind,
    const char* name, TableRoutine routine)
{
    ScriptContext context = object->context;
    callIntrinsic(context, intrinsic,
        {ownValueOf(object), textValue(context, name),
            ownValueOf(newNativeFunction(context, {kind, name, routine}))});
}

// The attribute names are those of JavaScript property descriptors: writable, enumerable and
// configurable.
void setAttribute(ScriptObject object, const char* name, const char* attribute, bool isSet)
{
    ScriptContext context = object->context;
    callIntrinsic(context, u"setAttribute",
        {ownValueOf(object), textValue(context, name), textValue(context, attribute),
            Value{context, isSet}});
}

// Gives the caller what came of his request, or the hooks what was thrown.
bool deliver(ScriptContext context, std::optional<Value> outcome, ScriptValue result)
{
    // Without an outcome the result is left as it was. A null result means that the caller only
    // wants to know whether it worked.
    if (!outcome)
        tellExceptionHooks(context);
    else if (result)
        result->content = std::move(outcome->content);
    return outcome.has_value();
}

// Reading may run a script's getter, so it can fail. Then the answer is empty, and the caller
// decides whether the hooks hear of it.
std::optional<Value> read(ScriptObject object, const Value& key)
{
    return attempt(object->context, [&](JSContextRef engine, JSValueRef* exception) {
        return js().JSObjectGetPropertyForKey(engine, object->engine, toEngine(key), exception);
    });
}

// Takes the list of keys first and then visits them by index, with the count read once. It ends
// with false at the first key or value that can't be read, or as soon as the visitor returns
// false. The encoded key lasts only for the one call of the visitor, who has to copy it to keep
// it.
bool enumerate(ScriptObject object, std::string (*encode)(std::u16string_view),
    ScriptPropertyVisitor visitor, void* data)
{
    ScriptContext context = object->context;
    const auto list = callIntrinsic(context, u"keysOf", {ownValueOf(object)});
    if (!list)
        return false;
    const HeldObject keys = std::get<HeldObject>(list->content);
    for (std::int32_t i = 0, count = getArrayLength(keys); i < count; ++i) {
        const Bracket bracket{context};
        const auto key = read(keys, Value{context, static_cast<double>(i)});
        auto value = key ? read(object, *key) : std::nullopt;
        if (!value || !visitor(object, encode(unitsOf(*key)).c_str(), &*value, data))
            return false;
    }
    return true;
}

}

// Nothing may be thrown through the engine.
JSValueRef callNative(JSContextRef engine, JSObjectRef function, JSObjectRef thisObject,
    std::size_t count, const JSValueRef* arguments, JSValueRef* exception)
{
    // The record was attached by newNativeFunction and holds the member to call.
    const auto record = static_cast<ScriptObject>(js().JSObjectGetPrivate(function));
    ScriptContext context = record->context;
    const std::size_t events = eventDepth();
    const std::size_t members = runningMembers;
    JSValueRef answer = nullptr;
    try {
        // Nothing native runs for a context that has lost its engine or was stopped, nor outside
        // of a run. Such a call falls through to the thrown null below.
        if (context->engine && !context->isStopped && Run::depth() > 0) {
            const Bracket bracket{context};
            ++runningMembers;
            // An exception left from earlier would otherwise be taken for one of this call.
            pendingException().reset();
            Value result{context};
            const HeldObject object
                = thisObject ? objectOf(context, thisObject) : HeldObject{context->global};
            // A member that fails without a pending exception still gives its result to the
            // script. Only a pending one is thrown.
            if (callMember(*record->native, object, count, arguments, result)
                || !pendingException())
                answer = toEngine(result);
            else
                *exception = toEngine(*pendingException());
        }
    } catch (...) {
        // The C++ exception is kept for the code on the other side of the engine, and the script
        // is left by the thrown null.
        passBehindEngine(std::current_exception());
    }
    pendingException().reset();
    // Whatever the member left open, by an exception or otherwise, is closed here, so that the
    // caller finds events and nesting as they were before.
    endEventsAbove(events);
    runningMembers = members;
    if (!answer && !*exception)
        *exception = js().JSValueMakeNull(engine);
    return answer;
}

// Returns 0 when no script called the member. Otherwise it is the number behind the last colon of
// the trace: an end of ":12" gives 12, and one of ":12)" gives 1, since the digits must reach to
// the very end.
int callingLine(ScriptContext context)
{
    // The first line of the trace is the member's own call. Names of functions can hold anything,
    // so only what stands behind all of them counts.
    const std::string calls
        = toUTF8(EngineString{js().JSContextCreateBacktrace(context->engine, 2)}.units());
    if (calls.find('\n') == calls.npos)
        return 0;
    const char* const end = calls.data() + calls.size();
    int line = 0;
    return std::from_chars(calls.data() + calls.rfind(':') + 1, end, line).ptr == end ? line : 1;
}

void defineGetter(ScriptObject object, const char* name, ScriptGetter getter)
{
    define(object, u"defineGetter", NativeMember::getter, name,
        reinterpret_cast<TableRoutine>(getter));
}

void defineSetter(ScriptObject object, const char* name, ScriptSetter setter)
{
    define(object, u"defineSetter", NativeMember::setter, name,
        reinterpret_cast<TableRoutine>(setter));
}

void defineMethod(ScriptObject object, const char* name, ScriptMethod method)
{
    define(object, u"defineMethod", NativeMember::method, name,
        reinterpret_cast<TableRoutine>(method));
}

void finishObject(ScriptContext context, ScriptObject object)
{
    callIntrinsic(context, u"fixMembers", {ownValueOf(object)});
}

// The engine's attribute says the opposite of the parameter: readOnly true makes writable false.
// setPropertyOption turns its parameter round in the same way.
void setPropertyFlag(ScriptObject object, const char* name, bool readOnly)
{
    setAttribute(object, name, "writable", !readOnly);
}

void setPropertyOption(ScriptObject object, const char* name, bool permanent)
{
    setAttribute(object, name, "configurable", !permanent);
}

void setPropertyAttributes(ScriptObject object, const char* name, bool enumerable)
{
    setAttribute(object, name, "enumerable", enumerable);
}

bool getProperty(ScriptObject object, ScriptValue key, ScriptValue result)
{
    return object && deliver(object->context, read(object, *key), result);
}

// The engine's call returns nothing, so undefined stands for success. A failure, such as an
// exception from a script's setter, shows only in the exception.
bool setProperty(ScriptObject object, ScriptValue key, ScriptValue value)
{
    const auto write = [&](JSContextRef engine, JSValueRef* exception) {
        js().JSObjectSetPropertyForKey(engine, object->engine, toEngine(*key), toEngine(*value),
            kJSPropertyAttributeNone, exception);
        return js().JSValueMakeUndefined(engine);
    };
    return object && deliver(object->context, attempt(object->context, write), nullptr);
}

// Null arguments are passed on as a script null, and the intrinsic makes the call.
bool callMethod(ScriptObject object, const char* name, ScriptObject arguments, ScriptValue result)
{
    if (!object)
        return false;
    ScriptContext context = object->context;
    return deliver(context,
        callIntrinsic(context, u"callMethod",
            {ownValueOf(object), Value{context, fromUTF8(name)},
                arguments ? ownValueOf(arguments) : Value{context, nullptr}}),
        result);
}

// A null object, a length that can't be read and one that isn't a number all give 0, and so does a
// negative one: -3 becomes 0. Loops can therefore count up to it without a check.
std::int32_t getArrayLength(ScriptObject object)
{
    auto length = object ? read(object, Value{object->context, u"length"}) : std::nullopt;
    return length && getValueType(&*length) == ScriptType::number ? std::max(toInt(&*length), 0)
                                                                  : 0;
}

// The object is only lent, so the caller must hold it to keep it. Numbers and strings give null
// here instead of being wrapped as toObject would do.
ScriptObject getNamedProperty(ScriptObject object, const char* name)
{
    auto value = object ? read(object, textValue(object->context, name)) : std::nullopt;
    return value && getValueType(&*value) == ScriptType::object ? toObject(&*value, true) : nullptr;
}

// Doesn't read the property, so no getter need run. A failed query counts as false.
bool hasOwnProperty(ScriptObject object, const char* name)
{
    auto answer = callIntrinsic(
        object->context, u"hasOwn", {ownValueOf(object), textValue(object->context, name)});
    return answer && toBool(&*answer);
}

bool enumerateProperties(ScriptObject object, ScriptPropertyVisitor visitor, void* data)
{
    return enumerate(object, toUTF8, visitor, data);
}

bool enumeratePropertiesUnicode(ScriptObject object, ScriptPropertyVisitor visitor, void* data)
{
    return enumerate(object, toMarkedUTF16, visitor, data);
}

}

/*
 * Keeps a native record for each engine object that native code deals with, and ties the lives of
 * the two together. Host objects carry their record as private data, and the record stays until
 * the engine has collected the object. Other objects get one when objectOf first meets them and
 * lose it with the last hold. A hold protects the object from collection. Collected host objects
 * are only noted by the engine's callback and are finalized later, when finalizeCollectedObjects
 * is called.
 */
#include "pellumo/core/errors.h"
#include "pellumo/script/engine.h"

#include <algorithm>
#include <map>
#include <mutex>

namespace pellumo::script {
namespace {

// The engine collects on any thread, and must not be called from there.
std::mutex collectedMutex;
// Never destroyed, so that a collection while the process ends still finds it. Every access needs
// the mutex.
auto& collected = *new std::vector<ScriptObject>;

// Only notes the record, which outlives its engine object until finalizeCollectedObjects removes
// it. An object without private data has no record to note.
void noteCollected(JSObjectRef object)
{
    const std::lock_guard lock{collectedMutex};
    if (const auto record = static_cast<ScriptObject>(js().JSObjectGetPrivate(object)))
        collected.push_back(record);
}

// Callers fill in only the callbacks they need; attributes, name and finalize are set here for
// all. Without the finalize callback, the records of a class would never be removed.
JSClassRef newEngineClass(const char* name, JSClassDefinition definition = {})
{
    definition.attributes = kJSClassAttributeNoAutomaticPrototype;
    definition.className = name;
    definition.finalize = noteCollected;
    return js().JSClassCreate(&definition);
}

// What stands for a function is called, constructed and compared in its place.
constexpr std::u16string_view originalKey = u"original";

// The cast is allowed because newPlainObject stores nothing but a function under this key. Private
// properties can't be seen by scripts.
JSObjectRef originalOf(JSContextRef engine, JSObjectRef object)
{
    return const_cast<JSObjectRef>(
        js().JSObjectGetPrivateProperty(engine, object, EngineString{originalKey}));
}

JSValueRef callOriginal(JSContextRef engine, JSObjectRef function, JSObjectRef, std::size_t count,
    const JSValueRef* arguments, JSValueRef* exception)
{
    return js().JSObjectCallAsFunction(
        engine, originalOf(engine, function), nullptr, count, arguments, exception);
}

JSObjectRef constructOriginal(JSContextRef engine, JSObjectRef function, std::size_t count,
    const JSValueRef* arguments, JSValueRef* exception)
{
    return js().JSObjectCallAsConstructor(
        engine, originalOf(engine, function), count, arguments, exception);
}

bool isInstanceOfOriginal(
    JSContextRef engine, JSObjectRef function, JSValueRef value, JSValueRef* exception)
{
    return js().JSValueIsInstanceOfConstructor(
        engine, value, originalOf(engine, function), exception);
}

// The same name always gives the same pointer. Entries of a map stay where they are and none is
// erased, so the pointer and its name can be kept for good.
ScriptClass classNamed(const std::string& name)
{
    static auto& classes = *new std::map<std::string, ScriptClassRecord>;
    return &classes.try_emplace(name, name).first->second;
}

// Remembers its own place in the list, so that it can later be erased without a search. Only with
// a host class is it attached to the engine object; without one, objectOf has to find it through
// heldScriptObjects.
ScriptObject newRecord(ScriptContext context, JSObjectRef object, const char* hostClass)
{
    ScriptObject record = &context->objects.emplace_back();
    record->place = std::prev(context->objects.end());
    record->engine = object;
    record->context = context;
    record->document = context->document;
    if (hostClass) {
        record->hostClass = classNamed(hostClass);
        js().JSObjectSetPrivate(object, record);
    }
    return record;
}

HeldObject newOfEngineClass(ScriptContext context, JSClassRef engineClass, const char* className)
{
    return HeldObject{
        newRecord(context, js().JSObjectMake(context->engine, engineClass, nullptr), className)};
}

// A temporary object is lent and needs no release. Any other gets a hold of its own, which the
// caller must give back with releaseObject; the hold of the parameter ends on return.
ScriptObject handOut(HeldObject object, bool temporary)
{
    return temporary ? lend(std::move(object)) : holdObject(object);
}

}

JSClassRef hostObjectClass()
{
    static const JSClassRef engineClass = newEngineClass("Object");
    return engineClass;
}

HeldObject newHostObject(ScriptContext context, const char* className)
{
    return newOfEngineClass(context, hostObjectClass(), className);
}

// The engine has made this object together with the context, so it only gets a record. Unlike
// newHostObject, this returns it without a hold.
ScriptObject adoptGlobalObject(ScriptContext context, const char* className)
{
    return newRecord(context, js().JSContextGetGlobalObject(context->engine), className);
}

HeldObject newNativeFunction(ScriptContext context, NativeMember member)
{
    // The class name passed below matters: it makes newRecord attach the record, without which
    // callNative couldn't find the member.
    static const JSClassRef engineClass
        = newEngineClass("Function", {.callAsFunction = callNative});
    HeldObject function = newOfEngineClass(context, engineClass, "Function");
    function->native = std::move(member);
    return function;
}

HeldObject objectOf(ScriptContext context, JSObjectRef object)
{
    if (void* hostObject = js().JSObjectGetPrivate(object))
        return HeldObject{static_cast<ScriptObject>(hostObject)};
    // One engine object has one record, however often it is met. The address is a reliable key
    // because the object is protected as long as the record is held, and releaseObject erases the
    // entry with the last hold.
    ScriptObject& known = context->heldScriptObjects[object];
    if (!known)
        known = newRecord(context, object, nullptr);
    return HeldObject{known};
}

// The finalizer is taken out before it runs, so it can't run twice, even if it leads back here.
// Its errors are caught, so that the others still get their turn.
void finalize(ScriptObjectRecord& object)
{
    if (const ScriptFinalizer finalizer = std::exchange(object.finalizer, nullptr))
        catchError([&] { finalizer(&object); });
}

void finalizeCollectedObjects()
{
    std::vector<ScriptObject> due;
    {
        // The lock is held only for the swap. A finalizer may set off another collection, whose
        // callback needs the same mutex.
        const std::lock_guard lock{collectedMutex};
        due.swap(collected);
    }
    // Three passes, since finalizers may look at other records that are due. First all lose their
    // engine pointer, so that none is used for an object that is gone; then all are finalized;
    // only then are records erased.
    for (ScriptObject object : due)
        object->engine = nullptr;
    for (ScriptObject object : due)
        finalize(*object);
    for (ScriptObject object : due)
        object->context->objects.erase(object->place);
}

// The 1 is just a mark. It can't be null, because setPrivateData takes that as a request to remove
// the entry.
void markDead(ScriptObject object)
{
    setPrivateData(object, "Dead", reinterpret_cast<void*>(1));
}

// Only the first hold protects the object and uses the context; further ones just count. Two holds
// thus need two releases before the protection ends.
void takeHold(ScriptObject object)
{
    if (!object)
        return;
    if (object->holds++ > 0)
        return;
    useContext(object->context);
    if (object->engine)
        js().JSValueProtect(object->context->engine, object->engine);
}

ScriptObject holdObject(ScriptObject object)
{
    if (object)
        takeHold(object);
    return object;
}

void releaseObject(ScriptObject object)
{
    // A release without a hold is ignored, so the count never falls below zero.
    if (!object || object->holds == 0 || --object->holds > 0)
        return;
    // Read now, because the record may be erased before the context is left.
    ScriptContext context = object->context;
    if (object->engine)
        js().JSValueUnprotect(context->engine, object->engine);
    // A host object keeps its record, with data and finalizer, until it is collected. For any
    // other this is the end of the record, even if scripts still use the object; objectOf then
    // starts with a new, empty one.
    if (!object->hostClass) {
        finalize(*object); // its private data ends here
        context->heldScriptObjects.erase(object->engine);
        context->objects.erase(object->place);
    }
    leaveContext(context);
}

void releaseObjectRef(ScriptObject object)
{
    releaseObject(object);
}

ScriptObject newObjectOfClass(
    ScriptContext context, bool temporary, const char* className, ScriptObject arguments)
{
    Value list{context};
    setObjectResult(&list, arguments);
    const auto made = callIntrinsic(context, u"construct", {textValue(context, className), list});
    // A constructor that has thrown gives null, but only while the context still runs scripts. In
    // a stopped one the code below makes an object anyway.
    if (!made && !context->isStopped)
        return nullptr;
    if (const auto* object = made ? std::get_if<HeldObject>(&made->content) : nullptr)
        return handOut(*object, temporary);
    // Native code that a stopped script has called goes on with it, though no script will see it.
    HeldObject object = newHostObject(context, className);
    setObjectClassName(context, object, className);
    addPluginMembers(object);
    return handOut(std::move(object), temporary);
}

// In place of a prototype there may be a function, for which the object is to stand.
ScriptObject newPlainObject(
    ScriptContext context, bool temporary, std::int32_t, ScriptObject prototype)
{
    if (isFunction(prototype)) {
        static const JSClassRef engineClass = newEngineClass("Object",
            {.callAsFunction = callOriginal,
                .callAsConstructor = constructOriginal,
                .hasInstance = isInstanceOfOriginal});
        HeldObject standIn = newOfEngineClass(context, engineClass, "Object");
        js().JSObjectSetPrivateProperty(
            context->engine, standIn->engine, EngineString{originalKey}, prototype->engine);
        return handOut(std::move(standIn), temporary);
    }
    HeldObject object = newHostObject(context, "Object");
    if (prototype)
        js().JSObjectSetPrototype(context->engine, object->engine, prototype->engine);
    return handOut(std::move(object), temporary);
}

ScriptObject newValueList(
    ScriptContext context, const ScriptValue* values, std::int32_t count, bool temporary)
{
    EngineValues elements{context->engine};
    for (std::int32_t i = 0; i < count; ++i)
        elements.add(*values[i]);
    const JSObjectRef array = js().JSObjectMakeArray(
        context->engine, elements.list().size(), elements.list().data(), nullptr);
    if (!array)
        pellumo::raiseError(errOutOfMemory);
    return handOut(objectOf(context, array), temporary);
}

// Undefined and null give no object. Other simple values are wrapped as JavaScript does it: the
// number 5 becomes a Number object, a new one each time.
ScriptObject toObject(ScriptValue value, bool temporary)
{
    const ScriptType type = getValueType(value);
    if (type == ScriptType::undefined || type == ScriptType::null)
        return nullptr;
    ScriptContext context = value->context;
    if (type == ScriptType::object)
        return handOut(std::get<HeldObject>(value->content), temporary);
    return handOut(
        objectOf(context, js().JSValueToObject(context->engine, toEngine(*value), nullptr)),
        temporary);
}

ScriptContext getObjectContext(ScriptObject object)
{
    return object ? object->context : nullptr;
}

PDDoc getObjectDoc(ScriptObject object)
{
    return object ? object->document : nullptr;
}

// Replaces the document that the record took from its context when it was made.
void attachObjectData(ScriptObject object, PDDoc document)
{
    object->document = document;
}

// Objects of scripts are left alone, since getObjectClass asks the engine for their class. For a
// host object, the record and the engine are both told.
void setObjectClassName(ScriptContext context, ScriptObject object, const char* className)
{
    if (!object->hostClass)
        return;
    object->hostClass = classNamed(className);
    callIntrinsic(
        context, u"nameClass", {Value{context, HeldObject{object}}, textValue(context, className)});
}

void setParentObject(ScriptObject object, ScriptObject parent)
{
    const JSContextRef engine = object->context->engine;
    js().JSObjectSetPrivateProperty(engine, object->engine, EngineString{u"parent"},
        parent ? parent->engine : js().JSValueMakeNull(engine));
}

// For a host object the record answers, without any script code. For others classOf is asked each
// time, and a failure counts as "Object".
ScriptClass getObjectClass(ScriptObject object)
{
    if (!object || object->hostClass)
        return object ? object->hostClass : nullptr;
    const auto name
        = callIntrinsic(object->context, u"classOf", {Value{object->context, HeldObject{object}}});
    return classNamed(name ? toUTF8(unitsOf(*name)) : "Object");
}

const char* getClassName(ScriptClass objectClass)
{
    return objectClass ? objectClass->name.c_str() : "";
}

const char* getObjectHandleData(ScriptObject object)
{
    return getClassName(getObjectClass(object));
}

// An object from newPlainObject isn't plain in this sense, as it has a host class. The object must
// not be null.
bool isPlainObject(ScriptObject object)
{
    return !object->hostClass && getObjectClass(object)->name == "Object";
}

bool isArray(ScriptObject object)
{
    return object && js().JSValueIsArray(object->context->engine, object->engine);
}

bool isFunction(ScriptObject object)
{
    return object && js().JSObjectIsFunction(object->context->engine, object->engine);
}

// A key has at most one entry, and null data removes it. The old pointer is dropped but not freed,
// which is left to whoever set it.
void setPrivateData(ScriptObject object, const char* key, void* data)
{
    std::erase_if(object->data, [&](const auto& entry) { return entry.first == key; });
    if (data)
        object->data.emplace_back(key, data);
}

// Null stands for a missing entry as well as for a missing object; the two can't be told apart,
// and null is never stored.
void* getPrivateData(ScriptObject object, const char* key)
{
    if (object)
        for (const auto& [name, data] : object->data)
            if (name == key)
                return data;
    return nullptr;
}

// There is room for one finalizer. A second replaces the first, which then never runs, and null
// takes it away.
void setFinalizer(ScriptObject object, ScriptFinalizer finalizer)
{
    object->finalizer = finalizer;
}

}

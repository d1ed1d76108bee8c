/*
 * Wraps JavaScriptCore: makes contexts, objects, functions and texts, and runs scripts. An object
 * made here carries a pointer to its ObjectRecord as private data, and the engine's finalizer
 * erases that record when the object is collected. Each record shares ownership of its context, so
 * a context record outlasts the objects made in it. Exceptions take a detour: callNative parks
 * them, and evaluate throws them again once the engine has returned.
 */
#include "pellumo/script/engine.h"

#include <exception>
#include <list>
#include <map>
#include <utility>

namespace pellumo::script {
namespace {

// What stands behind an object that the host made.
struct ObjectRecord {
    std::shared_ptr<ScriptContextRecord> context;
    std::map<std::string, std::shared_ptr<void>> data;
    NativeFunction function;
    // The record's own position, so that the finalizer, which has just a pointer, can erase it
    // without a search.
    std::list<ObjectRecord>::iterator place;
};

// The engine holds pointers into this list until it collects the objects.
std::list<ObjectRecord>& records()
{
    // Never destroyed, so finalizers that run while the program ends still find the list.
    static auto& all = *new std::list<ObjectRecord>;
    return all;
}

// What left a native function and is to go on behind the engine.
std::exception_ptr passingException;

class EngineString {
public:
    explicit EngineString(const std::string& text)
        : string_(js().JSStringCreateWithUTF8CString(text.c_str()))
    {
    }
    // Takes over a reference that the caller owns, and releases it at the end; null is allowed and
    // reads as empty.
    explicit EngineString(JSStringRef adopted)
        : string_(adopted)
    {
    }
    ~EngineString()
    {
        if (string_)
            js().JSStringRelease(string_);
    }
    EngineString(const EngineString&) = delete;
    EngineString& operator=(const EngineString&) = delete;

    operator JSStringRef() const { return string_; }

    std::string toUTF8() const
    {
        if (!string_)
            return {};
        std::string text(js().JSStringGetMaximumUTF8CStringSize(string_), '\0');
        // The count that comes back includes the final zero, hence the 1 taken off: a two-byte
        // letter is reported as 3 and leaves 2.
        text.resize(js().JSStringGetUTF8CString(string_, text.data(), text.size()) - 1);
        return text;
    }

private:
    JSStringRef string_;
};

// Null for an object without private data, such as one that a script made.
ObjectRecord* recordOf(JSObjectRef object)
{
    return static_cast<ObjectRecord*>(js().JSObjectGetPrivate(object));
}

ObjectRecord* newRecord(ScriptContext context)
{
    // shared_from_this needs a context that a shared_ptr already owns, which is why newContext
    // makes it with make_shared.
    records().push_back({context->shared_from_this(), {}, {}, {}});
    records().back().place = std::prev(records().end());
    return &records().back();
}

// Nothing may be thrown through the engine: what leaves the function waits until `evaluate` is
// back.
JSValueRef callNative(JSContextRef engine, JSObjectRef function, JSObjectRef, std::size_t count,
    const JSValueRef* arguments, JSValueRef* exception)
{
    try {
        const ObjectRecord* record = recordOf(function);
        return record->function(record->context.get(), {arguments, count});
    } catch (...) {
        // The error made below only unwinds the script. Even if the script catches it, evaluate
        // still finds this exception and throws it.
        passingException = std::current_exception();
        *exception = js().JSObjectMakeError(engine, 0, nullptr, nullptr);
        return nullptr;
    }
}

// Classes are made once for each name and kept for good. `call` therefore counts only when a name
// is first asked for.
JSClassRef classOf(const std::string& name, JSObjectCallAsFunctionCallback call = nullptr)
{
    static auto& classes = *new std::map<std::string, JSClassRef>;
    JSClassRef& known = classes[name];
    if (!known) {
        JSClassDefinition definition{};
        definition.className = name.c_str();
        definition.callAsFunction = call;
        definition.finalize = [](JSObjectRef object) {
            if (ObjectRecord* record = recordOf(object))
                records().erase(record->place);
        };
        known = js().JSClassCreate(&definition);
    }
    return known;
}

}

ScriptContext newContext(PDDoc document)
{
    // All contexts share one group, so that values can pass from one to another.
    static const JSContextGroupRef group = js().JSContextGroupCreate();
    const auto context = std::make_shared<ScriptContextRecord>();
    context->document = document;
    context->engine = js().JSGlobalContextCreateInGroup(group, classOf("Doc"));
    // The record lives as long as the global object, whose data holds it.
    js().JSObjectSetPrivate(
        js().JSContextGetGlobalObject(context->engine), newRecord(context.get()));
    // The local shared_ptr ends here; the global object's record keeps the context alive, and the
    // caller gets a bare pointer.
    return context.get();
}

void retain(ScriptContext context)
{
    js().JSGlobalContextRetain(context->engine);
}

// Gives back the reference from newContext or retain. After the last one the engine may collect
// the global object, and the context record with it.
void release(ScriptContext context)
{
    js().JSGlobalContextRelease(context->engine);
}

JSObjectRef newObject(ScriptContext context, const std::string& className)
{
    return js().JSObjectMake(context->engine, classOf(className), newRecord(context));
}

ScriptContext contextOf(JSObjectRef object)
{
    const ObjectRecord* record = recordOf(object);
    return record ? record->context.get() : nullptr;
}

// The pointer is lent: the record owns the data until the key is set again or the object is
// collected.
void* getPrivateData(JSObjectRef object, const std::string& key)
{
    const ObjectRecord* record = recordOf(object);
    if (!record)
        return nullptr;
    const auto found = record->data.find(key);
    return found == record->data.end() ? nullptr : found->second.get();
}

// For an object without a record the data is let go at once.
void setPrivateData(JSObjectRef object, const std::string& key, std::shared_ptr<void> data)
{
    if (ObjectRecord* record = recordOf(object))
        record->data[key] = std::move(data);
}

std::string toText(ScriptContext context, JSValueRef value)
{
    // A conversion that throws gives a null string, and so an empty text; its exception is
    // ignored.
    return EngineString{js().JSValueToStringCopy(context->engine, value, nullptr)}.toUTF8();
}

JSValueRef newText(ScriptContext context, const std::string& text)
{
    return js().JSValueMakeString(context->engine, EngineString{text});
}

JSValueRef getProperty(ScriptContext context, JSObjectRef object, const std::string& name)
{
    return js().JSObjectGetProperty(context->engine, object, EngineString{name}, nullptr);
}

void setProperty(ScriptContext context, JSObjectRef object, const std::string& name,
    JSValueRef value, bool readOnly)
{
    const EngineString key{name};
    // Attributes count only for a property that is new.
    js().JSObjectDeleteProperty(context->engine, object, key, nullptr);
    // Read-only keeps scripts from assigning, but not this function, since the property can still
    // be deleted and made anew.
    js().JSObjectSetProperty(context->engine, object, key, value,
        readOnly ? kJSPropertyAttributeReadOnly : kJSPropertyAttributeNone, nullptr);
}

// Holds the text of the latest uncaught error; a run that succeeds doesn't clear it.
std::string& pendingException()
{
    static std::string text;
    return text;
}

JSValueRef evaluate(ScriptContext context, const std::string& script)
{
    JSValueRef exception = nullptr;
    JSValueRef result = js().JSEvaluateScript(
        context->engine, EngineString{script}, nullptr, nullptr, 1, &exception);
    // Comes before the script's own exception, which may just be the error that callNative made.
    // The exchange empties the place, so the next run doesn't throw the same thing again.
    if (passingException)
        std::rethrow_exception(std::exchange(passingException, nullptr));
    if (exception)
        pendingException() = toText(context, exception);
    // Null tells the caller that the script threw, and that pendingException has the text.
    return exception ? nullptr : result;
}

JSObjectRef newFunction(ScriptContext context, NativeFunction function)
{
    ObjectRecord* record = newRecord(context);
    record->function = std::move(function);
    return js().JSObjectMake(context->engine, classOf("Function", callNative), record);
}

}

/*
 * Wraps the script engine's handles in C++ objects that release them, and turns failures into
 * thrown Vals. Calls that may throw go through callEngine, which catches host errors; a null or
 * false answer passes through it for the caller to check. Context, Object and PropRef share a
 * ContextRecord, whose hook copies script exceptions while the engine runs. PropRef clears that
 * record's flag before it reads, writes or calls, and then throws what was captured. A Val holds
 * no Context, so it alone doesn't keep the hook in place.
 */
#include "forms/host/script_engine/ces.h"

#include "forms/host/script_engine/brackets.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"

#include <map>
#include <optional>
#include <type_traits>
#include <utility>

namespace CES {
namespace {

// Runs calls of the engine and answers what they do; a host error becomes the wrapper failure.
template <class Calls> auto callEngine(ScriptContext context, Calls&& calls)
{
    using Result = std::invoke_result_t<Calls>;
    if constexpr (std::is_void_v<Result>) {
        if (tryHost(calls))
            RaiseWrapperFailure(context);
    } else {
        // The guard only reports whether a host error came up, so the answer leaves through this
        // variable. The failure is raised after tryHost has returned, so that no C++ exception
        // starts inside the guarded call.
        Result result{};
        if (tryHost([&] { result = calls(); }))
            RaiseWrapperFailure(context);
        return result;
    }
}

ScriptContext contextOf(ScriptValue value)
{
    // Without a value there is no context to make an error in, so the thrown Val has no handle.
    // callOnValue passes here first, which is how toInt or setBool on a default Val fails before
    // its engine entry is called.
    if (!value)
        RaiseWrapperFailure(nullptr);
    return callEngine(nullptr, [&] { return ESHFT.getValueContext(value); });
}

template <class Entry, class... Arguments>
auto callOnValue(Entry entry, ScriptValue value, Arguments... arguments)
{
    return callEngine(contextOf(value), [&] { return entry(value, arguments...); });
}

template <class Entry, class... Arguments>
Val newValue(Entry entry, ScriptContext context, Arguments... arguments)
{
    // The false asks for a value that the returned Val has to release. A null answer passes
    // callEngine but is refused by fromHandle.
    return Val::fromHandle(
        callEngine(context, [&] { return entry(context, false, arguments...); }), true);
}

ScriptObject required(ScriptObject object, ScriptContext context)
{
    if (!object)
        RaiseWrapperFailure(context);
    return object;
}

ScriptObject hold(ScriptObject object, ScriptContext context)
{
    required(object, context);
    return callEngine(context, [&] { return ESHFT.holdObject(object); });
}

struct ObjectReleaser {
    void operator()(ScriptObject object) const
    {
        // Runs in destructors, so a host error is dropped instead of thrown.
        tryHost([&] { ESHFT.releaseObject(object); });
    }
};
using HeldObject = std::unique_ptr<ScriptObjectRecord, ObjectReleaser>;

HeldObject newObject(ScriptContext context, const char* className, ScriptObject arguments)
{
    const auto make = [&] { return ESHFT.newObjectOfClass(context, false, className, arguments); };
    return HeldObject{required(callEngine(context, make), context)};
}

std::map<ScriptContext, std::weak_ptr<ContextRecord>>& contextRegistry()
{
    // Isn't destroyed at exit, so a record that dies during static destruction can still erase its
    // entry. The pointers are weak: the map finds a record but doesn't keep it alive.
    static auto& all = *new std::map<ScriptContext, std::weak_ptr<ContextRecord>>;
    return all;
}

bool CaptureScriptException(ScriptContext context, void*, void*, void*, void* record);

}

// The hook gets this record by address, so it must stay in one place while the hook is there;
// make_shared in attachRecord sees to that.
struct ContextRecord {
    explicit ContextRecord(ScriptContext context)
        : context(context)
        , exception(newValue(ESHFT.newUndefinedValue, context))
    {
        const auto addHook = [&] {
            return ESHFT.addExceptionHook(context, hostCallback<CaptureScriptException>(), 0, this);
        };
        // Throwing here releases `exception` but doesn't run the destructor, so no removal is
        // tried for a hook that wasn't added.
        if (!callEngine(context, addHook))
            RaiseWrapperFailure(context);
    }
    ~ContextRecord()
    {
        // A later Context on this handle then makes a new record with its own hook. `exception` is
        // released only after the hook is gone, since members die after this body.
        contextRegistry().erase(context);
        tryHost([&] {
            ESHFT.removeExceptionHook(context, hostCallback<CaptureScriptException>(), this);
        });
    }

    void throwCaptured()
    {
        // The flag goes down before the throw, so one exception isn't thrown twice. ThrowVal
        // throws a copy, which leaves `exception` usable for the next capture.
        if (std::exchange(hasCaptured, false))
            ThrowVal(exception);
    }

    ScriptContext context;
    Val exception;
    bool hasCaptured = false;
};

namespace {

bool CaptureScriptException(ScriptContext context, void*, void*, void*, void* data)
{
    auto& record = *static_cast<ContextRecord*>(data);
    // If the fetch fails, the value is undefined and not an older exception. Of two exceptions
    // during one call the second replaces the first.
    record.exception.clear();
    tryHost([&] { ESHFT.fetchPendingException(context, record.exception.handle()); });
    record.hasCaptured = true;
    return true;
}

}

Context::Context(ScriptContext handle)
    : handle_(handle)
{
    attachRecord();
}

Context Context::fromVal(const Val& value)
{
    return contextOf(value.handle());
}

Context Context::fromObject(ScriptObject object)
{
    // No context is known yet, so both failures here throw a Val without a handle.
    required(object, nullptr);
    return callEngine(nullptr, [&] { return ESHFT.getObjectContext(object); });
}

void Context::attachRecord()
{
    if (!handle_)
        RaiseWrapperFailure(nullptr);
    // Contexts on the same handle share one record: with three of them the hook is added once, and
    // removed when the last one dies.
    if (const auto known = contextRegistry().find(handle_); known != contextRegistry().end()) {
        record_ = known->second.lock();
        return;
    }
    // Registered only after its constructor has added the hook; if that throws, the map has no
    // entry.
    record_ = std::make_shared<ContextRecord>(handle_);
    contextRegistry().emplace(handle_, record_);
}

Val::Val(ScriptValue adopted)
    : handle_(adopted)
{
}

Val::Val(const Val& other)
{
    // The copy gets an engine value of its own, so each Val releases only its own handle. A source
    // without a handle gives a copy without one, where fromHandle would throw.
    if (other.handle_)
        *this = fromHandle(other.handle_, false);
}

Val::Val(Val&& other) noexcept
    : handle_(std::exchange(other.handle_, nullptr))
{
}

Val::~Val()
{
    if (handle_)
        tryHost([&] { ESHFT.releaseValue(handle_); });
}

Val& Val::operator=(Val other) noexcept
{
    // The parameter is already a finished copy, so a copy that fails throws before this Val
    // changes. The old handle is released with the parameter, and self-assignment works.
    std::swap(handle_, other.handle_);
    return *this;
}

Val Val::fromContext(const Context& context)
{
    return newValue(ESHFT.newUndefinedValue, context.handle());
}

Val Val::fromBool(const Context& context, bool truth)
{
    return newValue(ESHFT.newBoolValue, context.handle(), truth);
}

Val Val::fromInt(const Context& context, std::int32_t number)
{
    return newValue(ESHFT.newIntValue, context.handle(), number);
}

Val Val::fromDouble(const Context& context, double number)
{
    return newValue(ESHFT.newNumberValue, context.handle(), number);
}

Val Val::fromCString(const Context& context, const char* text)
{
    return newValue(ESHFT.newStringValue, context.handle(), text);
}

Val Val::fromText(const Context& context, HostText text)
{
    return newValue(ESHFT.newTextValue, context.handle(), text);
}

Val Val::fromObject(const Object& object)
{
    return newValue(ESHFT.newObjectValue, object.context().handle(), object.handle());
}

Val Val::fromObjectHandle(ScriptObject object)
{
    // The temporary Context refuses a null object and lasts for the whole statement. If no other
    // Context is alive, it adds the hook and removes it again.
    return newValue(ESHFT.newObjectValue, Context::fromObject(object).handle(), object);
}

Val Val::fromHandle(ScriptValue value, bool adopt)
{
    if (!value)
        RaiseWrapperFailure(nullptr);
    // With `adopt` the Val takes over the handle, and the caller must not release it. Otherwise
    // the copy is made in the value's own context, and the given handle stays with its owner.
    return adopt ? Val{value} : newValue(ESHFT.copyValue, contextOf(value), value);
}

Val Val::fromPropRef(const PropRef& member)
{
    return member.get();
}

ScriptType Val::typeCode() const
{
    return callOnValue(ESHFT.getValueType, handle_);
}

bool Val::toBool() const
{
    return callOnValue(ESHFT.toBool, handle_);
}

std::int32_t Val::toInt() const
{
    return callOnValue(ESHFT.toInt, handle_);
}

double Val::toDouble() const
{
    return callOnValue(ESHFT.toNumber, handle_);
}

std::string Val::toStdString() const
{
    const auto free = [](const char* text) { ESHFT.freeString(text); };
    // The engine's string goes back through freeString even if building the std::string throws.
    const std::unique_ptr<const char, decltype(free)> text{
        callOnValue(ESHFT.toCString, handle_, false)};
    return text.get();
}

SharedText Val::toText() const
{
    return std::make_shared<const CAS::Text>(CAS::Text::own(callOnValue(ESHFT.toText, handle_)));
}

ScriptObject Val::toObjectHandle() const
{
    return callOnValue(ESHFT.toObject, handle_, false);
}

void Val::assign(ScriptValue value)
{
    // Equal handles need no copy, so null for a Val without a handle does nothing. Null for a Val
    // that has one throws and keeps the old value.
    if (value != handle_)
        *this = fromHandle(value, false);
}

void Val::assign(const PropRef& member)
{
    *this = member.get();
}

void Val::setBool(bool truth)
{
    // Writes into the engine value behind the handle, where assign would put a new handle in its
    // place. setValue and setObject work the same way.
    callOnValue(ESHFT.setBoolResult, handle_, truth);
}

void Val::setValue(HostText text)
{
    callOnValue(ESHFT.setValueResult, handle_, text);
}

void Val::setObject(ScriptObject object)
{
    callOnValue(ESHFT.setObjectResult, handle_, object);
}

void Val::clear() noexcept
{
    if (handle_)
        tryHost([&] { ESHFT.clearValue(handle_); });
}

PropRef Val::prop(const char* name) const
{
    // Throws for null and undefined, which give no object. The temporary Object dies on return,
    // but the PropRef has its own hold by then.
    return Object{*this}.prop(name);
}

PropRef Val::at(std::int32_t index) const
{
    const Object object{*this};
    return {object.handle(), index, object.context()};
}

Object::Object(const char* className, const Context& context)
    : context_(context)
    , handle_(newObject(context.handle(), className, nullptr).release())
{
}

// toObjectHandle already gives the caller a hold, so none is added here, unlike in the constructor
// from a ScriptObject. context_ is declared first because handle_ needs it.
Object::Object(const Val& value)
    : context_(Context::fromVal(value))
    , handle_(required(value.toObjectHandle(), context_.handle()))
{
}

Object::Object(const PropRef& member)
    : Object(member.get())
{
}

Object::Object(ScriptObject handle)
    : context_(Context::fromObject(handle))
    , handle_(hold(handle, context_.handle()))
{
}

Object::Object(const Object& other)
    : Object(other.handle_)
{
}

Object::~Object()
{
    // Not null here, as each constructor refuses a null object.
    ObjectReleaser{}(handle_);
}

Object& Object::operator=(Object other) noexcept
{
    swap(other);
    return *this;
}

void Object::swap(Object& other) noexcept
{
    std::swap(context_, other.context_);
    std::swap(handle_, other.handle_);
}

PropRef Object::prop(const char* name) const
{
    return {handle_, name, context_};
}

void Object::defineMethod(const char* name, ScriptMethod method) const
{
    callEngine(context_.handle(), [&] { ESHFT.defineMethod(handle_, name, method); });
}

void Object::setFinalizer(HostCallback<bool(ScriptObject)> finalizer) const
{
    callEngine(context_.handle(), [&] { ESHFT.setFinalizer(handle_, finalizer); });
}

void Object::setPrivateData(const char* key, void* data) const
{
    callEngine(context_.handle(), [&] { ESHFT.setPrivateData(handle_, key, data); });
}

void* Object::getPrivateData(const char* key) const
{
    return callEngine(context_.handle(), [&] { return ESHFT.getPrivateData(handle_, key); });
}

void Object::setPropertyFlag(const char* name, bool readOnly) const
{
    callEngine(context_.handle(), [&] { ESHFT.setPropertyFlag(handle_, name, readOnly); });
}

void Object::setPropertyOption(const char* name, bool permanent) const
{
    callEngine(context_.handle(), [&] { ESHFT.setPropertyOption(handle_, name, permanent); });
}

// The hold is taken last, so nothing has to be given back if the key or the context fails.
PropRef::PropRef(ScriptObject object, Val key, const Context& context)
    : context_(context)
    , key_(std::move(key))
    , object_(hold(object, context.handle()))
{
}

PropRef::PropRef(ScriptObject object, const char* name, const Context& context)
    : PropRef(object, Val::fromCString(context, name), context)
{
}

PropRef::PropRef(ScriptObject object, std::int32_t index, const Context& context)
    : PropRef(object, Val::fromInt(context, index), context)
{
}

PropRef::PropRef(const PropRef& other)
    : PropRef(other.object_, other.key_, other.context_)
{
}

PropRef::~PropRef()
{
    tryHost([&] { ESHFT.releaseObjectRef(object_); });
}

Val PropRef::get() const
{
    // The hook may have captured an exception from an earlier engine call; without this reset,
    // throwCaptured would throw it here.
    context_.record_->hasCaptured = false;
    Val result = Val::fromContext(context_);
    const auto read = [&] { return ESHFT.getProperty(object_, key_.handle(), result.handle()); };
    if (!callEngine(context_.handle(), read))
        RaiseWrapperFailure(context_.handle());
    context_.record_->throwCaptured();
    return result;
}

void PropRef::set(const Val& value) const
{
    context_.record_->hasCaptured = false;
    // A value without a handle makes contextOf throw, so nothing is written then.
    const bool isWritten = callEngine(contextOf(value.handle()),
        [&] { return ESHFT.setProperty(object_, key_.handle(), value.handle()); });
    // The script's own exception goes before the general failure: a setter that throws is reported
    // with the value it threw.
    context_.record_->throwCaptured();
    if (!isWritten)
        RaiseWrapperFailure(context_.handle());
}

bool PropRef::exists() const
{
    const ScriptContext context = context_.handle();
    // Reading may run a getter, whose exception would mix with one that is already pending. So the
    // pending one moves into `saved`, the getter's is discarded, and `saved` goes back only if
    // there was one.
    const Val saved = Val::fromContext(context_);
    bool wasPending = false;
    tryHost([&] { wasPending = ESHFT.fetchPendingException(context, saved.handle()); });
    const Val value = Val::fromContext(context_);
    return callEngine(context, [&] {
        const bool isRead = ESHFT.getProperty(object_, key_.handle(), value.handle());
        ESHFT.discardPendingException(context);
        if (wasPending)
            ESHFT.restorePendingException(saved.handle());
        // A member that holds undefined counts as missing. The hook may have set hasCaptured
        // meanwhile, which is why get, set and invoke reset it first.
        return isRead && ESHFT.getValueType(value.handle()) != ScriptType::undefined;
    });
}

PropRef PropRef::prop(const char* name) const
{
    return get().prop(name);
}

Val PropRef::call0(CallMode mode) const
{
    return invoke({}, mode);
}

Val PropRef::call1(const Val& a, CallMode mode, bool isArgumentList) const
{
    return invoke({a.handle()}, mode, isArgumentList);
}

Val PropRef::call2(const Val& a, const Val& b, CallMode mode) const
{
    return invoke({a.handle(), b.handle()}, mode);
}

Val PropRef::call3(const Val& a, const Val& b, const Val& c, CallMode mode) const
{
    return invoke({a.handle(), b.handle(), c.handle()}, mode);
}

Val PropRef::call4(const Val& a, const Val& b, const Val& c, const Val& d, CallMode mode) const
{
    return invoke({a.handle(), b.handle(), c.handle(), d.handle()}, mode);
}

Val PropRef::invoke(
    std::initializer_list<ScriptValue> arguments, CallMode mode, bool isArgumentList) const
{
    const ScriptContext context = context_.handle();
    const std::string name = key_.toStdString();
    Val result = Val::fromContext(context_);
    context_.record_->hasCaptured = false;

    HeldObject list;
    // No arguments leave `list` null, two make a list of two. With `isArgumentList` the first
    // value itself becomes the list object, and null or undefined is refused. In both cases `list`
    // owns the object until the call is over.
    if (const auto count = static_cast<std::int32_t>(arguments.size())) {
        const auto makeList = [&] {
            return isArgumentList ? ESHFT.toObject(*arguments.begin(), false)
                                  : ESHFT.newValueList(context, arguments.begin(), count, false);
        };
        list.reset(required(callEngine(context, makeList), context));
    }
    const bool hasSucceeded = callEngine(context, [&] {
        // The event ends inside the guarded call and drops a pending exception with it. For an
        // external event, the copy made by the hook is then what is left to throw.
        std::optional<StExecEvent> event;
        if (mode == CallMode::asExternalEvent)
            event.emplace(context, "External"_atom);
        return ESHFT.callMethod(object_, name.c_str(), list.get(), result.handle());
    });

    // Comes before the success check, so a captured exception is thrown even if callMethod
    // answered true.
    context_.record_->throwCaptured();
    if (hasSucceeded)
        return result;
    const Val pending = Val::fromContext(context_);
    // Finds an exception that is pending though the hook captured none.
    if (callEngine(context, [&] { return ESHFT.fetchPendingException(context, pending.handle()); }))
        ThrowVal(pending);
    RaiseWrapperFailure(context);
}

Val NewObject(const Context& context, const char* className)
{
    return Val::fromObject(Object{className, context});
}

Val NewObjectWithArgs(const Context& context, const char* className, const Val& arguments)
{
    // Both temporaries, the new object and the converted arguments, live to the end of the
    // statement, so the object is still held while it is wrapped.
    return Val::fromObjectHandle(
        newObject(context.handle(), className, Object{arguments}.handle()).get());
}

Val NewArray(const Context& context)
{
    return NewObject(context, "Array");
}

Val GetGlobalObject(const Context& context)
{
    return Val::fromObjectHandle(
        callEngine(context.handle(), [&] { return ESHFT.getGlobalObject(context.handle()); }));
}

Val GetDocObject(PDDoc document)
{
    return Val::fromObjectHandle(callEngine(nullptr, [&] { return ESHFT.getDocObject(document); }));
}

Val MakeErrorValue(
    ScriptObject object, const char* source, const char* errorName, const char* message)
{
    const Context context = Context::fromObject(object);
    Val error = Val::fromContext(context);
    callEngine(context.handle(),
        [&] { ESHFT.makeErrorValue(object, source, errorName, message, error.handle()); });
    return error;
}

void ThrowVal(const Val& value)
{
    throw value;
}

// Calls the engine directly: a failure in here must not come back to it.
void RaiseWrapperFailure(ScriptContext context)
{
    // Stays without a handle if the context is null, the object can't be made, or the host fails
    // before the undefined value exists.
    Val error;
    if (context)
        tryHost([&] {
            const ScriptObject object = ESHFT.newObjectOfClass(context, true, "???", nullptr);
            if (!object)
                return;
            error = Val::fromHandle(ESHFT.newUndefinedValue(context, false), true);
            ESHFT.makeErrorValue(
                object, "???", "InternalError", "C++ wrappers failure.", error.handle());
        });
    throw error;
}

}

#pragma once

#include "pellumo/script/engine_library.h"
#include "pellumo/script/script.h"

#include <exception>
#include <initializer_list>
#include <list>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <variant>
#include <vector>

// What stands behind the handles of ESHFT, for the files of this folder.

namespace pellumo::script {

// Keeps a context, or an object, for as long as it lives.
template <class Handle, void (*take)(Handle), void (*giveBack)(Handle)> class Hold {
public:
    explicit Hold(Handle handle)
        : handle_(handle)
    {
        take(handle_);
    }
    Hold(const Hold& other)
        : Hold(other.handle_)
    {
    }
    Hold(Hold&& other) noexcept
        : handle_(std::exchange(other.handle_, nullptr))
    {
    }
    ~Hold()
    {
        if (handle_)
            giveBack(handle_);
    }
    Hold& operator=(Hold other) noexcept
    {
        std::swap(handle_, other.handle_);
        return *this;
    }

    operator Handle() const { return handle_; }
    Handle operator->() const { return handle_; }

private:
    Handle handle_;
};

void useContext(ScriptContext context);
void leaveContext(ScriptContext context);
void takeHold(ScriptObject object);
using HeldContext = Hold<ScriptContext, useContext, leaveContext>;
using HeldObject = Hold<ScriptObject, takeHold, releaseObject>;

// What a script calls when it reads, writes or calls a native member.
struct NativeMember {
    enum Kind { getter, setter, method } kind;
    std::string name;
    TableRoutine routine;
};

struct ObjectHooks {
    ScriptResolveHook resolve = nullptr;
    ScriptGetter get = nullptr;
    ScriptSetter set = nullptr;
};

}

struct ScriptClassRecord {
    std::string name;
};

// The record of a host object lives until the engine collects the object. That of an object that a
// script made lives while somebody holds it.
struct ScriptObjectRecord {
    JSObjectRef engine = nullptr; // null once it is collected
    ScriptContext context = nullptr;
    ScriptClass hostClass = nullptr; // null for what a script made
    PDDoc document = nullptr;
    int holds = 0;
    std::vector<std::pair<std::string, void*>> data;
    ScriptFinalizer finalizer = nullptr;
    std::optional<pellumo::script::NativeMember> native;
    pellumo::script::ObjectHooks hooks;
    bool isHooked = false; // it has had any
    std::list<ScriptObjectRecord>::iterator place;
};

// The scope that the scripts of one document share.
struct ScriptContextRecord {
    struct Hook {
        ScriptExceptionHook routine;
        void* data;
        friend bool operator==(const Hook&, const Hook&) = default;
    };

    JSGlobalContextRef engine = nullptr; // null once it is closed and nobody uses it
    PDDoc document = nullptr;
    ScriptObject global = nullptr;
    ScriptObject eventPrototype = nullptr;
    JSObjectRef intrinsics = nullptr; // see intrinsics.js
    std::list<ScriptObjectRecord> objects;
    std::unordered_map<JSObjectRef, ScriptObject> heldScriptObjects;
    std::vector<Hook> exceptionHooks;
    std::unordered_map<std::u16string, std::u16string> prologues; // by script
    std::set<std::string> toldSyntaxErrors; // which would come again with each key
    bool hasHooks = false;
    int uses = 0; // by values, holds and brackets
    bool isClosed = false;
    bool isStopped = false; // a script passed a limit: none runs here any more
};

struct ScriptValueRecord {
    struct Undefined { };
    // In the order of ScriptType.
    using Content = std::variant<bool, double, pellumo::script::HeldObject, std::u16string,
        Undefined, std::nullptr_t>;

    explicit ScriptValueRecord(ScriptContext context, Content content = Undefined{})
        : context(context)
        , content(std::move(content))
    {
    }

    pellumo::script::HeldContext context;
    Content content;
    bool isCallers = false; // to be released by hand
};

namespace pellumo::script {

using Value = ScriptValueRecord;

// Texts

class EngineString {
public:
    explicit EngineString(std::u16string_view units);
    explicit EngineString(JSStringRef adopted);
    ~EngineString();
    EngineString(const EngineString&) = delete;
    EngineString& operator=(const EngineString&) = delete;

    operator JSStringRef() const { return string_; }
    std::u16string units(std::size_t most = std::u16string::npos) const;

private:
    JSStringRef string_;
};

// Both read UTF-16BE behind FE FF too, and null as the empty text.
std::u16string fromUTF8(const char* text);
std::u16string fromPDFText(const char* text);
std::u16string fromTextString(std::string_view bytes); // as a file has it
std::string toUTF8(std::u16string_view units);
std::string toMarkedUTF16(std::u16string_view units); // with its zero unit

// Values

// The engine's own values stay alive only while they stand on the stack.
JSValueRef toEngine(const Value& value);
Value fromEngine(ScriptContext context, JSValueRef value);
Value textValue(ScriptContext context, const std::string& utf8);
// The engine doesn't look for its values in our memory: these stay alive with the list.
class EngineValues {
public:
    EngineValues(JSContextRef engine, std::initializer_list<Value> values = {});
    ~EngineValues();
    EngineValues(const EngineValues&) = delete;
    EngineValues& operator=(const EngineValues&) = delete;

    void add(const Value& value);
    const std::vector<JSValueRef>& list() const { return list_; }

private:
    JSContextRef engine_;
    std::vector<JSValueRef> list_;
};
// As the language converts; raises errGeneral when that throws.
std::u16string unitsOf(const Value& value);

// Contexts

JSContextGroupRef engineGroup();
// The work context for null. In a new one of a document that nobody sees, its scripts have run.
ScriptContext contextOf(PDDoc document);

// While one lives the context is entered.
class Bracket {
public:
    explicit Bracket(ScriptContext context);
    ~Bracket();
    Bracket(const Bracket&) = delete;
    Bracket& operator=(const Bracket&) = delete;

private:
    std::size_t depth_;
};

// Until the innermost bracket ends.
ScriptObject lend(HeldObject object);
ScriptValue lend(Value value);
const char* lend(std::string text);

// Objects

HeldObject newHostObject(ScriptContext context, const char* className);
// Makes a host object of the new context's global object, whose class is hostObjectClass().
ScriptObject adoptGlobalObject(ScriptContext context, const char* className);
JSClassRef hostObjectClass();
HeldObject newNativeFunction(ScriptContext context, NativeMember member);
HeldObject objectOf(ScriptContext context, JSObjectRef object);
// Runs the finalizers that are due, and forgets the objects that the engine has collected.
void finalizeCollectedObjects();
void finalize(ScriptObjectRecord& object);
void markDead(ScriptObject object);
bool isPlainObject(ScriptObject object);

JSValueRef callNative(JSContextRef engine, JSObjectRef function, JSObjectRef thisObject,
    std::size_t count, const JSValueRef* arguments, JSValueRef* exception);

// Scripts of the console and the host's own begin at lines that no form's script can reach: it
// would need gigabytes of line ends. That tells whose code calls a native member.
constexpr int hostFirstLine = 1'900'000'000; // by these, plug-ins call members, too
constexpr int libraryFirstLine = 1'950'000'000; // of what forms call by name
constexpr int consoleFirstLine = 2'000'000'000;
// Of the code that has called the innermost native member: 0 when none has, and 1 for functions of
// the engine.
int callingLine(ScriptContext context);
// For what plug-ins may do and no script: they have called the innermost native member.
bool isCalledByHost(ScriptContext context);
// What the script of a field says is for whoever fills in the form, and not for somebody who
// gathers many. Scripts that are only tried speak to nobody at all. Neither reach anything.
bool isForNobody();

// While one lives, scripts read documents and the viewer, and do nothing to them or to the person:
// such calls have no effect, and no result.
class ReadingOnly {
public:
    ReadingOnly() { isOn = true; }
    ~ReadingOnly() { isOn = wasOn_; }
    ReadingOnly(const ReadingOnly&) = delete;
    ReadingOnly& operator=(const ReadingOnly&) = delete;

    static inline bool isOn = false;
    static inline bool mayFillLists = false;

private:
    const bool wasOn_ = isOn;
};

// While one lives, a document whose scripts were stopped answers the program, and none of them
// runs.
class StoppedFormAsked {
public:
    explicit StoppedFormAsked(ScriptContext context)
        : context_{context}
        , wasStopped_{std::exchange(context->isStopped, false)}
    {
        isOn |= wasStopped_;
    }
    ~StoppedFormAsked()
    {
        context_->isStopped |= wasStopped_;
        isOn = wasOn_;
    }
    StoppedFormAsked(const StoppedFormAsked&) = delete;
    StoppedFormAsked& operator=(const StoppedFormAsked&) = delete;

    static inline bool isOn = false;

private:
    const HeldContext context_;
    const bool wasStopped_;
    const bool wasOn_ = isOn;
};

// Calls

// Stands around every call of the engine that may run a script, and puts it under the limits.
class Run {
public:
    explicit Run(ScriptContext context);
    ~Run();
    Run(const Run&) = delete;
    Run& operator=(const Run&) = delete;

    JSValueRef* exception() { return &exception_; } // for the engine to fill
    // Nothing when the call threw or was stopped; that is then pending. Throws again what left a
    // native member meanwhile.
    std::optional<Value> finish(JSValueRef result);

    static int depth();

private:
    HeldContext context_;
    JSValueRef exception_ = nullptr;
};
void passBehindEngine(std::exception_ptr exception);

// `call` gets the engine's context and the place for an exception. It isn't called where scripts
// were stopped.
template <class Call> std::optional<Value> attempt(ScriptContext context, Call&& call)
{
    Run run{context};
    return run.finish(context->isStopped ? nullptr : call(context->engine, run.exception()));
}

std::optional<Value> evaluate(ScriptContext context, std::u16string_view script,
    ScriptObject thisObject = nullptr, int firstLine = 1);
// In an object that has hooks.
std::optional<Value> evaluateInScope(ScriptObject scope, std::u16string_view script);
std::optional<Value> callIntrinsic(
    ScriptContext context, std::u16string_view name, std::initializer_list<Value> arguments);

std::optional<Value>& pendingException();
void tellExceptionHooks(ScriptContext context);

// Events

void makeEventPrototype(ScriptContext context);
std::size_t eventDepth();
void endEventsAbove(std::size_t depth);
HeldObject newEvent(ScriptContext context, Atom type, Atom name);
// The innermost event when it is of that context and no script runs in it yet; else null.
ScriptObject preparedEvent(ScriptContext context);

struct Script {
    std::u16string_view text;
    bool recurs = false; // its `let` and `const` are its own, to be declared again the next time
    bool hasResult = false;
    ScriptObject thisObject = nullptr;
    int firstLine = 1;
};
// Runs the script with the event, which may be null, as the current one. An uncaught error is shown
// on the console, unless `thrown` takes it.
std::optional<Value> runIn(
    ScriptContext context, ScriptObject event, const Script& script, std::string* thrown = nullptr);

// The library

void installIntrinsics(ScriptContext context);
// Also lets the plug-ins add their members.
void installLibrary(ScriptContext context);
void defineAppMembers(ScriptObject app);
void defineDocMembers(ScriptObject doc);
void defineViewerCommands(ScriptObject app);
void defineDocCommands(ScriptObject doc);
void addPluginMembers(ScriptObject object);
void runGlobalInitializers(ScriptContext context);
void forgetRegistrations();
void runDocumentScript(PDDoc document, std::u16string_view script); // as opening does
// Runs what opening would, for the functions that scripts of fields call.
void defineDocumentFunctions(PDDoc document);
// Opens the address in the browser, if the person allows that.
bool launchAddress(ScriptObject object, const char* member, ScriptObject arguments, ScriptValue);

// Parses the arguments of a native method of the host; false when that has raised an error.
bool takeArguments(ScriptObject object, const char* name, ScriptObject arguments,
    std::initializer_list<ParameterDescriptor> parameters);

}

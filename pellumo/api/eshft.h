#pragma once

#include "pellumo/api/table.h"

// The JavaScript engine.
//
// Lifetimes. A value is a box that can be written to. Values, objects and strings that are handed
// out with a `temporary` flag are the caller's until he releases them when it is false. When it is
// true they go by themselves as soon as the innermost native call or context bracket ends. What
// comes without such a flag is lent for that long too. An object has one handle as long as anybody
// holds it.
//
// Texts. A "PDF text" is PDFDocEncoding, or UTF-16BE behind FE FF, with a zero byte or unit at its
// end. Every other `const char*` is UTF-8; where one is taken in, FE FF marks UTF-16BE as well.
//
// Scripts may run inside every entry that converts an object, or reads, writes or calls a member.

PELU_HANDLE(ScriptClass);

enum class ScriptType : std::int32_t { boolean, number, object, string, undefined, null };

// The `number` of the Error that a script catches.
enum class ScriptError : std::int32_t {
    outOfRange = 0,
    wrongType = 1,
    missingArgument = 3,
    refusedArgument = 5,
    cannotGet = 6,
    cannotSet = 7,
    noMemory = 8,
    notPossibleNow = 9,
    notSupported = 10,
    notAllowed = 11,
    hostError = 12,
    deadObject = 13,
    failed = 14,
};

// What an error's message says beside its code: a name or a text, or the code of a host error.
struct ScriptErrorExtra {
    constexpr ScriptErrorExtra() = default;
    constexpr ScriptErrorExtra(const char* text)
        : text(text)
    {
    }
    constexpr ScriptErrorExtra(std::int32_t hostError)
        : hostError(hostError)
    {
    }
    const char* text = nullptr;
    std::int32_t hostError = 0;
};

// Native members answer true, or at once what raiseError answers. False without an error throws
// nothing, and a host error that leaves them becomes ScriptError::hostError. Scripts can call them
// on any object, so `object` may lack the private data that its class has.
using ScriptGetter = bool (*)(ScriptObject object, const char* name, ScriptValue result);
using ScriptSetter = bool (*)(ScriptObject object, const char* name, ScriptValue value);
using ScriptMethod
    = bool (*)(ScriptObject object, const char* name, ScriptObject arguments, ScriptValue result);
// Answers whether the object has such a member just now, and gives the ways to it.
struct ScriptAccessors {
    ScriptGetter get = nullptr;
    ScriptSetter set = nullptr;
};
using ScriptResolveHook = bool (*)(ScriptObject object, const char* name, ScriptAccessors* found);
// Called once, some time after scripts lost the object or when its document has closed, held or
// not. Only its private data, its document and releaseObject are still of use.
using ScriptFinalizer = bool (*)(ScriptObject object);

// These are handed over as they are: native members turn every error of theirs into the script's.
template <> struct TableArgument<ScriptGetter> {
    using Type = ScriptGetter; // and setters, which look the same
};
template <> struct TableArgument<ScriptMethod> {
    using Type = ScriptMethod;
};
template <> struct TableArgument<ScriptResolveHook> {
    using Type = ScriptResolveHook;
};

// With the type of the slot that it fills.
enum class ParameterType : std::int32_t {
    boolean = 0, // bool
    number = 1, // double, or std::int32_t with `isWhole`
    object = 2, // ScriptObject; null for a script's null
    string = 3, // const char*, UTF-8
    any = 5, // ScriptValue
    text = 6, // const char*, UTF-16BE behind FE FF
};

// One parameter of a method. A record without a name ends the list.
struct ParameterDescriptor {
    const char* name = nullptr;
    ParameterType type = ParameterType::any;
    std::int16_t isWhole = false;
    std::int16_t isOptional = true;
    void* slot = nullptr; // keeps its default when the argument is left out
    std::int16_t isGiven = false;
};
static_assert(offsetof(ParameterDescriptor, isWhole) == 12
    && offsetof(ParameterDescriptor, slot) == 16 && offsetof(ParameterDescriptor, isGiven) == 24);

struct ParameterError {
    ScriptError code = ScriptError::outOfRange;
    const char* extra = nullptr;
};

// A kind of event; Atom::none as its name stands for any. A list ends with Atom::none as the type.
struct ScriptCaller {
    Atom type = Atom::none;
    Atom name = Atom::none;
};

// What objects of the host's classes "Icon" and "CosObj" are made from. Their private data "CosObj"
// points to the CosObj, and they get "Dead" when the document closes.
struct ScriptCosObjRecord {
    PDDoc document = nullptr;
    CosObj object = nullptr;
    void* reserved = nullptr;
};

// The data of the named notification "Escript:ScriptsLoaded".
struct ScriptsLoadedData {
    void* reserved[2] = {};
    ScriptContext context = nullptr;
};

enum class URLAccess : std::int32_t { file = 0, mail = 1, network = 2 };

using ScriptExceptionHook = bool (*)(ScriptContext context, void*, void*, void*, void* data);
using ScriptGlobalInitializer = bool (*)(ScriptContext context);
using ScriptMembersCreator = void (*)(ScriptContext context, ScriptObject object);
// The object stays the creator's; null when there is none for that record.
using ScriptObjectCreator = ScriptObject (*)(ScriptContext context, void* record);
// False ends the enumeration.
using ScriptPropertyVisitor
    = bool (*)(ScriptObject object, const char* name, ScriptValue value, void* data);
// Names and scripts are PDF texts. Each call hands out the next script, as a text or in an action;
// false after the last.
using ScriptSourceEnumerator = bool (*)(
    const char** script, const char** name, PDAction* action, PDDoc document, void* data);
using ScriptSourceStore = bool (*)(const char** script, const char** name, PDDoc document);
using ScriptStringSource = bool (*)(const char* key, HostText text);

#define PELU_TABLE ESHFT
#include "pellumo/api/declare_table.h"

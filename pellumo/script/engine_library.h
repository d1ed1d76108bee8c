/*
 * Gives the program JavaScriptCore as a table of function pointers filled at run time, so that
 * nothing here links against the library. One list of names drives both the members of the table
 * and the lookups that fill them, which keeps the two in step. The first call of js() opens the
 * library, looks up each name and starts the engine once with its options set; later calls hand
 * out the same table. isEngineLoaded() only reads a flag that this first load sets at its end.
 */
#pragma once

#include <JavaScriptCore/JavaScript.h>

// The library exports these, and installs no header for them.
extern "C" {
// The callback is called when scripts have had that much processor time; true ends them.
void JSContextGroupSetExecutionTimeLimit(
    JSContextGroupRef group, double seconds, bool (*callback)(JSContextRef, void*), void* data);
// Values that an object of a host class keeps alive, and that no script sees.
bool JSObjectSetPrivateProperty(JSContextRef, JSObjectRef, JSStringRef name, JSValueRef value);
JSValueRef JSObjectGetPrivateProperty(JSContextRef, JSObjectRef, JSStringRef name);
bool JSObjectDeletePrivateProperty(JSContextRef, JSObjectRef, JSStringRef name);
// A line for each call that is under way, from the innermost: "#1 NAME() at SOURCE:LINE".
JSStringRef JSContextCreateBacktrace(JSContextRef, unsigned calls);
}

namespace pellumo::script {

// The functions of JavaScriptCore. The library is loaded when somebody first asks for them: most
// documents have no scripts, and loading it takes longer than everything else at the start.
struct EngineLibrary {
// FUNCTION is whatever the place of use defines: a member below, a dlsym() with a test for null in
// load(). A name added here must also be declared, by the JavaScriptCore headers or in the extern
// "C" block above, because its type is taken from there. The library must export it too: one
// missing symbol makes the whole load fail, and no script runs.
#define ENGINE_FUNCTIONS(FUNCTION)                                                                 \
    FUNCTION(JSClassCreate)                                                                        \
    FUNCTION(JSContextCreateBacktrace)                                                             \
    FUNCTION(JSContextGetGlobalObject)                                                             \
    FUNCTION(JSContextGroupCreate)                                                                 \
    FUNCTION(JSContextGroupSetExecutionTimeLimit)                                                  \
    FUNCTION(JSEvaluateScript)                                                                     \
    FUNCTION(JSGarbageCollect)                                                                     \
    FUNCTION(JSGlobalContextCreateInGroup)                                                         \
    FUNCTION(JSGlobalContextRelease)                                                               \
    FUNCTION(JSObjectCallAsConstructor)                                                            \
    FUNCTION(JSObjectCallAsFunction)                                                               \
    FUNCTION(JSObjectDeletePrivateProperty)                                                        \
    FUNCTION(JSObjectGetPrivate)                                                                   \
    FUNCTION(JSObjectGetPrivateProperty)                                                           \
    FUNCTION(JSObjectGetProperty)                                                                  \
    FUNCTION(JSObjectGetPropertyAtIndex)                                                           \
    FUNCTION(JSObjectGetPropertyForKey)                                                            \
    FUNCTION(JSObjectIsFunction)                                                                   \
    FUNCTION(JSObjectMake)                                                                         \
    FUNCTION(JSObjectMakeArray)                                                                    \
    FUNCTION(JSObjectSetPrivate)                                                                   \
    FUNCTION(JSObjectSetPrivateProperty)                                                           \
    FUNCTION(JSObjectSetPropertyForKey)                                                            \
    FUNCTION(JSObjectSetPrototype)                                                                 \
    FUNCTION(JSStringCreateWithCharacters)                                                         \
    FUNCTION(JSStringGetCharactersPtr)                                                             \
    FUNCTION(JSStringGetLength)                                                                    \
    FUNCTION(JSStringRelease)                                                                      \
    FUNCTION(JSValueGetType)                                                                       \
    FUNCTION(JSValueIsArray)                                                                       \
    FUNCTION(JSValueIsInstanceOfConstructor)                                                       \
    FUNCTION(JSValueMakeBoolean)                                                                   \
    FUNCTION(JSValueMakeNull)                                                                      \
    FUNCTION(JSValueMakeNumber)                                                                    \
    FUNCTION(JSValueMakeString)                                                                    \
    FUNCTION(JSValueMakeUndefined)                                                                 \
    FUNCTION(JSValueProtect)                                                                       \
    FUNCTION(JSValueToBoolean)                                                                     \
    FUNCTION(JSValueToNumber)                                                                      \
    FUNCTION(JSValueToObject)                                                                      \
    FUNCTION(JSValueToStringCopy)                                                                  \
    FUNCTION(JSValueUnprotect)

// The type comes from the declaration of the global function, which decltype neither calls nor
// links to: JSStringRelease becomes void (*JSStringRelease)(JSStringRef). The :: is needed because
// the member bears the same name as the function and would otherwise hide it.
#define FUNCTION(name) decltype(&::name) name;
    ENGINE_FUNCTIONS(FUNCTION)
#undef FUNCTION
};

// The table is a static inside the function, so the first caller pays for the load and callers on
// other threads wait for it. Should load() end with an exception, the static stays unset and the
// next call tries again.
const EngineLibrary& js();
// Asks without causing a load, as js() would. The answer turns true only after each symbol was
// found and the engine was started, so it is still false after a load that failed.
bool isEngineLoaded();

}

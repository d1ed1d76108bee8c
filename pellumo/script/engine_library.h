#pragma once

#include <JavaScriptCore/JavaScript.h>

namespace pellumo::script {

// The functions of JavaScriptCore. The library is loaded when somebody first asks for them: most
// documents have no scripts, and loading it takes longer than everything else at the start.
struct EngineLibrary {
#define ENGINE_FUNCTIONS(FUNCTION)                                                                 \
    FUNCTION(JSClassCreate)                                                                        \
    FUNCTION(JSContextGetGlobalObject)                                                             \
    FUNCTION(JSContextGroupCreate)                                                                 \
    FUNCTION(JSEvaluateScript)                                                                     \
    FUNCTION(JSGlobalContextCreateInGroup)                                                         \
    FUNCTION(JSGlobalContextRelease)                                                               \
    FUNCTION(JSGlobalContextRetain)                                                                \
    FUNCTION(JSObjectDeleteProperty)                                                               \
    FUNCTION(JSObjectGetPrivate)                                                                   \
    FUNCTION(JSObjectGetProperty)                                                                  \
    FUNCTION(JSObjectMake)                                                                         \
    FUNCTION(JSObjectMakeError)                                                                    \
    FUNCTION(JSObjectSetPrivate)                                                                   \
    FUNCTION(JSObjectSetProperty)                                                                  \
    FUNCTION(JSStringCreateWithUTF8CString)                                                        \
    FUNCTION(JSStringGetMaximumUTF8CStringSize)                                                    \
    FUNCTION(JSStringGetUTF8CString)                                                               \
    FUNCTION(JSStringRelease)                                                                      \
    FUNCTION(JSValueMakeString)                                                                    \
    FUNCTION(JSValueMakeUndefined)                                                                 \
    FUNCTION(JSValueProtect)                                                                       \
    FUNCTION(JSValueToStringCopy)                                                                  \
    FUNCTION(JSValueUnprotect)

#define FUNCTION(name) decltype(&::name) name;
    ENGINE_FUNCTIONS(FUNCTION)
#undef FUNCTION
};

const EngineLibrary& js();
bool isEngineLoaded();

}

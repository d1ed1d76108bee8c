#pragma once

#include "pellumo/api/types.h"
#include "pellumo/script/engine_library.h"

#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

// What the scripts of one document share. Their global scope is the document's Doc object.
struct ScriptContextRecord : std::enable_shared_from_this<ScriptContextRecord> {
    JSGlobalContextRef engine = nullptr;
    PDDoc document = nullptr;
    std::vector<JSObjectRef> events; // the innermost last; scripts see that one as `event`
};

namespace pellumo::script {

// A script object is known outside by the engine's own reference to it, which keeps the object
// alive only while it stands on the stack.
inline ScriptObject handleOf(JSObjectRef object)
{
    return reinterpret_cast<ScriptObject>(object);
}
inline JSObjectRef objectOf(ScriptObject handle)
{
    return reinterpret_cast<JSObjectRef>(handle);
}

// The engine's context stays until it has been released as often as it was made and retained.
ScriptContext newContext(PDDoc document);
void retain(ScriptContext context);
void release(ScriptContext context);

// An object with room for what the host keeps with it. The data goes with the object.
JSObjectRef newObject(ScriptContext context, const std::string& className);
// The context in which a host object was made; null for an object that a script made.
ScriptContext contextOf(JSObjectRef object);
void* getPrivateData(JSObjectRef object, const std::string& key);
void setPrivateData(JSObjectRef object, const std::string& key, std::shared_ptr<void> data);

std::string toText(ScriptContext context, JSValueRef value);
JSValueRef newText(ScriptContext context, const std::string& text);
JSValueRef getProperty(ScriptContext context, JSObjectRef object, const std::string& name);
void setProperty(ScriptContext context, JSObjectRef object, const std::string& name,
    JSValueRef value, bool readOnly = false);

// Runs a script. Null when it ended with an exception, which is then pending.
JSValueRef evaluate(ScriptContext context, const std::string& script);

// What the script threw, as a text; empty when nothing is pending.
std::string& pendingException();

// A function that scripts can call. A C++ exception that leaves it ends the script, and goes on out
// of the `evaluate` that ran it.
using NativeFunction
    = std::function<JSValueRef(ScriptContext context, std::span<const JSValueRef> arguments)>;
JSObjectRef newFunction(ScriptContext context, NativeFunction function);

}

#pragma once

#include "forms/engine/base/exceptions.h"
#include "forms/xfa/dom/node/node.h"
#include "pellumo/api/eshft.h"

#include <functional>
#include <vector>

class XFAAppModelImpl;
class XFAObjectImpl;
class XFAScriptValue;

// How scripts read, write and call what a wrapper stands for. Whatever XFA raises reaches them as
// ScriptError::failed.

enum class XFAWrapperHooks {
    legacy, // also finds the nodes around it; scripts may store things under unknown names
    strict, // an unknown name is an error
    strictScope, // finds the nodes around it, and knows nothing of other names
};

// A script that removes its own row goes on to know the names around that.
class XFARunningScope {
public:
    XFARunningScope(ScriptObject scope, XFANodeImpl& node);
    ~XFARunningScope() { current_ = outer_; }
    XFARunningScope(const XFARunningScope&) = delete;
    XFARunningScope& operator=(const XFARunningScope&) = delete;

    // What is left around the node of a running script; null while that stands where it was.
    static XFANode findLeftAround(ScriptObject scope);

private:
    static inline XFARunningScope* current_ = nullptr;
    XFARunningScope* const outer_;
    const ScriptObject scope_;
    std::vector<XFANode> path_; // from the node up
};

void InstallXFAWrapperHooks(ScriptObject wrapper, XFAWrapperHooks hooks);

// What the language has under the name of a part of the form, as `Date` or `Math`; null for most.
// Scripts that mean it would find the part, so its wrapper serves for both.
ScriptObject FindLanguageNamesake(ScriptContext context, XFAObjectImpl& object);

bool CallXFAScriptMethod(
    ScriptObject wrapper, const char* name, ScriptObject arguments, ScriptValue result);
// `xfa` of a wrapper; of any other object, that of its document's form.
bool GetXFARootProperty(ScriptObject object, const char* name, ScriptValue result);

// A pointer that comes of this is lent, as the value's object is.
XFAScriptValue ConvertScriptValueToXFA(ScriptValue value);
// An error is thrown.
void ConvertXFAValueToScript(
    const XFAScriptValue& value, ScriptValue result, XFAAppModelImpl& appModel);

// Runs a native member, and turns the errors of the engine into the script's.
bool RaisingEngineErrors(
    ScriptObject object, const char* name, const std::function<bool()>& member);

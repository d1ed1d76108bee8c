#pragma once

#include "forms/engine/base/xq_string.h"
#include "pellumo/api/eshft.h"

#include <memory>
#include <set>
#include <string>

class XFAObjectImpl;

// The script of a "variables" element serves other scripts as a library: they call its functions
// and use its variables through its name.
struct XFAScriptLibrary {
    using Names = std::set<std::string, std::less<>>;

    xqString text;
    Names functions;
    Names variables;
    ScriptObject scope = nullptr; // in which it has run; its node's wrapper keeps that alive
};

// Finds what the text declares at its top. Of `var a, b` only the first name is public.
void ScanXFAScriptDeclarations(XFAScriptLibrary& library);
// Null unless the object is such a script, and has a text.
std::unique_ptr<XFAScriptLibrary> ScanXFAScriptObject(XFAObjectImpl& object);

// These take the wrapper of the script's node.

void CompileXFAScriptObject(ScriptObject wrapper); // runs it
// False for any other wrapper too.
bool IsXFAScriptObjectFunction(ScriptObject wrapper, std::string_view name);
bool IsXFAScriptObjectVariable(ScriptObject wrapper, std::string_view name);
// For names of which the above is true. False leaves the script's exception pending.
bool GetXFAScriptObjectVariable(ScriptObject wrapper, const char* name, ScriptValue result);
bool SetXFAScriptObjectVariable(ScriptObject wrapper, const char* name, ScriptValue value);
bool CallXFAScriptObjectFunction(
    ScriptObject wrapper, const char* name, ScriptObject arguments, ScriptValue result);

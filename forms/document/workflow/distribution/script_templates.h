#pragma once

#include "forms/host/values/text.h"

// The scripts of the plug-in that forms take with them, as its resources have them.
enum class ScriptTemplate : std::int32_t {
    submit = 1000, // behind the button that returns the form
    willSave = 1010,
    workflow = 1020, // for viewers that don't know how to return a form
};
CAS::Text LoadScriptTemplate(ScriptTemplate which); // empty when it can't be had

// For the place of a placeholder between double quotes.
CAS::Text EscapeForScript(const CAS::Text& text);

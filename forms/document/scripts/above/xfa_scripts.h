#pragma once

#include "pellumo/api/types.h"

#include <string>

// What the scripts of documents ask of those of XFA forms. forms/document/xfa_scripts/ answers.

// Gives a new global scope "XMLData".
bool InstallXMLDataObject(ScriptContext context);
// The XML of the node behind an object of class "XFAObject" or "XMLData"; false when it has none.
bool SaveScriptNodeAsXML(ScriptObject object, std::string& xml);

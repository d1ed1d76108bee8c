#pragma once

#include "pellumo/api/types.h"

class CAgg;

// Structured values on their way between scripts and the plug-in.

// Objects become dictionaries, with atoms as keys unless `textKeys`. Where one contains itself, the
// entry is empty. Raises errOutOfMemory for a value that is too large or nests too deeply, and
// errGeneral when a script throws; the aggregate is as it was then.
void ScriptValueToCAgg(CAgg& aggregate, ScriptValue value, bool textKeys = false);

// What scripts have no type for becomes null.
void CAggToScriptValue(ScriptValue result, const CAgg& aggregate);

// What an object of class "Icon" or "CosObj" holds, or any other provides. The null object when
// there is none, or its document has closed.
CosObj GetScriptObjectCosObj(ScriptObject object);
// A new object of one of those two classes.
ScriptObject NewCosScriptObject(
    ScriptContext context, const char* className, PDDoc document, CosObj object);

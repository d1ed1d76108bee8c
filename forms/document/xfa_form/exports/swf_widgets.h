#pragma once

#include "pellumo/api/types.h"

// Entry 58 of the XFA table: SWF content in an annotation calls a script of the form, whose answer
// becomes that of `*result`, a value of the caller's. 0 when the annotation has no such content, or
// the script fails.
std::int32_t XFACallSWFWidgetScript(PDDoc document, PDAnnot annotation, ScriptValue name,
    ScriptValue arguments, ScriptValue* result);

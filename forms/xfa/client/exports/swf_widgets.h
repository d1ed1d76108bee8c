#pragma once

#include "pellumo/api/types.h"

// Entry 58 of the XFA table: SWF content in an annotation calls a script of the form. 0 when the
// annotation has no such content.
std::int32_t XFACallSWFWidgetScript(PDDoc document, PDAnnot annotation, ScriptValue name,
    ScriptValue arguments, ScriptValue* result);

#pragma once

#include "pellumo/api/types.h"

class CPDField;
class FormString;

// What scripts see of the event that they run for and of the field that it is about.

// The next `event`. What it tells stands in the cabinet that is its private data "Event"; `bModified`
// there says that a script changed something.
ScriptObject CreateEventObject(ScriptContext context);
void SetEventTargetName(ScriptObject event, const FormString& fullName);

// The same object for a field as long as both live; null when there can be none.
ScriptObject GetFieldObject(ScriptContext context, CPDField* field);

#pragma once

#include "pellumo/api/types.h"

class FormString;

// What scripts see of the event that they run for.

// The next `event`. What it tells stands in the cabinet that is its private data "Event";
// `bModified` there says that a script changed something.
ScriptObject CreateEventObject(ScriptContext context);
void SetEventTargetName(ScriptObject event, const FormString& fullName); // read-only for scripts

#pragma once

#include "forms/host/values/text.h"
#include "pellumo/api/types.h"

// What scripts of the tracker's pages get to know of workflows. The objects are temporary ones;
// null when the engine makes none. While the page that made one is still shown, it is written anew
// after changes.

ScriptObject NewFormWorkflowInfoObject(ScriptContext context, const CAS::Text& workflowId);
ScriptObject NewAggregateFormWorkflowObject(ScriptContext context); // of all with new responses

#pragma once

#include "pellumo/api/types.h"

// What the scripts of documents ask of workflows. forms/document/workflow/ answers.

// Gives a new global scope "FormWorkflow".
bool InstallFormWorkflowObject(ScriptContext context);

#pragma once

#include "pellumo/api/types.h"

// The members that forms add to the engine's own objects.

void AddDocFormMembers(ScriptContext context, ScriptObject doc);
void RegisterAppFormsMembers(ScriptContext context, ScriptObject app);
void RegisterUtilMethods(ScriptContext context, ScriptObject util);
// Script objects of page templates come by themselves as soon as the engine is ready.
void InitTemplateObjects();

// Whether forms calculate at all: `app.calculate`.
bool GetAppCalculate();
void SetAppCalculate(bool calculate);

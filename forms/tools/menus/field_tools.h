#pragma once

#include "pellumo/api/types.h"

// The tools that create fields, each named after its type of field. The client data is the atom of
// that name.

void* fieldToolData(Atom type);
void ActivateFieldTool(void* type);
bool IsFieldToolActive(void* type);

// For all field tools alike; they mean the active document.
bool FieldToolEnabled(void* clientData);
bool FieldToolsShown(void* clientData);
bool ButtonToolShown(void* clientData);

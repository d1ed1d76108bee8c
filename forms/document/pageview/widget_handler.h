#pragma once

#include "pellumo/api/types.h"

// The handler through which the host's page views reach every widget of a form: pointer, keys,
// focus and drawing. What all fields have in common is done here, the rest by the FieldEditHandler
// of the field's type.

void RegisterWidgetAnnotHandler();
void UnregisterWidgetHandler();

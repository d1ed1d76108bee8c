#pragma once

#include "forms/util/strings/form_string.h"
#include "pellumo/api/types.h"

// What the Doc object knows of the fields of an XFA form that is mirrored into widgets.

std::int32_t CountXFAFields(PDDoc document);
FormString GetXFAFieldName(
    PDDoc document, std::int32_t index); // its SOM expression; empty for none

// The object of class "XFAField"; null when the form has no field of that name.
ScriptObject FindXFAFieldScriptObject(
    ScriptContext context, PDDoc document, const FormString& name);

// Draws a dynamic form anew when its layout is out of date, so that its fields are the present
// ones.
void RefreshDynamicXFAFields(PDDoc document);

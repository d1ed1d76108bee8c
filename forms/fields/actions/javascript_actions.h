#pragma once

#include "forms/host/values/text.h"
#include "pellumo/api/types.h"

bool HasJavaScript(PDAction action); // of that type, or a rendition with a script
// The script of a JavaScript action; empty for other actions. The currency of a number format
// comes with the yen sign that suits the user interface.
CAS::Text GetJavaScriptText(PDAction action);
void SetJavaScriptActionText(PDAction action, const CAS::Text& script);
// The null action for an empty text.
PDAction NewJavaScriptAction(CosDoc document, const CAS::Text& script);

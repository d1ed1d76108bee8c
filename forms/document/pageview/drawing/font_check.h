#pragma once

#include "pellumo/api/types.h"

// Whether the document's form lists fields. False when that can't be read yet, as while a file
// still arrives.
bool HasZazoFormFields(PDDoc document, bool& hasFields);

// Reads the fonts of a form once while its document is open, when the host is idle and the form can
// be read.
void ScheduleFontCheck(ViewDoc view);
void CancelFontCheck(ViewDoc view);

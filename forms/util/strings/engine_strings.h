#pragma once

#include "forms/engine/base/xq_string.h"
#include "forms/host/values/text.h"
#include "forms/util/strings/form_string.h"

// Texts on their way between the engine and everything else.
FormString NewFormStringFromXQString(const xqString& text);
xqString XQStringFromFormString(const FormString& text);
CAS::Text NewASTextFromXQString(const xqString& text);

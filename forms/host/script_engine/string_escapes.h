#pragma once

#include "forms/util/strings/form_string.h"

// The text with the escapes of JavaScript's string literals resolved; empty when one is malformed.
FormString DecodeScriptStringEscapes(const FormString& text);

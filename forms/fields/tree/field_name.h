#pragma once

#include "forms/util/strings/form_string.h"

// Cleans up a name that somebody gave to a field: without spaces and periods at its ends, and in
// one-byte text without empty parts. False when nothing is left.
bool NormalizeFieldName(FormString& name);

#pragma once

#include "pellumo/api/types.h"

// Many fields may share one long list, text, script or look, and each is read with its own. Raises
// errDecodesTooLarge for a form that unfolds to more of that than any real one has.
void RequireReadableFields(PDDoc document);

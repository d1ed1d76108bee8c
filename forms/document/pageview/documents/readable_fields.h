#pragma once

#include "pellumo/api/types.h"

// Many fields may share one long text, script or look, and each is read with its own. Raises
// errDecodesTooLarge for a form that unfolds to more of that than any real one has. Lists count
// where all items of each field are read.
enum class SharedLists { areFine, areRead };
void RequireReadableFields(PDDoc document, SharedLists lists);

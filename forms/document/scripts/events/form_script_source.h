#pragma once

#include "pellumo/api/types.h"

// The source "PeluForm", through which the engine lists the scripts of a form that somebody wrote
// by hand, and stores them when they were edited. Names and scripts are PDF texts.

// Each call hands out the next script, whose name is good until the list has ended. False at that
// end.
bool EnumerateFormScripts(
    const char**, const char** name, PDAction* action, PDDoc document, void* data);
// False when the name is of another source, or its field or widget is gone.
bool StoreFormScript(const char** script, const char** name, PDDoc document);

#pragma once

#include "pellumo/api/types.h"

// Forms are filled in with the Hand and the Select tool.
bool IsSelectOrHandToolActive();

// Whether fields are being created or changed: with the authoring tool, or with the tool of that
// type of field or of any. Never in a document whose fields can't be edited.
bool IsFormsToolActive(ViewDoc view, Atom fieldType = Atom::none);

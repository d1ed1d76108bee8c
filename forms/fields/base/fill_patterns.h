#pragma once

#include "pellumo/api/types.h"

// The hatch patterns with which appearances fill areas.

CosObj LookupPattern(CosObj resources, Atom name); // the null object when it isn't there
// Puts the pattern into the resources. The null object for a name that is no built-in pattern.
CosObj MakeBuiltInPattern(CosObj resources, Atom name);

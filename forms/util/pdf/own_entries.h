#pragma once

#include "pellumo/api/types.h"

// Other programs let several objects refer to one dictionary. These give its owner a copy first, so
// that what is changed in it holds for that one alone.

// What is no dictionary comes back as it is.
CosObj GetOwnDictEntry(CosObj owner, Atom key);
CosObj GetOrCreateOwnDictEntry(CosObj owner, Atom key);

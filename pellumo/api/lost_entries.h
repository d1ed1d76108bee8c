#pragma once

#include "pellumo/api/cos.h"

// Whether the dictionary has the key, and the file no longer has the object to which it refers. For
// every other entry that is the same as no entry at all.
inline constexpr TableEntry<CosTable, 40, bool(CosObj dictionary, Atom key)> isDictEntryLost;

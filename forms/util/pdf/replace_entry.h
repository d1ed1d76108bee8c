#pragma once

#include "pellumo/api/types.h"

// Puts a value in the place of one that nobody uses any more: sessions of weeks write the same
// entry thousands of times. A null object removes the entry.
void ReplaceDictEntry(CosObj dictionary, Atom key, CosObj value);

// Removes the `AP` of a widget, with all that it shows.
void RemoveAppearances(CosObj widget);

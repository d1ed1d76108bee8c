#pragma once

#include "pellumo/api/types.h"

// Rich text names the fonts of the form by family, weight and posture.

Atom FamilyNameForFontAlias(Atom alias); // Atom::none for other names
// Atom::none when no font of the family looks so.
Atom FontAliasForFamily(Atom family, bool bold, bool italic);

struct FontFamily {
    Atom name = Atom::none;
    bool bold = false;
    bool italic = false;
};
FontFamily FamilyForFontAlias(Atom alias);

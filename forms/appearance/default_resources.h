#pragma once

#include "pellumo/api/types.h"

// The form's default resources, from which every field takes its fonts. Fonts are known there by
// short names ("Helv"), and so they are in default appearances.

// Makes the form and its resources when they are missing.
CosObj GetZazoFormDefaultResources(CosDoc document);

CosObj LookupDRFont(CosObj resources, Atom name); // the null object when it is not there
CosObj GetOrAddDRFont(CosObj resources, Atom name);
// Replaces what has the name. The null object when the name stands for no standard font.
CosObj AddDRFont(CosObj resources, Atom name);

// "Helvetica" to "Helv" and back; a name that isn't known stays as it is.
Atom MapFontNameAlias(Atom baseFont);
Atom MapFontAliasToBaseName(Atom alias);
// Of the characters that a standard font shows, by either of its names: "ENU", "JPN", "CHT", "CHS"
// or "KOR". Null for any other font.
const char* GetFontAliasLanguage(Atom name);

// The encoding that the fonts of the form share, such as "PDFDocEncoding"; the null object for a
// name that isn't known.
CosObj GetOrAddDREncoding(CosObj resources, Atom name);

#pragma once

#include "pellumo/api/types.h"

#include <string>

// Fonts whose program the document has with it, often for some of their glyphs only. New text needs
// the whole font.

// Moves such a font to a new name in the form's default resources, with all default appearances
// that use it, and puts the whole font in its old place. False, and no change, when the font isn't
// embedded or no better one is installed; `force` also takes one that may not be embedded.
bool RenameEmbeddedDRFont(CosDoc document, Atom name, Atom* newName = nullptr, bool force = false);

// These take font dictionaries; composite fonts stay as they are.
bool IsFontProgramEmbedded(CosObj font);
void RemoveEmbeddedFontProgram(CosObj font);
// Whether the installed font that the dictionary names may be embedded without limits.
bool HasUnrestrictedSysFontMatch(CosObj font);

// Prefixes tell apart the fonts that had one name: "AAAFMT-Helv".

// The one by which a subset is marked, such as "ABCDEF+"; empty when the name has none.
std::string GetSubsetTagPrefix(Atom name);
std::string MakeRandomFontPrefix();
Atom PrefixAtom(Atom name, const std::string& prefix);
Atom StripAtomPrefix(Atom name, const std::string& prefix); // Atom::none when it has another one
void StripNameEntryPrefix(CosObj dictionary, Atom key, const std::string& prefix);
// From the names in the font and its descriptor. False for a composite font or one without
// descriptor.
bool StripFontNamePrefix(const std::string& prefix, CosObj font);

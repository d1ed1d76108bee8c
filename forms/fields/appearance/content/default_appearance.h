#pragma once

#include "pellumo/api/types.h"

#include <string>
#include <string_view>

struct TextAttributes;

// Default appearances: the strings that say how the text of a field looks.

TextAttributes DefaultTextAttributes(); // Helvetica

// Raises errBadParameter when the object is no string, errNoDAFont when the string names no font,
// and the errors of ContentOpParser. Only the font's resource is read; its base font is Helvetica
// until the caller asks MapFontAliasToBaseName.
void ParseDefaultAppearance(CosObj string, TextAttributes& attributes);
inline constexpr int errNoDAFont = 0x20020003;

// What forms really have: the string as it is, or what of it can be read, with Helvetica when it
// names no font or the object is no string.
CosObj CompleteDefaultAppearance(CosDoc document, CosObj string);

// False for attributes that no string can hold. Fills in the font resource when it isn't set and
// makes the colours plain.
bool WriteDefaultAppearance(TextAttributes& attributes, std::string& text);

// Forgets the colour that the rendering mode doesn't use and writes black as gray.
void NormalizeDAColors(TextAttributes& attributes);

// The resource of the font that the string sets last; Atom::none for none.
Atom FindDAFont(std::string_view text);
// The string with this size in the place of an automatic one.
std::string SetDAFontSize(std::string_view text, Fixed size);
// The string with another font where it names the old one.
std::string RenameDAFont(std::string_view text, Atom from, Atom to);

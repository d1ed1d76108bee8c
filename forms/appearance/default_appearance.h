#pragma once

#include "pellumo/api/types.h"

#include <string>

struct TextAttributes;

// Default appearances: the strings that say how the text of a field looks.

// Raises errBadParameter when the object is no string and errNoDAFont when the string names no
// font. The record's font is found from its resource afterwards.
void ParseDefaultAppearance(CosObj string, TextAttributes& attributes);
inline constexpr int errNoDAFont = 0x20020003;

// False for attributes that no string can hold. Fills in the font resource when it isn't set and
// makes the colours plain.
bool WriteDefaultAppearance(TextAttributes& attributes, std::string& text);

// Forgets the colour that the rendering mode doesn't use and writes black as gray.
void NormalizeDAColors(TextAttributes& attributes);

#pragma once

#include "forms/fields/appearance/fonts/font_aliases.h"
#include "pellumo/api/types.h"

// Completes the dictionary of a font for Chinese, Japanese or Korean. The font is named and
// measured, not embedded: programs that show such text have fonts of their own for it.
void AddCJKFontEntries(CosObj font, FontKind kind, Atom baseFont);

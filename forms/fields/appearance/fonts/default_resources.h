#pragma once

#include "forms/fields/appearance/fonts/code_page_encodings.h"
#include "forms/fields/appearance/fonts/font_aliases.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/types.h"

// The form's default resources, from which every field takes its fonts. They stand there under
// short names ("Helv") or those of installed fonts, which may be encoded for a Windows code page:
// "WinCP1251+DejaVuSans".

// Makes the form and its resources when they are missing.
CosObj GetZazoFormDefaultResources(CosDoc document);

CosObj LookupDRFont(CosObj resources, Atom name); // the null object when it is not there
CosObj GetOrAddDRFont(CosObj resources, Atom name);

// Replaces what has the name. The null object when there is no such font, or it can't be made.
// Raises errNoJapanese or its like when the host can't encode a font for Chinese, Japanese or
// Korean.
CosObj AddDRFont(CosObj resources, Atom name, bool byAttributeName = false, bool noSubset = false);

// A font dictionary for the installed font, in the document. The glyph names say how its codes
// differ from WinAnsiEncoding. The null object when it can't be made.
CosObj NewFontDictFromSysFont(
    SysFont font, CosDoc document, bool embed, bool allowSubset, const GlyphNames& glyphs = {});

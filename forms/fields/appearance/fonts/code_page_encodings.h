#pragma once

#include "pellumo/api/types.h"

#include <array>

// Encodings that the fonts of a form share: "PDFDocEncoding" and the Windows code pages "WinCP1250"
// to "WinCP1253". Each stands in the form's default resources once. Names that aren't known give
// the null object.

CosObj LookupDREncoding(CosObj resources, Atom name);
CosObj AddDREncoding(CosObj resources, Atom name); // also when the host fails
CosObj GetOrAddDREncoding(CosObj resources, Atom name);

// The maps from codes to Unicode, by which other programs find the text. PDFDocEncoding needs none.
CosObj LookupDRToUnicode(CosObj resources, Atom name);
CosObj AddDRToUnicode(CosObj resources, Atom name);
CosObj GetOrAddDRToUnicode(CosObj resources, Atom name);

// By code; null where the code shows what it does in WinAnsiEncoding, as all of them do for a name
// that is no code page.
using GlyphNames = std::array<const char*, 256>;
GlyphNames GetCodePageGlyphNames(Atom name);

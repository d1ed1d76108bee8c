#pragma once

#include "forms/util/strings/form_string.h"

class ContentWriter;

// Text of one font and size in a box.

// The largest size, in steps, at which the text fits; noSizeFits when it doesn't even at the
// smallest one. A step of 0 is the usual one: 1 for text of several lines, 1/16 for a single one.
Fixed FitTextSize(const FormString& text, PDFont font, Fixed width, Fixed height, bool multiline,
    Fixed minSize, Fixed maxSize, Fixed step = 0);
inline constexpr Fixed noSizeFits = -1;

// Draws in the font and size that the writer has set; the height that the text takes. With `whole`
// lines below the box are drawn too. Alignment: 0 left, 1 centre, 2 right.
Fixed DrawTextInRect(ContentWriter& writer, const FormString& text, CosObj fontDictionary,
    const FixedRect& box, int alignment, bool multiline, bool whole = false);

// Under which name content uses the font. Raises errGeneral when the object is no font.
Atom GetFontResourceName(CosObj fontDictionary);

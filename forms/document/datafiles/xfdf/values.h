#pragma once

#include "forms/engine/xml/element.h"

#include <vector>

// The values of PDF objects as XFDF writes them.

// A PDF text string, given as hexadecimal digits, without what XML can't hold. Line feeds of
// PDFDocEncoding become carriage returns.
xqString DecodePDFHexString(const xqString& digits);
xqString GetPDFStringText(const xqElementImpl& string); // of a STRING, in whichever encoding

// The INT and FIXED items of an array, as they are written.
std::vector<xqAtom> GetPDFNumbers(const xqElementImpl& array);
// The first separator follows the first, third, ... number, and the second one the others.
xqAtom JoinPDFNumbers(const xqElementImpl& array, char first = ',', char second = ',');

// "#RRGGBB" of a gray, RGB or CMYK array; "#" of one without numbers.
xqString FormatXFDFColor(const xqElementImpl& array);

// The flags of an annotation, from the lowest bit on.
inline constexpr std::string_view xfdfFlagNames[] = {"invisible", "hidden", "print", "nozoom",
    "norotate", "noview", "readonly", "locked", "togglenoview"};
xqString FormatXFDFFlags(const xqString& number);

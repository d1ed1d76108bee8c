#pragma once

#include "forms/document/xfa_output/pdf/drawing/painter.h"

// A shading between the two colours of a `linear` or `radial` fill, of an object that is turned by
// so many degrees.
CosObj NewShading(
    CosDoc document, const XFAFillShape& fill, const PDFPainter::Area& area, std::int32_t rotation);

// The operators that draw a cell of a `pattern` fill, downwards, and the pattern that repeats it
// from the page's top left corner, as on the screen.
std::string DrawHatchCell(const XFAFillShape& fill);
CosObj NewHatchPattern(CosDoc document, const std::string& cell, double pageTop, bool isCompressed);

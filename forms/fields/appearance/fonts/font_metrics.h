#pragma once

#include "pellumo/api/types.h"

// The metrics of a font at some size.
struct LineMetrics {
    Fixed height = 0; // of the font's box
    Fixed descent = 0; // negative below the baseline
    bool isCJK = false;
};

// A standard font by its base name, any other by its name in the form's default resources, to which
// it is added. A composite font, and a CJK font that isn't there, is as high as Helvetica.
LineMetrics GetLineMetrics(CosDoc document, Atom fontName, Fixed size);

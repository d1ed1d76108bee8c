#pragma once

#include "forms/document/xfa_output/base/shapes/outline.h"

// A lighter colour for a lower rate: at 100 percent the colour itself, at 0 nearly white.
XFARGB GetXFAStippleColour(XFARGB colour, double rate);
// So many percent of the first. Black for a share that isn't above 0 and up to 100.
XFARGB BlendXFAColours(XFARGB first, XFARGB second, double percent);
// The direction as it runs in an object that is turned by 90, 180 or 270 degrees.
XFALinearType RotateXFAGradient(XFALinearType direction, std::int32_t degrees);

// The second colour of a fill: of a gradient's other end, a pattern's lines or a stipple. Black
// when nobody states one.
XFARGB GetXFASecondColour(const XFAFillShape& fill);
// Whether the object lies on its side: its pattern's lines lie as it does.
bool IsXFAHatchTurned(const XFAFillShape& fill);

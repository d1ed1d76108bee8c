#pragma once

#include "forms/xfa/template/properties/color.h"

// A lighter colour for a lower rate, of 25, 50 or 75 percent; for any other, the colour itself.
XFARGB GetXFAStippleColour(XFARGB colour, double rate);
// So many percent of the first. Black for a share that isn't above 0 and up to 100.
XFARGB BlendXFAColours(XFARGB first, XFARGB second, double percent);
// As it runs in an object that is turned by 90, 180 or 270 degrees.
XFALinearType RotateXFAGradient(XFALinearType direction, std::int32_t degrees);

#pragma once

#include "forms/util/values/color_spec.h"

// The looks of the parts of scroll bars, as new form XObjects. The rectangle is that of the part
// before it is turned; colours are RGB.

CosObj MakeArrowAppearance(const FixedRect& rect, const ColorSpec& frame, const ColorSpec& light,
    const ColorSpec& dark, int rotation, bool isStart, CosDoc document);
// A small thumb has no grip.
CosObj MakeThumbAppearance(const FixedRect& rect, const ColorSpec& frame, const ColorSpec& dark,
    int rotation, bool isSmall, CosDoc document);

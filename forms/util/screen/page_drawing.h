#pragma once

#include "forms/util/values/color_spec.h"
#include "pellumo/api/types.h"

// Small things that are drawn straight onto a page view.

// The side of the square in which a combo box shows its arrow, in device pixels.
constexpr int GetDropDownButtonSize()
{
    return 15;
}

// The button stands inside a box turned by 0, 90, 180 or 270 degrees, at its right edge as the box
// sees it; or at the left one, or outside. On it is a triangle that points away from the box's top.
DeviceRect GetDropDownButtonRect(
    const DeviceRect& rect, int rotation, bool buttonOnLeft, bool buttonOutside);
void DrawDropDownArrow(
    PageView pageView, const DeviceRect& rect, int rotation, bool buttonOnLeft, bool buttonOutside);

// Has a frame of that width along the inside of the rectangle drawn anew.
void InvalidateRectFrame(PageView pageView, const DeviceRect& rect, int width);

void DrawAnnotFrame(
    PageView pageView, PDAnnot annotation, const ColorSpec& color, int width, bool styled);

HostColor ToHostColor(const ColorSpec& color);
ColorSpec FromHostColor(const HostColor& color);

// How selected rows of a list look in the user's system.
ColorSpec GetSelectionColor();
ColorSpec GetSelectedTextColor();

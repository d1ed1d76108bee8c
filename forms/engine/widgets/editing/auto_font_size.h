#pragma once

#include "forms/engine/base/geometry.h"

#include <span>

class xqTextDisplay;
class xqTextRegion;

// Sets all of the text in the largest size at which it fits a box whose corner is the origin. A
// limit of 0 stands for the default: 4 points, and 144 for one line or 12 for several.
void AutoSizeFont(xqTextRegion* region, const xqMeasureRect& box, bool isMultiLine,
    xqMeasurement minimum = {}, xqMeasurement maximum = {});
void SetRegionFontSize(xqTextRegion* region, const xqMeasurement& size); // null is nothing
// The ink counts sideways only.
xqMeasureRect MeasureTextExtent(const xqTextDisplay& display, bool ink);

// Makes a new region lay out the same text in the same way, but refuse nothing.
void CopyTextRegion(xqTextRegion& scratch, const xqTextRegion& source);
// Makes a region lay out the same text without limits, in lines that aren't wrapped and begin at
// the top left.
void PrepareMeasureRegion(xqTextRegion& scratch, const xqTextRegion& source);
xqMeasurement MeasureTextWidth(xqTextRegion& scratch, const xqString& text);

// In the region's font; the first of equal ones, and empty when none has a width.
xqString FindWidestText(const xqTextRegion& region, std::span<const xqString> texts);
// The size of a choice list with that widest item, which may be empty: from 4 points to 12.
xqMeasurement FitChoiceFontSize(
    const xqTextRegion* region, const xqMeasureRect& box, const xqString& widest);
inline constexpr xqMeasurement largestChoiceFontSize{MeasureUnit::inch, 12000};

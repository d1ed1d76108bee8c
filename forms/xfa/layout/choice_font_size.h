#pragma once

#include "forms/xfa/layout/nodes/layout_node.h"

class xqTextRegion;

// The automatic font size of laid-out fields. What is missing gives nothing.

xqTextRegion* GetLayoutNodeTextRegion(const XFALayoutNode& node); // of its content
void SetLayoutNodeFontSize(const XFALayoutNode& node, const xqMeasurement& size);

// The widest of the items that a choice list shows. An automatic font is left at 12 points.
xqString FindWidestItemText(const XFALayoutNode& node);
// The size at which the widest fits the box; the region gets it when it is to be applied.
xqMeasurement ComputeChoiceFontSize(
    xqTextRegion* region, const xqMeasureRect& box, const XFALayoutNode& node, bool applies);

#pragma once

#include "forms/xfa/template/properties/color.h"
#include "forms/xfa/template/svg/svg_nodes.h"

// Questions to the picture that an object has of itself. Its lengths are whole thousandths of a
// point. A null node answers nothing, or 0.

// A group without a description is content.
enum class SVGGroup : bool { content, caption };
bool IsSVGGroupOfKind(XFANodeImpl& node, SVGGroup kind);
XFANodeImpl* FindSVGGroup(XFANodeImpl* node, SVGGroup kind); // of the picture that holds the node

// The last "translate" and the last "rotate": they are not composed.
struct SVGTransform {
    xqMeasurement x, y;
    std::int32_t angle = 0;
};
SVGTransform GetSVGTransform(XFANodeImpl* node);
XFARGB GetSVGColor(XFANodeImpl* node, XFATag attribute); // "#rrggbb"
xqMeasurement GetSVGLength(XFANodeImpl* node, XFATag attribute);
// The width of the picture that holds the node.
xqMeasurement GetSVGWidth(XFANodeImpl* node);
xqMeasurement GetSVGHeight(XFANodeImpl* node);

std::vector<std::uint32_t> ParseGlyphList(const xqString& text);

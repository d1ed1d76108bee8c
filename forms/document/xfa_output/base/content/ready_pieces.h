#pragma once

#include "forms/engine/base/geometry.h"
#include "forms/engine/fonts/font_instance.h"
#include "forms/xfa/config/fonts/font_appearance.h"
#include "forms/xfa/layout/nodes/layout_node.h"
#include "forms/xfa/template/properties/color.h"
#include "forms/xfa/template/svg/svg_queries.h"

#include <vector>

class XFAFontService;

// A text or a line of what an object brings ready-made, measured from the corner of its node.
struct XFAReadyPiece {
    xqMeasurePoint from;
    xqMeasurePoint to; // of a line
    xqMeasurement thickness;
    XFARGB colour; // of a line
    XFAFontAppearance look; // of a text
    xqFontInstance font; // only a text has one
    xqString text; // empty where there are glyphs
    std::vector<std::uint32_t> glyphs;
};

// From the SVG in "renderAs".
std::vector<XFAReadyPiece> ListXFAReadyPieces(
    XFALayoutNodeImpl& node, SVGGroup part, XFAFontService* fonts);
// From the records that authoring programs keep beside a draw.
std::vector<XFAReadyPiece> ListXFACachedPieces(XFANodeImpl& draw, XFAFontService* fonts);

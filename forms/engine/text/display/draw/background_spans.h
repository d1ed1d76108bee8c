#pragma once

#include "forms/engine/graphics/colour.h"

#include <cstddef>
#include <vector>

class xqTextDispLine;
class xqTextHighlight;
struct StreamPlace;

struct xqTextColours {
    xqGfxColour text = GetStockColour(ColourKind::black);
    xqGfxColour background = GetStockColour(ColourKind::white);
    bool noFill = false; // what lies behind shows through
};

// A stretch of a line in one pair of colours.
struct xqTextDispBackgroundSpan : xqTextColours {
    float x0 = 0;
    float x1 = 0;
};

using xqTextBackgroundSpans = std::vector<xqTextDispBackgroundSpan>; // from left to right

// The two x come in any order.
void AddBackgroundSpan(
    xqTextBackgroundSpans& spans, float xa, float xb, const xqTextColours& colours);
// Collects the spans of the glyph's characters: in those colours, unless a highlight covers them.
// Either may be null.
void CollectCharSpans(const xqTextDispLine& line, std::size_t glyph, const xqTextHighlight* first,
    const xqTextHighlight* second, const xqTextColours& colours, xqTextBackgroundSpans& spans);
// The one of the two highlights that covers the character there, or the field that it is in. May be
// null.
const xqTextHighlight* FindHighlight(
    const xqTextHighlight* first, const xqTextHighlight* second, const StreamPlace& place);

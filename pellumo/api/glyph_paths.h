#pragma once

#include "pellumo/api/font_engine.h"

// A step of an outline. A curve is cubic and has three points, a close none, and the others one.
struct TpxPathStep {
    enum Operator : std::int32_t { moveTo, lineTo, curveTo, close };

    Operator what = close;
    TpxLayoutPoint points[3];
};

// Found by its name, like the font engine's other interfaces.
struct TpxGlyphPathInterface {
    static constexpr char name[] = "TpxGlyphPathInterface";

    // The matrix takes ems, with y upwards, to the units of the points. Gives the number of steps,
    // and writes those that have room.
    std::size_t (*GetGlyphPath)(TpxFont font, TpxGlyphID glyph, const TpxMatrix* matrix,
        TpxPathStep* steps, std::size_t room);
};

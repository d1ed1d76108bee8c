/*
 * Converts colours between a style's ColorSpec and the engine's type, in both directions by way of
 * RGB.
 */
#pragma once

#include "forms/engine/graphics/colour.h"
#include "forms/util/values/color_spec.h"

// The engine knows red, green and blue alone.

inline xqGfxColour ToEngineColour(ColorSpec color)
{
    color.convertToSpace(ColorSpec::rgb);
    return {color.components[0], color.components[1], color.components[2], fixedOne};
}

inline ColorSpec ToColorSpec(xqGfxColour colour)
{
    // A colour may come in another scale, while Fixed components are parts of fixedOne.
    colour.setScale(fixedOne);
    return {ColorSpec::rgb,
        {static_cast<Fixed>(colour.red), static_cast<Fixed>(colour.green),
            static_cast<Fixed>(colour.blue)}};
}

#include "forms/engine/fonts/font_instance.h"

// The engine draws no text yet.

xqFontInstance DefaultFontInstance(const xqFontService&, const xqMeasurement&)
{
    return nullptr;
}

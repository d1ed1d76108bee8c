#include "forms/engine/fonts/document_fonts.h"
#include "forms/engine/fonts/font_instance.h"

// The engine draws no text yet.

bool HasFontServiceForDocument(PDDoc)
{
    return false;
}
void PrepareFontServiceForDocument(PDDoc, bool) { }

xqFontInstance DefaultFontInstance(const xqFontService&, const xqMeasurement&)
{
    return nullptr;
}

#include "forms/appearance/fonts/document_fonts.h"

// The engine draws no text yet.

bool HasFontServiceForDocument(PDDoc)
{
    return false;
}
void PrepareFontServiceForDocument(PDDoc, bool) { }

#include "forms/appearance/fonts/document/pelu_font_service.h"
#include "forms/appearance/fonts/document/xfa_fonts.h"

// No form has a device model or a template yet.

std::unique_ptr<PeluFontService> NewConfiguredFontService(
    const piDocumentContext&, CosDoc, bool, bool)
{
    return nullptr;
}

bool TemplateUsesCompositeFonts(PDDoc)
{
    return false;
}

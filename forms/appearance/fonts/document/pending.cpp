#include "forms/appearance/fonts/document/xfa_fonts.h"

// No form has a device model yet.

std::optional<XFAFontSettings> ReadXFAFontSettings(const piDocumentContext&)
{
    return std::nullopt;
}

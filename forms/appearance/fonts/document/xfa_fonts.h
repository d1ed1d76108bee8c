#pragma once

#include "forms/xfa/config/fonts/font_settings.h"

class piDocumentContext;

// What the models of an XFA form say of its fonts.

// Nothing for a form without a device model.
std::optional<XFAFontSettings> ReadXFAFontSettings(const piDocumentContext& form);

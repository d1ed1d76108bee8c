#pragma once

#include "forms/engine/fonts/font_info.h"

#include <vector>

// The fonts that forms commonly name, installed or not: a service knows their PostScript names and
// generic families from the start.
const std::vector<xqFontInfo>& GetKnownFonts();

#pragma once

#include "forms/util/strings/form_string.h"

#include <vector>

// The character with each of the variation selectors that the font has a glyph for. False when
// there is no such font.
bool GetVariationSequences(
    char32_t base, const CAS::Text& font, std::vector<FormString>& sequences);

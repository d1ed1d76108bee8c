#pragma once

#include "pellumo/api/types.h"

// For the menu of edited text.
bool CanShowVariationsPalette(ViewDoc view); // whether the font at the caret has variations
void ShowVariationsPaletteCommand(); // of the front document

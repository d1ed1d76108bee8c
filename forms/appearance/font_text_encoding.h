#pragma once

#include "forms/util/form_string.h"

// The text in the codes of the font, each unknown character as a bullet. UTF-16 for fonts that are
// encoded so.
void ConvertFormStringForFont(FormString& text, PDFont font);

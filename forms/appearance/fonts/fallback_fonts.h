#pragma once

#include "pellumo/api/types.h"

#include <string_view>

// The font of the form's default resources that shows the text: the given one where it has all
// characters, else one for their script, which is added when it isn't there. The given one also
// when nothing else helps.
Atom FindFontForText(CosObj resources, Atom fontResource, std::u16string_view text);

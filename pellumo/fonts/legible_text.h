#pragma once

#include "pellumo/api/types.h"

#include <string_view>

namespace pellumo::fonts {

// Whether a text surely looks right in the font, whichever program has drawn it. Beyond the letters
// of Western Europe, many write the right codes of fonts that lack the glyphs, or their widths, and
// put Arabic and Hebrew in the wrong order; a subset may lack any letter. The font may be null.
bool isSurelyLegible(CosObj font, std::u16string_view text);

}

#pragma once

#include "pellumo/api/types.h"

namespace pellumo::fonts {

// A file that was cut off may lack the programs and encodings of its fonts. Their texts are shown
// in others from now on, here and in other viewers, as far as the file tells what they say.
void replaceLostFonts(CosDoc document);

}

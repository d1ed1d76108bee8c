#pragma once

#include "pellumo/api/types.h"

// A document without pages that has copies of another one's form fonts. Appearances that are only
// measured or shown are built there and leave the document itself as it is. It goes when that
// closes.
CosDoc GetFontScratchDoc(PDDoc document);

// The document that a scratch document was made for; null for any other.
PDDoc FindDocOfScratch(CosDoc scratch);

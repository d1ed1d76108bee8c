#pragma once

#include "pellumo/api/types.h"

// What nobody uses any more. After a while, each object goes that nothing else refers to.

// An object with all that it consists of, such as a font or a picture.
void ReleaseWithParts(CosObj object);

// A page without its annotations, an annotation or a form XObject, with what it shows. Fonts and
// pictures are for those to release who have drawn it: they may have them in hand for other places.
void ReleaseDrawn(CosObj object);

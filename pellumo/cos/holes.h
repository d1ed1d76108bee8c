#pragma once

#include "pellumo/api/types.h"

namespace pellumo::cos {

// Whether a piece of the document's file is lost. It was cut out or off, or there are zeros in its
// place, as a download leaves them that came in pieces. Zeros that a stream may hold, or that fill
// up the space between whole objects, are no hole. Packed objects that are damaged are one.
bool hasHoles(CosDoc document);
// Whether that has found objects that are too large to be unpacked: the file can be read where it
// doesn't need them, and never be written.
bool hasVastObjects(CosDoc document);

// Whether fields are lost whose buttons or lines are still on the pages: programs that join forms
// leave out what only the form refers to. Nobody can read there what the pages show.
bool hasLostFields(CosDoc document);

}

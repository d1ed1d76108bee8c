#pragma once

#include "pellumo/api/types.h"

namespace pellumo::cos {

// A table lists each free number up to the highest in use. Where these are most of it, the objects
// with the highest numbers get free ones. Not in a signed or encrypted document, whose numbers
// count.
void closeNumberGaps(CosDoc document);

}

#pragma once

#include "pellumo/api/types.h"

namespace pellumo::model {

// Whether another program has put a file of its own in the place of that which the document has.
bool isFileReplaced(PDDoc document);

}

#pragma once

#include "pellumo/api/types.h"

#include <string>
#include <vector>

namespace pellumo::security {

// Who has signed a document digitally if its pages are to be believed, and has no signature in it.
// Who prints a signed form to a file, or flattens it, keeps only the look of its signatures.
std::vector<std::string> findFlattenedSignatures(PDDoc document);

}

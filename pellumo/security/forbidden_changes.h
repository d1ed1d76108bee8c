#pragma once

#include "pellumo/api/types.h"

#include <string>

namespace pellumo::security {

// What somebody has written behind a signature, which stays valid, although the signature forbids
// it: for each of them its field's name, and a line for each field or page that it has seen
// otherwise. Empty when all is as the signers have left it to others. Reads the document's file, so
// it is asked before anything changes what was opened.
std::string describeForbiddenChanges(PDDoc document);

}

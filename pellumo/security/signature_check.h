#pragma once

#include "pellumo/api/types.h"

#include <string>
#include <vector>

namespace pellumo::security {

// The full names of the fields whose signature doesn't fit the document's file: somebody has
// changed what was signed, or another program has written the file anew. What can't be checked here
// isn't among them, and whose certificate it is isn't asked.
std::vector<std::string> findBrokenSignatures(PDDoc document);

}

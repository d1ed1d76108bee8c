#pragma once

#include "pellumo/api/types.h"

#include <string>
#include <vector>

namespace pellumo::security {

// What people are to know of the signatures of a document that is being opened, and of what was
// changed since: a text for each thing. Nothing may have changed the document yet.
std::vector<std::string> remarksOnSignatures(PDDoc document);

}

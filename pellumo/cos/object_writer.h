#pragma once

#include "pellumo/cos/document.h"

#include <functional>
#include <string>

namespace pellumo::cos {

using EncryptString = std::function<std::string(std::string)>; // may be empty

// Appends a value as PDF text: a reference as one, everything else whole. Of a stream this is the
// dictionary, without its Length.
void writeValue(std::string& out, Value value, const EncryptString& encrypt);

}

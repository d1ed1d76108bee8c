#pragma once

#include "pellumo/api/types.h"

#include <string>

// The scripts of an XFA form write its texts each time that it is opened, and what they make of
// them is in no file that a signature covers. So the signature keeps what they said to its signer.

namespace pellumo::security {

void keepTextsOfForm(PDDoc document, CosObj signature); // nothing in a form without such texts

// A line for each of these texts that says something else since the last person has signed, or is
// shown or hidden since.
std::string describeTextsSinceSigned(PDDoc document);
// The same as a message, for a live form that is only read, and whose file was added to since then.
std::string describeTextsOfFile(PDDoc document);

}

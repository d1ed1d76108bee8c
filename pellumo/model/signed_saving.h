#pragma once

#include "pellumo/cos/files.h"

namespace pellumo::model {

// Appends to the document's file what has changed since the last save, signed as cos::saveSigned
// does it. The callbacks of saves choose what goes into the file, as always, but nobody else is
// told: what listeners would change then comes too late.
bool saveSigned(PDDoc document, CosObj signature, std::size_t room, const cos::SignBytes& sign);

}

#pragma once

#include "pellumo/api/types.h"

#include <string>

namespace pellumo::security {

// Which entries are others since somebody signed there, and which have come where nothing stood:
// sentences for him who asks, or nothing.
std::string describeEntriesSince(PDDoc document, CosObj signatureField);

}

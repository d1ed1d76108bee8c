#pragma once

#include "pellumo/api/types.h"

#include <string>

namespace pellumo::security {

// What has been filled in since somebody signed there, where nothing stood: a sentence. Others are
// meant to do that, so he isn't told unless he asks.
std::string describeFilledSince(PDDoc document, CosObj signatureField);

}

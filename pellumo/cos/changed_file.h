#pragma once

#include "pellumo/api/errors.h"
#include "pellumo/api/types.h"

#include <string>

namespace pellumo::cos {

// A document isn't saved over what somebody else has written into its file meanwhile.
inline constexpr std::int32_t errFileChanged = errFile | 0x101;
// Nor into the file of another one that is open.
inline constexpr std::int32_t errFileOfOpenDoc = errFile | 0x102;

// Whether `path`, the document's file, holds other bytes than when the document was opened or last
// saved. One that is gone can be written anew, and counts as unchanged.
bool isFileChanged(CosDoc document, const std::string& path);

}

#pragma once

#include "pellumo/api/errors.h"

namespace pellumo {

// The code for an errno value; `otherwise` for those that have none of their own.
std::int32_t fileErrorFrom(int systemError, FileError otherwise);

// The file, or its folder, may not be changed. Copies keep the write protection of what they were
// made from, such as a form on a share: people must hear what they can do.
inline constexpr std::int32_t errFileProtected = errFile | 0x103;
std::int32_t saveErrorFrom(int systemError); // for a document or an export that can't be written

// The document's file is damaged, and what can't be read of it would be lost for good.
inline constexpr std::int32_t errFileDamaged = errFile | 0x105;

}

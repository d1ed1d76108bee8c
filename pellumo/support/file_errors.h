#pragma once

#include "pellumo/api/errors.h"

namespace pellumo {

// The code for an errno value; `otherwise` for those that have none of their own.
std::int32_t fileErrorFrom(int systemError, FileError otherwise);

}

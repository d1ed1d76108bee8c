#pragma once

#include "pellumo/api/types.h"

#include <string>

// The rest of a stream; nothing of a null one. Raises errOutOfMemory when there is more of it than
// maxStreamData.
std::string ReadWholeStream(ByteStream stream);

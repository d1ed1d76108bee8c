#pragma once

#include "pellumo/api/types.h"

#include <cstddef>
#include <string>

// More than this is not read into memory: a small file can decode to any length.
inline constexpr std::size_t maxStreamBytes = std::size_t{256} << 20;

// The rest of a stream. Raises errOutOfMemory when it is longer than maxStreamBytes.
std::string ReadWholeStream(ByteStream stream);
// The decoded data of a PDF stream; nothing when a filter of it isn't known.
std::string ReadStreamData(CosObj stream);

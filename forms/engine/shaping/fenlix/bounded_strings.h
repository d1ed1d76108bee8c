#pragma once

#include <cstddef>

// Writing into buffers of a fixed size. Whatever has room for it ends with a NUL.
namespace shaping {

enum CopyResult { copyComplete = 0, copyTruncated = 1, copyBadArguments = 2 };

CopyResult copyString(char* dest, std::size_t destSize, const char* source);
CopyResult copyStringN(char* dest, std::size_t destSize, const char* source, std::size_t maxCount);
// The length of a complete text, or else a CopyResult.
[[gnu::format(printf, 3, 4)]] int formatString(
    char* dest, std::size_t destSize, const char* format, ...);

}

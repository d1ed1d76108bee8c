/*
 * Copies and formats text into buffers of a fixed size and reports whether it fitted. Both ways go
 * through prepare, which empties the buffer before anything can fail, so a caller never finds old
 * text in it.
 */
#include "forms/engine/shaping/fenlix/bounded_strings.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <cstring>

namespace shaping {

namespace {

bool prepare(char* dest, std::size_t destSize, const char* source)
{
    if (!dest || destSize == 0)
        return false;
    *dest = 0;
    // A null source fails only after dest was emptied. As that comes first, source must not start
    // at dest.
    return source;
}

}

CopyResult copyString(char* dest, std::size_t destSize, const char* source)
{
    // Without this check a null dest of size 0 would count as complete in copyStringN.
    return dest ? copyStringN(dest, destSize, source, destSize) : copyBadArguments;
}

CopyResult copyStringN(char* dest, std::size_t destSize, const char* source, std::size_t maxCount)
{
    if (!dest && destSize == 0 && maxCount == 0)
        return copyComplete;
    if (!prepare(dest, destSize, source))
        return copyBadArguments;
    // Reads no further than needed, so source may lack a NUL within maxCount. With 4 bytes "abc"
    // is complete, while "abcd" has length 4, is cut to "abc" and counts as truncated. Stopping at
    // maxCount alone is no truncation.
    const std::size_t length = strnlen(source, std::min(maxCount, destSize));
    *std::copy_n(source, std::min(length, destSize - 1), dest) = 0;
    return length < destSize ? copyComplete : copyTruncated;
}

int formatString(char* dest, std::size_t destSize, const char* format, ...)
{
    if (!prepare(dest, destSize, format))
        return copyBadArguments;
    va_list arguments;
    va_start(arguments, format);
    const int length = std::vsnprintf(dest, destSize, format, arguments);
    va_end(arguments);
    // vsnprintf returns the length that the whole text needs, without the NUL, so a length equal
    // to destSize is already too long.
    return length >= 0 && static_cast<std::size_t>(length) < destSize ? length : copyTruncated;
}

}

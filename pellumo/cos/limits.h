#pragma once

#include "pellumo/api/packed_data.h"

#include <cstddef>
#include <cstdint>

// What a file may ask of its reader.

namespace pellumo::cos {

// The most bytes of all cross-reference streams of a file together, and of all its object streams.
// What they hold takes many times their size when it is read. More raises errDecodesTooLarge.
constexpr std::size_t maxStructureBytes(std::size_t fileSize)
{
    return (std::size_t{32} << 20) + 100 * fileSize;
}

// The most bytes of a row under a predictor; data with longer ones can't be decoded.
inline constexpr std::int64_t maxRowBytes = 1 << 22;

// How deep objects may lie that are needed to read another, as a stream needs its Length; what lies
// deeper reads null meanwhile.
inline constexpr int maxReadingDepth = 32;

}

#pragma once

#include <cstddef>
#include <cstdint>

// The most bytes that a packed stream of a PDF file may unpack to, in all its filters together, or
// an entry of a package.
inline constexpr std::size_t maxDecodedBytes = std::size_t{256} << 20;

// Raised by what unpacks to more.
inline constexpr std::int32_t errDecodesTooLarge = 0x4003000D;

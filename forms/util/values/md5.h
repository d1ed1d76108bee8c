#pragma once

#include <array>
#include <cstdint>
#include <string_view>

// RFC 1321. Formats ask for it; it protects nothing.
using MD5Digest = std::array<std::uint8_t, 16>;
MD5Digest ComputeMD5(std::string_view bytes);

#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

// RFC 1321. Formats ask for it; it protects nothing.
using MD5Digest = std::array<std::uint8_t, 16>;
MD5Digest ComputeMD5(std::string_view bytes);

// The same of what comes in pieces.
class MD5 {
public:
    void add(std::string_view bytes);
    MD5Digest finish();

private:
    std::array<std::uint32_t, 4> state_{0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476};
    std::string rest_; // less than a block
    std::uint64_t size_ = 0;
};

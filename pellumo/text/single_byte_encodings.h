#pragma once

#include <cstdint>
#include <span>

namespace pellumo {

// An encoding whose codes below 0x80 are ASCII.
struct SingleByteEncoding {
    std::int32_t code;
    char16_t upperHalf[129]; // zero-terminated
};

std::span<const SingleByteEncoding> singleByteEncodings();

}

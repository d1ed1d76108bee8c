#pragma once

#include "forms/engine/base/xq_string.h"

#include <array>
#include <cstdint>
#include <span>

// Bytes of the system's random source.
void GenerateRandomBytes(std::span<std::uint8_t> bytes);

// An identifier as RFC 4122 lays it out.
struct xqUUID {
    std::array<std::uint8_t, 16> bytes{};

    static xqUUID fromTime(); // version 1
    static xqUUID random(); // version 4
    // In lower-case letters, of 36 characters.
    xqString toString() const;
    friend bool operator==(const xqUUID&, const xqUUID&) = default;
};

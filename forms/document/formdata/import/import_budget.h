#pragma once

#include "pellumo/api/types.h"

#include <cstddef>
#include <string>

// Objects may be shared and streams packed, so that a small file can unfold to any number of
// entries of any size. One budget serves all of a file: its envelopes and its templates too.

inline constexpr std::size_t maxFDFFieldVisits = 250'000;
inline constexpr std::size_t maxFDFUnfoldedBytes = std::size_t{64} << 20;

class ImportBudget {
public:
    void visit(); // raises errBadForm beyond maxFDFFieldVisits

    // These raise errOutOfMemory beyond maxFDFUnfoldedBytes.
    void spend(std::size_t bytes);
    // For a copy of the object with all that it refers to. Streams that will be read count as
    // unpacked, others as they are stored.
    void spendOn(CosObj object, bool readsStreams);
    std::string unpack(CosObj stream);

private:
    std::size_t visits_ = 0;
    std::size_t bytesLeft_ = maxFDFUnfoldedBytes;
};

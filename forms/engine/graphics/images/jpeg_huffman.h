#pragma once

#include "forms/engine/graphics/images/jpeg_bits.h"

#include <array>
#include <cstdint>

// One table of Huffman codes of a JPEG file.
class xqGfxJpegHuffmanDecoder {
public:
    // Returns the number of bytes read.
    std::int32_t read(JpegBytes& file);
    bool isDefined() const { return isDefined_; }

    // The next symbol. Afterwards 16 bits more can be taken without another fill.
    std::uint8_t decode(JpegBitReader& bits) const
    {
        bits.fill();
        const ShortCode code = shortCodes_[bits.peek(shortLength)];
        if (code.length == 0) [[unlikely]]
            return decodeLong(bits);
        bits.take(code.length);
        return code.symbol;
    }

private:
    static constexpr int maxLength = 16;
    static constexpr int shortLength = 9;
    using Counts = std::array<std::uint8_t, maxLength>; // of the codes of each length

    void build(const Counts& counts);
    std::uint8_t decodeLong(JpegBitReader& bits) const;

    struct ShortCode {
        std::uint8_t length; // 0 for a longer one
        std::uint8_t symbol;
    };
    std::array<ShortCode, 1 << shortLength> shortCodes_{}; // by the bits that begin with them
    // For each length the code after its last, and what to add to a code for its symbol's index.
    std::array<std::int32_t, maxLength> codeEnds_{};
    std::array<std::int32_t, maxLength> symbolOffsets_{};
    std::array<std::uint8_t, 256> symbols_{};
    bool isDefined_ = false;
};

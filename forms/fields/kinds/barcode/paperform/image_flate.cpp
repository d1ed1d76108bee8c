/*
 * Compresses the samples of a symbol's image into a zlib stream. DeflateSymbolImage goes through
 * them once and looks for repeats at two distances only, a line back and a byte back, and
 * BlockWriter packs the literals and matches into bits. finish has to be the last call on a
 * writer, since it ends the block and moves the bytes out.
 */
#include "forms/fields/kinds/barcode/paperform/image_flate.h"

#include <zlib.h>

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>
#include <cstring>

// One block with the fixed codes of RFC 1951, in the frame of RFC 1950.

namespace {

constexpr std::size_t shortestMatch = 3, longestMatch = 258, farthestMatch = 32768;
constexpr unsigned endOfBlock = 256, firstLength = 257, longestLength = 285;

struct Bits {
    unsigned value; // the first one lowest
    int count;
};

// Deflate sends a Huffman code from its highest bit on, but put fills bytes from the lowest, so
// the code is reversed: 0b110 of 3 bits becomes 0b011.
constexpr Bits huffmanCode(unsigned code, int count)
{
    unsigned reversed = 0;
    for (int bit = 0; bit < count; ++bit)
        reversed = reversed << 1 | (code >> bit & 1);
    return {reversed, count};
}

constexpr auto symbolCodes = [] {
    std::array<Bits, longestLength + 1> codes{};
    for (unsigned i = 0; i < codes.size(); ++i)
        codes[i] = i < 144 ? huffmanCode(0x30 + i, 8)
            : i < 256      ? huffmanCode(0x190 + i - 144, 9)
            : i < 280      ? huffmanCode(i - 256, 7)
                           : huffmanCode(0xC0 + i - 280, 8);
    return codes;
}();

class BlockWriter {
public:
    BlockWriter() { put({0b011, 3}); } // the last block, with fixed codes

    void putLiteral(unsigned char byte) { put(symbolCodes[byte]); }
    void putMatch(unsigned length, unsigned distance)
    {
        // The longest match has a symbol without extra bits; the formula below would give 284 for
        // it.
        if (length == longestMatch) {
            put(symbolCodes[longestLength]);
        } else {
            // A length of 20 leaves 17, which has 5 bits and so 2 extra ones: the symbol is 257 +
            // 8 + 4 = 269, followed by 17 & 3 = 1.
            const unsigned rest = length - shortestMatch;
            const int extra = std::max<int>(std::bit_width(rest), 3) - 3;
            put(symbolCodes[firstLength + 4 * extra + (rest >> extra)]);
            put({rest & ((1U << extra) - 1), extra});
        }
        // A distance of 10 leaves 9, with 2 extra bits: code 4 + 2 = 6, followed by 1.
        const unsigned rest = distance - 1;
        const int extra = std::max<int>(std::bit_width(rest), 2) - 2;
        put(huffmanCode(2 * extra + (rest >> extra), 5));
        put({rest & ((1U << extra) - 1), extra});
    }
    std::string finish(std::uint32_t checksum)
    {
        put(symbolCodes[endOfBlock]);
        // Fills the last byte with zeros, as the checksum starts on a whole byte: 3 waiting bits
        // need 5 more, none need none.
        put({0, (8 - waitingCount_) % 8});
        for (const int shift : {24, 16, 8, 0})
            bytes_ += static_cast<char>(checksum >> shift);
        return std::move(bytes_);
    }

private:
    void put(Bits bits)
    {
        // At most 7 bits wait here and at most 13 are added, so 32 are enough.
        waiting_ |= bits.value << waitingCount_;
        for (waitingCount_ += bits.count; waitingCount_ >= 8; waitingCount_ -= 8, waiting_ >>= 8)
            bytes_ += static_cast<char>(waiting_);
    }

    std::string bytes_ = "\x78\x01";
    std::uint32_t waiting_ = 0;
    int waitingCount_ = 0;
};

std::size_t matchLength(std::string_view samples, std::size_t at, std::size_t distance)
{
    // A distance beyond the current position would reach before the first sample.
    if (distance == 0 || distance > std::min(at, farthestMatch)
        || samples[at] != samples[at - distance])
        return 0;
    const std::string_view rest = samples.substr(at, longestMatch);
    // The earlier bytes may overlap the rest: ten equal bytes become one literal and a match of
    // length 9 at distance 1.
    const char* earlier = rest.data() - distance;
    if (std::memcmp(rest.data(), earlier, rest.size()) == 0)
        return rest.size();
    return std::mismatch(rest.begin(), rest.end(), earlier).first - rest.begin();
}

}

std::string DeflateSymbolImage(std::string_view samples, std::size_t lineBytes)
{
    BlockWriter block;
    for (std::size_t at = 0; at < samples.size();) {
        std::size_t distance = lineBytes, length = matchLength(samples, at, distance);
        // The byte before is tried only if the line above gives fewer than three bytes. The
        // assignment in the argument also sets the distance that putMatch gets.
        if (length < shortestMatch)
            length = matchLength(samples, at, distance = 1);
        if (length < shortestMatch) {
            block.putLiteral(samples[at++]);
        } else {
            block.putMatch(length, distance);
            at += length;
        }
    }
    // The checksum covers the samples as they were before compression.
    return block.finish(
        adler32_z(1, reinterpret_cast<const Bytef*>(samples.data()), samples.size()));
}

/*
 * Computes MD5 digests of bytes that may arrive in pieces. `add` mixes whole blocks of 64 bytes
 * into the state and keeps the remainder, always shorter than a block, for the next call. `finish`
 * sends the padding through `add` too and so changes the state, which makes an object good for one
 * message only.
 */
#include "forms/util/values/md5.h"

#include <bit>
#include <cmath>
#include <string>

namespace {

constexpr std::size_t blockSize = 64;
constexpr int shifts[4][4] = {{7, 12, 17, 22}, {5, 9, 14, 20}, {4, 11, 16, 23}, {6, 10, 15, 21}};

using State = std::array<std::uint32_t, 4>;

// Filled when the program starts, so a static initialiser in another source file must not count on
// it.
const std::array<std::uint32_t, 64> sines = [] {
    std::array<std::uint32_t, 64> table;
    for (std::size_t i = 0; i < table.size(); ++i)
        table[i] = static_cast<std::uint32_t>(std::ldexp(std::abs(std::sin(i + 1.0)), 32));
    return table;
}();

std::uint32_t wordAt(std::string_view block, std::size_t index)
{
    std::uint32_t word = 0;
    // The lowest byte comes first: 01 02 03 04 gives 0x04030201. Without the cast, a byte from
    // 0x80 up could be negative and set all the higher bits.
    for (std::size_t i = 4; i-- > 0;)
        word = word << 8 | static_cast<unsigned char>(block[4 * index + i]);
    return word;
}

void transform(State& state, std::string_view block)
{
    std::array<std::uint32_t, 16> words;
    for (std::size_t i = 0; i < words.size(); ++i)
        words[i] = wordAt(block, i);
    auto [a, b, c, d] = state;
    // `mixed` refers to b, c and d themselves and so sees their new values at each step. `step`
    // and `first` choose the order of the words: 5 and 1 give 1, 6, 11, 0 and so on.
    const auto runRound = [&](std::size_t round, auto mixed, std::size_t step, std::size_t first) {
        for (std::size_t i = 0; i < 16; ++i) {
            const std::uint32_t sum
                = a + mixed() + sines[16 * round + i] + words[(step * i + first) % 16];
            // `sum` has to be taken before this, as the values now move on by one place. Each is
            // passed on before it is overwritten, with b last.
            a = d;
            d = c;
            c = b;
            b += std::rotl(sum, shifts[round][i % 4]);
        }
    };
    runRound(
        0, [&] { return (b & c) | (~b & d); }, 1, 0);
    runRound(
        1, [&] { return (d & b) | (~d & c); }, 5, 1);
    runRound(
        2, [&] { return b ^ c ^ d; }, 3, 5);
    runRound(
        3, [&] { return c ^ (b | ~d); }, 7, 0);
    state = {state[0] + a, state[1] + b, state[2] + c, state[3] + d};
}

}

MD5Digest ComputeMD5(std::string_view bytes)
{
    MD5 digest;
    digest.add(bytes);
    return digest.finish();
}

void MD5::add(std::string_view bytes)
{
    size_ += bytes.size();
    if (!rest_.empty()) {
        // Fills up the kept remainder first. With 60 bytes kept and 10 new ones, 4 complete the
        // block and 6 become the new remainder.
        const std::string_view missing = bytes.substr(0, blockSize - rest_.size());
        rest_ += missing;
        bytes.remove_prefix(missing.size());
        if (rest_.size() < blockSize)
            return;
        transform(state_, rest_);
    }
    for (; bytes.size() >= blockSize; bytes.remove_prefix(blockSize))
        transform(state_, bytes.substr(0, blockSize));
    rest_ = bytes;
}

MD5Digest MD5::finish()
{
    std::string end = "\x80";
    // Leaves room for the 8 bytes of length at the end of a block. A remainder of 55 needs only
    // the 0x80 byte, while 56 no longer fits and gets 64 bytes of padding, reaching into a second
    // block.
    end.resize((rest_.size() + 1 + 8 + blockSize - 1) / blockSize * blockSize - 8 - rest_.size());
    // The length in bits, lowest byte first. It must be written before `add`, which counts the
    // padding into `size_` as well.
    for (int i = 0; i < 8; ++i)
        end += static_cast<char>(size_ * 8 >> 8 * i);
    add(end);

    MD5Digest digest;
    for (std::size_t i = 0; i < digest.size(); ++i)
        digest[i] = static_cast<std::uint8_t>(state_[i / 4] >> 8 * (i % 4));
    return digest;
}

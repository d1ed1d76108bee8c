#include "forms/util/values/md5.h"

#include <bit>
#include <cmath>
#include <string>

namespace {

constexpr std::size_t blockSize = 64;
constexpr int shifts[4][4] = {{7, 12, 17, 22}, {5, 9, 14, 20}, {4, 11, 16, 23}, {6, 10, 15, 21}};

using State = std::array<std::uint32_t, 4>;

const std::array<std::uint32_t, 64> sines = [] {
    std::array<std::uint32_t, 64> table;
    for (std::size_t i = 0; i < table.size(); ++i)
        table[i] = static_cast<std::uint32_t>(std::ldexp(std::abs(std::sin(i + 1.0)), 32));
    return table;
}();

std::uint32_t wordAt(std::string_view block, std::size_t index)
{
    std::uint32_t word = 0;
    for (std::size_t i = 4; i-- > 0;)
        word = word << 8 | static_cast<unsigned char>(block[4 * index + i]);
    return word;
}

void transform(State& state, std::string_view block)
{
    auto [a, b, c, d] = state;
    for (std::size_t i = 0; i < 64; ++i) {
        const std::size_t round = i / 16;
        const std::uint32_t mixed[]
            = {(b & c) | (~b & d), (d & b) | (~d & c), b ^ c ^ d, c ^ (b | ~d)};
        const std::size_t word[] = {i, 5 * i + 1, 3 * i + 5, 7 * i};
        const std::uint32_t sum = a + mixed[round] + sines[i] + wordAt(block, word[round] % 16);
        a = d;
        d = c;
        c = b;
        b += std::rotl(sum, shifts[round][i % 4]);
    }
    state = {state[0] + a, state[1] + b, state[2] + c, state[3] + d};
}

}

MD5Digest ComputeMD5(std::string_view bytes)
{
    const std::string_view whole = bytes.substr(0, bytes.size() / blockSize * blockSize);
    std::string padded = std::string{bytes.substr(whole.size())} + '\x80';
    padded.resize((padded.size() + 8 + blockSize - 1) / blockSize * blockSize - 8);
    for (int i = 0; i < 8; ++i)
        padded += static_cast<char>(std::uint64_t{bytes.size()} * 8 >> 8 * i);

    State state{0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476};
    for (const std::string_view part : {whole, std::string_view{padded}})
        for (std::size_t at = 0; at < part.size(); at += blockSize)
            transform(state, part.substr(at, blockSize));

    MD5Digest digest;
    for (std::size_t i = 0; i < digest.size(); ++i)
        digest[i] = static_cast<std::uint8_t>(state[i / 4] >> 8 * (i % 4));
    return digest;
}

#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

// The coefficients of a block of 8 by 8 samples, in the order of the file: from the top left corner
// to the bottom right one in diagonals.
struct JpegBlock {
    void set(int index, std::int32_t value)
    {
        coefficients[index] = static_cast<std::int16_t>(value);
        nonZero |= std::uint64_t{1} << index;
    }

    std::array<std::int16_t, 64> coefficients;
    std::uint64_t nonZero = 0; // a bit for each that is set; the others aren't looked at
};

struct JpegQuantisationTable {
    // Raises ImageError::zeroInQuantisation for a 0 among the values.
    void set(std::span<const std::uint8_t, 64> newValues);

    std::array<std::uint8_t, 64> values;
    std::array<std::int32_t, 64> multipliers; // with the transform's factors, in 12-bit fixed point
    bool isDefined = false;
};

// A block of 8 by 8 samples.
class xqGfxJpegDecoderDataUnit {
public:
    void transform(const JpegBlock& block, const JpegQuantisationTable& table);
    const std::uint8_t* row(std::size_t index) const { return &samples_[8 * index]; }

private:
    template <typename Number>
    void transformAs(const JpegBlock& block, const JpegQuantisationTable& table);

    std::array<std::uint8_t, 64> samples_;
};

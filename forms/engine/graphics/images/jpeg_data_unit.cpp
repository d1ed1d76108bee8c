/*
 * Turns the coefficients of a block into 64 samples from 0 to 255. The quantisation table is
 * prepared once: its multipliers join the table's values with the scale factors of the transform,
 * so that dequantising and scaling take one multiplication. A block is then transformed row by row
 * and column by column, in 32-bit numbers if its coefficients are small enough and in 64-bit ones
 * otherwise.
 */
#include "forms/engine/graphics/images/jpeg_data_unit.h"

#include "forms/engine/base/exceptions.h"
#include "forms/engine/graphics/images/image_error_ids.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdlib>
#include <numbers>

namespace {

// Where the coefficients stand in their block, row by row.
constexpr std::array<std::uint8_t, 64> positions{0, 1, 8, 16, 9, 2, 3, 10, 17, 24, 32, 25, 18, 11,
    4, 5, //
    12, 19, 26, 33, 40, 48, 41, 34, 27, 20, 13, 6, 7, 14, 21, 28, //
    35, 42, 49, 56, 57, 50, 43, 36, 29, 22, 15, 23, 30, 37, 44, 51, //
    58, 59, 52, 45, 38, 31, 39, 46, 53, 60, 61, 54, 47, 55, 62, 63};

// The multipliers are scaled up by 1 << 12 = 4096 and toSample shifts the same 12 bits out again,
// so both must use this constant.
constexpr int fractionBits = 12;
// Samples are around 0 until here; and half a step, to round.
constexpr std::int32_t levelShift = (128 << fractionBits) + (1 << (fractionBits - 1));

// One dimension of the inverse transform, but for the factors that stand in the quantisation table.
// Its own are coarse, and stay so: images look the same as they always did.
template <std::size_t step, typename Number>
[[gnu::always_inline]] inline void transformLine(const Number* in, Number* out)
{
    // All eight are read before anything is written, since the row pass has the same array as
    // input and output.
    const Number d0 = in[0], d1 = in[step], d2 = in[2 * step], d3 = in[3 * step], d4 = in[4 * step],
                 d5 = in[5 * step], d6 = in[6 * step], d7 = in[7 * step];
    // Factors are in 64ths: * 45 >> 6 is times 0.703. Changing the rounding or the order of these
    // steps changes decoded images.
    const Number a = ((d5 - d3) * 83) >> 6;
    const Number b = ((d1 - d7) * 34) >> 6;
    const Number t = ((b + a) * 45) >> 6;
    const Number u = b - a + t;
    const Number e = ((d2 - d6) * 45) >> 6;
    const Number f = d2 + d6 + e;
    const Number h = ((d1 + d7 - d3 - d5) * 45) >> 6;
    const Number p = d1 + d7 + d3 + d5 + u;
    const Number g1 = d0 + d4, g0 = d0 - d4;
    const Number i = u + h, k = h + t, l = g1 - f, j0 = g0 - e, j1 = g0 + e;
    // Outputs 0 and 7, 1 and 6, 2 and 5, 3 and 4 are the sum and the difference of the same two
    // terms. With d0 alone, all eight are d0.
    out[0] = p + f + g1;
    out[step] = i + j1;
    out[2 * step] = k + j0;
    out[3 * step] = l + t;
    out[4 * step] = l - t;
    out[5 * step] = j0 - k;
    out[6 * step] = j1 - i;
    out[7 * step] = f + g1 - p;
}

}

void JpegQuantisationTable::set(std::span<const std::uint8_t, 64> newValues)
{
    // Checked before copying, so that a refused table leaves the earlier one as it was.
    if (std::ranges::find(newValues, 0) != newValues.end())
        ThrowEngineError(ImageError::zeroInQuantisation);
    std::ranges::copy(newValues, values.begin());
    const auto scale = [](int index) {
        return index == 0 ? 1 : std::numbers::sqrt2 * std::cos(index * std::numbers::pi / 16);
    };
    // Values come in the order of the file, so positions tells the row and column whose scales
    // apply. For index 0 the factor is 1 / 8: a value of 16 gives 16 * 4096 / 8 = 8192.
    for (std::size_t i = 0; i < values.size(); ++i) {
        const double factor = 1 / (8 * scale(positions[i] / 8) * scale(positions[i] % 8));
        multipliers[i] = static_cast<std::int32_t>(values[i] * ((1 << fractionBits) * factor));
    }
    isDefined = true;
}

void xqGfxJpegDecoderDataUnit::transform(const JpegBlock& block, const JpegQuantisationTable& table)
{
    // No sum in the transform is more than 74 times as large as that of all coefficients, in fixed
    // point. What encoders write fits 32 bits, which are much faster.
    constexpr std::int32_t largestSum = 6'500;
    // Can't overflow: 64 * 32768 * 255 is 534,773,760. At the limit, 6,500 * 4096 * 74 is
    // 1,970,176,000, still below 2,147,483,647.
    std::int32_t sum = 0;
    for (std::uint64_t rest = block.nonZero; rest != 0; rest &= rest - 1) {
        const int index = std::countr_zero(rest);
        sum += std::abs(block.coefficients[index]) * table.values[index];
    }
    if (sum <= largestSum)
        transformAs<std::int32_t>(block, table);
    else
        transformAs<std::int64_t>(block, table);
}

template <typename Number>
void xqGfxJpegDecoderDataUnit::transformAs(
    const JpegBlock& block, const JpegQuantisationTable& table)
{
    const auto toSample = [](Number value) {
        return static_cast<std::uint8_t>(std::clamp<Number>(value >> fractionBits, 0, 255));
    };
    // A coefficient whose bit isn't set may hold anything, so the bit has to be asked first.
    const Number first
        = block.nonZero & 1 ? Number{block.coefficients[0]} * table.multipliers[0] : 0;
    // Without any other coefficient all samples are alike, and the transform would give the same.
    // A coefficient of 10 with multiplier 8192 makes 81,920; with levelShift that is 608,256, and
    // >> 12 gives 148.
    if (block.nonZero <= 1) {
        samples_.fill(toSample(first + levelShift));
        return;
    }

    std::array<Number, 64> work{};
    std::uint64_t used = 0;
    for (std::uint64_t rest = block.nonZero; rest != 0; rest &= rest - 1) {
        const int index = std::countr_zero(rest);
        work[positions[index]] = Number{block.coefficients[index]} * table.multipliers[index];
        used |= std::uint64_t{1} << positions[index];
    }
    // Bit 0 of usedInRow is the row's first column. If it alone is set, the transform would just
    // repeat that value; an empty row is already 0.
    for (std::size_t row = 0; row < 64; row += 8) {
        const std::uint64_t usedInRow = used >> row & 0xFF;
        if (usedInRow > 1)
            transformLine<1>(&work[row], &work[row]);
        else if (usedInRow == 1)
            std::fill_n(&work[row + 1], 7, work[row]);
    }
    std::array<Number, 64> result;
    for (std::size_t column = 0; column < 8; ++column) {
        // The first number of a column reaches each of its eight outputs once and unscaled, so
        // adding the shift here moves every sample.
        work[column] += levelShift;
        transformLine<8>(&work[column], &result[column]);
    }
    std::ranges::transform(result, samples_.begin(), toSample);
}

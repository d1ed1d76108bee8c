/*
 * Checks the fixed-point functions at their rounding and saturation limits, the text conversions
 * against small buffers, and the matrix functions with results worked out by hand. The matrix
 * tests also pass the same object as input and output, which the functions have to bear.
 */
#include "pellumo/support/support.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

using namespace pellumo::support;

namespace {
constexpr Fixed largest = std::numeric_limits<Fixed>::max();
constexpr Fixed smallest = std::numeric_limits<Fixed>::min();
}

TEST(FixedNumbers, RoundToNearestAndSaturate)
{
    // 0.8 * 65536 is 52428.8, which rounds to 52429 or 0xCCCD; the negative value mirrors it.
    EXPECT_EQ(floatToFixed(0.8), 0xCCCD);
    EXPECT_EQ(floatToFixed(-0.8), -0xCCCD);
    EXPECT_EQ(floatToFixed(1e9), largest);
    EXPECT_EQ(floatToFixed(-1e9), smallest);
    EXPECT_EQ(floatToFixed(NAN), 0);
    EXPECT_EQ(fixedToFloat(-0x18000), -1.5F);

    EXPECT_EQ(fixedMultiply(0x18000, -0x18000), -0x24000);
    // The exact product is half of the smallest step, and halves go away from zero on both sides.
    EXPECT_EQ(fixedMultiply(1, 0x8000), 1);
    EXPECT_EQ(fixedMultiply(-1, 0x8000), -1);
    EXPECT_EQ(fixedMultiply(largest, largest), largest);
    EXPECT_EQ(fixedMultiply(smallest, largest), smallest);

    EXPECT_EQ(fixedDivide(fixedOne, 8 * fixedOne), 0x2000);
    EXPECT_EQ(fixedDivide(2 * fixedOne, 3 * fixedOne), 0xAAAB);
    EXPECT_EQ(fixedDivide(fixedOne, 0), largest);
    EXPECT_EQ(fixedDivide(-fixedOne, 0), smallest);
    EXPECT_EQ(fixedDivide(0, 0), largest);
    // The quotient is 2^31 steps of one whole, far above the largest number, so it saturates.
    EXPECT_EQ(fixedDivide(smallest, -1), largest);
}

TEST(FixedNumbers, AsTextFitTheirBuffer)
{
    struct Case {
        Fixed value;
        int size;
        int decimals;
        const char* text;
    };
    // The size includes the terminator. 123.5 needs 6 bytes, so in 4 it loses its decimal and
    // rounds to 124; 12345 does not fit even without decimals and leaves an empty text.
    for (const Case& c : std::initializer_list<Case>{
             {0x18000, 34, 4, "1.5"},
             {-0x18000, 34, 4, "-1.5"},
             {0x5555, 34, 4, "0.3333"},
             {0x5555, 6, 4, "0.333"},
             {-0x5555, 6, 4, "-0.33"},
             {0xFFFF, 6, 4, "1"}, // rounds up where the digits end
             {0xFFFF, 34, 9, "0.999984741"},
             {-1, 34, 4, "0"},
             {smallest, 34, 9, "-32768"},
             {123 * fixedOne + 0x8000, 4, 4, "124"},
             {12345 * fixedOne, 4, 4, ""},
             {0x4000, 34, 0, "0"},
         }) {
        char buffer[34];
        fixedToString(c.value, buffer, c.size, c.decimals);
        EXPECT_STREQ(buffer, c.text) << c.value;
    }
    // Leading space, the plus sign and the trailing unit are skipped: 12.25 * 65536 is 0xC4000.
    EXPECT_EQ(stringToFixed(" +12.25pt"), 0xC4000);
    EXPECT_EQ(stringToFixed("-.5"), -0x8000);
    EXPECT_EQ(stringToFixed("pt"), 0);
    EXPECT_EQ(stringToFixed("99999"), largest);
}

TEST(Matrices, TheSecondIsAppliedFirst)
{
    const FixedMatrix quarterTurn{0, fixedOne, -fixedOne, 0, 0, 0};
    const FixedMatrix move{fixedOne, 0, 0, fixedOne, 10 * fixedOne, 0};
    FixedMatrix result = quarterTurn;
    // The origin is moved to (10, 0) first and then turned to (0, 10), so the shift ends up in the
    // last field. In the other order below it stays in the one before.
    concatMatrix(&result, &result, &move);
    EXPECT_EQ(result, (FixedMatrix{0, fixedOne, -fixedOne, 0, 0, 10 * fixedOne}));
    result = quarterTurn;
    concatMatrix(&result, &move, &result);
    EXPECT_EQ(result, (FixedMatrix{0, fixedOne, -fixedOne, 0, 10 * fixedOne, 0}));

    const FixedRect rect{0, 2 * fixedOne, 4 * fixedOne, 0};
    FixedRect turned;
    // The turn takes (x, y) to (-y, x), so the corners change places and the result has to be put
    // in order again: left -2, top 4, right 0, bottom 0.
    transformRect(&turned, &quarterTurn, &rect);
    EXPECT_EQ(turned, (FixedRect{-2 * fixedOne, 4 * fixedOne, 0, 0}));
}

TEST(Matrices, InvertUnlessTheyAreFlat)
{
    FixedMatrix matrix{2 * fixedOne, fixedOne, 0, -fixedOne / 2, 612 * fixedOne, -792 * fixedOne};
    const FixedMatrix original = matrix;
    // The determinant is 2 * -0.5 = -1, so the way there and back is exact and the point can be
    // compared without tolerance.
    ASSERT_TRUE(invertMatrix(&matrix, &matrix));
    FixedPoint point{100 * fixedOne, 3 * fixedOne};
    const FixedPoint expected = point;
    transformPoint(&point, &original, &point);
    transformPoint(&point, &matrix, &point);
    EXPECT_EQ(point, expected);

    FixedMatrix flat{fixedOne, fixedOne, fixedOne, fixedOne, 5, 5};
    const FixedMatrix before = flat;
    // Both rows are equal and the determinant is 0. A failed inversion must leave its output as it
    // was.
    EXPECT_FALSE(invertMatrix(&flat, &flat));
    EXPECT_EQ(flat, before);
}

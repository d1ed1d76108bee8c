/*
 * Checks how numbers are written, read and rounded, with the edge cases of each: the sign of 0,
 * values beyond the range of a double and texts that only look like numbers. The last test
 * compares RoundToText with the C library over many numbers from a fixed seed, so that a failure
 * comes back in the next run.
 */
#include "forms/engine/formcalc/number_conversions.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <random>

namespace {

TEST(CalcNumbers, AreWrittenWithElevenDecimals)
{
    for (const auto& [number, text] : std::initializer_list<std::pair<double, const char*>>{
             {1, "1"},
             {-0.0, "0"},
             {1.0 / 3, "0.33333333333"},
             {-2.0 / 3, "-0.66666666667"},
             {1e-12, "0"},
             {100, "100"},
             {1e21, "1000000000000000000000"},
             {12345.67 * 12, "148148.04"},
             {-99999.99999999999, "-100000"},
             {1234.56789012345, "1234.56789012345"},
             {1234567890123456.5, "1234567890123456"},
         })
        EXPECT_EQ(FormatNumber(number), text);
    EXPECT_EQ(FormatFixed(2.5, 0), "2.");
    // The minus makes it 326 characters, one too many.
    EXPECT_THROW(FormatFixed(-1e308, 15), xqCalcException);
}

TEST(CalcNumbers, AreReadWhenTheyAreDecimal)
{
    for (const auto& [text, number] : std::initializer_list<std::pair<const char*, double>>{
             {" 12 ", 12},
             {"+1.5e1", 15},
             {".5", 0.5},
             {"5.", 5},
             {"1e999", HUGE_VAL},
             {"-1e999", -HUGE_VAL},
             {"1e-999", 0},
             {"0.0001e99999999999999999999", HUGE_VAL},
         }) {
        EXPECT_EQ(ParseNumber(text, true), number) << text;
        EXPECT_TRUE(IsNumericText(text)) << text;
    }
    for (const char* text : {"12a", "1,5", "nan", "inf", "0x10", "--1", "+-1", ".", "e5", "1e"}) {
        EXPECT_EQ(ParseNumber(text, false), 0) << text;
        EXPECT_TRUE(std::isnan(ParseNumber(text, true))) << text;
        EXPECT_FALSE(IsNumericText(text)) << text;
    }
    EXPECT_EQ(ParseNumber(" ", true), 0);
    EXPECT_FALSE(IsNumericText(" "));
}

// Variables keep numbers without writing their text, and nobody may notice.
TEST(CalcNumbers, AreRoundedAsTheirTextIs)
{
    std::mt19937_64 random(1);
    for (int i = 0; i < 100000; ++i) {
        const double sign = i % 2 ? 1 : -1;
        // Shifts of 14 to 63 bits leave between 50 bits and one, so that all sizes occur.
        const double whole = static_cast<double>(random() >> (14 + random() % 50));
        // The added 0.5 puts many numbers next to the middle between two values of the eleventh
        // decimal, where rounding is hardest.
        const double number = sign * (whole + i % 3 * 0.5) / (i % 5 ? 1e11 : 7e4);
        char text[400];
        // At least 4 digits are counted, which gives 15 - 4 = 11 decimals for small numbers.
        const int digits
            = std::fabs(number) < 1e4 ? 4 : static_cast<int>(std::log10(std::fabs(number))) + 1;
        std::snprintf(text, sizeof text, "%.*f", std::max(15 - digits, 0), number);
        ASSERT_EQ(RoundToText(number), std::strtod(text, nullptr)) << text;
    }
    // Comparing can't tell -0 from 0, so the sign is checked by itself.
    EXPECT_FALSE(std::signbit(RoundToText(-1e-12)));
}

}

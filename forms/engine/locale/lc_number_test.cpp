/*
 * Tests that LcNumber writes and reads numbers by pictures. Two tables hold fixed cases, the first
 * from stored text to shown text and the second back again, with the locale as an optional last
 * column. A last test goes through the built-in locales, writes several values by common and by
 * the locale's own pictures, reads each text and writes it again. Failure looks different in the
 * two directions: writing gives empty text, reading gives no number.
 */
#include "forms/engine/locale/lc_number.h"
#include "forms/engine/locale/locale_data.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

struct NumberCase {
    const char* text;
    const char* picture;
    const char* expected;
    const char* locale = "en_US";
};
// Reading can succeed with empty text, as "%" by "z9%" does, so a failed read needs a mark of its
// own.
constexpr const char* noNumber = "(none)";

std::string parse(const char* text, const char* picture, const char* locale)
{
    const auto number = LcNumber::parse(text, picture, locale);
    return number ? std::string(number->getText().view()) : noNumber;
}

// Text that is no number gives NAN, which fails EXPECT_NEAR whatever it is compared with.
double toNumber(const xqString& text)
{
    double value = NAN;
    return text.toDouble(value) ? value : NAN;
}

}

TEST(LcNumber, IsWrittenByAPicture)
{
    // Halves are rounded away from zero, by the decimal text: 1.005 gives "1.01" although the
    // nearest double lies a little below it. Numbers that don't fit, such as 1234.5 by "zz9", give
    // empty text rather than lose digits.
    for (const NumberCase& c :
        std::initializer_list<NumberCase>{{"1234.5", "z,zzz,zz9.99", "1,234.50"},
            {"1234.5", "zz9", ""}, {"1234.5", "9999.9", "1234.5"}, {"-5", "zz9", "-5"},
            {"-5", "ZZ9", "-  5"}, {"-5", "s9", "-5"}, {"-5", "9CR", "5CR"}, {"5", "9CR", "5  "},
            {"5", "9cr", "5"}, {"-5", "(9)", "(5)"}, {"5", "(9)", " 5 "}, {"-5", "9DB", "5DB"},
            {"0", "zzz", ""}, {"0", "zzz.zz", ""}, {"0", "zz9.99", "0.00"}, {"", "9", "0"},
            {"12.5", "zz9.zz", "12.5"}, {"12", "zz9.zz", "12"}, {"12", "zz9.88", "12"},
            {"12.5", "zz9.88", "12.5"}, {"12.456", "zz9.88", "12.46"}, {"12.", "zz9.88", "12"},
            {"0.500", "zz9.88%", "50.0%"}, {"0.5", ".99", ".50"}, {"1.5", ".99", ""},
            {"0.125", "9.99", "0.13"}, {"-0.125", "9.99", "-0.13"}, {"1.005", "9.99", "1.01"},
            {"-0.001", "9.99", "0.00"}, {"0.5", "zz9%", "50%"}, {"5", "$9", "$5"},
            {"5", "$$9", "USD5"}, {"5", "9.V9", ""}, {"5", "9' pcs'", "5 pcs"},
            {"5", "'it''s' 9", "it's 5"}, {"5", "9'", ""}, {"12", "９９", "１２"},
            {"-1234.5", "z,zz9.99", "-1.234,50", "de_DE"}, {"12", "zz9.9", "١٢٫٠", "ar_EG"},
            // more digits than a double has
            {"-12345678901234567890.10", "zzz,zzz,zzz,zzz,zzz,zzz,zz9.99",
                "-12,345,678,901,234,567,890.10"},
            {"0.5", "9.999999999999999", "0.500000000000000"}, {"007.50", "z9.9", "7.5"},
            // scientific
            {"1234", "9.99E", "1.23E+3"}, {"1234", "99.9E", "12.3E+2"},
            {"0.001234", "9.99E", "1.00E-3"}, {"0.01234", "9.99E", "1.20E-2"}, {"5", "9E", "5E0"},
            {"9.999", "9.99E", "1.00E+1"}, {"99999", "99.9E", "10.0E+4"},
            {"1234.5", "99.99E", "12.35E+2"}, {"5", "9.99999999999999E", "5.00000000000000E0"},
            {"0.5", "9E%", "5E+1%"},
            // without a visible point, every decimal has its place
            {"12.5", "zz9v99", "1250"}, {"12.5", "zz9vzz", "1250"}, {"0", "zvzz", ""},
            {"12", "zz9V88", "12.00"},
            // finite decimal numbers alone
            {"inf", "zz9", ""}, {"nan", "zz9", ""}, {"0x10", "zz9", ""}, {"1E+999", "9.99E", ""},
            {"1E+999", "zz9", ""}, {"12a", "zz9", ""}, {"12,5", "zz9", ""}, {"-", "zz9", ""},
            {" +1E2 ", "zz9", "100"}, {"+-5", "zz9", ""}, {"1E-999", "9.9", "0.0"}})
        EXPECT_EQ(LcNumber(c.text, c.locale).format(c.picture).text, c.expected)
            << c.text << " by " << c.picture;

    const LcNumber number("1234.5", "en_US");
    // Counts the characters before the point: "1,234" has five, including the separator.
    EXPECT_EQ(number.format("z,zzz,zz9.99").radixPosition, 5u);
    EXPECT_EQ(number.format("zzz9").radixPosition, std::nullopt);
    EXPECT_FALSE(number.format("zzz9").text.isNull());
    // One digit more than the 325 that a picture may have.
    EXPECT_EQ(number.format(xqString().fill(326, '9')).text, "");
    // Symbols that are repeated or out of order make a picture useless, but a bracket that is
    // never closed is accepted and leaves a space for a positive number.
    for (const char* picture : {"99.9.9", "9EE", "E9", "((9)", "9)", "(9)9", "(9", "()"})
        EXPECT_EQ(
            LcNumber("5", "en_US").format(picture).text, picture == std::string("(9") ? " 5" : "")
            << picture;
}

TEST(LcNumber, IsReadByAPicture)
{
    // Stored text drops needless zeros but keeps the point where the picture has decimals: "5.00"
    // by "zz9.zz" gives "5.". "1,5" by a picture without decimals is refused rather than read as
    // 15. With a "v" the last digits are decimals, so "5" by "9v99" is .05. A minus written in the
    // picture belongs to it: "-5" by "-9" is 5, and "--5" is -5.
    for (const NumberCase& c :
        std::initializer_list<NumberCase>{{"1,234.50", "z,zzz,zz9.99", "1234.5"},
            {"1234.50", "z,zzz,zz9.99", noNumber}, {"234.50", "z,zzz,zz9.99", "234.5"},
            {"12", "999", "12"}, {"1234", "999", noNumber}, {"5", "zz9.zz", "5."},
            {"5.00", "zz9.zz", "5."}, {"0.5", "zz9.zz", ".5"}, {"0.00", "zz9.zz", ".0"},
            {"0", "z9.88", "0"}, {"%", "z9%", ""}, {"5", "9.99", noNumber}, {"", "z.zz", noNumber},
            {"$", "$z.zz", noNumber}, {"-5", "zz9", "-5"}, {"+5", "zz9", "5"}, {"5CR", "9CR", "-5"},
            {"5  ", "9CR", "5"}, {"5DB", "9db", "-5"}, {"(5)", "(9)", "-5"}, {" 5 ", "(9)", "5"},
            {"[5]", "(9)", noNumber}, {"50%", "zz9%", "0.50"}, {"-12.5%", "zz9.9%", "-0.125"},
            {"50", "zz9%", noNumber}, {"1.23E+3", "9.99E", "1.23E+3"}, {"0E0", "9E", "0E0"},
            {"0.0E0", "9.9E", ".0E0"}, {"0E0", "9.zE", "0.E0"},
            {"kr.500", "$z,zz,zz9", "500", "da_DK"}, {",234", "z,zz9", "234"},
            {"E0", "9E", noNumber}, {"5 pcs", "9' pcs'", "5"}, {"  5", "zz9", noNumber},
            {"  5", "ZZ9", "5"}, {"5", "9'", noNumber}, {"５", "９", "5"}, {"5", "９", noNumber},
            {"1 234", "z,zz9", "1234", "fr"}, {"12 34", "zz,zz9", noNumber, "en"},
            {"1.234", "z,zz9", "1234", "de_AT"}, {"1.234", "z,zz9", "1234", "pt_PT"},
            // a decimal point where the picture has none
            {"1,5", "zzz,zz9", noNumber}, {"12.5", "zzz,zz9", noNumber, "de"},
            {"1 5", "z,zz9", noNumber, "fr"}, {"12,34,567", "zzz,zzz,zz9", "1234567"},
            {"13%, net", "z9%, 'net'", "0.13"}, {"1,234.5", "z,zzz.zz", "1234.5"},
            // typed on a keyboard without the locale's digits
            {"-1,234.50", "z,zz9.99", "-1234.5", "ar_EG"}, {"50%", "zz9%", "0.50", "fa_IR"},
            {"ج.م. 7.50", "$ zz9.99", "7.5", "ar_EG"}, {"1,5", "z,zz9", noNumber, "ar_EG"},
            {"x 5", "'x'+9", noNumber}, {"x  5", "x*9", "5"},
            // where the minus stands when the picture has no place for it
            {"$-5.00", "$z,zz9.99", "-5."}, {"-$5.00", "$z,zz9.99", "-5."},
            {"€ -5,00", "$ z,zz9.99", "-5.", "de_AT"}, {"-5", "-9", "5"}, {"--5", "-9", "-5"},
            {"5 no. m2", "z9.zz 'no. m2'", "5."}, {"USD$5", "$$$9", "5"}, {"$USD5", "$$$9", "5"},
            {"12", "zzv99", ".12"}, {"5", "9v99", ".05"}, {"1250", "z9vzz", "12.5"}})
        EXPECT_EQ(parse(c.text, c.picture, c.locale), c.expected) << c.text << " by " << c.picture;

    // The text keeps its exponent, while the value is the number worked out.
    EXPECT_EQ(LcNumber::parse("1.23E+3", "9.99E", "en_US")->getValue(), 1230);
    EXPECT_EQ(LcNumber::parse("50%", "zz9%", "en_US")->getValue(), 0.5);
}

TEST(LcNumber, ReadsWhatItWritesInEveryLocale)
{
    constexpr NumberPictureOptions wide{
        .hasGroups = true, .keepsFraction = true, .isExactPrecision = true};
    for (const LcDataRecord& record : GetBuiltinLocaleTable()) {
        const xqLocaleFallbackList locale(record.name);
        // Between them these have a sign, spaces for zeros, the currency code, brackets, a credit
        // mark, an exponent, a point that isn't shown and full-width symbols.
        std::vector<xqString> pictures{"s9.99", "ZZ,ZZ9.99", "$$ z,zz9.99", "(zz,zz9.99$)",
            "zz,zz9.99CR", "9.9999999E", "zzzz9v99", "－ＺＺ，ＺＺ９．９９％"};
        // The locale's own pictures bring in its order of sign, currency and digits.
        for (const auto style : {NumberStyle::integer, NumberStyle::decimal, NumberStyle::currency,
                 NumberStyle::percent})
            pictures.push_back(locale.getNumberPicture(style, wide));
        for (const xqString& picture : pictures) {
            // Zero and numbers of either sign take the different paths for signs, and 1234 and
            // -98765.5 need separators.
            for (const char* value : {"0", "7", "-7", "1234", "-1234", "-0.25", "-98765.5"}) {
                const xqString text = LcNumber(value, locale).format(picture).text;
                if (text.isEmpty())
                    continue; // too many digits for the picture
                const auto number = LcNumber::parse(text, picture, locale);
                ASSERT_TRUE(number) << record.name << ' ' << picture.view() << ' ' << text.view();
                // Compares the written texts and not the stored ones, because a picture may round:
                // what was lost the first time must not change anything the second time.
                EXPECT_EQ(LcNumber(number->getText(), locale).format(picture).text, text)
                    << record.name << ' ' << picture.view();
                // Pictures without decimals round to whole numbers, so -98765.5 may come back half
                // a unit off. The bound still catches a wrong sign, a moved point or a percentage
                // that wasn't divided.
                EXPECT_NEAR(toNumber(number->getText()), toNumber(value), 0.5)
                    << record.name << ' ' << picture.view() << ' ' << text.view();
            }
        }
    }
}

/*
 * Checks how encodeData turns escapes and text into the bytes of a character set.
 */
#include "forms/xfa/template/barcodes/barcode_resolver.h"

#include <gtest/gtest.h>

TEST(BarcodeData, EscapesStandForBytesOfTheEncoding)
{
    using enum XFACharEncoding;
    // 91 is "[", yet the result isn't scanned again: "[#091]#065]" ends as "[#065]", not as "A".
    for (const auto& [text, encoding, expected] : {
             std::tuple{"A[#065]B[#009]", none, "AAB\t"},
             {"[#65][#000][#256][#-01]B[#", none, "[#65][#000][#256][#-01]B[#"},
             {"[#091]#065]", none, "[#065]"},
             {"[#195][#169]", UTF_8, "é"},
             {"[#233][#065]", UTF_8, "[#233]A"},
             {"[#233]€", ISO_8859_1, "é?"},
             {"日[#150][#123]", Shift_JIS, "日本"},
             {"é日", UTF_16, "é日"},
         })
        EXPECT_EQ(XFABarcodeResolver::encodeData(text, encoding).view(), expected) << text;
}

/*
 * Writes values of several types with WritePref and expects ReadPref to give them back under the
 * same key, index and letters.
 */
#include "forms/host/preferences/preferences.h"

#include "pellumo/testing/host_test.h"

#include <gmock/gmock.h>

using PreferencesTest = pellumo::HostTest;

TEST_F(PreferencesTest, PreferencesKeepTheirValues)
{
    const FormString spaced("a b, c", FormString::pdfDocEncoding);
    // FE FF marks big-endian order and 4E 2D is the one character U+4E2D.
    const FormString chinese("\xFE\xFF\x4E\x2D\0", FormString::utf16);
    WritePref("UtilTest", "Values", {true, 3, 1.5, spaced, chinese, -1}, 2);
    EXPECT_THAT(ReadPref("UtilTest", "Values", "bdxssl", 2),
        ::testing::ElementsAre(true, 3, 1.5, spaced, chinese, -1));
    EXPECT_THAT(ReadPref("UtilTest", "Values", "bd", 2), ::testing::ElementsAre(true, 3));
    // Without the index 2 this is another key, under which nothing was written.
    EXPECT_TRUE(ReadPref("UtilTest", "Values", "b").empty());
    for (const std::int32_t number : {3, 42}) {
        WritePref("UtilTest", "Text", {chinese, number});
        EXPECT_THAT(ReadPref("UtilTest", "Text", "sd"), ::testing::ElementsAre(chinese, number));
    }
}

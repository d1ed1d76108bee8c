/*
 * Checks writing and reading by text pictures from one table: a value is written, and where a text
 * is expected, that text is read back and must give the same value. Separate checks cover cases
 * that don't go both ways.
 */
#include "forms/engine/locale/lc_text.h"

#include <gtest/gtest.h>

TEST(LcText, IsShownAndReadByAPicture)
{
    struct Case {
        const char* value;
        const char* picture;
        const char* text; // empty when the value doesn't fit
    };
    for (const Case& c : std::initializer_list<Case>{{"123456789", "999-99-9999", "123-45-6789"},
             {"12345678", "999-99-9999", ""}, {"1234567890", "999-99-9999", ""},
             {"AB12", "AA99", "AB12"}, {"A1B2", "AA99", ""}, {"ab", "'Code: 'XX", "Code: ab"},
             {"é", "XX", ""}, {"1é-", "0OX", "1é-"}, {"12", "99t", ""}, {"1", "9t9", ""},
             {"12", "9t9", "1\t2"}, {"12", "9xx9", "1xx2"}, {"1", "99-", ""}, {"12", "9*9", "1 2"},
             {"12", "9+9", "1 2"}, {"12", "9?9", "1 2"}, {"12", "９９", "１２"},
             {"12", "99'", ""}}) {
        EXPECT_EQ(LcText(c.value).format(c.picture), c.text) << c.value << " by " << c.picture;
        // An empty text marks a refusal, so there is nothing to read back.
        if (*c.text) {
            const auto read = LcText::parse(c.text, c.picture);
            ASSERT_TRUE(read) << c.text << " by " << c.picture;
            EXPECT_EQ(read->getText(), c.value);
        }
    }
    EXPECT_EQ(LcText("any").format("'n/a'"), "n/a");
    EXPECT_EQ(LcText::parse("ab", "'ab'9")->getText(), "");
    // A run of blanks matches one "*", which itself writes a single blank.
    EXPECT_EQ(LcText::parse("1   2", "9*9")->getText(), "12");
    // Wrong grouping, a missing blank, too little or too much text, a cut quoted text and an
    // unclosed quote.
    for (auto [text, picture] :
        std::initializer_list<std::pair<const char*, const char*>>{{"123-456-789", "999-99-9999"},
            {"12", "9+9"}, {"1", "99"}, {"123", "99"}, {"", "9"}, {"a", "'ab'"}, {"1", "9'"}})
        EXPECT_FALSE(LcText::parse(text, picture)) << text << " by " << picture;
}

/*
 * Checks where lines end, which class characters get and how blanks at the end are measured. The
 * line tests give each UTF-16 unit a width of 1, so a width in the table is a number of units and
 * can be checked by counting. linesOf turns the ends that breakLines returns into the pieces of
 * text between them.
 */
#include "forms/fields/appearance/text/string_traverser.h"

#include <gtest/gtest.h>

namespace {

using Class = LineBreakClass;

// Every character is 1 wide.
std::vector<std::u16string> linesOf(std::u16string_view text, int width, int limit = 0)
{
    // The size counts units, so an emoji outside the BMP is 2 wide.
    const CStringTraverser traverser{
        std::u16string{text}, std::vector<Fixed>(text.size(), fixedOne)};
    std::vector<std::u16string> lines;
    std::size_t start = 0;
    for (const std::size_t end : traverser.breakLines(width * fixedOne, limit)) {
        lines.emplace_back(text.substr(start, end - start));
        start = end;
    }
    return lines;
}

}

TEST(StringTraverser, LinesEndWhereTheTextAllowsIt)
{
    using Lines = std::vector<std::u16string>;
    // In the Japanese case three signs fit, but the full stop behind them may not begin a line, so
    // the third sign goes down with it. In "ab $100" the sign stays with its number, and the break
    // falls at the space. "W" with no room at all still gets its line.
    for (const auto& [text, width, lines] :
        std::initializer_list<std::tuple<std::u16string, int, Lines>>{
            {u"", 5, {u""}},
            {u"abc\r", 3, {u"abc\r"}},
            {u"abc\r\ndef", 3, {u"abc\r", u"\ndef"}},
            {u"ab cde", 4, {u"ab ", u"cde"}},
            {u"ab cd", 5, {u"ab cd"}},
            {u"abcdef", 4, {u"abcd", u"ef"}},
            {u"W", 0, {u"W"}},
            {u"ab (cd) ef", 6, {u"ab ", u"(cd) ", u"ef"}},
            {u"ab cd-ef", 6, {u"ab cd-", u"ef"}},
            {u"ab $100", 5, {u"ab ", u"$100"}},
            {u"\u65E5\u672C\u8A9E\u3002\u65E5", 3, {u"\u65E5\u672C", u"\u8A9E\u3002\u65E5"}},
            {u"a\U0001F600\U0001F600", 4, {u"a\U0001F600", u"\U0001F600"}},
            // Blank lines stay, also behind blanks that have no room.
            {u"abc \r\r\rdef", 3, {u"abc \r", u"\r", u"\r", u"def"}},
            {u"ab abc  \r\rd", 6, {u"ab abc  \r", u"\r", u"d"}},
            {u"ab abc ", 6, {u"ab abc "}},
        })
        EXPECT_EQ(linesOf(text, width), lines) << testing::PrintToString(text) << width;
    // There is room for everything, so only the carriage returns and the limit act: four lines
    // would come out, and the last two are left off.
    EXPECT_EQ(linesOf(u"a\rb\rc\rd", 9, 2), (Lines{u"a\r", u"b\r"}));
}

TEST(StringTraverser, CharactersAreOfTheClassThatBreaksExpect)
{
    // The first class is for general text, the second for Japanese. Where they differ, one of the
    // two lists of Japanese signs is at work; the rest depends on ICU's data.
    for (const auto& [characters, general, japanese] :
        std::initializer_list<std::tuple<std::u16string, Class, Class>>{
            {u"\x01\v\x1F\x7F\u0085\u0300\u034F\u200C\u200F\u202A", Class::CM, Class::CM},
            {u"\t\u00AD\u2010\u2013", Class::BA, Class::BA},
            {u"\u00A0\u2007\u202F\u2060\uFEFF", Class::GL, Class::GL},
            {u"\u2014", Class::B2, Class::B2},
            {u"\u200B", Class::ZW, Class::ZW},
            {u"\u2024\u2026", Class::IN, Class::IN},
            {u"A\u0E01", Class::AL, Class::AL},
            {u"\u3000\u3042\u4E00\uAC00\u1100", Class::ID, Class::ID},
            {u"\u3001\u3002\uFF0C\uFF0E", Class::CL, Class::CL},
            {u"\u30FB", Class::NS, Class::NS},
            {u"\f\u2028\u2029", Class::BK, Class::BK},
            {u"\u00A7\u266F", Class::AL, Class::OP},
            {u"\u3005\u30FC\u3063\u30F6", Class::NS, Class::CL},
            {u"\uFF01\uFF1F", Class::EX, Class::CL},
            {u"\uFF04\uFFE1\uFFE5", Class::PR, Class::OP},
            {u"\uFFE0", Class::PO, Class::OP},
            {u"\u2018\u201C", Class::QU, Class::OP},
        })
        for (const char16_t unit : characters) {
            EXPECT_EQ(GetLineBreakClass(unit, false), general) << std::hex << int{unit};
            EXPECT_EQ(GetLineBreakClass(unit, true), japanese) << std::hex << int{unit};
        }
    // Before a small kana a Japanese line never ends.
    EXPECT_TRUE(PairBreakAllowed(Class::ID, GetLineBreakClass(u'\u3063', false), true));
    // Spaces are said to stand between in both checks, since without them the table forbids the
    // break for NS as well.
    EXPECT_FALSE(PairBreakAllowed(Class::ID, GetLineBreakClass(u'\u3063', true), true));
}

TEST(StringTraverser, TrailingBlanksCountOnlyWhenWanted)
{
    // Without a font each unit is 1 wide, so the two letters make 2 and the two spaces another 2.
    const CStringTraverser text{u"ab  ", nullptr};
    EXPECT_EQ(text.measureSpan(false), 2 * fixedOne);
    EXPECT_EQ(text.measureSpan(true), 4 * fixedOne);
    // With nothing but blanks the end goes back to the start of the text.
    EXPECT_EQ((CStringTraverser{u"   ", nullptr}.measureSpan(false)), 0);
}

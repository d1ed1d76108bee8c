/*
 * Checks xqString and the atom table, often by running rows of inputs through a loop that prints
 * the failing row. Strings come in two kinds here: owned() copies the text for the string alone,
 * while _xq borrows the constant, and a change has to cope with either. Equal c_str() pointers
 * prove sharing, as equal text would also pass for a copy. The last test turns to atoms and needs
 * a name that nothing has interned before it.
 */
#include "forms/engine/base/atoms.h"
#include "forms/engine/base/char_sets.h"
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/words.h"

#include <cstring>
#include <gtest/gtest.h>
#include <limits>

namespace {

using namespace std::string_view_literals;

// In a buffer of its own, as texts that were read or changed are.
xqString owned(std::string_view text)
{
    return xqString(text);
}

}

TEST(XqString, CopiesShareTheirTextUntilOneChanges)
{
    // In "some text" the space is at 4. Two rows pass the string a view of its own text, so the
    // old bytes must stay readable until they are copied: inserting all of it at 4 gives "some" +
    // "some text" + " text".
    const struct {
        const char* name;
        void (*change)(xqString&);
        const char* expected;
    } changes[] = {
        {"append", [](xqString& s) { s.append("!"); }, "some text!"},
        {"append itself", [](xqString& s) { s.append(s.view().substr(4)); }, "some text text"},
        {"appendCodePoint", [](xqString& s) { s.appendCodePoint(U'\u00E9'); }, "some text\u00E9"},
        {"insert itself", [](xqString& s) { s.replace(s, 4, 0); }, "somesome text text"},
        {"replace", [](xqString& s) { s.replace("a", 0, 4); }, "a text"},
        {"replaceAll", [](xqString& s) { s.replaceAll("te", "TTE"); }, "some TTExt"},
        {"remove start", [](xqString& s) { s.remove(0, 5); }, "text"},
        {"remove middle", [](xqString& s) { s.remove(4, 1); }, "sometext"},
        {"truncate", [](xqString& s) { s.truncate(4); }, "some"},
        {"setCharAt", [](xqString& s) { s.setCharAt('S', 0); }, "Some text"},
        {"toUpperRange", [](xqString& s) { s.toUpperRange(5, 1); }, "some Text"},
        {"reserve", [](xqString& s) { s.reserve(1000); }, "some text"},
        {"clear", [](xqString& s) { s.clear(); }, ""},
    };
    for (const auto& [name, change, expected] : changes) {
        for (const xqString& original : {owned("some text"), "some text"_xq}) {
            // The copy raises an owned buffer's uses to 2, so isAlone() is false and the change
            // must leave those bytes alone. A borrowed text has no count, and its constant may not
            // be written to.
            xqString changed = original;
            EXPECT_EQ(changed.c_str(), original.c_str()) << name;
            change(changed);
            EXPECT_EQ(changed, expected) << name;
            EXPECT_EQ(std::strlen(changed.c_str()), changed.length()) << name;
            EXPECT_EQ(original, "some text") << name;

            // With a single user the same change may work in place, so each row is run on that
            // path too.
            xqString alone = owned(original);
            change(alone);
            EXPECT_EQ(alone, expected) << name;
        }
    }
}

TEST(XqString, GrowsToAnyLength)
{
    xqString text;
    std::string expected;
    for (int i = 0; i < 3000; ++i) {
        // After the loop the text has 5141 bytes: 3000 single ones, 1 from the prefix at i = 0,
        // when only "a" is there, and 5 for each of the 428 later multiples of 7.
        text.appendChar(static_cast<char>('a' + i % 26));
        expected += static_cast<char>('a' + i % 26);
        if (i % 7 == 0) {
            text.append(std::string_view(expected).substr(0, 5));
            expected.append(expected, 0, 5);
        }
    }
    EXPECT_EQ(text, expected);
    EXPECT_THROW(text.reserve(xqString::maxLength + 1), xqExMemory);
    // Adding room for the header and the 0 byte to this size would wrap round to a small number,
    // so the limit has to be tested first.
    EXPECT_THROW(text.reserve(std::numeric_limits<std::size_t>::max()), std::bad_alloc);
    EXPECT_EQ(text, expected);
}

TEST(XqString, NoTextDiffersFromEmptyText)
{
    xqString null;
    EXPECT_TRUE(null.isNull());
    EXPECT_TRUE(xqString(static_cast<const char*>(nullptr)).isNull());
    EXPECT_FALSE(xqString("").isNull());
    EXPECT_FALSE(owned("").isNull());
    EXPECT_EQ(null, "");
    EXPECT_EQ(null, xqString::getEmpty());
    EXPECT_STREQ(null.c_str(), "");
    // An empty string misses the sharing branch of append, which wants text in the other one, and
    // goes on to appendText; even so the null string must not gain a text.
    null.append(xqString::getEmpty()).append(static_cast<const char*>(nullptr)).trimBlank().clear();
    EXPECT_TRUE(null.isNull());
    EXPECT_FALSE(null.substring(0).isNull());

    const xqString other = owned("text");
    EXPECT_EQ(null.append(other).c_str(), other.c_str());
    xqString target = owned("old");
    target = std::move(null);
    EXPECT_EQ(target, "text");
    EXPECT_TRUE(null.isNull());
}

TEST(XqString, TakesTextWithoutItsMark)
{
    EXPECT_EQ(owned("ab\0cd"sv), "ab");
    // The literal is in two pieces because a hex escape takes in every hex digit that follows, and
    // A is one.
    EXPECT_EQ(owned("\xEF\xBB\xBF"
                    "A"),
        "A");
    EXPECT_EQ("\uFEFF"
              "A"_xq,
        "A");
    // Low byte first: the units are A, B, 0 and C, and the 0 unit ends the text before C.
    EXPECT_EQ(owned("\xFF\xFE"
                    "A\0B\0\0\0C\0"sv),
        "AB");
    EXPECT_EQ(owned("\xFE\xFF\xD8\x3D\xDE\x00"sv), "\U0001F600");
    // Caught by hand, as the message id is checked too. A bare pointer gives no length, and in
    // UTF-16 ordinary letters contain 0 bytes, so none can mark the end.
    try {
        const xqString text("\xFF\xFE"
                            "A");
        ADD_FAILURE();
    } catch (const xqExFull& error) {
        EXPECT_EQ(error.getFirstMessageId(), EngineError::internal);
    }
    EXPECT_EQ(xqString("\xE9t\xE9", nullptr), "\u00E9t\u00E9");
    EXPECT_EQ(xqString("\xC3\xA9", &GetUTF8Converter()), "\u00E9");
    EXPECT_EQ(xqString(U"a\u00E9\U0001F600"), "a\u00E9\U0001F600");
    EXPECT_EQ(xqString(InternAtom("name")).c_str(), InternAtom("name").c_str());
}

TEST(XqString, ReadsCodePointsBothWays)
{
    // The characters take 1, 2, 3 and 4 bytes, so the position goes through 0, 1, 3, 6 and 10, and
    // back again. U+FFFD is real text here and mustn't pass for a decoding failure.
    const xqString text("a\u00E9\uFFFD\U0001F600");
    const char32_t expected[] = {U'a', U'\u00E9', U'\uFFFD', U'\U0001F600'};
    std::size_t position = 0;
    for (const char32_t c : expected)
        EXPECT_EQ(text.nextCodePoint(position), c);
    EXPECT_EQ(position, text.length());
    EXPECT_EQ(text.nextCodePoint(position), U'\0');
    for (std::size_t i = 4; i-- > 0;)
        EXPECT_EQ(text.prevCodePoint(position), expected[i]);
    EXPECT_EQ(position, 0u);
    EXPECT_EQ(text.countCodePoints(), 4u);
    // Bytes 1 to 4 are the whole of U+00E9 and two of the three bytes of U+FFFD; the cut character
    // still counts.
    EXPECT_EQ(text.countCodePoints(1, 4), 2u);

    for (const char* malformed : {"\xC3", "\xFF", "\xF0\x9F\x98"}) {
        const xqString bytes(malformed);
        position = 0;
        EXPECT_EQ(bytes.nextCodePoint(position), U'\0');
        EXPECT_EQ(position, 1u);
    }
    xqString codePoints;
    // 0 adds nothing, 0x7FF and 0x800 lie on either side of the step from two bytes to three, and
    // 0x200041 keeps just its low 21 bits, 0x41, which is "A".
    for (const char32_t c : {0U, 0x41U, 0x7FFU, 0x800U, 0x1F600U, 0x200041U})
        codePoints.appendCodePoint(c);
    EXPECT_EQ(codePoints, "A\u07FF\u0800\U0001F600A");
}

TEST(XqString, ReplacesWhatIsFound)
{
    // The search goes on behind each match: "aaa" has "aa" at 0 and a single "a" left, which gives
    // "ba". An empty search text replaces nothing instead of matching everywhere.
    const struct {
        const char* text;
        const char* find;
        const char* replacement;
        const char* expected;
    } cases[] = {
        {"aaaa", "aa", "b", "bb"},
        {"aaa", "aa", "b", "ba"},
        {"a-b-", "-", "", "ab"},
        {"aa", "a", "", ""},
        {"a.b", ".", " dot ", "a dot b"},
        {"abc", "", "x", "abc"},
        {"abc", "x", "y", "abc"},
    };
    for (const auto& [text, find, replacement, expected] : cases)
        EXPECT_EQ(xqString(text).replaceAll(find, replacement), expected) << text;
    EXPECT_EQ(xqString("abc").replace("d", 99, 1), "abcd");
    EXPECT_EQ(xqString("abc").append(std::string_view()).replace({}, 0, 1), "bc");
    EXPECT_EQ(xqString("\u00E9t\u00E9").replaceCodePoints("a", 1, 1), "\u00E9a\u00E9");
    EXPECT_EQ(xqString("\u00E9t\u00E9").replaceCodePoints("a", 2, 9), "\u00E9ta");
}

TEST(XqString, Finds)
{
    const xqString text("xFoo\u00C9 foo");
    EXPECT_EQ(text.find("foo"), 7u);
    EXPECT_EQ(text.findNoCase("FOO"), 1u);
    EXPECT_EQ(text.findNoCase("FOO", 2), 7u);
    EXPECT_EQ(text.findNoCase("\u00E9"), std::nullopt);
    EXPECT_EQ(text.find("", 3), 3u);
    EXPECT_EQ(text.findNoCase("", text.length()), text.length());
    // The end itself is a valid start, one byte beyond isn't; toEnd would wrap if a length were
    // added to it.
    for (const std::size_t beyond : {text.length() + 1, xqString::toEnd}) {
        EXPECT_EQ(text.find("", beyond), std::nullopt);
        EXPECT_EQ(text.findNoCase("", beyond), std::nullopt);
        EXPECT_EQ(text.findChar('x', beyond), std::nullopt);
    }
    // 40 bytes are over the 32 up to which find() searches by itself, so these go to findLongText.
    const std::string longText(40, 'o');
    EXPECT_EQ(text.find(longText), std::nullopt);
    EXPECT_EQ(xqString("x" + longText + longText).find(longText, 2), 2u);
    EXPECT_EQ(xqString("x" + longText).find(longText, 99), std::nullopt);
    EXPECT_TRUE(text.containsCodePoint(U'\u00C9'));
    EXPECT_EQ(text.spanNotIn("\u00C9 "), 4u);
    EXPECT_EQ(text.spanIn("\u00C9 ", 4), 3u);
    EXPECT_EQ(text.spanIn("x", xqString::toEnd), 0u);
}

TEST(XqString, SplitsIntoTokensAndWords)
{
    // The comma in front and the comma with a space make no empty tokens, and U+3000 separates as
    // one character though it has three bytes.
    const xqString list(",a, b\u3000c");
    std::size_t position = 0;
    for (const char* token : {"a", "b", "c"})
        EXPECT_EQ(list.nextToken(", \u3000", position), token);
    EXPECT_EQ(list.nextToken(", \u3000", position), std::nullopt);

    // U+00A0 and U+2003 separate words, quotes may begin inside a word, a backslash before other
    // characters stays, and a quote left open runs to the end.
    const struct {
        const char* text;
        std::vector<std::string_view> words;
    } cases[] = {
        {"ab \"c d\" e", {"ab", "c d", "e"}},
        {"\u00A0 a\u2003b\t", {"a", "b"}},
        {R"("a \" b" "\n" c\d "")", {"a \" b", "\\n", "c\\d", ""}},
        {R"(x"y z"w)", {"xy zw"}},
        {R"("open \\" end)", {R"(open " end)"}}, // the second backslash keeps escaping
        {" ", {}},
    };
    for (const auto& [text, words] : cases) {
        for (xqString rest : {xqString(text), xqString::borrow(text)}) {
            for (const std::string_view word : words)
                EXPECT_EQ(rest.takeWord(), word) << text;
            EXPECT_EQ(rest.takeWord(), std::nullopt) << text;
            EXPECT_TRUE(rest.isEmpty());
        }
        EXPECT_TRUE(std::ranges::equal(SplitIntoWords(xqString(text)), words, {}, &xqString::view))
            << text;
    }
    const std::vector<xqString> outlivesItsText = SplitIntoWords(xqString("one"));
    EXPECT_EQ(outlivesItsText.at(0), "one");
}

TEST(XqString, ComparesBytes)
{
    EXPECT_EQ(xqString().compare(""), 0);
    EXPECT_EQ(xqString().compare("x"), -1);
    EXPECT_EQ(xqString("x").compare(""), 1);
    // Bytes compare as unsigned: 0x7F comes before 0xC3, which would be negative as a signed char.
    EXPECT_EQ(xqString("a\x7F").compare("a\u00E9"), -1);
    EXPECT_EQ(xqString("abc").compare("abd", 2), 0);
    EXPECT_EQ(xqString("ABC").compareNoCase("abd", 3), -1);
    EXPECT_EQ(xqString("ABC").compareNoCase("abd", 2), 0);
    EXPECT_EQ(xqString("ABC").compareNoCase("ab"), 1);
    EXPECT_LT(xqString("abc"), xqString("abd"));
}

TEST(XqString, KnowsClassesOfCharacters)
{
    EXPECT_EQ(xqString(" \t a b\u00A0\n ").trimBlank(), "a b\u00A0");
    EXPECT_TRUE(xqString("x12").isAllDigits(1));
    EXPECT_FALSE(xqString("12x").isAllDigits());
    EXPECT_FALSE(xqString("12").isAllDigits(2));
    EXPECT_TRUE(xqString("ab").isAllLetters());
    EXPECT_TRUE(xqString(" \n").isAllSpace());
    EXPECT_EQ(xqString("a\u00E9z").toUpperRange(), "A\u00E9Z");
    EXPECT_EQ(xqString("A\u00C9Z").toLowerRange(1), "A\u00C9z");
}

TEST(XqString, HoldsNumbers)
{
    // The lambda returns by value; a reference would point to the temporary string, which ends
    // with the call.
    const auto write = [](double value, int precision, bool trim) {
        return xqString().assignDouble(value, precision, trim);
    };
    EXPECT_EQ(write(1.5, 2, true), "1.5");
    EXPECT_EQ(write(2, 0, false), "2");
    EXPECT_EQ(write(100, 0, true), "100");
    EXPECT_EQ(write(2, 3, true), "2");
    EXPECT_EQ(write(0.1, 40, false), "0.100000000000000");
    EXPECT_EQ(write(std::numeric_limits<double>::infinity(), 2, false), "0");
    EXPECT_EQ(write(-1e308, 0, false).length(), 310u);

    std::int64_t number = -1;
    EXPECT_FALSE(xqString("12abc").toLong(number));
    EXPECT_EQ(number, 12);
    // The variable still holds 12, so the 0 shows that a failed read writes as well.
    EXPECT_FALSE(xqString().toLong(number));
    EXPECT_EQ(number, 0);
    EXPECT_TRUE(xqString(" 42").toLong(number));
    EXPECT_TRUE(xqString("0x1A").toLong(number, 16));
    EXPECT_EQ(number, 26);
    // 2 isn't among the bases, and the digits are read as decimal: 11, not 3.
    EXPECT_TRUE(xqString("11").toLong(number, 2));
    EXPECT_EQ(number, 11);
    double value = 0;
    EXPECT_TRUE(xqString("-1.5e2").toDouble(value));
    EXPECT_EQ(value, -150);
    EXPECT_FALSE(xqString("1,5").toDouble(value));
    EXPECT_EQ(value, 1);
    std::uint32_t count = 0;
    EXPECT_TRUE(xqString("4294967295").toUnsigned(count));
    EXPECT_EQ(xqString().assignUnsignedLong(count), "4294967295");
}

TEST(XqString, LeavesInOtherCharacterSets)
{
    const xqString text("a\u00E9");
    EXPECT_EQ(text.toEncodedArray(nullptr), "a\u00E9");
    EXPECT_EQ(text.toEncodedArrayByName("UTF-16LE"), "a\0\xE9\0"sv);
    EXPECT_EQ(text.toEncodedArrayByName("ISO-8859-1"), "a\xE9");
    EXPECT_EQ(text.toEncodedArrayByName("unknown"), "a\u00E9");
}

TEST(Atom, NamesAreKeptOnce)
{
    for (const char* known : {"", "*", "0", "1"})
        EXPECT_TRUE(FindAtom(known)) << known;
    EXPECT_NE(FindAtom(""), xqAtom());
    EXPECT_FALSE(FindAtom("not interned yet"));
    const xqAtom atom = InternAtom("not interned yet");
    EXPECT_EQ(FindAtom("not interned yet"), atom);
    EXPECT_EQ("not interned yet"_xa, atom);

    std::vector<xqAtom> atoms;
    for (int i = 0; i < 10000; ++i)
        atoms.push_back(InternAtom("atom " + std::to_string(i)));
    // Looked up only after all 10000 are in, so the atoms made first must still be found
    // unchanged.
    for (int i = 0; i < 10000; ++i)
        ASSERT_EQ(FindAtom("atom " + std::to_string(i)), atoms[static_cast<std::size_t>(i)]);
    EXPECT_STREQ(atoms[77].c_str(), "atom 77");
}

/*
 * Checks the conversions between values and text: Base64, XML escaping, engine numbers, and the
 * digits, numerals and literals of pictures. Many tests walk a table of inputs and expected
 * results, and the Base64 and numeral tests run both directions, so writer and reader must agree.
 * Positions in the picture tests are byte offsets into UTF-8, while the counts of digits and
 * numerals are in characters.
 */
#include "forms/engine/base/base64.h"
#include "forms/engine/base/digits.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/number_text.h"
#include "forms/engine/base/xml_text.h"

#include <cmath>
#include <gtest/gtest.h>
#include <limits>

namespace {

// Decodes as a reader of a stream would: characters that DecodeBase64Chunk leaves unconsumed stay
// in front of the next piece, since a group of four may be split between pieces.
std::string decodeInChunks(std::string_view text, std::size_t chunkSize)
{
    std::string bytes;
    std::string pending;
    while (!text.empty()) {
        pending += text.substr(0, chunkSize);
        // substr cuts an overlong count by itself, but remove_prefix must not go past the end, so
        // the last, shorter piece needs the minimum.
        text.remove_prefix(std::min(chunkSize, text.size()));
        const auto [unconsumed, isEnded] = DecodeBase64Chunk(pending, bytes);
        // Once the end of the data was seen, the rest of the text is not looked at.
        if (isEnded)
            return bytes;
        // The unconsumed characters are the last ones. Of "YWJjZA" two are left, so the first four
        // go and "ZA" waits.
        pending.erase(0, pending.size() - unconsumed);
    }
    // A rest can be a final group without padding, which only the decoder for whole texts
    // completes.
    return bytes + DecodeBase64(pending);
}

}

TEST(Base64, EncodesAndDecodes)
{
    // The lengths give each remainder modulo 3, and so two, one or no padding signs; the last pair
    // yields the two characters of the alphabet that are neither letters nor digits.
    for (const auto& [bytes, text] :
        std::initializer_list<std::pair<const char*, const char*>>{{"", ""}, {"a", "YQ=="},
            {"ab", "YWI="}, {"abc", "YWJj"}, {"abcd", "YWJjZA=="}, {"\xFB\xEF\xFF", "++//"}}) {
        EXPECT_EQ(EncodeBase64(bytes), text);
        EXPECT_EQ(DecodeBase64(text), bytes);
    }
    // White space is skipped even inside a group, and the first padding sign ends the text, so the
    // word behind it does no harm.
    EXPECT_EQ(DecodeBase64(" YW\r\nI\t= ignored"), "ab");
    EXPECT_EQ(DecodeBase64("YQ"), "a");
    // In order: bits left over that are not 0 (twice), a single character that cannot fill a byte,
    // a character outside the alphabet, and bytes that are not ASCII.
    for (const char* malformed : {"YR", "YWJ", "Y", "YW-j", "YWJj\xC3\xA4"})
        EXPECT_THROW(DecodeBase64(malformed), xqExFull) << malformed;
}

TEST(Base64, LinesHave76Characters)
{
    // A line of 76 characters holds 57 bytes (57 / 3 * 4), so 115 bytes make two full lines and
    // one byte more.
    const std::string bytes(115, 'x');
    for (const std::size_t count : {0, 1, 57, 58, 114, 115}) {
        const xqString text = EncodeBase64(std::string_view(bytes).substr(0, count), true);
        EXPECT_EQ(text.length(), GetBase64EncodedLength(count, true));
        // A line break is written only when more text follows: 57 bytes have none, 58 have one.
        EXPECT_EQ(text.containsChar('\n'), count > 57);
        EXPECT_NE(text.lastChar(), '\n');
    }
    // Pieces of 1, 2 and 5 bytes do not end on groups of three, so the encoder has to keep bytes,
    // and its place in the line, from call to call.
    for (const std::size_t size : {1, 2, 3, 5}) {
        Base64Encoder encoder;
        std::string text;
        for (std::size_t i = 0; i < bytes.size(); i += size)
            encoder.encode(std::string_view(bytes).substr(i, size), text);
        // 115 is 38 * 3 + 1: the last byte comes out only here, with its padding.
        encoder.finish(text);
        EXPECT_EQ(EncodeBase64(bytes, true), text) << size;
    }
}

TEST(Base64, ChunksMayEndAnywhere)
{
    const std::string bytes = "Chunks of a stream end inside of groups";
    std::string text(EncodeBase64(bytes));
    // Puts spaces and line breaks in turn at odd places, so that they fall inside groups as well.
    for (std::size_t i = 5; i < text.size(); i += 7)
        text.insert(i, i % 2 ? "\r\n" : " ");
    // The 39 bytes fill their groups exactly and need no padding. The ends therefore try a text
    // that just stops, one with an extra padding sign and one with trailing space.
    for (const std::string_view end : {"", "=", " "}) {
        for (std::size_t chunkSize = 1; chunkSize < 12; ++chunkSize)
            EXPECT_EQ(decodeInChunks(text + std::string(end), chunkSize), bytes) << chunkSize;
    }
    std::string output;
    // One whole group is decoded; the two characters behind it are left to the caller, although
    // they could stand for a byte at the end of a text.
    EXPECT_EQ(DecodeBase64Chunk("YWJjZA", output).unconsumed, 2u);
    EXPECT_EQ(output, "abc");
}

TEST(XMLText, EscapesWhatItsPlaceNeeds)
{
    // A parser turns a raw carriage return into a line feed, and tabs and line feeds in attributes
    // into spaces. So the first is a reference everywhere, the others only in attributes, where
    // just the enclosing kind of quote is escaped.
    const xqString text = "<a> & \"b\" 'c'\t\n\r";
    EXPECT_EQ(EscapeXMLText(text, XMLTextContext::content), "&lt;a&gt; &amp; \"b\" 'c'\t\n&#xD;");
    EXPECT_EQ(EscapeXMLText(text, XMLTextContext::quotedAttribute),
        "&lt;a> &amp; &quot;b&quot; 'c'&#x9;&#xA;&#xD;");
    EXPECT_EQ(EscapeXMLText(text, XMLTextContext::apostropheAttribute),
        "&lt;a> &amp; \"b\" &apos;c&apos;&#x9;&#xA;&#xD;");

    const xqString plain("nothing to escape \u00E9");
    // This compares addresses: text that needs no escaping comes back in the same buffer, without
    // a copy.
    EXPECT_EQ(EscapeXMLText(plain, XMLTextContext::content).c_str(), plain.c_str());
    // The control character, the malformed byte and U+FFFF are dropped, as XML 1.0 has no place
    // for them, not even as references.
    EXPECT_EQ(EscapeXMLText("a\x01\xFF\uFFFF\U0001F600", XMLTextContext::content), "a\U0001F600");
}

TEST(XMLText, CallersAddReferencesAndExceptions)
{
    constexpr auto content = XMLTextContext::content;
    // Characters from low upwards become references, here all but the z.
    EXPECT_EQ(EscapeXMLText("\u00E9\U0001F600z", content, {.low = 0x80}), "&#xe9;&#x1f600;z");
    // Characters up to and including high become references, so a does and b does not.
    EXPECT_EQ(EscapeXMLText("ab\r", content, {.high = 'a'}), "&#x61;b&#xD;");
    EXPECT_EQ(EscapeXMLText("a-b", content, {.references = "-"}), "a&#x2d;b");
    // A kept character stays raw even where the context would escape it.
    EXPECT_EQ(EscapeXMLText("<&>", content, {.kept = "&"}), "&lt;&&gt;");
    xqString text = "x";
    // The number is written unchecked, even 0, which EscapeXMLText would drop.
    AppendXMLCharRef(text, 0);
    EXPECT_EQ(text, "x&#x0;");
}

TEST(NumberText, HalvesGoAwayFromZero)
{
    // Rounding goes by the decimal digits a reader sees, so 1.005 gives 1.01. A result of zero
    // loses its minus sign, trimming takes zeros only from the fraction (100 stays 100), a
    // precision of -1 works like 0, and infinity and NaN give empty text.
    const struct {
        std::int32_t precision;
        bool trims;
        double value;
        const char* text;
    } cases[] = {
        {2, false, 0.125, "0.13"},
        {2, false, 1.005, "1.01"}, // a little less in binary digits
        {2, false, -1.005, "-1.01"},
        {2, false, 1.00499, "1.00"},
        {2, false, -99.995, "-100.00"},
        {2, false, 1234567890123.45, "1234567890123.45"},
        {0, false, -0.4, "0"},
        {2, false, 5e-324, "0.00"},
        {0, false, 1e22, "10000000000000000000000"},
        {2, false, 2.5, "2.50"},
        {2, true, 2.5, "2.5"},
        {2, true, 3, "3"},
        {0, true, 2.5, "3"},
        {0, true, 100, "100"},
        {0, false, 0.5, "1"},
        {-1, true, 2.4, "2"},
        {20, true, 0.1, "0.1"},
        {2, false, -1.25, "-1.25"},
        {2, false, std::numeric_limits<double>::infinity(), ""},
        {2, false, std::nan(""), ""},
    };
    for (const auto& [precision, trims, value, text] : cases)
        EXPECT_EQ(FormatEngineNumber(precision, trims, value), text) << value;
}

TEST(NumberText, WholeTextIsTheNumber)
{
    // White space on both sides is allowed, and empty text is 0 even when the whole text must be a
    // number.
    for (const auto& [text, value] : std::initializer_list<std::pair<const char*, double>>{
             {"0.5", 0.5}, {" -1e3", -1000}, {"12 \n", 12}, {"", 0}})
        EXPECT_EQ(ParseEngineNumber(text, true), value) << text;
    // Without the flag malformed text reads as 0, like a real zero; with it the result is NaN,
    // which a caller can tell apart.
    for (const char* malformed : {"1,5", "12abc", "1.2.3", "-"}) {
        EXPECT_EQ(ParseEngineNumber(malformed), 0) << malformed;
        EXPECT_TRUE(std::isnan(ParseEngineNumber(malformed, true))) << malformed;
    }
}

TEST(PictureDigits, RunsOfAnyScript)
{
    // A set is given by its zero digit or by the full-width flag; the default is ASCII.
    constexpr DigitSet ascii;
    constexpr DigitSet fullWidth{.isFullWidth = true};
    constexpr DigitSet arabic{U'\u0660'};
    // The second argument is a limit that keeps the last digits: 123 becomes 23, while 5 gets no
    // padding. FormatDigitsPadded fills up with zeros instead.
    EXPECT_EQ(FormatDigits(123, 2, ascii), "23");
    EXPECT_EQ(FormatDigits(5, 2, ascii), "5");
    EXPECT_EQ(FormatDigits(0, 2, ascii), "0");
    EXPECT_EQ(FormatDigitsPadded(42, 4, ascii), "0042");
    EXPECT_EQ(FormatDigits(42, 9, fullWidth), "\uFF14\uFF12");
    EXPECT_EQ(FormatDigits(42, 9, arabic), "\u0664\u0662");

    // The x takes one byte and each Arabic digit two, so the digits start at 1 and 3 and the slash
    // is at 5.
    const xqString text("x\u0664\u0662/");
    EXPECT_EQ(CountDigitRun(text, 1, 9, arabic), 2u);
    EXPECT_EQ(CountDigitRun(text, 1, 1, arabic), 1u);
    // A run has to begin at the given position; digits further on are not searched for.
    EXPECT_EQ(CountDigitRun(text, 0, 9, arabic), 0u);
    EXPECT_EQ(ParseDigitRun(text, 1, 5, arabic), 42);
    EXPECT_EQ(AdvanceCodePoints(text, 1, 2), 5u);
    // Too large a step stops at the end of the text.
    EXPECT_EQ(AdvanceCodePoints(text, 1, 99), text.length());
}

TEST(PictureDigits, IdeographicNumerals)
{
    // Latin letters make the forms readable: digits, then ten, hundred and thousand.
    constexpr IdeographicNumeralTable table{
        '0', '1', '2', '3', '4', '5', '6', '7', '8', '9', 'X', 'C', 'M'};
    // The full form writes one 0 for a gap of any width (2005 is 2M05) and drops the 1 only before
    // a leading ten (15 is X5). The brief form drops the zeros and a leading 1 before any sign, so
    // 1015 is 1M0X5 in full and MX5 in brief.
    const struct {
        std::int64_t value;
        const char* digits;
        const char* full;
        const char* brief;
    } cases[] = {
        {0, "0", "0", "0"},
        {15, "15", "X5", "X5"},
        {20, "20", "2X", "2X"},
        {105, "105", "1C05", "C5"},
        {1015, "1015", "1M0X5", "MX5"},
        {1100, "1100", "1M1C", "MC"},
        {2005, "2005", "2M05", "2M5"},
        {2345, "2345", "2M3C4X5", "2M3C4X5"},
    };
    for (const auto& [value, digits, full, brief] : cases) {
        EXPECT_EQ(FormatIdeographicNumber(value, &table, IdeographicForm::digits), digits);
        EXPECT_EQ(FormatIdeographicNumber(value, &table, IdeographicForm::full), full);
        EXPECT_EQ(FormatIdeographicNumber(value, &table, IdeographicForm::brief), brief);
        // The last argument tells whether ten, hundred and thousand signs are read: digits are
        // read by place, 2M05 as 2 * 1000 + 5.
        EXPECT_EQ(ParseIdeographicNumber(digits, 0, 9, table, false), value);
        EXPECT_EQ(ParseIdeographicNumber(full, 0, 9, table, true), value);
        EXPECT_EQ(ParseIdeographicNumber(brief, 0, 9, table, true), value);
    }
    EXPECT_TRUE(FormatIdeographicNumber(1, nullptr, IdeographicForm::full).isEmpty());

    // The count is that of the characters forming a number at the start. With signs, values must
    // fall, so XC stops after X, and a digit directly behind a digit other than 0 ends the number.
    // The limit of 2 holds for plain digits, as in 123, but not for 2M3C5. U+5143 is not in the
    // table, yet counts when signs are read.
    for (const auto& [text, hasSigns, count] :
        std::initializer_list<std::tuple<const char*, bool, std::size_t>>{{"2M3C5 ", true, 5},
            {"2XX", true, 2}, {"XC", true, 1}, {"25", true, 1}, {"125", true, 1}, {"05", true, 2},
            {"\u5143", true, 1}, {"2\u5143", false, 1}, {"123", false, 2}, {"1X", false, 1},
            {"a", true, 0}})
        EXPECT_EQ(MatchIdeographicNumber(text, 0, 2, table, hasSigns), count) << text;
}

TEST(PictureDigits, FullWidthTextMatches)
{
    // Printable ASCII moves up by 0xFEE0, so A (0x41) becomes U+FF21; the space has its own form,
    // U+3000, and control characters stay.
    EXPECT_EQ(ToFullWidthText("A ~\x7F", true), "\uFF21\u3000\uFF5E\x7F");
    const xqString text("\uFF21\u3000b");
    // With the flag, each character may have either width: two here are wide and the b is narrow.
    // The result is the position behind the match.
    EXPECT_EQ(MatchPictureLiteral(text, 0, "A b", true), text.length());
    EXPECT_EQ(MatchPictureLiteral(text, 0, "A b", false), std::nullopt);
    // Text that ends before the literal does is no match, not a partial one.
    EXPECT_EQ(MatchPictureLiteral("ab", 0, "abc", true), std::nullopt);
    EXPECT_TRUE(ContainsPictureChar("yMD", U'\uFF2D'));
    std::size_t position = 0;
    EXPECT_TRUE(PictureCharAtEquals(text, position, 'A', true));
    // A match moves the position behind the character, here by its three UTF-8 bytes.
    EXPECT_EQ(position, 3u);

    // Of Jan and January, which both fit, the longer wins. The flag ignores case, and the empty
    // candidate never matches, or May would give index 3.
    const xqString months[] = {"Jan", "January", "JANUARY", ""};
    EXPECT_EQ(MatchLongestCandidate("5 January 5", 2, months, false), 1u);
    EXPECT_EQ(MatchLongestCandidate("jan", 0, months, true), 0u);
    EXPECT_EQ(MatchLongestCandidate("May", 0, months, true), std::nullopt);
}

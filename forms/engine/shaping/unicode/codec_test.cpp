/*
 * Runs tables of cases through Encode and Decode and compares both the result and the output. A
 * failing case therefore also fixes what was converted before the error. The flags are sums of
 * CodecFlag values, and two further checks cover characters beyond Unicode and output that runs
 * out of room.
 */
#include "forms/engine/shaping/unicode/codec.h"

#include <gtest/gtest.h>

using namespace shaping;
using namespace std::literals;
using enum CodecResult;

namespace {

TEST(Codec, Encodes)
{
    // The flags 0x4C join withEscapes, expandReturns and escapeAsPrefixedHex: the euro sign, which
    // 866 lacks, becomes <0x20AC>, and \r grows to \r\n.
    for (const auto& [flags, codePage, text, result, bytes] : std::initializer_list<
             std::tuple<unsigned, int, std::u16string_view, CodecResult, std::string_view>>{
             {0, 1252, u"A€", done, "A\x80"}, {0, 88591, u"A€", invalid, "A"},
             {0x84, 20127, u"€", unmappable, ""},
             {0x24, 88591, u"€\U00010000", done, "<20AC><10000>"},
             {0x4C, 866, u"€Ж\r", done, "<0x20AC>\x86\r\n"},
             {0, 65001, u"\U0001F600", done, "\xF0\x9F\x98\x80"}, {0, 1201, u"€", done, "\x20\xAC"},
             {0, 10005, u"\u05E9\u05C1\u05E9", done, "\xD6\xF9"}, {0, 10100, u"a", noCodec, ""},
             {0, 10021, u"\u0E19\u0E35\u0E48\u2026", done, "\xB9\xD5\xE8\x82"}}) {
        const auto converted = Encode(flags, codePage, text);
        EXPECT_EQ(converted.result, result) << codePage;
        EXPECT_EQ(converted.output, bytes) << codePage;
    }
    // The value is 0x20002F, whose low 21 bits are a plain slash. An encoder that merely masked it
    // would write "/" instead of the replacement character U+FFFD.
    const std::u32string beyondUnicode{0x200000 + '/'};
    EXPECT_EQ(Encode<char32_t>(0, 65001, beyondUnicode).output, "\xEF\xBF\xBD");
    EXPECT_EQ(Encode<char32_t>(0, 1201, beyondUnicode).output, "\xFF\xFD");
}

TEST(Codec, Decodes)
{
    for (const auto& [flags, codePage, bytes, result, text] : std::initializer_list<
             std::tuple<unsigned, int, std::string_view, CodecResult, std::u16string_view>>{
             {0, 1252, "A\r\n\1\x1E", done, u"A\r?\u2011"},
             {0x200, 1252, "\r\n\xAD", done, u"\r\n\u2011"},
             {0x100, 1252, "\1\3\n\x1B", done, u"\1??\x1B"},
             {0x24, 1252, "<20AC><20A>", done, u"€<20A>"},
             {0, 65001, "\xF0\x9F\x98\x80\xE2\x82", invalid, u"\U0001F600"},
             {0, 1200, "a\0\0\xDC"sv, invalid, u"a"},
             {0x1000, 10000, "a!\xBD", done, u"a\uF021\u2126"},
             {0, 65001, "\xF4\x90\x80\x80", done, u"\uFFFD"},
             {0, 10101, "\x97\xA0", done, u"_\u00A0"}, {4, 10101, "a", noEscapes, u""},
             {0x2000, 10100, "\x42\x47", done, u"\u0622"},
             {0, 10100, "\x47\x42\x47", done, u"\u0622\u0627"}}) {
        const auto converted = Decode<char16_t>(flags, codePage, bytes);
        EXPECT_EQ(converted.result, result) << codePage;
        EXPECT_TRUE(converted.output == text) << codePage << ' ' << flags;
    }
    // The emoji needs two UTF-16 units and just one is left after the "a", so it stays out whole
    // and its four bytes aren't counted as consumed.
    const auto cut = Decode<char16_t>(keepCharactersWhole, 65001, "a\xF0\x9F\x98\x80", 2);
    EXPECT_EQ(std::tuple(cut.result, cut.output.size(), cut.consumed),
        std::tuple(outputTooSmall, 1u, 1u));
}

}

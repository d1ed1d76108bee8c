/*
 * Checks the conversions in both directions, with malformed input and with a 0 inside the text,
 * then the cached UTF-8 form of xqUCS4 and the making of UUIDs. Texts with a 0 are string views or
 * strings with a stated length, as a plain literal would end there.
 */
#include "forms/engine/base/unicode.h"
#include "forms/engine/base/uuid.h"

#include <gtest/gtest.h>
#include <set>

using namespace std::literals;

TEST(Unicode, DecodesUTF8)
{
    // The "!" must not count in the length, and five bytes may give a value beyond Unicode.
    const struct {
        std::string_view bytes;
        char32_t codePoint;
        std::size_t length;
    } characters[] = {
        {"\xC3\xA9!", 0xE9, 2},
        {"\xF0\x9F\x98\x80", 0x1F600, 4},
        {"\xF8\x88\x80\x80\x80", 0x200000, 5},
    };
    for (const auto& [bytes, codePoint, length] : characters) {
        const auto character = DecodeUTF8Char(bytes);
        ASSERT_TRUE(character);
        EXPECT_EQ(character->codePoint, codePoint);
        EXPECT_EQ(character->length, length);
    }
    // In order: empty, overlong, cut off, a wrong following byte, a following byte alone, and a
    // lead with eight one bits.
    for (const std::string_view malformed :
        {""sv, "\xC0\x80"sv, "\xE2\x82"sv, "\xC3("sv, "\x80"sv, "\xFF"sv})
        EXPECT_FALSE(DecodeUTF8Char(malformed));
    // The mark is left out, C3 alone is replaced while its neighbour stays, and the 0 ends the
    // text.
    EXPECT_EQ(UTF8ToUCS4("\uFEFFa\xC3(\0b"sv), U"a\uFFFD(");
    // One character for each length from one to four bytes, two of them right at a boundary.
    EXPECT_EQ(UCS4ToUTF8(U"a\u07FF\u0800\U0001F600\0b"sv), "a\u07FF\u0800\U0001F600");
}

TEST(Unicode, UTF16InBothOrders)
{
    for (const UTF16Order order : {UTF16Order::bigEndian, UTF16Order::littleEndian}) {
        std::string bytes;
        AppendUTF16Mark(bytes, order);
        EXPECT_EQ(DetectUTF16Order(bytes), order);
        bytes += UCS4ToUTF16(U"a\u20AC\U0001F600", order);
        // Two bytes each for the mark, the a and the euro sign, four for the pair.
        EXPECT_EQ(bytes.size(), 10u);
        EXPECT_EQ(UTF16ToUCS4(bytes, order), U"a\u20AC\U0001F600");
        EXPECT_EQ(CountUTF16Chars(bytes, UTF16Order::unknown), 3u);
        EXPECT_EQ(UTF16ByteLength(bytes + "\0\0xx"s), 10u);
        // Half a pair, and half a unit at the end.
        EXPECT_EQ(UTF16ToUCS4(bytes.substr(0, 8) + bytes.substr(2, 3), order), U"a\u20AC\uFFFDa");
    }
    EXPECT_EQ(UCS4ToUTF16(U"\U0001F600", UTF16Order::littleEndian), "\x3D\xD8\x00\xDE"sv);
    std::string text;
    EXPECT_FALSE(AppendUTF16Char(text, 0x110000, UTF16Order::bigEndian));
}

TEST(Unicode, CodePointsKeepTheirUTF8Form)
{
    xqUCS4 text(xqString("h\u00E9llo"));
    EXPECT_EQ(text.length(), 5u);
    EXPECT_EQ(text.getNarrow(), "h\u00E9llo");
    // Equal addresses show that the second call did not make the text again.
    EXPECT_EQ(text.getNarrow().c_str(), text.getNarrow().c_str());
    EXPECT_EQ(text.substringToString(1, 2), "\u00E9l");
    EXPECT_EQ(text.substringToString(9, 2), "");
    text.append(U"!");
    EXPECT_EQ(text.getNarrow(), "h\u00E9llo!");
    // The first call stops at the end of the text. The second starts there, at 1, and changes
    // nothing.
    text.erase(1, 10);
    text.erase(1, 10);
    EXPECT_EQ(text.getNarrow(), "h");
    text.appendString("\xFFz");
    EXPECT_EQ(text.getNarrow(), "h\uFFFDz");
}

TEST(UUID, AreNeverMadeTwice)
{
    // Pairs each way of making a UUID with the version digit it must show.
    for (const auto& [make, version] :
        {std::pair(&xqUUID::fromTime, '1'), std::pair(&xqUUID::random, '4')}) {
        std::set<std::string> made;
        for (int i = 0; i < 5000; ++i)
            made.emplace(make().toString());
        EXPECT_EQ(made.size(), 5000u);
        const std::string& text = *made.begin();
        EXPECT_EQ(text.size(), 36u);
        // The third group starts with the version. The fourth starts with the variant, whose top
        // bits 10 allow only 8, 9, a and b.
        EXPECT_EQ(text[14], version);
        EXPECT_NE("89ab"sv.find(text[19]), std::string_view::npos);
    }
    EXPECT_EQ((xqUUID{{0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 0xA, 0xB, 0xC, 0xD, 0xE, 0xFF}}).toString(),
        "00010203-0405-0607-0809-0a0b0c0d0eff");
}

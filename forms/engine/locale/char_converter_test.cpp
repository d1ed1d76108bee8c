/*
 * Tests character sets from the spelling of a name to the converted bytes, then the cache of open
 * converters and the classes of characters. Most tests are tables of rows, and a failing row is
 * reported by its name, its pair of sets or its code point.
 */
#include "forms/engine/base/char_sets.h"
#include "forms/engine/base/converter_cache.h"
#include "forms/engine/locale/char_classes.h"

#include <gtest/gtest.h>

using namespace std::literals;

namespace {

// Gives "unknown" for a name that isn't known, to tell it from the empty string of a failed
// conversion.
std::string convert(std::string_view from, std::string_view to, std::string_view bytes)
{
    const auto source = xqCharConverter::createConverter(from);
    const auto target = xqCharConverter::createConverter(to);
    return source && target ? target->convert(*source, bytes) : "unknown";
}

}

TEST(CharConverter, KnowsCharacterSetsByAnySpelling)
{
    // The numbers show the steps a name goes through: "67" is an old number for 1257, which with
    // 4096 added is 5353, and "37" stands for 1373.
    for (auto [name, codePage, encoding, charset] :
        std::initializer_list<std::tuple<const char*, CodePage, const char*, const char*>>{
            {"utf-8", 65001, "UTF-8", "UTF-8"},
            {"UTF 16_LE", 65004, "UTF-16LE", "UTF-16LE"},
            {"windows-1252", 5348, "IBM-5348", "windows-1252"},
            {"cp1255", 9447, "IBM-9447", "windows-1255"},
            {"csISOLatin1", 819, "IBM-819", "latin1"},
            {"ISO-8859-15", 885915, "ISO-8859-15", "ISO-8859-15"},
            {"Shift_JIS", 943, "IBM-943", "Shift_JIS"},
            {"949", 1363, "IBM-1363", "KSC_5601"},
            {"37", 1373, "IBM-1373", "Big5"},
            {"67", 5353, "IBM-5353", "windows-1257"},
        }) {
        const auto converter = xqCharConverter::createConverter(name);
        ASSERT_TRUE(converter) << name;
        EXPECT_EQ(converter->getCodePage(), codePage) << name;
        EXPECT_EQ(converter->getEncodingName(), encoding) << name;
        EXPECT_EQ(converter->getCharsetName(), charset) << name;
    }
    // 62 is a gap among the old numbers, the row of nines doesn't fit into a code page, and the
    // last two names are too long to be normalized.
    for (const char* name : {"", "EUC-KR", "62", "-8", "99999999999999",
             "a name of more than 29 bytes: utf8", "UTF-8-------------------------"})
        EXPECT_FALSE(xqCharConverter::createConverter(name)) << name;

    const auto japanese = xqCharConverter::createConverter("sjis");
    japanese->setNameStyle(true);
    EXPECT_EQ(japanese->getCharsetName(), "Shift-JIS");
}

TEST(CharConverter, EveryCharacterSetCanBeOpened)
{
    // The highest number in the table is 885915. Numbers that are mapped to another row, such as
    // 1252, have a name as well and are tried again under it.
    for (CodePage codePage = 1; codePage < 900000; ++codePage) {
        const std::string name(xqCharConverter::codePageName(codePage));
        if (name.empty())
            continue;
        EXPECT_EQ(convert(name, "utf8", convert("utf8", name, "A?")), "A?") << name;
    }
}

TEST(CharConverter, Converts)
{
    // Texts with zero bytes need the sv suffix, or they would end at the first zero. The euro sign
    // isn't in Latin-1 and becomes "?", but windows-1252 has it at 0x80. "utf16" follows a mark
    // and is little-endian without one. The last row shows that bytes are copied unchecked within
    // one set.
    for (auto [from, to, bytes, expected] : std::initializer_list<
             std::tuple<const char*, const char*, std::string_view, std::string_view>>{
             {"utf8", "latin1", "\u00E9\u20AC", "\xE9?"},
             {"utf8", "windows-1252", "\u00E9\u20AC", "\xE9\x80"},
             {"sjis", "utf8", "\x93\xFA\\", "\u65E5\\"},
             {"utf8", "utf16le", "a\U0001F600", "a\0\x3D\xD8\x00\xDE"sv},
             {"utf16be", "utf8", "\xFE\xFF\0a"sv, "a"},
             {"utf16", "utf8", "\xFE\xFF\0a"sv, "a"},
             {"utf16", "utf8", "a\0"sv, "a"},
             {"utf16le", "latin1", "\xFF\xFE\xE9\0"sv, "\xE9"},
             {"latin1", "utf16be", "\xE9", "\0\xE9"sv},
             {"utf8", "font-specific", "\u00E9\u20AC", "\xE9?"},
             {"font-specific", "utf8", "\xE9", "\u00E9"},
             {"utf32be", "font-specific", "\0\0\0a"sv, "a"},
             {"utf8", "utf32", "a", "a\0\0\0"sv},
             {"utf32", "utf8", "a\0\0\0"sv, "a"},
             {"utf32", "utf32le", "a\0\0\0"sv, "a\0\0\0"sv},
             {"utf32", "utf8", "\0\0\xFE\xFF\0\0\0a"sv, "a"},
             {"utf8", "utf8", "a\xFF", "a\xFF"},
         })
        EXPECT_EQ(convert(from, to, bytes), expected) << from << " " << to;

    const std::string longText(10000, 'a');
    EXPECT_EQ(convert("utf8", "gb18030", longText), longText);
    const auto latin = xqCharConverter::createConverter("latin1");
    EXPECT_EQ(latin->toUCS4("\xE9!"), U"\u00E9!");
    EXPECT_EQ(latin->fromUCS4(U"\u00E9\u20AC"), "\xE9?");
    EXPECT_EQ(DetectEncodingFromBOM("\xFF\xFE"
                                    "A\0"sv),
        "UTF-16LE");
}

TEST(CharConverter, KeepsTheLastEightOpen)
{
    xqVklCache cache;
    std::vector<UConverter*> converters;
    // One name under eight numbers fills the cache, as it tells converters apart by number.
    for (CodePage codePage = 0; codePage < 8; ++codePage)
        converters.push_back(cache.getConverter("latin1", codePage));
    // This use makes 0 the latest, so that 1 is the oldest when 8 needs a place.
    EXPECT_EQ(cache.getConverter("latin1", 0), converters[0]);
    EXPECT_EQ(cache.getConverter("no such name", 99), nullptr);
    cache.getConverter("latin1", 8); // takes the place of 1
    // A name that can't be opened shows whether the number is still there: only a converter kept
    // open can be returned.
    EXPECT_EQ(cache.getConverter("no such name", 0), converters[0]);
    EXPECT_EQ(cache.getConverter("no such name", 1), nullptr);
}

TEST(CharClasses, KnowLettersDigitsAndSpaces)
{
    // One letter for each class that has the character, in this fixed order.
    const auto classes = [](char32_t c) {
        std::string names;
        for (auto [name, isIn] :
            {std::pair{'s', IsSpaceChar(c)}, {'d', IsDigitChar(c)}, {'l', IsLetter(c)},
                {'m', IsLetterOrMark(c)}, {'a', IsAlphanumeric(c)}, {'w', IsWesternBlockChar(c)}})
            if (isIn)
                names += name;
        return names;
    };
    // U+00D7 is a sign among the Latin-1 letters, and U+0300 a mark but no letter. U+10041 ends in
    // the same 16 bits as "A" and would pass for it if it were cut to char16_t.
    for (auto [c, expected] : std::initializer_list<std::pair<char32_t, const char*>>{
             {'\t', "w"},
             {' ', "sw"},
             {U'\u3000', "s"},
             {'7', "daw"},
             {U'\u0661', "da"},
             {'z', "lmaw"},
             {U'\u00D7', "w"},
             {U'\u00D8', "lmaw"},
             {U'\u0300', "ma"},
             {U'\u4E00', "lma"},
             {U'\u9FA6', ""},
             {U'\U00010041', ""},
         })
        EXPECT_EQ(classes(c), expected) << std::hex << static_cast<unsigned>(c);
}

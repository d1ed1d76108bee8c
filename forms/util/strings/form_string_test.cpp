#include "forms/util/strings/form_string.h"

#include "forms/host/values/text.h"
#include "pellumo/api/cos.h"
#include "pellumo/testing/host_test.h"

#include <gmock/gmock.h>
#include <string>
#include <vector>

namespace {

using namespace std::literals;
using FormStringTest = pellumo::HostTest;

FormString plain(const char* text)
{
    return FormString::plain(text);
}

FormString unicode(const std::u16string& text)
{
    std::string bytes = "\xFE\xFF";
    for (const char16_t unit : text)
        bytes.append({static_cast<char>(unit >> 8), static_cast<char>(unit)});
    return FormString(bytes, FormString::utf16);
}

std::vector<std::string> split(const char* text, const char* separators, int maxPieces = 0)
{
    std::vector<std::string> pieces;
    for (const FormString& piece : plain(text).split(plain(separators), maxPieces))
        pieces.emplace_back(piece.bytes());
    return pieces;
}

}

TEST_F(FormStringTest, BytesTellTheirKind)
{
    const FormString marked("\xFE\xFF\0A\0"s.c_str(), FormString::detect);
    EXPECT_EQ(marked.kind(), FormString::utf16);
    EXPECT_EQ(marked.length(), 4);
    EXPECT_EQ(marked.charAt(0), U'A');
    EXPECT_EQ(FormString("abc", FormString::utf16).kind(), FormString::pdfDocEncoding);
    EXPECT_EQ(FormString(nullptr, FormString::utf16).bytes(), "\xFE\xFF");
    EXPECT_EQ(FormString("\xFE\xFF\0A\0"sv, FormString::detect).bytes(), "\xFE\xFF\0A"sv)
        << "half a unit is no text";

    EXPECT_FALSE(FormString());
    EXPECT_TRUE(plain(""));
    EXPECT_NE(FormString(), plain(""));
    EXPECT_TRUE(FormString().isEmpty());
}

TEST_F(FormStringTest, ALanguageEscapeBecomesLanguageAndCountry)
{
    const FormString s("\xFE\xFF\0\x1B"
                       "enUS\0\x1B\0H\0i"sv,
        FormString::detect);
    EXPECT_EQ(s, plain("Hi"));
    EXPECT_EQ(s.language(), 'e' << 8 | 'n');
    EXPECT_EQ(s.country(), 'U' << 8 | 'S');
    EXPECT_EQ(FormString("\xFE\xFF\0\x1B"sv, FormString::detect).bytes().size(), 4u);
    EXPECT_EQ(s.as(FormString::pdfDocEncoding).language(), s.language());
}

TEST_F(FormStringTest, CopiesAreValues)
{
    FormString a = plain("abc"), b = a;
    EXPECT_EQ(a.bytes().data(), b.bytes().data()) << "shared until one changes";
    const std::uint32_t hash = a.hash();
    b.appendCString("d");
    EXPECT_EQ(a, plain("abc"));
    EXPECT_EQ(b, plain("abcd"));
    EXPECT_EQ(a.hash(), hash);
    EXPECT_NE(b.hash(), hash);
    b = std::move(a);
    EXPECT_EQ(b, plain("abc"));

    FormString secret = b;
    secret.wipe();
    EXPECT_FALSE(secret);
    EXPECT_EQ(b, plain("abc")) << "another owner keeps the text";
}

TEST_F(FormStringTest, CharactersAreCodePoints)
{
    const FormString s = unicode(u"a\U0001F600b");
    EXPECT_EQ(s.charCount(), 3);
    EXPECT_EQ(s.charAt(1), U'\U0001F600');
    EXPECT_EQ(s.charAt(3), 0u);
    EXPECT_EQ(s.offsetOf(2), 8);
    EXPECT_EQ(s.findLastChar(U'a'), 0);
    EXPECT_EQ(plain("\xA0").charAt(0), U'\u20AC') << "PDFDocEncoding";

    std::u32string backwards;
    char32_t c;
    for (int cursor = s.lastCharOffset(); s.previousChar(c, cursor);)
        backwards += c;
    EXPECT_EQ(backwards, U"b\U0001F600a");
}

TEST_F(FormStringTest, TextIsFoundAndReplaced)
{
    EXPECT_EQ(plain("aab").find(unicode(u"ab")), 1);
    EXPECT_EQ(plain("xa").find(plain("ab")), -1);
    EXPECT_EQ(unicode(u"\u0141\u4100").find(unicode(u"\u4141")), -1) << "not between two units";

    FormString s = plain("aaaa");
    EXPECT_TRUE(s.replace(plain("aa"), plain("b")));
    EXPECT_EQ(s, plain("bb"));
    EXPECT_TRUE(s.replaceRange(plain("xyz"), 1, 99));
    EXPECT_EQ(s, plain("bxyz"));

    EXPECT_EQ(unicode(u"a\U0001F600bc").substring(1, 2), unicode(u"\U0001F600b"));
    EXPECT_EQ(s.substring(9, 1), plain(""));

    s = unicode(u"abc");
    s.truncateUnits(1);
    EXPECT_EQ(s.length(), 4);
    s = unicode(u"\u3000a b\u3000");
    s.trim();
    EXPECT_EQ(s, plain("a b"));
    s.dropChars(2);
    EXPECT_EQ(s, plain("b"));
}

TEST_F(FormStringTest, SplittingKeepsEveryCharacterBetweenSeparators)
{
    using ::testing::ElementsAre;
    EXPECT_THAT(split("a,b,,c", ","), ElementsAre("a", "b", "", "c"));
    EXPECT_THAT(split("a,b,,c", ",", 2), ElementsAre("a", "b,,c"));
    EXPECT_THAT(split("a", ",", 3), ElementsAre("a", "", ""));
    EXPECT_THAT(split("a\r\nb\rc\n\nd", "\r\n"), ElementsAre("a", "b", "c", "", "d"));
}

TEST_F(FormStringTest, JoiningStringsOfDifferentKindsKeepsEveryCharacter)
{
    FormString s = plain("a");
    s.append(unicode(u"\u4E2D"));
    EXPECT_EQ(s, unicode(u"a\u4E2D"));
    s.appendCString("b").append(FormString());
    EXPECT_EQ(s, unicode(u"a\u4E2Db"));
    FormString none;
    none.appendCString("x");
    EXPECT_EQ(none, plain("x"));
    s.prepend("<");
    EXPECT_EQ(s.charAt(0), U'<');
}

TEST_F(FormStringTest, ComparingMindsKindsOnlyWhereAsked)
{
    EXPECT_EQ(plain("b").compareChars(unicode(u"b")), 0);
    EXPECT_LT(plain("b").compare(unicode(u"a")), 0);
    EXPECT_EQ(plain("ABC").compareNoCase(unicode(u"abc")), 0);
    EXPECT_EQ(plain("b").compare(FormString()), 0);
}

TEST_F(FormStringTest, ConversionLosesOnlyWhatTheTargetLacks)
{
    const auto convert
        = [](const std::u16string& text, FormString::Kind kind) { return unicode(text).as(kind); };
    EXPECT_EQ(convert(u"abc", FormString::pdfText).kind(), FormString::pdfDocEncoding);
    EXPECT_EQ(convert(u"\u20AC", FormString::pdfText).bytes(), "\xA0");
    EXPECT_EQ(convert(u"a\u4E2D", FormString::pdfText).kind(), FormString::utf16);
    EXPECT_EQ(convert(u"\u00FE\u00FFab", FormString::pdfText).kind(), FormString::utf16);
    EXPECT_EQ(convert(u"A\u4E2DB", FormString::pdfDocEncoding).bytes(),
        "A\x80"
        "B");
    EXPECT_EQ(convert(u"A\U0001F600B", FormString::roman).bytes(),
        "A\xA5"
        "B")
        << "one bullet";
    EXPECT_EQ(convert(u"", FormString::pdfText).bytes(), "");
    EXPECT_EQ(plain("").as(FormString::utf16).bytes(), "\xFE\xFF");

    FormString mixed = unicode(u"A\u4E2D");
    EXPECT_FALSE(mixed.convertTo(FormString::pdfDocEncoding)) << "it says so";
    EXPECT_TRUE(mixed.convertTo(FormString::roman));

    const std::u16string japanese = u"\u65E5\u672C\u8A9E abc";
    const FormString bytes = convert(japanese, FormString::japanese);
    EXPECT_EQ(bytes.kind(), FormString::japanese);
    EXPECT_EQ(bytes, unicode(japanese));
    EXPECT_EQ(HostEncodingToKind(KindToHostEncoding(FormString::simplifiedChinese)),
        FormString::simplifiedChinese);
}

TEST_F(FormStringTest, HostTextsHoldTheSameCharacters)
{
    for (const FormString& s : {plain("caf\xE9"), unicode(u"\u4E2D\U0001F600"), plain(""),
             unicode(u"\u0416").as(FormString::cyrillic)})
        EXPECT_EQ(FormString::fromText(s.toText().handle()), s) << s.bytes();
    EXPECT_EQ(FormString::fromText(nullptr), plain(""));
}

TEST_F(FormStringTest, PdfObjectsHaveAText)
{
    const CosDoc document = Cos.newDocument();
    const auto textOf
        = [](CosObj object) { return std::string(FormString::fromCosObj(object).bytes()); };
    EXPECT_EQ(textOf(Cos.getNullObject()), "");
    EXPECT_EQ(textOf(Cos.newInteger(document, false, -3)), "-3");
    EXPECT_EQ(textOf(Cos.newFixed(document, false, 0x18000)), "1.5");
    EXPECT_EQ(textOf(Cos.newNumberFromDouble(document, false, 123456.78)), "123456.78");
    EXPECT_EQ(textOf(Cos.newBoolean(document, false, true)), "true");
    EXPECT_EQ(textOf(Cos.newNameFromString(document, false, "Off")), "Off");
    EXPECT_EQ(textOf(Cos.newString(document, false, "\xFE\xFF\0a", 4)), "\xFE\xFF\0a"s);
    for (const auto& [bytes, expected] :
        std::initializer_list<std::pair<std::string, const char16_t*>>{
            {"\xFF\xFE\x41\x01z\0"s, u"\u0141z"},
            {"\xEF\xBB\xBF\xC3\xA9", u"\u00E9"},
            {"\xFE\xFF\xFE\xFF\0\0F\0\0r\0\xE9\x01\0A"s, u"Fr\u00E9\u0141"},
            {"\xFE\xFF\0a\0\0\0b"s, u"ab"},
            {"a\0b"s, u"ab"},
        })
        EXPECT_EQ(FormString::fromCosObj(Cos.newString(document, false, bytes.data(),
                                             static_cast<std::int32_t>(bytes.size())))
                      .units(),
            expected);
    EXPECT_EQ(textOf(Cos.newDictionary(document, false, 0)), "<<dict>>");
    EXPECT_EQ(textOf(Cos.newArray(document, false, 0)), "[array]");
    Cos.closeDocument(document);
}

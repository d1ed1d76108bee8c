/*
 * Builds font dictionaries from text and checks the codes that strings become in them. Each case
 * goes through the conversion of a whole string and, where both apply, through that of single
 * characters, which have to agree. The CJK cases look at the characters by which text is measured
 * instead of at codes.
 */
#include "forms/fields/appearance/fonts/font_text_encoding.h"

#include "forms/fields/appearance/content/content_writer.h"
#include "forms/fields/appearance/fonts/measured_font.h"
#include "forms/host/values/text.h"
#include "forms/util/strings/marked_string.h"
#include "pellumo/model/testing.h"

#include <string>
#include <tuple>

namespace {

class FontTextEncodingTest : public pellumo::ModelTest {
protected:
    PDFont font(const std::string& dictionary)
    {
        return PDModel.fontFromCosObj(pellumo::cos::parseInto(objects, dictionary));
    }

    // The parsed fonts are objects of this document, which stays open for the whole test.
    CosDoc objects = PDModel.getCosDoc(open(CoreTool.newScratchDoc()));
};

std::string simpleFont(const char* encoding)
{
    return std::string{"<< /Subtype /TrueType /BaseFont /X /Encoding "} + encoding + " >>";
}

// The ordering in the descendant font is what makes the collection, such as Adobe-Japan1; the CMap
// decides about the codes.
std::string compositeFont(const char* cmap, const char* ordering)
{
    return std::string{"<< /Subtype /Type0 /BaseFont /X /Encoding /"} + cmap
        + " /DescendantFonts [<< /CIDSystemInfo << /Registry (Adobe) /Ordering (" + ordering
        + ") >> >>] >>";
}

// Puts the Euro sign at 128, Ж at 129, ж at 130 and an unknown name at 131. 200.9 puts Delta at
// 200, and the names after 300 fall outside the map, so A keeps its code 65.
constexpr auto differences = "<< /BaseEncoding /WinAnsiEncoding /Differences"
                             " [128 /Euro /uni0416 /uni0436 /nobody 200.9 /Delta 300 /A /B] >>";

TEST_F(FontTextEncodingTest, TextBecomesTheCodesOfTheFont)
{
    // Ж isn't in WinAnsi and becomes the bullet 0x95; the Euro sign isn't in MacRoman and becomes
    // 0xA5. The font without a base encoding gets ß from the standard encoding at 0xFB, and its
    // bullet, for ü, is 0xB7. Both signs for Delta find the one code 0xC8.
    for (const auto& [dictionary, text, codes] :
        std::initializer_list<std::tuple<std::string, std::u16string, std::string>>{
            {simpleFont("/WinAnsiEncoding"), u"é€Ж\r", "\xE9\x80\x95\r"},
            {simpleFont("/MacRomanEncoding"), u"é€\u2013", "\x8E\xA5\xD0"},
            {simpleFont("<< /BaseEncoding /MacRomanEncoding >>"), u"é", "\x8E"},
            {simpleFont(differences), u"Aé€Жж?", "A\xE9\x80\x81\x82?"},
            {simpleFont(differences), u"\u0394\u2206Б", "\xC8\xC8\x95"},
            {simpleFont("<< /Differences [160 /Euro 233 /eacute] >>"), u"é€ßü", "\xE9\xA0\xFB\xB7"},
            {compositeFont("UniJIS-UTF16-H", "Japan1"), u"日", "\xFE\xFF\x65\xE5"},
            {compositeFont("90ms-RKSJ-H", "Japan1"), u"A日", "A\x93\xFA"},
        }) {
        FormString string{"\xFE\xFF" + toBigEndian(text), FormString::utf16};
        const PDFont font = this->font(dictionary);
        ConvertFormStringForFont(string, font);
        EXPECT_EQ(string.bytes(), codes) << dictionary;

        const FontTextEncoding encoding = InitFontTextEncoding(font);
        std::string one;
        for (const char16_t unit : text)
            one += EncodeCharForFont(encoding, unit);
        // A whole string in UTF-16 begins with the mark FE FF, which single characters don't have.
        EXPECT_EQ(one, codes.starts_with("\xFE\xFF") ? codes.substr(2) : codes) << dictionary;
    }
    // U+2000B takes two units, and both have to come out: D840 and DC0B.
    const FontTextEncoding unicode
        = InitFontTextEncoding(font(compositeFont("UniJIS-UTF16-H", "Japan1")));
    EXPECT_EQ(EncodeCharForFont(unicode, 0xD840, 0xDC0B), "\xD8\x40\xDC\x0B");
}

TEST_F(FontTextEncodingTest, FontsWithGlyphCodesAreReadBackwards)
{
    // A is reached from the codes 5 and 0x30, and the lower one must win. Code 6 stands for two
    // characters at once, so it can't serve for either. The ranges give c the code 0x12 and Ж
    // 0x21.
    const std::string map = "2 beginbfchar <0005> <0041> <0006> <00410042> endbfchar\n"
                            "3 beginbfrange <0010> <0012> <0061> <0020> <0021> [<2022> <0416>]"
                            " <0030> <0031> <0041> endbfrange";
    // ToUnicode has to be a stream, so it is made separately and joined in a new dictionary with
    // the entries of the parsed one.
    const CosObj dictionary = Cos.newDictionary(objects, true, 4);
    const CosObj entries
        = pellumo::cos::parseInto(objects, compositeFont("Identity-H", "Identity"));
    for (const char* key : {"Subtype", "BaseFont", "Encoding", "DescendantFonts"})
        Cos.putDictEntryString(
            dictionary, key, Cos.getDictEntry(entries, Core.atomFromString(key)));
    Cos.putDictEntryString(dictionary, "ToUnicode", NewContentStream(objects, map));
    // The length is given because the text has zero bytes, at which a plain literal would end.
    FormString text{std::string_view{"\xFE\xFF\0A\0c\x04\x16\0?", 10}, FormString::utf16};
    ConvertFormStringForFont(text, PDModel.fontFromCosObj(dictionary));
    EXPECT_EQ(text.bytes(), (std::string_view{"\0\x05\0\x12\0\x21\0\x20", 8}));
    // The question mark was written as the bullet, 0x20, but that doesn't count as having a code
    // for it.
    const MeasuredFont& subset = MeasuredFont::get(PDModel.fontFromCosObj(dictionary));
    EXPECT_TRUE(subset.hasCodeFor(u'c') && !subset.hasCodeFor(u'?'));
}

TEST_F(FontTextEncodingTest, CJKFontsAreMeasuredByWhatTheyShow)
{
    // A backslash is a yen sign in Japanese fonts and a full-width won in Korean ones, except with
    // the older CMaps. The full-width pound and yen need a Unicode CMap, so KSCms-UHC-HW-H keeps
    // its yen sign. GB1 changes the pound alone, and CNS1 nothing.
    for (const auto& [dictionary, text, shown] :
        std::initializer_list<std::tuple<std::string, std::u16string, std::u16string>>{
            {compositeFont("UniJIS-UTF16-H", "Japan1"), u"\\\u00A5\u00A3", u"\u00A5\u00A5\u00A3"},
            {compositeFont("UniKS-UCS2-H", "Korea1"), u"\\\u00A5\u00A3", u"\uFFE6\uFFE5\uFFE1"},
            {compositeFont("KSCms-UHC-H", "Korea1"), u"\\\u00A5", u"\\\u00A5"},
            {compositeFont("KSCms-UHC-HW-H", "Korea1"), u"\\\u00A5", u"\uFFE6\u00A5"},
            {compositeFont("UniGB-UTF16-H", "GB1"), u"\\\u00A3", u"\\\uFFE1"},
            {compositeFont("UniCNS-UTF16-H", "CNS1"), u"\\\u00A3", u"\\\u00A3"},
        }) {
        const FontTextEncoding encoding = InitFontTextEncoding(font(dictionary));
        std::u16string adjusted;
        for (const char16_t unit : text)
            adjusted += AdjustCJKChar(encoding, unit);
        EXPECT_EQ(adjusted, shown) << dictionary;
    }
}

}

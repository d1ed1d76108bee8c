/*
 * Tries the font code from end to end: measuring, reading dictionaries, finding and describing
 * installed fonts, embedding them, and replacing programs that are lost. Dictionaries are written
 * as PDF text and parsed into a scratch document that each test gets for itself, then asked about
 * through the host's function tables or the functions of pellumo::fonts. The expected widths are
 * those of real fonts, so DejaVu Sans, Nimbus Roman and Noto Sans CJK must be installed.
 */
#include "pellumo/cos/testing.h"
#include "pellumo/fonts/encodings.h"
#include "pellumo/fonts/font_dictionary.h"
#include "pellumo/fonts/font_program.h"
#include "pellumo/fonts/legible_text.h"
#include "pellumo/fonts/lost_fonts.h"
#include "pellumo/fonts/shown_text.h"

#include <gmock/gmock.h>

#include <fstream>
#include <string_view>

namespace pellumo {
namespace {

class FontsTest : public HostTest {
protected:
    // Runs after a failed ASSERT too, which leaves the body of a test early.
    ~FontsTest() override { PDModel.closeDoc(document); }

    PDFont font(std::string_view text)
    {
        // Gives null for what is no font dictionary, which FontDictionariesAreRead relies on.
        return PDModel.fontFromCosObj(cos::parseInto(PDModel.getCosDoc(document), text));
    }

    PDDoc document = CoreTool.newScratchDoc();
};

// In thousandths of the size.
int widthOf(PDFont font, std::string_view codes)
{
    // The measurer takes the address of the bytes and of their count, so both need to be variables
    // here, and it has to be released by whoever made it.
    FontMeasurer* measurer = CoreTool.newFontMeasurer(font);
    const char* bytes = codes.data();
    const auto count = static_cast<std::int32_t>(codes.size());
    const Fixed width = measurer->measure(measurer, &bytes, &count);
    measurer->release(measurer);
    // The factor is a long long so that the product is worked out in 64 bits. Half a unit is added
    // before the division to round to the nearest whole: 307.75 becomes 308.
    return static_cast<int>((width * 1000LL + fixedOne / 2) / fixedOne);
}

std::string_view nameOf(Atom atom)
{
    // An atom without a string is given a word of its own, since a string_view can't be made from
    // null.
    const char* name = Core.getAtomString(atom);
    return name ? name : "none";
}

SysFont installed(const char* name)
{
    SysFontAttrs wanted;
    wanted.name = Core.atomFromString(name);
    // Null when no font has the name. Tests that go on to use the font need it to be there.
    return PDSysFont.findFontByAttrs(&wanted, 1);
}

TEST_F(FontsTest, StandardFontsMeasureAsTheStandardSays)
{
    HostFontMetrics metrics;
    std::int16_t widths[256];
    ASSERT_TRUE(CoreTool.getBuiltInFontMetrics("Helvetica", &metrics, widths));
    EXPECT_EQ(widths['A'], 667);
    EXPECT_EQ(widths[0xA0], 556) << "Euro in PDFDocEncoding";
    // The order is left, top, right, bottom, unlike the left, bottom, right, top of a FontBBox in
    // a PDF file.
    EXPECT_EQ(metrics.boundingBox, (FixedRect{-166, 931, 1000, -225}));
    EXPECT_EQ(metrics.capHeight, 718);
    // The cast reads the low 16 bits as a signed number, without which a negative descent could
    // come out as a large positive one.
    EXPECT_EQ(static_cast<std::int16_t>(metrics.descent), -207);
    // Only the standard fonts' own names are known here; a lookalike of Helvetica is refused.
    EXPECT_FALSE(CoreTool.getBuiltInFontMetrics("Arial", &metrics, widths));
    ASSERT_TRUE(CoreTool.getBuiltInFontMetrics("ZapfDingbats", &metrics, widths));
    EXPECT_EQ(widths['4'], 846);
}

TEST_F(FontsTest, TextIsMeasuredInTheCodesOfTheFont)
{
    // In these widths CID 1 has 278, CIDs 34 to 40 have 600 each, 327 to 389 have 500 each, and
    // the rest take the 1000 of DW. The space is CID 1 and A is CID 34, which makes 278 + 600. In
    // the longer text, the half-width kana FF71 falls into the range of 500, and D840 DC0B is a
    // surrogate pair that counts as one character of 1000.
    constexpr auto japanese
        = "<< /Type /Font /Subtype /Type0 /BaseFont /X /Encoding /UniJIS-UTF16-H"
          " /DescendantFonts [<< /Subtype /CIDFontType0 /DW 1000"
          " /W [1 [278] 34 40 600 327 389 500] >>] >>";
    // Each row has a rule of its own. A subset prefix before Times-Roman doesn't hide the standard
    // widths. Differences turn code 65 into a space, 278, while 300 is no code of one byte and B
    // keeps its 667. Code 67 lies behind the two Widths and takes MissingWidth: 100 + 200.75 + 7
    // rounds to 308. In the last row the characters have one, two and one bytes. Texts with zero
    // bytes carry their length, as they would end at the first zero otherwise.
    for (auto [dictionary, codes, width] :
        std::initializer_list<std::tuple<std::string_view, std::string_view, int>>{
            {"<< /Subtype /Type1 /BaseFont /Helvetica >>", "AB", 667 + 667},
            {"<< /Subtype /Type1 /BaseFont /Courier-Bold >>", "il", 1200},
            {"<< /Subtype /Type1 /BaseFont /ABCDEF+Times-Roman /Encoding /WinAnsiEncoding >>",
                "\x80", 500},
            {"<< /Subtype /Type1 /BaseFont /Helvetica"
             " /Encoding << /Differences [65 /space 300 /A /B] >> >>",
                "AB", 278 + 667},
            {"<< /Subtype /TrueType /BaseFont /X /FirstChar 65 /Widths [100 200.75]"
             " /FontDescriptor << /MissingWidth 7 >> >>",
                "ABC", 308},
            {japanese, {"\0 \0A", 4}, 278 + 600},
            {japanese, "\x65\xE5\xFF\x71\xD8\x40\xDC\x0B", 1000 + 500 + 1000},
            {"<< /Subtype /Type0 /BaseFont /X /Encoding /Identity-H"
             " /DescendantFonts [<< /W [5 [10 20]] >>] >>",
                {"\0\5\0\6\0\7", 6}, 10 + 20 + 1000},
            {"<< /Subtype /Type0 /BaseFont /X /Encoding /90ms-RKSJ-H"
             " /DescendantFonts [<< /W [34 [600]] >>] >>",
                "A\x93\xFA\xB1", 600 + 1000 + 1000},
        })
        EXPECT_EQ(widthOf(font(dictionary), codes), width) << dictionary;
}

// As a viewer writes "Dvořák", which has no letter of the form's own font in its midst.
TEST_F(FontsTest, LettersOfAnotherFontAreReadInTheMidstOfAText)
{
    const CosDoc objects = PDModel.getCosDoc(document);
    // The bytes 01 and 59 (Y) make one code of two bytes, 0x0159, in font B. The Q brings font A
    // back, where octal 341 is 0xE1, an á in WinAnsiEncoding.
    const CosObj form
        = cos::streamOf(objects, "BT /A 9 Tf (Dvo) Tj q /B 9 Tf (\\001Y) Tj Q (\\341k) Tj ET"),
        resources = cos::parseInto(objects,
            "<< /Font << /A << /Subtype /Type1 /BaseFont /Helvetica /Encoding"
            " /WinAnsiEncoding >> /B << /Subtype /Type0 /BaseFont /X /Encoding"
            " /Identity-H /DescendantFonts [<< >>] >> >> >>");
    Cos.putDictEntry(form, "Resources"_atom, resources);
    // Reads the form anew at each call, so that changes to its resources show.
    const auto read = [&] { return fonts::textsShownBy(form).at(0).text; };
    // A two-byte code alone doesn't tell its letter, so one replacement character stands for it
    // and the letters around it stay in order.
    EXPECT_EQ(read(), u"Dvo\xFFFD\u00E1k");
    const CosObj other = Cos.getDictEntry(Cos.getDictEntry(resources, "Font"_atom), "B"_atom),
                 glyphs = Cos.getArrayItem(Cos.getDictEntry(other, "DescendantFonts"_atom), 0);
    Cos.putDictEntry(glyphs, "CIDToGIDMap"_atom, cos::streamOf(objects, "glyphs"));
    // With a stream as CIDToGIDMap, the code is taken for the character itself: 0x0159 is ř.
    EXPECT_EQ(read(), u"Dvo\u0159\u00E1k");
    // People see the letter itself, whatever the file calls it.
    Cos.putDictEntry(Cos.getDictEntry(Cos.getDictEntry(resources, "Font"_atom), "A"_atom),
        "ToUnicode"_atom, cos::streamOf(objects, "1 beginbfchar <44> <0058> endbfchar"));
    // Code 44 is the D, which the new entry calls X. The text still starts with D.
    EXPECT_EQ(read(), u"Dvo\u0159\u00E1k");
}

// The codes of a subset say nothing without its program, but for what copying a text needs.
TEST_F(FontsTest, RussianLettersAreKnownByBothOfTheirNames)
{
    std::u32string letters;
    for (const char* name : {"afii10017", "afii10023", "afii10097", "Emcyrillic", "iocyrillic",
             "iacyrillic", "afii1006", "cyrillic"})
        letters += fonts::glyphCharacter(name);
    // The last two names, one a digit short and one without a letter, give zero each. The length
    // is written out because the expected text would otherwise end at the first zero.
    EXPECT_EQ(letters, std::u32string(U"АЁяМёя\0\0", 8));
}

TEST_F(FontsTest, WithoutItsProgramASubsetNamesItsLetters)
{
    const CosDoc objects = PDModel.getCosDoc(document);
    // This font has a program that can't be read, and only ToUnicode tells what its codes 1 and 3
    // mean: Ж, and the two letters f and i.
    const CosObj lost = Cos.newDictionary(objects, true, 5),
                 descriptor = cos::parseInto(objects, "<< /Flags 4 >>");
    Cos.putDictEntry(descriptor, "FontFile2"_atom, cos::streamOf(objects, "half a program"));
    Cos.putDictEntry(lost, "FontDescriptor"_atom, descriptor);
    Cos.putDictEntry(lost, "ToUnicode"_atom,
        cos::streamOf(objects, "2 beginbfchar <01> <0416> <03> <00660069> endbfchar"));
    for (const auto& [key, name] : {std::pair{"Subtype", "TrueType"}, {"BaseFont", "ABCDEF+X"}})
        Cos.putDictEntryString(lost, key, Cos.newNameFromString(objects, false, name));
    // The second font has no name and no descriptor, and its encoding is an array that is
    // destroyed before the fonts are gone through.
    const CosObj ofFields = Cos.newDictionary(objects, true, 3),
                 encoding = Cos.newArray(objects, true, 0);
    Cos.putDictEntry(ofFields, "Subtype"_atom, Cos.newName(objects, false, "Type1"_atom));
    Cos.putDictEntry(ofFields, "Encoding"_atom, encoding);
    Cos.destroyObject(encoding);
    fonts::replaceLostFonts(objects);
    // The unreadable program is taken out of the descriptor, and the flags stay.
    EXPECT_EQ(cos::text(descriptor), "<</Flags 4>>");
    const auto encodingOf
        = [](CosObj font) { return cos::text(Cos.getDictEntry(font, "Encoding"_atom)); };
    // Ж gets its glyph name afii10024, and the pair of letters becomes the single glyph fi. Code 2
    // has no meaning, so the list starts again at 3.
    EXPECT_THAT(encodingOf(lost), testing::StartsWith("<</Differences [1 /afii10024 3 /fi "));
    // 237 is 0xED, the place of í in WinAnsiEncoding.
    EXPECT_THAT(encodingOf(ofFields), testing::HasSubstr(" 237 /iacute "));
}

// TeX calls its glyphs by their codes, of which 176 is this letter.
TEST_F(FontsTest, ABitmapFontThatHasLostGlyphsBecomesAnotherFont)
{
    const CosDoc objects = PDModel.getCosDoc(document);
    const CosObj font = Cos.newDictionary(objects, true, 4);
    // Neither glyph can be drawn: a101 has no entry in CharProcs, and that of a176 is null.
    for (const auto& [key, value] : {std::pair{"Subtype", "/Type3"}, {"Widths", "[9]"},
             {"Encoding", "<</Differences [101 /a101 176 /a176]>>"},
             {"CharProcs", "<</a176 null>>"}})
        Cos.putDictEntryString(font, key, cos::parseInto(objects, value));
    fonts::replaceLostFonts(objects);
    EXPECT_THAT(cos::text(font),
        testing::AllOf(testing::HasSubstr("/Type1"), testing::HasSubstr("176 /rcaron")));
}

TEST_F(FontsTest, OtherProgramsWriteTheLettersOfWesternEuropeWhereTheFontHasThem)
{
    const CosDoc objects = PDModel.getCosDoc(document);
    const CosObj whole = cos::parseInto(objects, "<</Subtype /Type1 /BaseFont /Helvetica>>"),
                 subset = cos::parseInto(objects,
                     "<</Subtype /TrueType /BaseFont /ABCDEF+X /Encoding /WinAnsiEncoding>>"),
                 descriptor = cos::parseInto(objects, "<</Flags 32>>");
    // The program holds just Z and o, cut by fontProgram from the installed font, so the
    // dictionary claims all of WinAnsiEncoding while the font can show two letters of it.
    Cos.putDictEntry(descriptor, "FontFile2"_atom,
        cos::streamOf(objects,
            fonts::fontProgram(*static_cast<fonts::InstalledFont*>(installed("DejaVuSans")),
                {.characters = {U'Z', U'o'}, .glyphs = {}})));
    Cos.putDictEntry(subset, "FontDescriptor"_atom, descriptor);
    // The space isn't among the kept characters and still does no harm. The ë is in Helvetica but
    // was cut from the subset, and Щ has no code in either font.
    for (const auto& [text, inWhole, inSubset] :
        {std::tuple{u"Zo o", true, true}, {u"Zo\u00EB", true, false}, {u"\u0429", false, false}}) {
        EXPECT_EQ(fonts::isSurelyLegible(whole, text), inWhole);
        EXPECT_EQ(fonts::isSurelyLegible(subset, text), inSubset);
    }
}

TEST_F(FontsTest, FontDictionariesAreRead)
{
    const PDFont korean
        = font("<< /Subtype /Type0 /BaseFont /HYSMyeongJo /Encoding /KSCms-UHC-H"
               " /DescendantFonts [<< /CIDSystemInfo << /Registry (Adobe)"
               " /Ordering (Korea1) >> /FontDescriptor << /FontBBox [0 -148 1001 880]"
               " /Descent -149.6 >> >>] >>");
    EXPECT_EQ(nameOf(PDModel.getFontType(korean)), "Type0");
    // Registry and Ordering are joined with a hyphen.
    EXPECT_EQ(nameOf(PDModel.getFontCIDCollection(korean)), "Adobe-Korea1");
    EXPECT_STREQ(PDModel.getFontEncodingName(korean), "KSCms-UHC-H");
    EXPECT_EQ(CoreTool.getFontScript(korean), 3);
    const HostFontMetrics metrics = PDModel.getFontMetrics(korean);
    EXPECT_EQ(metrics.boundingBox.top, fixedFromInt(880));
    EXPECT_EQ(metrics.boundingBox.bottom, fixedFromInt(-148));
    // The fraction is cut off, not rounded: -149.6 gives -149.
    EXPECT_EQ(static_cast<std::int16_t>(metrics.descent), -149);

    const PDFont plain
        = font("<< /Subtype /Type1 /BaseFont /Helvetica /Encoding /MacRomanEncoding >>");
    EXPECT_EQ(PDModel.getFontEncodingIndex(plain), 0);
    // There is no descriptor, so the 931 comes from the built-in metrics of Helvetica.
    EXPECT_EQ(PDModel.getFontMetrics(plain).boundingBox.top, fixedFromInt(931));
    EXPECT_EQ(nameOf(PDModel.getFontCIDCollection(plain)), "none");
    EXPECT_EQ(CoreTool.getFontScript(plain), 0);
    EXPECT_EQ(CoreTool.getFontScript(font("<< /Subtype /Type1 /BaseFont /Symbol >>")), -1);
    // A dictionary without a Subtype is no font, and neither is an array.
    EXPECT_EQ(font("<< /Type /Font >>"), nullptr);
    EXPECT_EQ(font("[1]"), nullptr);
}

TEST_F(FontsTest, InstalledFontsAreFoundAndDescribed)
{
    int count = 0;
    // The callback counts and returns false at the third font, which ends the enumeration; had it
    // gone on, the count would be higher. At least three fonts must be installed.
    PDSysFont.enumerateFonts(
        [](SysFont, void* data) { return ++*static_cast<int*>(data) < 3; }, &count);
    EXPECT_EQ(count, 3);
    EXPECT_EQ(installed("No Such Font"), nullptr);

    const SysFont bold = installed("DejaVuSans-Bold");
    ASSERT_TRUE(bold);
    EXPECT_EQ(nameOf(PDSysFont.getFontName(bold)), "DejaVuSans-Bold");
    EXPECT_EQ(nameOf(PDSysFont.getFontAttrs(bold).type), "TrueType");
    EXPECT_EQ(PDSysFont.getFontAttrs(bold).permission, 0u);
    FontStyleRecord style;
    CoreTool.getSysFontStyle(bold, &style);
    EXPECT_EQ(style.weight, 700);
    EXPECT_EQ(nameOf(style.family), "DejaVu Sans");
    EXPECT_EQ(nameOf(style.genericFamily), "sans-serif");
    EXPECT_EQ(CoreTool.getSysFontStyleKind(bold), 1);
    const HostText name = ASExtra.newText();
    CoreTool.getSysFontLocalName(bold, name);
    // The full name is DejaVu Sans Bold, and the word goes because the style kind already says it.
    // The 2 asks for UTF-8.
    EXPECT_STREQ(ASExtra.getTextUnicode(name, 2), "DejaVu Sans");
    ASExtra.destroyText(name);

    const SysFont japanese = installed("NotoSansCJKjp-Regular");
    ASSERT_TRUE(japanese);
    EXPECT_EQ(nameOf(PDSysFont.getFontAttrs(japanese).ordering), "Japan1");
    PlatformFontInfo* info = PDSysFont.getPlatformFontInfo(japanese);
    EXPECT_EQ(info->textEncoding, 1);
    PDSysFont.releasePlatformFontInfo(info);
}

TEST_F(FontsTest, InstalledFontsAreEmbedded)
{
    // The flags of the small and the whole variant differ in the bit 0x100 alone, which asks for a
    // subset. TrueType programs go into FontFile2, and the CFF program of Nimbus Roman into
    // FontFile3.
    for (auto [name, file, isSmall] : {std::tuple{"DejaVuSans", "FontFile2", true},
             {"NimbusRoman-Regular", "FontFile3", true}, {"DejaVuSans", "FontFile2", false}}) {
        const ContentFont made = PDFEditWrite.newFontFromSysFont(
            installed(name), nullptr, isSmall ? 0x181 : 0x81, nullptr);
        // Nothing is embedded until finishFont, since the glyphs that a text needs may still be
        // added.
        EXPECT_FALSE(PDFEditRead.isFontEmbedded(made));
        PDFEditWrite.finishFont(made);
        ASSERT_TRUE(PDFEditRead.isFontEmbedded(made)) << name;
        // The font was made without a document, so its dictionary is copied into the test's own,
        // and that before the font is released.
        const CosObj copy
            = Cos.copyObject(PDFEditRead.getFontCosObj(made), PDModel.getCosDoc(document), true);
        PDFEditRead.releaseObject(made);

        const CosObj descriptor = Cos.getDictEntry(copy, Core.atomFromString("FontDescriptor"));
        const CosObj program = Cos.getDictEntry(descriptor, Core.atomFromString(file));
        EXPECT_EQ(Cos.getStreamLength(program) < 200000, isSmall) << name;
        const PDFont font = PDModel.fontFromCosObj(copy);
        // Searched for rather than compared, since the name of a subset can have a prefix.
        EXPECT_NE(nameOf(PDModel.getFontName(font)).find(name), std::string_view::npos);
        EXPECT_EQ(widthOf(font, "A"), std::string_view{name} == "DejaVuSans" ? 684 : 722);
        EXPECT_GT(PDModel.getFontMetrics(font).boundingBox.top, 0);

        const ContentFont again = PDFEditWrite.newFontFromCosObj(copy);
        // The way back: from the embedded copy alone the same installed font is found, as the very
        // same pointer.
        EXPECT_EQ(PDSysFont.findFontForContentFont(again, 7), installed(name));
        PDFEditRead.releaseObject(again);
    }
}

TEST_F(FontsTest, ADamagedFontOfADocumentStaysWhole)
{
    std::ifstream file{static_cast<fonts::InstalledFont*>(installed("DejaVuSans"))->path};
    fonts::InstalledFont font;
    std::string& program = font.embeddedProgram;
    // From here on the font has a program of its own, which open() and fontProgram() use in place
    // of a path.
    program.assign(std::istreambuf_iterator<char>{file}, {});
    // Its names are said to stand far behind their table.
    const auto byteOfPlace = [&, entry = program.find("name")](std::size_t i) {
        return static_cast<unsigned char>(program[entry + 8 + i]);
    };
    // The highest byte of the place is left out, which holds for files below 16 MB. At 4 in the
    // name table starts the offset of its strings; with 7F as the upper byte it is at least 32512.
    program[static_cast<std::size_t>(byteOfPlace(1) << 16 | byteOfPlace(2) << 8 | byteOfPlace(3))
        + 4]
        = '\x7F';
    // The cut fails, and since the program is an embedded one, it comes back byte for byte. A
    // plain comparison keeps a failure from printing the whole font.
    EXPECT_TRUE(fonts::fontProgram(font, {.characters = {}, .glyphs = {36}}) == program);
}

TEST_F(FontsTest, FontsOfGlyphCodesAreEmbeddedWithWhatTheyShow)
{
    const ContentEncoding identity
        = PDFEditWrite.newEncodingFromCMap(Core.atomFromString("Identity-H"));
    const ContentFont made = PDFEditWrite.newFontFromSysFont(
        installed("DejaVuSans"), identity, 0x12, PDModel.getCosDoc(document));
    // Glyph 36 is an A; what it shows as the last one can't be told from the font.
    const ShownGlyph glyphs[] = {{36, 0, 1}, {37, 1, 1}, {36, 1, 2}};
    ActualTextSpans* spans = PDFEditWrite.getActualTextSpans(made, glyphs, 3, U"ABC");
    ASSERT_TRUE(spans);
    EXPECT_EQ(spans->count, 1);
    // The first meaning of a glyph stays, so just the third glyph needs a span of its own, for its
    // two code points.
    EXPECT_EQ(spans->spans[0].firstGlyph, 2);
    EXPECT_EQ(spans->spans[0].codePointCount, 2);
    PDFEditWrite.releaseActualTextSpans(spans);
    // Without the third glyph no code has two meanings, and there is nothing to return.
    EXPECT_EQ(PDFEditWrite.getActualTextSpans(made, glyphs, 2, U"ABC"), nullptr);

    PDFEditWrite.finishFont(made);
    const CosObj dictionary = PDFEditRead.getFontCosObj(made);
    // The codes are glyph numbers in two bytes: 0x24 is 36 and 0x25 is 37.
    EXPECT_EQ(widthOf(PDModel.fontFromCosObj(dictionary), {"\0\x24\0\x25", 4}), 684 + 686);
    EXPECT_TRUE(Cos.dictHasKey(dictionary, Core.atomFromString("ToUnicode")));
    EXPECT_TRUE(PDFEditRead.isFontEmbedded(made));

    // Later texts bring more glyphs.
    const auto programSize = [&] {
        return Cos.getStreamLength(
            Cos.getDictEntry(fonts::fontDescriptor(dictionary), Core.atomFromString("FontFile2")));
    };
    const std::int64_t before = programSize();
    const ShownGlyph another{38, 0, 1};
    // Called for its side effect: it notes glyph 38 as shown, and the next finishFont writes a
    // program that has it too.
    PDFEditWrite.getActualTextSpans(made, &another, 1, U"C");
    PDFEditWrite.finishFont(made);
    EXPECT_GT(programSize(), before);
    EXPECT_EQ(widthOf(PDModel.fontFromCosObj(dictionary), {"\0\x26", 2}), 698);
    PDFEditRead.releaseObject(made);
    PDFEditRead.releaseObject(identity);
}

TEST_F(FontsTest, FontsForChineseJapaneseAndKoreanTextAreNamedNotEmbedded)
{
    const SysFont japanese = installed("NotoSansCJKjp-Regular");
    const auto encoding = [](const char* cmap) {
        return PDFEditWrite.newEncodingFromCMap(Core.atomFromString(cmap));
    };
    const ContentEncoding unicode = encoding("UniJIS-UTF16-H"), chinese = encoding("UniGB-UTF16-H");
    // 0 means that the font can be made with this encoding. All bits set mean that it can't, as
    // the encoding is for Chinese and the font for Japanese.
    EXPECT_EQ(PDFEditWrite.getSysFontCreateFlags(japanese, unicode), 0u);
    EXPECT_EQ(PDFEditWrite.getSysFontCreateFlags(japanese, chinese), 0xFFFFFFFF);
    EXPECT_EQ(PDFEditWrite.newEncodingFromCMap(Atom::none), nullptr);

    const ContentFont made
        = PDFEditWrite.newFontFromSysFont(japanese, unicode, 0x80, PDModel.getCosDoc(document));
    PDFEditWrite.finishFont(made);
    EXPECT_FALSE(PDFEditRead.isFontEmbedded(made));
    const PDFont font = PDModel.fontFromCosObj(PDFEditRead.getFontCosObj(made));
    // The same font answers 32 here and 1 in its style record below, so the two numbers can't be
    // used for each other.
    EXPECT_EQ(CoreTool.getFontScript(font), 32);
    EXPECT_EQ(nameOf(PDModel.getFontCIDCollection(font)), "Adobe-Japan1");
    // The A is 608 wide and not 1000, so the dictionary must carry widths of its own although no
    // program is embedded.
    EXPECT_EQ(widthOf(font, {"\0A\x65\xE5", 4}), 608 + 1000);
    FontStyleRecord style;
    CoreTool.getContentFontStyle(made, &style, 0);
    EXPECT_EQ(style.scriptCode, 1);
    // The font and both encodings belong to the test, and each is released once.
    for (const ContentObject object :
        {ContentObject{made}, ContentObject{unicode}, ContentObject{chinese}})
        PDFEditRead.releaseObject(object);
}

}
}

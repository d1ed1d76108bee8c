/*
 * Checks font items against sources other than the engine: the fontTools library of Python, run
 * through a script, and the widths that the host gives for its standard fonts. The other tests fix
 * what an item does with characters that its encoding lacks, with preset widths, used glyphs, text
 * objects and errors of the engine, and how instances behave once their item is gone. Python 3 and
 * the fonts under fontFolder must be installed.
 */
#include "forms/engine/fonts/font_error_ids.h"
#include "forms/engine/fonts/font_item.h"

#include "forms/engine/base/testing.h"
#include "forms/engine/base/unicode.h"
#include "forms/engine/fonts/font_errors.h"
#include "forms/engine/fonts/testing.h"

#include <gmock/gmock.h>

namespace {

using enum FontEncodingId;
using ::testing::ElementsAre;
using ::testing::HasSubstr;

// Holds what the comparisons with fontTools share: one helper compares a font with the facts of a
// file, the other gets a font out of a document that is closed again.
class FontItemTest : public FontServiceTest {
protected:
    // Programs that were converted have their own names and metrics, and some other glyph numbers.
    enum Compared { all, glyphs, measures };

    static void expectAsFontToolsReads(TpxFont font, const std::string& file, int index,
        const xqString& text, Compared compared = all)
    {
        SCOPED_TRACE(file);
        // A failed assertion leaves only this helper, so the caller goes on with its next font.
        ASSERT_TRUE(font);
        xqFontItem item({}, nullptr, font, utf16, EmbedMode::whole, false, false);
        // The script prints three lines of names, five metrics, and then seven numbers for each
        // character. The text stands in single quotes for the shell and so must not contain one.
        std::istringstream facts(
            outputOf("/usr/bin/python3 forms/engine/fonts/testdata/font_facts.py " + fontFolder
                + file + " " + std::to_string(index) + " '" + text.c_str() + "'"));
        std::string name, family, copyright;
        getline(getline(getline(facts, name), family), copyright);
        double ascent, descent, gap, left, top;
        facts >> ascent >> descent >> gap >> left >> top;
        EXPECT_EQ(item.getFontName().view(), name);
        if (compared == all) {
            EXPECT_EQ(item.getTypeface().view(), family);
            EXPECT_THAT(item.getCopyright().c_str(), HasSubstr(copyright.substr(0, 20)));
            // The item raises its ascent until ascent and descent fill an em: with a descent of
            // 0.25 it is at least 0.75.
            EXPECT_NEAR(item.getAscent(), std::max(ascent, 1 - descent), 1e-9);
            EXPECT_NEAR(item.getDescent(), descent, 1e-9);
            // The shifted middle accepts a value cut down to thousandths: for 0.9287 the item may
            // say 0.928, which is 0.0002 from the middle of 0.9282.
            EXPECT_NEAR(item.getFontAscent(), ascent - 0.0005, 0.00051);
            EXPECT_NEAR(item.getLineGap(), gap - 0.0005, 0.00051);
            EXPECT_NEAR(item.getFontInstance(tenPoints).getFontBox().x0, left, 1e-3);
            EXPECT_NEAR(item.getFontInstance(tenPoints).getFontBox().y1, top, 1e-3);
        }
        for (const char32_t character : UTF8ToUCS4(text)) {
            SCOPED_TRACE(static_cast<int>(character));
            TpxGlyphID number;
            double width, x0, y0, x1, y1;
            ASSERT_TRUE(facts >> number >> width >> x0 >> y0 >> x1 >> y1);
            const std::optional<TpxGlyphID> glyph = item.getGlyphID(character);
            ASSERT_TRUE(glyph);
            EXPECT_TRUE(compared == measures || *glyph == number);
            // The script gives ems and the item thousandths of them.
            EXPECT_NEAR(*item.getGlyphWidth(character), width * 1000, 1e-3);
            const TpxBox box = *item.getGlyphBox(*glyph);
            // Boxes of the item grow downwards and those of the script upwards, so the vertical
            // edges change sign and places: -0.7 and 0.2 become -0.2 and 0.7.
            EXPECT_THAT((std::vector<double>{box.x0, -box.y1, box.x1, -box.y0}),
                ::testing::Pointwise(::testing::DoubleNear(1e-3), {x0, y0, x1, y1}));
        }
    }

    TpxRef<TpxFont> embedded(const char* key, std::string_view program)
    {
        const PDDoc document = CoreTool.newScratchDoc();
        const TpxRef font = AdoptTpx(CoreTool.getEngineFont(PDModel.fontFromCosObj(
            newEmbeddedFont(PDModel.getCosDoc(document), "Any", key, program))));
        // The document is closed before the font is used, so the tests fail if the font still
        // depends on it.
        PDModel.closeDoc(document);
        return font;
    }
};

TEST_F(FontItemTest, InstalledFontsMeasureAsFontToolsSays)
{
    expectAsFontToolsReads(
        hostFont("DejaVuSans-Bold"), "truetype/dejavu/DejaVuSans-Bold.ttf", 0, "Agéłжא😀");
    expectAsFontToolsReads(
        hostFont("NimbusRoman-Italic"), "opentype/urw-base35/NimbusRoman-Italic.otf", 0, "fQ€ж");
    // The file is a collection, so the index must be that of the font which the host opened. 𠮷
    // lies beyond U+FFFF and takes two units of UTF-16.
    expectAsFontToolsReads(
        hostFont("NotoSansCJKkr-Regular"), "opentype/noto/NotoSansCJK-Regular.ttc", 1, "a한骨𠮷");
}

TEST_F(FontItemTest, EmbeddedProgramsMeasureAsFontToolsSaysAfterTheirDocumentHasClosed)
{
    const std::string trueType = "truetype/liberation2/LiberationSerif-Italic.ttf";
    const std::string openType = "opentype/urw-base35/NimbusSans-Bold.otf";
    // Takes the bare CFF table out of the OpenType file, without the tables that hold its names
    // and line metrics.
    const std::string bareCFF = outputOf("/usr/bin/python3 -c \"import sys, fontTools.ttLib as t; "
                                         "sys.stdout.buffer.write(t.TTFont('"
        + fontFolder + openType + "').reader['CFF '])\"");
    expectAsFontToolsReads(
        embedded("FontFile2", contentOf(fontFolder + trueType)), trueType, 0, "fÅß");
    expectAsFontToolsReads(
        embedded("FontFile3", contentOf(fontFolder + openType)), openType, 0, "gÅß");
    expectAsFontToolsReads(embedded("FontFile3", bareCFF), openType, 0, "gÅß", glyphs);
    // The Type 1 program is measured against the OpenType file of the same face, whose glyphs may
    // be numbered differently.
    expectAsFontToolsReads(
        embedded("FontFile", contentOf(fontFolder + "type1/urw-base35/NimbusSans-Bold.t1")),
        openType, 0, "gÅß", measures);
}

TEST_F(FontItemTest, StandardFontsHaveTheHostsWidths)
{
    for (const char* name :
        {"Courier", "Courier-Bold", "Courier-Oblique", "Courier-BoldOblique", "Helvetica",
            "Helvetica-Bold", "Helvetica-Oblique", "Helvetica-BoldOblique", "Times-Roman",
            "Times-Bold", "Times-Italic", "Times-BoldItalic", "Symbol", "ZapfDingbats"}) {
        HostFontMetrics metrics;
        std::int16_t widths[256];
        ASSERT_TRUE(CoreTool.getBuiltInFontMetrics(name, &metrics, widths));
        // The same number serves as the host's code and as the character asked of the item. This
        // holds for 0x20 to 0x7E and from 0xA1 on, so the loop jumps over what lies between.
        xqFontItem& item = itemOf(name, service.encodingForHostFont(hostFont(name))->id);
        // Where PDFDocEncoding is Latin 1.
        for (char32_t code = 0x20; code < 0xFF; code = code == 0x7E ? 0xA1 : code + 1)
            if (widths[code] != 0) {
                EXPECT_EQ(item.getGlyphWidth(code), widths[code]) << name << " " << int(code);
            }
    }
}

TEST_F(FontItemTest, AnEncodingHasOnlyItsOwnCharacters)
{
    xqFontItem& mac = itemOf("LiberationSans", macRoman);
    EXPECT_EQ(mac.encodeChar(U'é'), "\x8E");
    EXPECT_EQ(mac.getUniqueKey(), "Liberation Sans_Normal_Normal_MacRoman");
    // € is refused by the list of characters that PDF's Mac Roman lacks; the other two come back
    // from the converter as "?".
    for (const char32_t lacking : {U'€', U'ł', U'ж'}) {
        EXPECT_FALSE(mac.getGlyphID(lacking));
        EXPECT_EQ(mac.getFontInstance(tenPoints).getCharWidth(lacking), -1);
        // The last argument allows the fallback, which finds the glyph in the same font through
        // UTF-16.
        const auto glyph = mac.getGlyphID(lacking, true, true);
        EXPECT_TRUE(glyph && glyph == mac.getFallbackItem()->getGlyphID(lacking));
    }
    // The tab passes because a control character may have the missing glyph, and the "?" because
    // it really stands in the text.
    EXPECT_TRUE(mac.supportsText("a?\té"));
    // A surrogate, the byte order mark and two numbers beyond Unicode get no glyph, not even from
    // the fallback.
    for (const char32_t none : {0xD800U, 0xFEFFU, 0x110000U, 0xFFFFFFFFU})
        EXPECT_FALSE(mac.getGlyphID(none, true, true)) << int(none);
    EXPECT_EQ(itemOf("Helvetica", latin1).getFallbackItem(), nullptr) << "may only be printed";

    EXPECT_TRUE(itemOf("NotoSansCJKjp-Regular", shiftJIS).supportsText("倦ｶa"));
    EXPECT_FALSE(itemOf("NotoSansCJKjp-Regular", shiftJIS).supportsText("ㅋ"));
    // Shift JIS supports this same character above; under JIS 2004 isInCMap refuses it, and
    // supportsText doesn't ask the fallback.
    EXPECT_FALSE(itemOf("NotoSansCJKjp-Regular", jis2004).supportsText("倦"));
    service.setFlag(xqFontService::writesPDF, false);
    xqFontItem& legacy = itemOf("NotoSerifCJKjp-Regular", shiftJIS);
    // Here the text is written in Shift JIS itself and not in UTF-16, yet the glyph must be the
    // one that UTF-16 gives.
    EXPECT_EQ(legacy.encodeChar(U'あ'), "\x82\xA0");
    EXPECT_EQ(legacy.getGlyphID(U'あ'), legacy.getFallbackItem()->getGlyphID(U'あ'));
}

TEST_F(FontItemTest, OnlyAVariationSequenceOfTheFontIsOneGlyph)
{
    xqFontItem& item = itemOf("NotoSansCJKjp-Regular", shiftJIS);
    const auto variant = item.getGlyphIDForPair(U"葛\U000E0100");
    EXPECT_TRUE(variant && variant != item.getGlyphID(U'葛'));
    // These are a selector that the font doesn't have for this character, two letters that stay
    // two glyphs, and a single character, which fails the check of the length.
    for (const auto* pair : {U"葛\U000E0150", U"fi", U"葛"})
        EXPECT_FALSE(item.getGlyphIDForPair(pair));
    // Downwards even a narrow letter advances by a whole em.
    EXPECT_EQ(item.getGlyphWidth(U'a', false), 1000) << "downwards";

    const TpxInstance instance = item.getFontInstance(tenPoints).getEngineInstance();
    // The feature replaces the glyph in place, and the result must be the glyph of the full-width
    // letter U+FF41.
    const OpenTypeTag fullWidth = "fwid"_tag;
    TpxGlyphID glyph = *item.getGlyphID(U'a');
    EXPECT_TRUE(Tpx().fontDict.HasFeature(item.getFont(), fullWidth, 0, "dflt"_tag));
    EXPECT_TRUE(Tpx().instance.ApplyFeatures(instance, &glyph, &fullWidth, 1, "dflt"_tag));
    EXPECT_EQ(glyph, item.getGlyphID(U'ａ'));
}

TEST_F(FontItemTest, PresetWidthsAreAllThatAnItemKnows)
{
    xqFontItem& item = itemOf("DejaVuSans", latin1);
    // 0x80 is the code of € in this encoding, so its width is found under U+20AC. The '?' must get
    // past the check that drops codes without a meaning.
    item.presetWidths(std::vector<xqCodeWidth>{{'A', 123}, {0x80, 456}, {'?', 7}});
    EXPECT_EQ(item.getGlyphWidth(U'A'), 123);
    EXPECT_EQ(item.getGlyphWidth(U'€'), 456);
    EXPECT_EQ(item.getGlyphWidth(U'?'), 7);
    // The font has a B, but a closed item no longer looks for it.
    EXPECT_FALSE(item.getGlyphWidth(U'B'));

    xqFontItem& dingbats = itemOf("ZapfDingbats", utf16);
    // Asked before the widths are preset, as the closed item wouldn't search for the circle any
    // more.
    const auto circle = dingbats.getGlyphID(U'●');
    dingbats.presetWidths(std::vector<xqCodeWidth>{{'l', 700}});
    EXPECT_TRUE(circle && dingbats.getGlyphID(U'l') == circle);
    EXPECT_EQ(dingbats.getGlyphWidth(U'l'), 700);
}

TEST_F(FontItemTest, SubsetsRecordEachGlyphWithItsCharacters)
{
    xqFontItem& item = itemOf("DejaVuSans", utf16, EmbedMode::subset);
    EXPECT_FALSE(item.markGlyphUsed(3, U'\n', false));
    EXPECT_FALSE(item.isUsed());
    // The repeated A is recorded once, and the unknown character 0 leaves no pair of its own.
    for (const char32_t character : {U'A', U'A', U'\0', U'a'})
        item.markGlyphUsed(7, character, false);
    // With lookUp the 9 is ignored. The font lacks the character, so it is recorded with glyph 0
    // and the answer is false.
    EXPECT_FALSE(item.markGlyphUsed(9, U'骨', true));
    // The set is ordered by glyph and then by character, which gives the order expected here.
    EXPECT_THAT(item.getUsedGlyphs(),
        ElementsAre(std::pair{0U, U'骨'}, std::pair{7U, U'A'}, std::pair{7U, U'a'}));
}

TEST_F(FontItemTest, AnItemThatChecksWidthsKnowsBracketsAndNoMarks)
{
    xqFontItem item({}, &service, hostFont("DejaVuSans"), utf16, EmbedMode::whole, true, false);
    // The combining accent has no advance, so an item that checks widths treats it as missing.
    EXPECT_FALSE(item.getGlyphID(U'\u0301'));
    EXPECT_EQ(item.getBracketChar(*item.getGlyphID(U'«')), U'«');
    EXPECT_FALSE(item.getBracketChar(*item.getGlyphID(U'a')));
}

TEST_F(FontItemTest, TextObjectsPlaceGlyphsByTheirAdvances)
{
    xqFontItem& item = itemOf("Helvetica", latin1);
    const std::vector<TpxGlyphID> glyphs = *item.getGlyphIDs("Aé.");
    EXPECT_THAT(
        glyphs, ElementsAre(item.getGlyphID(U'A'), item.getGlyphID(U'é'), item.getGlyphID(U'.')));

    const TpxRef across = item.makeTextObject("Aé.", TextObjectMode::horizontal, {}, 10, 2);
    const TpxTextContents* text = Tpx().newText.GetContents(across);
    EXPECT_EQ(text->glyphs[2].glyph, glyphs[2]);
    // A and é advance by 667 and 556 thousandths, so at size 10 and double width the third glyph
    // stands at 2 × 12.23 = 24.46.
    EXPECT_FLOAT_EQ(text->glyphs[2].x, 2 * (6.67F + 5.56F));

    // With an empty text the given glyphs are used, and the second one stands 6.67 along y, the
    // advance of the A.
    const TpxRef turned = item.makeTextObject({}, TextObjectMode::rotated, glyphs, 10);
    text = Tpx().newText.GetContents(turned);
    EXPECT_FLOAT_EQ(text->glyphs[1].y, 6.67F);
    EXPECT_THAT((std::vector{text->matrix.a, text->matrix.b, text->matrix.c, text->matrix.d}),
        ElementsAre(0, 10, -10, 0));
}

TEST_F(FontItemTest, InstancesScaleAreSharedAndOutliveTheirItem)
{
    auto item = std::make_unique<xqFontItem>(
        xqFontInfo(), nullptr, hostFont("Helvetica"), latin1, EmbedMode::whole, false, false);
    item->setMetrics(0.75, 0.25, 0.0339);
    const xqFontInstance scaled = item->getScaledFontInstance(tenPoints, true, 0.5, 2);
    const TpxGlyphID glyph = *scaled.getGlyphID(U'A');
    // Ten points at a vertical scale of 2 make an em of 20 points, of which 0.75 is 15 points, or
    // 15000 thousandths. The line height is 1.2 of that em and the default gap 0.2.
    EXPECT_EQ(scaled.getAscent().getValue(), 15000);
    EXPECT_EQ(scaled.getLineHeight().getValue(), 24000);
    EXPECT_EQ(scaled.getDefaultLineGap().getValue(), 4000);
    // The gap is cut to 0.033 em before it is scaled, which gives 660; the full 0.0339 would give
    // 678.
    EXPECT_EQ(scaled.getLineGap().getValue(), 660);
    // Only the horizontal scale acts on widths: 6.67 × 0.5 = 3.335.
    EXPECT_DOUBLE_EQ(scaled.getCharWidth(U'A'), 3.335);
    EXPECT_FLOAT_EQ(scaled.getGlyphWidth(glyph), 3.335F);
    EXPECT_FLOAT_EQ(scaled.getGlyphBox(glyph)->y0, 20 * item->getGlyphBox(glyph)->y0);
    // The same size in inches and a scale that differs by less than single precision can show must
    // lead to the same shared instance; exchanged scales must not.
    EXPECT_EQ(
        scaled, item->getScaledFontInstance({MeasureUnit::inch, 10000}, true, 0.5 + 1e-12, 2));
    EXPECT_NE(scaled, item->getScaledFontInstance(tenPoints, true, 2, 0.5));

    // This instance is made without the item's table of shared ones, and must still learn of the
    // item's end.
    const xqFontInstance uncached = new xqFontInstanceImpl(*item, tenPoints);
    item.reset();
    for (const xqFontInstance& instance : {scaled, uncached}) {
        EXPECT_EQ(instance.getFontInfo(), nullptr);
        EXPECT_EQ(instance.getCharWidth(U'A'), -1);
        EXPECT_FALSE(instance.getGlyphID(U'A') || instance.getGlyphBox(glyph));
        EXPECT_EQ(instance.getAscent().getValue(), 0);
        EXPECT_EQ(instance.getEngineInstance(), nullptr);
    }
}

TEST_F(FontItemTest, ErrorsOfTheFontEngineLeaveAsMessages)
{
    // Gives the number of the message followed by its text, or an empty string when nothing was
    // thrown.
    const auto textOf = [](auto calls) {
        try {
            WithFontEngine(calls);
        } catch (const xqExFull& error) {
            return std::to_string(error.getFirstMessageId()) + error.getMessageText().c_str();
        }
        return std::string();
    };
    xqFontItem& item = itemOf("DejaVuSans", latin1);
    // The font has no glyph 99999. Its width is an error with a message, while its box is merely
    // nothing.
    EXPECT_EQ(errorOf([&] { item.getFontInstance(tenPoints).getGlyphWidth(99999); }),
        FontError::fontFailed);
    EXPECT_FALSE(item.getGlyphBox(99999));
    const TpxRef cmap = AdoptTpx(Tpx().fontSet.FindCMap(service.getFontEngine(), "EUC-H"));
    EXPECT_THAT(textOf([&] { Tpx().encoding.NewFromTpxCMap(cmap); }),
        AllOf(HasSubstr("20501"), HasSubstr("EUC-H")));
    EXPECT_THAT(textOf([] { throw NEF_T_NMT::CNEFError(); }),
        AllOf(HasSubstr("20503"), HasSubstr("Invalid CNEFError")));

    // From here on each measuring fails, so this has to stay at the end of the test. The letter
    // hasn't been measured in it before, else its kept width would answer without the engine.
    const ReplacedRoutine failing(Tpx().instance.GetWidth,
        [](TpxInstance, TpxGlyphID) -> float { throw NEF_T_NMT::CNEFError(); });
    EXPECT_EQ(errorOf([&] { item.getGlyphWidth(U'a'); }), FontError::textFailed);
    EXPECT_EQ(service.addHostFont({}, item.getFont(), utf16, EmbedMode::whole, false), nullptr);
}

}

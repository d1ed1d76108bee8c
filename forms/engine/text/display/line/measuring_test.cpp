/*
 * Lays out short texts and checks the resulting lines: their glyphs, fonts, widths and heights,
 * and where carets and hits fall. A test with the fixture sets up `attr` or `legacy`, then
 * examines the line that layOut() returns, or reads it through line() and caretX(). Settings must
 * come before the layOut() that they are meant for, and stay in force for later ones in the same
 * test.
 */
#include "forms/engine/fonts/font_item.h"
#include "forms/engine/text/display/line/testing.h"
#include "forms/engine/text/display/text_context.h"

#include <cmath>

namespace {

using MeasuringTest = LineTest;

TEST(Points, ConversionsRoundAndSaturate)
{
    EXPECT_EQ(PointsToMeasurement(-1.0625f).getValue(), -1063);
    EXPECT_EQ(PointsToMeasurementUp(1.0002f).getValue(), 1001);
    EXPECT_EQ(PointsToMeasurementUp(1.1f).getValue(), 1100);
    EXPECT_EQ(PointsToMeasurement(NAN).getValue(), 0);
    EXPECT_EQ(PointsToMeasurement(INFINITY), -PointsToMeasurement(-1e30f));
    const xqMeasurePoint origin{points(10), points(20)}, point{points(5), points(3)};
    EXPECT_EQ(FromFramePoint(origin, true, point), (xqMeasurePoint{points(-17), points(5)}));
    EXPECT_EQ(ToFramePoint(origin, true, FromFramePoint(origin, true, point)), point);
}

TEST_F(MeasuringTest, OnlySomeTextNeedsShaping)
{
    // A precomposed é is simple, while e with a combining accent isn't. Being precomposed isn't
    // enough either, as żółć shows.
    for (auto [text, simple] : std::initializer_list<std::pair<const char*, bool>>{
             {"plain, café — “€”", true},
             {"漢字", true},
             {"葛\U000E0100", true},
             {"żółć", false},
             {"e\u0301", false},
             {"שלום", false},
         })
        EXPECT_EQ(layOut(text).isSimple(), simple) << text;
    attr.setFlag(xqTextAttr::Kerning, true);
    EXPECT_FALSE(layOut("AV").isSimple());
}

TEST_F(MeasuringTest, SpacingGoesBetweenCharacters)
{
    EXPECT_NEAR(layOut("ab cd  ").getWidth(), 7 * cell, near);
    EXPECT_NEAR(line(0).getVisibleWidth(), 5 * cell, near);
    // Each setting is 1 point. Five characters have four gaps between them, so letter spacing adds
    // 4 and not 5, while word spacing counts just the single space.
    for (auto [id, added] : {std::pair(xqTextAttr::LetterSpacing, 4), {xqTextAttr::WordSpacing, 1},
             {xqTextAttr::ExtraSpacing, 4}}) {
        attr.setMeasure(id, points(1));
        EXPECT_NEAR(layOut("ab cd").getWidth(), 5 * cell + added, near) << id;
        // Nor at the end of a line that was cut from a longer text.
        EXPECT_NEAR(layOut("ab cd efghi", 40).getVisibleWidth(), 5 * cell + added, near) << id;
        attr.setMeasure(id, points(0));
    }
}

TEST_F(MeasuringTest, OldDocumentsHaveCoarseAdvances)
{
    legacy.setForVersion(200);
    attr.setSize(points(11)); // 600 thousandths, where the font has 600.1
    // 11 * 0.6 is 6.6, where the font's own advance would give 6.6011, so the comparison has to be
    // tight.
    EXPECT_FLOAT_EQ(layOut("a").getWidth(), 6.6f);
    attr.setSize(points(0));
    EXPECT_EQ(layOut("a").getWidth(), 0);
}

TEST_F(MeasuringTest, SomeFontsGiveHalfWidthCharactersHalfAnEm)
{
    attr.setTypeface("Noto Sans");
    attr.setEncoding("UTF-16");
    attr.setHorizontalScale(0.25);
    EXPECT_LT(layOut("₩").getWidth(), 3);
    attr.getFontInstance().getFontInfo()->setEmMinimum(true);
    // Half of a 10-point em. The minimum isn't reduced by the horizontal scale, which is still a
    // quarter.
    EXPECT_EQ(layOut("₩").getWidth(), 5);
}

TEST_F(MeasuringTest, EveryCharacterHasAGlyph)
{
    const xqTextDispLine& controls = layOut("a\u202Ab\u202C\u202Fc");
    // One glyph for each of the six characters, the direction controls included. The controls take
    // no width, so glyph 4, the narrow space, starts right after the widths of a and b.
    ASSERT_EQ(controls.getGlyphCount(), 6u);
    EXPECT_NEAR(controls.getGlyph(4).x0, 2 * cell, near);
    EXPECT_NE(controls.getGlyph(4).id, 0u) << "the narrow space gets a font";

    attr.setTypeface("Courier");
    EXPECT_NEAR(layOut("a\u200Bb").getWidth(), 12, near);

    xqTextBlock fontless;
    fontless.setText("abc");
    fontless.createDisplay();
    EXPECT_EQ(fontless.getFrame(0)->getLine(0).getGlyphCount(), 3u);
    EXPECT_EQ(fontless.getFrame(0)->getLine(0).getWidth(), 0);
}

TEST_F(MeasuringTest, OtherScriptsFindTheirFontsAndReturn)
{
    attr.setLocale("th_TH");
    const xqTextDispLine& mixed = layOut("aไทย漢b");
    // The index counts characters: 0 is a, 1 to 3 are Thai, 4 is the ideograph and 5 is b.
    const auto faceAt = [&](std::size_t index) { return mixed.getAttrAt(index)->getTypeface(); };
    EXPECT_EQ(faceAt(0), "Liberation Mono");
    EXPECT_NE(faceAt(1), "Liberation Mono");
    EXPECT_NE(faceAt(4), faceAt(1));
    EXPECT_EQ(faceAt(5), "Liberation Mono");
    EXPECT_TRUE(block->getDisplay()->isFontSubstituted);
    for (std::size_t glyph = 0; glyph < mixed.getGlyphCount(); ++glyph)
        EXPECT_NE(mixed.getGlyph(glyph).id, 0u) << glyph;
}

TEST_F(MeasuringTest, KanaAndSelectorsShareAGlyph)
{
    const xqTextDispLine& kana = layOut("か\u3099き");
    EXPECT_EQ(kana.getContent().characters, U"がき");
    EXPECT_EQ(kana.getSourceText(), U"か\u3099き");
    // Caret 1 stands between the kana and its mark, which is inside their common glyph. Carets 2
    // and 3 are at the ends of the two 10-point characters.
    EXPECT_NEAR(caretX(1), 6.7, near);
    EXPECT_NEAR(caretX(2), 10, near);
    EXPECT_NEAR(caretX(3), 20, near);

    const xqTextDispLine& variant = layOut("a葛\U000E0100b");
    EXPECT_EQ(variant.getGlyphCount(), 3u);
    EXPECT_EQ(variant.getFirstGlyphOfChar(3), 2u);
    xqTextPosnBase hit;
    // A hit 6.7 points into the ideograph leads to the place after its selector, index 3, and not
    // to index 2 between the two.
    variant.hitTest(block.get(), points(cell + 6.7), hit, false);
    EXPECT_EQ(hit.getIndex(), 3u);
}

TEST_F(MeasuringTest, APasswordShowsNothingOfItsText)
{
    attr.setFlag(xqTextAttr::MaskChars, true);
    attr.setEnum(xqTextAttr::MaskChar, U'*');
    // Seven source characters give seven mask characters: the mark isn't composed with its kana,
    // and the space at the end counts as visible.
    const xqTextDispLine& masked = layOut("か\u3099 e\u0301\u202F ");
    EXPECT_EQ(masked.getSourceText(), U"*******");
    EXPECT_TRUE(masked.isSimple());
    EXPECT_NEAR(masked.getVisibleWidth(), 7 * cell, near);
}

TEST_F(MeasuringTest, AmbiguousCharactersFollowTheirNeighbours)
{
    EXPECT_EQ(LineBreakClassOf(layOut("漢§字").getClassWord(1)), xqLineBreakClass::ID);
    // The second § has another ambiguous character before it, and still comes out as alphabetic.
    EXPECT_EQ(LineBreakClassOf(layOut("a§§b").getClassWord(2)), xqLineBreakClass::AL);
}

TEST_F(MeasuringTest, HeightsComeFromFontsShiftsAndParagraphs)
{
    const auto heightOf
        = [&](std::size_t i) { return line(i).getHeight().toUnits(MeasureUnit::point); };
    layOut("a\nb\nc");
    const double natural = heightOf(1);
    EXPECT_NEAR(heightOf(2), natural - 2, 0.001) << "the last line has no leading";

    restyle(2, 3, [](xqTextAttr& a) { a.setBaselineShift(points(-5)); });
    EXPECT_NEAR(heightOf(1), natural + 5, 0.001);

    attr.setMeasure(xqTextAttr::LineHeight, {xqTextMeasure::Kind::em, 2});
    attr.setMeasure(xqTextAttr::SpaceBefore, points(3));
    attr.setMeasure(xqTextAttr::SpaceAfter, points(4));
    layOut("aaa bbb ccc\u2029d", 20);
    // Two ems are 20 points. The paragraph's first line adds the 3 before it, and its last line
    // the 4 after it.
    EXPECT_EQ(std::vector({heightOf(0), heightOf(1), heightOf(2)}), std::vector({23., 20., 24.}));

    legacy.setForVersion(300);
    attr.setMeasure(xqTextAttr::LineHeight, points(30));
    layOut("aaa bbb ccc", 20);
    // The 3 points are the space before the paragraph, still set from above.
    EXPECT_NEAR(heightOf(0), natural + 3, 0.001) << "old forms start without the line height";
    EXPECT_EQ(heightOf(1), 30);
}

TEST_F(MeasuringTest, AnObjectRaisesItsLineAndIsFollowed)
{
    fill("ab");
    auto* box
        = static_cast<BoxEmbed*>(xqTextPosnBase(block.get(), 1).insertEmbed(BoxEmbed(20, 40)));
    EXPECT_EQ(line(0).getBaseline(true), points(40));
    EXPECT_NEAR(caretX(2), cell + 20, near);
    box->width = 50;
    // The line takes up the new width here, and the caret behind the box moves on by 30 points.
    box->refreshDisplay(true);
    EXPECT_NEAR(caretX(2), cell + 50, near);
}

TEST_F(MeasuringTest, RotatedLinesSetLatinOnItsSide)
{
    attr.setEnum(xqTextAttr::GlyphProgression, 1);
    const xqTextDispLine& rotated = layOut("a漢b");
    EXPECT_EQ(rotated.getGlyph(0).orientation, xqTextOrientation::horizontal);
    EXPECT_EQ(rotated.getGlyph(1).orientation, xqTextOrientation::vertical);
    EXPECT_EQ(rotated.getGlyph(2).orientation, xqTextOrientation::horizontal);
}

// As hyphenation does, with a word that follows a tab and grows by more than one character.
TEST_F(MeasuringTest, RewritingAWordKeepsAllElseOnItsCharacters)
{
    for (const char* text : {"\tabc\tx\ty", "\tże\u0301\tx\tשלום"}) {
        xqTextDispLine& edited = layOut(text);
        const std::size_t glyphCount = edited.getGlyphCount();
        // In both texts the tabs are characters 0, 4 and 6, and the word is 1 to 3.
        const xqTextEmbed* tabs[]
            = {edited.getObjectAt(0), edited.getObjectAt(4), edited.getObjectAt(6)};
        const float end = edited.getGlyph(edited.getFirstGlyphOfChar(5)).x1;
        const std::size_t wordGlyphs = edited.getFirstGlyphOfChar(4) - 1;
        // `edited` belongs to this block, which must outlive the next layOut().
        const std::unique_ptr<xqTextBlock> kept = std::move(block);

        edited.deleteRange(1, 3);
        edited.insertContent(layOut("12345"), 1);
        ASSERT_EQ(edited.getGlyphCount(), glyphCount - wordGlyphs + 5);
        EXPECT_EQ(edited.getContent().characters.substr(0, 8), U"\t12345\tx");
        EXPECT_EQ(edited.getObjectAt(0), tabs[0]);
        EXPECT_EQ(edited.getObjectAt(6), tabs[1]);
        EXPECT_EQ(edited.getObjectAt(8), tabs[2]);
        EXPECT_EQ(edited.getStreamRange(7).streamIndex, 5u);
        EXPECT_TRUE(edited.getRunAt(6).isObjectRun());
        // Five digits replace the word, so the x moves by 5 cells less the word's width: by 2
        // after abc, and by 3 after the two accented letters, whose combining mark adds no width
        // even if it has its own glyph.
        EXPECT_NEAR(edited.getGlyph(edited.getFirstGlyphOfChar(7)).x1,
            end
                + static_cast<double>(5 - std::min<std::size_t>(wordGlyphs, text[1] == 'a' ? 3 : 2))
                    * cell,
            near);
        for (std::size_t index = 0; index < 9; ++index)
            EXPECT_EQ(edited.getFirstCharOfGlyph(edited.getFirstGlyphOfChar(index)), index);
    }
}

TEST(TextContext, KnowsLocalesByTheirLanguage)
{
    xqTextContext context;
    // Neither the region nor the case of the code matters, and an empty locale isn't
    // right-to-left.
    EXPECT_TRUE(context.getLocaleInfo("ar_XX").isRightToLeft);
    EXPECT_TRUE(context.getLocaleInfo("JA_jp").isCJK);
    EXPECT_TRUE(context.getLocaleInfo("th").isThai);
    EXPECT_FALSE(context.getLocaleInfo({}).isRightToLeft);
}

}

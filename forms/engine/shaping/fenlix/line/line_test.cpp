/*
 * Shapes short Arabic and Latin texts and checks where their glyphs end up after justification,
 * alignment, tabs with leaders, and signs that enclose digits. Many expected positions are a
 * measure, a tab stop or a width shaped beforehand, so they don't depend on a font's metrics. The
 * format number holds the method in its low byte and the alignments in bits above it. A shaper
 * uses one engine for its texts, so a reference to the engine or its strikes shows the latest text
 * shaped.
 */
#include "forms/engine/shaping/testing.h"

#include <gtest/gtest.h>

#include <bit>

using namespace shaping;

namespace {

// The hanging bit 0x8000 and alignment 3 (3 << 13 = 0x6000). The low byte is left at 0 for a
// method to be or-ed in.
constexpr std::uint32_t justified = 0xE000;
// It has a vowel mark, a typed tatweel, and two spaces at the end that must hang outside the
// measure.
constexpr std::u32string_view arabic = U"السَلام عليكم ورحمة سيدي كتـاب  ";

// Counts inserted kashidas alone, so the tatweel typed in `arabic` doesn't show up here.
int kashidasOf(FenlixImpl& engine)
{
    int count = 0;
    for (int i = 0; i < engine.getStrikeCount(); ++i)
        count += engine.getStrike(i).isInsertedKashida();
    return count;
}

TEST(Justification, EndsTheLineAtTheMeasureByEveryMethod)
{
    // The Latin text brings a combining accent, a zero-width space and letters that fonts often
    // join or kern.
    for (const auto& [font, text] : {std::pair{"NotoSansArabic", arabic}, {"DejaVuSans", arabic},
             {"NotoSerif", U"To office q\u0301 wa\u200Bves AV  "}}) {
        TestShaper shaper(font);
        const float natural = shaper.shape(text).strikes.widthWithoutTrailing();
        // The default spacing lets just the word spaces vary; the second also gives letter space
        // and 3% of glyph scaling to either side.
        for (const ParagraphSpacing& spacing : {ParagraphSpacing(),
                 {.letterSpaceMin = -50,
                 .letterSpaceMax = 200,
                 .glyphScaleMin = 0.97f,
                 .glyphScaleMax = 1.03f}}) {
            shaper.spacing = spacing;
            // Method 4 is left out because it aligns without justifying.
            for (const int method : {1, 2, 3, 5, 6, 7, 8}) {
                for (const float factor : {0.9f, 0.99f, 1.01f, 1.1f, 2.5f}) {
                    SCOPED_TRACE(testing::Message() << font << ' ' << method << ' ' << factor);
                    FenlixImpl& engine = shaper.shape(text, justified | method, natural * factor);
                    EXPECT_EQ(engine.getTrailingCount(), 2);
                    // The glyph two from the end is the first hanging space, so its place is the
                    // end of the visible text. The count is read after shaping, since kashidas add
                    // glyphs.
                    EXPECT_NEAR(
                        engine.strikes.xAt(engine.getStrikeCount() - 2), natural * factor, 0.01);
                    // At 2.5 times the width spaces can't be the whole answer, so the Arabic text
                    // must have kashidas, except with method 1, which is spacing alone. The
                    // smaller factors leave the choice open.
                    if (factor > 2) {
                        EXPECT_EQ(kashidasOf(engine) > 0, text == arabic && method > 1);
                    }
                }
            }
        }
    }
}

// No installed font has stretched letters, so the font's other alternates stand in for them.
TEST(Justification, TriesAlternatesAndStillEndsAtTheMeasure)
{
    for (const auto& [feature, method] : {std::pair{"jalt", 3}, {"strr", 6}}) {
        TestShaper shaper("NotoSansArabic");
        auto tables = shaper.font.ownTables();
        // The new tag has four bytes like the old one, so the offsets in the table stay valid, and
        // the loop ends because a replaced tag is no longer found.
        for (std::size_t at; (at = tables.gsub.find("aalt")) != std::string::npos;)
            tables.gsub.replace(at, 4, feature);
        shaper.font.setTables(tables);
        const std::u32string text = U"سير و باب د ه بين ع ك";
        const float natural = shaper.shape(text).getWidth();
        // Taken before any room is given, as the glyphs to compare the stretched line with.
        const auto plain = shaper.glyphs();
        for (const float room : {0.1f, 3.0f, 100.0f}) {
            EXPECT_NEAR(shaper.shape(text, justified | method, natural + room).getWidth(),
                natural + room, 0.01);
            auto letters = shaper.glyphs();
            // Kashidas come out first, so that what differs from `plain` is a changed letter.
            std::erase(letters, shaper.font.glyphOf(tatweel));
            if (room == 100) {
                EXPECT_EQ(letters != plain, method == 3)
                    << "half of a stretched pair is taken back";
            }
        }
    }
}

TEST(Justification, BoundsItsKashidas)
{
    TestShaper shaper("DejaVuSans");
    // The number of kashidas is capped at 2000 however wide the measure is, and the line must
    // still reach it. The tolerance is 1 because neighbouring floats near 1e6 are 0.0625 apart.
    EXPECT_EQ(kashidasOf(shaper.shape(U"بب بب", justified | 2, 1e6)), 2000);
    EXPECT_NEAR(shaper.engine.getWidth(), 1e6, 1);
    shaper.fonts.context.reset(false);
    shaper.font.lacks = {tatweel};
    // Without a tatweel in the font nothing can be inserted: two letters, a space and two letters
    // stay 5 glyphs, yet the measure is met.
    EXPECT_EQ(shaper.shape(U"بب بب", justified | 2, 100).getStrikeCount(), 5);
    EXPECT_NEAR(shaper.engine.getWidth(), 100, 0.01);
    EXPECT_EQ(shaper.engine.getJustificationQuality(), 4);
}

TEST(Alignment, LeavesTheRoomWhereItBelongs)
{
    TestShaper shaper("DejaVuSans");
    const float room = 100 - shaper.shape(U"ab cd").getWidth();
    // Bits 13 and 14 hold the alignment: 0x8004 has 0 for left, 0xA004 has 1 for right, 0xC004 has
    // 2 for centre. The two spaces at the end hang, so `room` needs no correction for them.
    for (const auto& [format, share] : {std::pair{0x8004, 0.0f}, {0xA004, 1}, {0xC004, 0.5}})
        EXPECT_NEAR(shaper.shape(U"ab cd  ", format, 100).getAlignOffset(), room * share, 0.001);
    // 0x0801 is method 1 with right alignment for last lines (1 << 11), so the room lands before
    // the word.
    EXPECT_GT(shaper.shape(U"word", justified | 0x0801, 100).getAlignOffset(), 50)
        << "one word is a last line";
    FenlixImpl& engine = shaper.shape(U"a b\u2001c", justified | 1, 100);
    EXPECT_NEAR(engine.getWidth(), 100, 0.01);
    // Glyph 2 is the "b" behind the ordinary space, which must not have widened.
    EXPECT_LT(engine.getStrike(2).x, 12) << "a flush space takes all";
}

TEST(Tabs, AlignWhatFollowsThem)
{
    TestShaper shaper("DejaVuSans");
    const auto shape
        = [&](std::u32string_view text, TabKind kind, std::u32string_view leader = U"") -> auto&
    {
        FenlixImpl& engine = shaper.setText(text, 0x8004, 300);
        // The default stops have an interval of 36 and pass through 100. The stop at 5 is too near
        // for the tab behind "a", which goes on to 72.
        engine.setTabs(36, 100);
        engine.addTabStop(TabKind::left, 0, U"", 5);
        engine.addTabStop(kind, 0, leader, 72);
        engine.shapeText(withMarkPass);
        return engine.strikes;
    };
    EXPECT_NEAR(shape(U"a\t12.50", TabKind::left).xAt(2), 72, 0.001);
    // Glyph 7 is the space before the second tab: the number ends at the stop, and the space is
    // not part of what is aligned.
    EXPECT_NEAR(shape(U"a\t12.50 \tb", TabKind::right).xAt(7), 72, 0.001);
    EXPECT_NEAR(shaper.engine.strikes.xAt(9), 100, 0.001) << "then the default stops";
    // The digits read the same from both sides, so the glyph in their middle must stand at the
    // stop.
    EXPECT_NEAR(shape(U"a\t1221", TabKind::centre).xAt(4), 72, 0.001);
    EXPECT_NEAR(shape(U"a\t12.50", TabKind::decimal).xAt(4), 72, 0.001);
    // With no separator in the number, the end of its digits takes that place.
    EXPECT_NEAR(shape(U"a\t125 m", TabKind::decimal).xAt(5), 72, 0.001);
    // The escape is a backspace character followed by "end", and the text behind it is pushed to
    // the end of the measure.
    EXPECT_NEAR(shape(U"a\bend", TabKind::left).width, 300, 0.001);

    const StrikeBuffer& strikes = shape(U"a\tb", TabKind::left, U".");
    // The leader adds 19 glyphs to the 3 of the text, so "b" moves from index 2 to 21. A wrong
    // count stops the test before glyph 20 is read.
    ASSERT_EQ(strikes.getCount(), 22);
    EXPECT_EQ(strikes.at(20).glyph, shaper.font.glyphOf('.'));
    EXPECT_NEAR(strikes.at(20).x + strikes.at(20).advanceAdjust, 72, 0.001);
    EXPECT_EQ(shaper.engine.getEditLog().MapCharToGlyph({2, 0}).index, 21);
    EXPECT_EQ(shape(U"a\tb", TabKind::left, U"\u0301").getCount(), 3) << "a leader without width";
}

TEST(EnclosingSigns, TakeTheirDigitsOnce)
{
    // Without layout tables the font can't place the digits itself.
    TestShaper shaper("NotoSansArabic");
    shaper.font.setTables({});
    // There is one digit more than the sign takes, and that one must stay outside the segment.
    for (const auto& [text, digits, scale] :
        {std::tuple{U"\u0601١٢٣٤٥", 4, 0.8f}, {U"\u06DD١٢٣٤", 3, 0.75f}}) {
        FenlixImpl& engine = shaper.shape(text);
        ASSERT_EQ(engine.segments.size(), 1u);
        EXPECT_EQ(engine.segments[0].segCharCount, digits + 1);
        EXPECT_EQ(engine.getStrike(digits).runInfo.sizeScale, scale);
        EXPECT_EQ(engine.getStrike(digits + 1).segment, noSegment);
        const float advance = engine.getAdvance(1);
        // Placing the glyphs a second time must neither build another segment nor shrink the
        // digits again.
        engine.line.placeGlyphs(false, 0);
        EXPECT_EQ(engine.segments.size(), 1u);
        EXPECT_FLOAT_EQ(engine.getAdvance(1), advance);
    }
}

TEST(EnclosingSigns, BlankWhatTheStyleHides)
{
    TestShaper shaper("NotoSansArabic");
    // The attribute is an integer whose bits travel in a float, hence the cast.
    shaper.style.attributes = {{"eoas"_tag, std::bit_cast<float>(1)}};
    EXPECT_EQ(shaper.shape(U"\u06DD١٢").getStrike(2).runInfo.sizeScale, 0.75f);
    EXPECT_EQ(shaper.glyphs()[0], shaper.font.glyphOf(' ')) << "the client draws the ornament";
    shaper.style.attributes["eoac"_tag] = 0;
    FenlixImpl& engine = shaper.shape(U"\u06DD١٢");
    EXPECT_EQ(shaper.glyphs(), shaper.glyphsOf(U"   "));
    EXPECT_GT(engine.getWidth(), 0);
    // The first digit starts where the line ends, so the blanked digits add no width.
    EXPECT_EQ(engine.getStrike(1).x, engine.getWidth());
}

TEST(Tabs, KeepTheirLeadersBehindKashidas)
{
    TestShaper shaper("DejaVuSans");
    shaper.style.tracking = 0.5f; // which joined letters make up for with kashidas
    FenlixImpl& engine = shaper.setText(U"ببب ببب\tب", 0x8002, 300);
    engine.addTabStop(TabKind::left, 0, U".", 200);
    engine.shapeText(withMarkPass);
    // The kashidas shift the tab to a later glyph index, and the leader must still find it.
    ASSERT_GT(kashidasOf(engine), 0);
    EXPECT_GT(std::ranges::count(shaper.glyphs(), shaper.font.glyphOf('.')), 10);
}

TEST(Justification, LeavesAWordAloneThatTheClientHasStretched)
{
    TestShaper shaper("DejaVuSans");
    FenlixImpl& engine = shaper.setText(U"ببب ببب", justified | 2, 200);
    // The range covers the start of the first word, so the kashidas must go to the second, and the
    // space stays at glyph 3.
    engine.addFeatureRange("strr"_tag, 1, 0, 1);
    engine.shapeText(withMarkPass);
    EXPECT_GT(kashidasOf(engine), 0);
    EXPECT_TRUE(engine.getStrike(3).isSpace());
}

}

/*
 * Checks shaped lines as the text layout delivers them: their order against ICU, their glyphs
 * against HarfBuzz, and their widths and carets against plain geometry. The tests set attributes
 * on the fixture, lay out a text, and then read the lines or walk a caret through them. Each
 * layout replaces the block, so lines and carets of an earlier one must not be used after it. Many
 * walks have a limit on their steps, so that a caret going in circles fails the test and does not
 * hang it. The last test needs no layout and feeds an edit log by hand.
 */
#include "forms/engine/fonts/testing.h"
#include "forms/engine/shaping/glue/glyph_sources.h"
#include "forms/engine/shaping/testing.h"
#include "forms/engine/text/display/line/line.h"
#include "forms/engine/text/layout/display.h"
#include "forms/engine/text/layout/display_streams.h"
#include "forms/engine/text/model/range.h"
#include "forms/engine/text/styles/lists.h"

#include <random>
#include <unicode/ubidi.h>

// The sanitizer runtime provides this, so the tests link only in a build that has one.
extern "C" std::size_t __sanitizer_get_current_allocated_bytes();

namespace {

using Align = xqTextAttr::HorizontalAlign;
using Indexes = std::vector<std::size_t>;

xqMeasurement points(double length)
{
    return xqMeasurement::of(length, MeasureUnit::point);
}

// Through the real text layout.
class ShapedText : public FontServiceTest {
protected:
    ShapedText()
    {
        attr.setFontService(&service);
        attr.setTypeface("DejaVu Sans");
        attr.setSize(tenPoints);
    }

    // The default width keeps short texts on one line. The attributes go on before the display is
    // made, so that the first layout already has them.
    xqTextDispLine& layOut(std::u32string_view text, double width = 1000)
    {
        block = std::make_unique<xqTextBlock>();
        block->setLegacy(legacy);
        block->setFontService(&service);
        block->setWidth(points(width));
        block->setText(xqString(text));
        xqTextRange(block.get()).setTextAttr(attr);
        block->createDisplay();
        return line(0);
    }
    std::size_t lineCount() const { return block->getFrame(0)->getLineCount(); }
    xqTextDispLine& line(std::size_t index) const { return block->getFrame(0)->getLine(index); }

    // The characters from left to right.
    static Indexes visualOrder(const xqTextDispLine& line)
    {
        Indexes order;
        for (std::size_t glyph = 0; glyph < line.getGlyphCount(); ++glyph) {
            Indexes own;
            line.getCluster(line.getClusterOfGlyph(glyph)).chars.forEach([&](std::size_t index) {
                own.push_back(index);
            });
            if (line.getGlyph(glyph).isRightToLeft)
                std::ranges::reverse(own);
            for (const std::size_t index : own) {
                if (std::ranges::find(order, index) == order.end())
                    order.push_back(index);
            }
        }
        return order;
    }
    static double caretX(const xqTextDispLine& line, const xqTextPosnBase& position)
    {
        xqMeasureRect rect;
        EXPECT_NE(line.getCaretRect(position, true, rect), xqTextLineStatus::outside);
        return rect.x0().toUnits(MeasureUnit::point);
    }

    xqTextAttr attr{true};
    xqTextLegacy legacy;
    std::unique_ptr<xqTextBlock> block;
};

// Numbers with separators, and characters without a width, stand among words of both directions.
// The caret test takes only the first two, because it counts one stop for each character.
constexpr std::u32string_view mixedTexts[] = {U"abc שלום עולם 12.5 السلام عليكم def",
    U"שלום abc def, سلام 1,000 ghi", U"abc می\u200Cخواهم", U"אב\u200Eגד office"};

TEST_F(ShapedText, ComesInVisualOrder)
{
    attr.setEnum(xqTextAttr::Ligatures, 1);
    for (const auto direction : {xqTextAttr::leftToRight, xqTextAttr::rightToLeft}) {
        attr.setEnum(xqTextAttr::ParagraphDirection, direction);
        for (const std::u32string_view text : mixedTexts) {
            // All these characters fit in one UTF-16 unit, so the indexes of ICU are those of the
            // text.
            const std::u16string units(text.begin(), text.end());
            std::vector<std::int32_t> expected(text.size());
            UErrorCode status = U_ZERO_ERROR;
            const icu::LocalUBiDiPointer oracle(ubidi_open());
            // The direction is passed as the paragraph's level, 1 for right to left and 0 for left
            // to right.
            ubidi_setPara(oracle.getAlias(), units.data(), units.size(),
                direction == xqTextAttr::rightToLeft, nullptr, &status);
            // This map goes from places on the screen to characters, as `visualOrder` does.
            ubidi_getVisualMap(oracle.getAlias(), expected.data(), &status);
            EXPECT_EQ(visualOrder(layOut(text)), Indexes(expected.begin(), expected.end()))
                << xqString(text).view();
        }
    }
}

TEST_F(ShapedText, HasTheGlyphsAndPlacesOfHarfBuzz)
{
    for (const auto& [typeface, file, text] :
        {std::tuple{"Noto Naskh Arabic", "NotoNaskhArabic", U"السَّلَامُ عَلَيْكُمْ"},
            {"Noto Sans Hebrew", "NotoSansHebrew", U"שָלוֹם עוֹלָם"},
            {"Noto Sans Thai", "NotoSansThai", U"น้ำที่ป่า"},
            {"Noto Sans", "NotoSans", U"ΑΥΤΟ Zażółć AVfi"}}) {
        attr.setTypeface(typeface);
        // HarfBuzz kerns and forms ligatures unless told otherwise, so the layout has to be asked
        // for both.
        attr.setFlag(xqTextAttr::Kerning, true);
        attr.setEnum(xqTextAttr::Ligatures, 1);
        const xqTextDispLine& line = layOut(text);
        const shaping::FontRecord font(file);
        const std::unique_ptr<hb_buffer_t, void (*)(hb_buffer_t*)> buffer(
            shaping::shapeWithHarfBuzz({&font}, text), hb_buffer_destroy);
        ASSERT_EQ(line.getGlyphCount(), hb_buffer_get_length(buffer.get())) << typeface;
        // From font units to points, at the fixture's size of ten.
        const float scale = 10 / font.unitsPerEm;
        int pen = 0;
        for (std::size_t glyph = 0; glyph < line.getGlyphCount(); ++glyph) {
            const hb_glyph_position_t& place
                = hb_buffer_get_glyph_positions(buffer.get(), nullptr)[glyph];
            // After shaping, HarfBuzz keeps the number of the glyph in `codepoint`.
            EXPECT_EQ(line.getGlyph(glyph).id,
                hb_buffer_get_glyph_infos(buffer.get(), nullptr)[glyph].codepoint)
                << typeface;
            // An offset moves its own glyph only; the pen goes on by the advances alone, so marks
            // don't push the glyphs behind them.
            EXPECT_NEAR(line.getGlyphOriginX(glyph), (pen + place.x_offset) * scale, 0.02)
                << typeface << glyph;
            // HarfBuzz counts upwards and the line downwards, hence the sign.
            EXPECT_NEAR(line.getGlyphOffsetY(glyph), -place.y_offset * scale, 0.02)
                << typeface << glyph;
            pen += place.x_advance;
        }
    }
}

TEST_F(ShapedText, FormsIndicSyllablesAndStepsOverThem)
{
    attr.setFlag(xqTextAttr::Kerning, true);
    for (const auto& [script, text] :
        {std::pair<std::string, std::u32string_view>{"Devanagari", U"हिन्दी कर्मक्\u200Dष क्\u200Cष"},
            {"Bengali", U"কোরিয়া কেন্দ্র"}, {"Tamil", U"கொழும்பு ஸ்ரீ"},
            {"Sinhala", U"ශ්\u200Dරී ලංකාවේ"}}) {
        attr.setTypeface(xqString("Noto Sans " + script));
        const xqTextDispLine& line = layOut(text);
        const shaping::FontRecord font("NotoSans" + script);
        const std::unique_ptr<hb_buffer_t, void (*)(hb_buffer_t*)> buffer(
            shaping::shapeWithHarfBuzz({&font}, text), hb_buffer_destroy);
        std::vector<std::uint32_t> glyphs, expected;
        for (std::size_t i = 0; i < line.getGlyphCount(); ++i)
            glyphs.push_back(line.getGlyph(i).id);
        for (unsigned i = 0; i < hb_buffer_get_length(buffer.get()); ++i)
            expected.push_back(hb_buffer_get_glyph_infos(buffer.get(), nullptr)[i].codepoint);
        // The spaces go from both lists, so that the comparison rests on the glyphs of the
        // syllables.
        std::erase(glyphs, font.glyphOf(' '));
        std::erase(expected, font.glyphOf(' '));
        EXPECT_EQ(glyphs, expected) << script;
        EXPECT_EQ(visualOrder(line).size(), line.getCharCount()) << script;

        xqTextPosnBase caret(block.get(), 0), next;
        for (; line.stepInLine(caret, true, next) != xqTextLineStatus::outside; caret = next) {
            // The index must grow, or the walk might not end, so this one stops the test.
            ASSERT_GT(next.getIndex(), caret.getIndex()) << script;
            // Equal places are allowed here, because the stops of one syllable may share a place.
            EXPECT_GE(caretX(line, next), caretX(line, caret)) << script << next.getIndex();
        }
        // The walk must get to the end of the text and not stop short within a syllable.
        EXPECT_EQ(caret.getIndex(), text.size()) << script;
    }
}

TEST_F(ShapedText, RunsAgainstTheLineStayTogether)
{
    layOut(U"x ab cd ef");
    xqTextAttr against;
    against.setEnum(xqTextAttr::RunDirection, xqTextAttr::rightToLeft);
    xqTextRange(block.get(), 2, 8).setTextAttr(against);
    // The range holds "ab cd" and the space behind it. The Latin words keep their order inside the
    // right-to-left run, while its last space, character 7, comes out at the left of them.
    EXPECT_EQ(visualOrder(line(0)), (Indexes{0, 1, 7, 2, 3, 4, 5, 6, 8, 9}));
}

TEST_F(ShapedText, CaretVisitsEachStopOnce)
{
    for (const auto direction : {xqTextAttr::leftToRight, xqTextAttr::rightToLeft}) {
        attr.setEnum(xqTextAttr::ParagraphDirection, direction);
        for (const std::u32string_view text : {mixedTexts[0], mixedTexts[1]}) {
            const xqTextDispLine& line = layOut(text);
            // Starts inside the text and first goes as far left as it can, since index 0 is not at
            // the left edge in both directions.
            xqTextPosnBase caret(block.get(), 5), next;
            while (line.stepInLine(caret, false, next) != xqTextLineStatus::outside)
                caret = next;
            EXPECT_NEAR(caretX(line, caret), line.getLeftInPoints(), 0.01);
            std::vector<double> stops{caretX(line, caret)};
            while (line.stepInLine(caret, true, next) != xqTextLineStatus::outside
                && stops.size() < 100) {
                // The caret moves on within the call, so the checks below are about the new stop.
                const double x = caretX(line, caret = next);
                // Each stop lies more than a point to the right of the last, which also rules out
                // one that is visited twice.
                EXPECT_GT(x, stops.back() + 1) << caret.getIndex();
                stops.push_back(x);
                xqTextPosnBase hit;
                line.hitTest(block.get(), points(x), hit, true);
                // Only the place is compared and not the index, because where directions meet two
                // indexes can share a place.
                EXPECT_NEAR(caretX(line, hit), x, 0.002) << caret.getIndex();
            }
            EXPECT_EQ(stops.size(), text.size() + 1);
            // The caret already stands at the last stop, so that one is dropped first. Each step
            // to the left must then meet the stop before it.
            for (stops.pop_back(); !stops.empty(); stops.pop_back()) {
                line.stepInLine(caret, false, caret);
                EXPECT_NEAR(caretX(line, caret), stops.back(), 0.002);
            }
        }
    }
}

TEST_F(ShapedText, CaretCrossesEachLineFromEdgeToEdge)
{
    const std::u32string_view text
        = U"abc السلام עולם office def שלום 12 אבגדהוזחטיכלמנסעפצ abcdefghijklmnop אב";
    for (const auto direction : {xqTextAttr::leftToRight, xqTextAttr::rightToLeft}) {
        attr.setEnum(xqTextAttr::ParagraphDirection, direction);
        for (const double width : {50, 70, 110}) {
            // The narrow columns break the text at different points, within words of either
            // direction as well as between them.
            layOut(text, width);
            const xqTextDisplay& display = block->createDisplay();
            for (const bool forward : {true, false}) {
                SCOPED_TRACE(testing::Message() << direction << ' ' << width << ' ' << forward);
                xqTextPosnBase caret(block.get(), 20);
                // Goes the opposite way first, until no step is left, so that the walk below
                // covers the whole text.
                for (int steps = 0;
                     steps < 200 && display.stepCluster(caret, !forward, caret, nullptr);)
                    ++steps;
                std::map<std::size_t, std::vector<double>> stops;
                for (int steps = 0; steps < 200; ++steps) {
                    const std::size_t index = display.locateLine(caret)->line;
                    // Places are negated on the way left, so that they must rise in both
                    // directions.
                    stops[index].push_back((forward ? 1 : -1) * caretX(line(index), caret));
                    if (!display.stepCluster(caret, forward, caret, nullptr))
                        break;
                }
                EXPECT_EQ(stops.size(), lineCount());
                for (const auto& [index, places] : stops) {
                    // Finds the first pair that does not rise. Reaching the end means that the
                    // caret neither turned back nor stood still in the line.
                    EXPECT_EQ(
                        std::ranges::adjacent_find(places, std::greater_equal()), places.end())
                        << index;
                    // As on a single line, there is one stop more than there are characters up to
                    // the visible end.
                    EXPECT_EQ(places.size(), line(index).getVisibleEnd() + 1) << index;
                }
            }
        }
    }
}

TEST_F(ShapedText, CaretFindsItsWayWithoutTheLog)
{
    xqTextDispLine& line = layOut(U"אבג");
    // Without a log the caret steps by the clusters, which placed lines otherwise don't use.
    line.setLayoutId(nullptr);
    xqTextPosnBase caret(block.get(), 1);
    // The first letter stands at the far right as glyph 2, so index 1 lies at the right edge of
    // glyph 1.
    EXPECT_NEAR(caretX(line, caret), line.getLeftInPoints() + line.getGlyph(1).x1, 0.002);
    // Two steps to the left reach the end of the text at 3, and three to the right bring the caret
    // back to its start at 0.
    for (const auto& [forward, index] :
        {std::pair{false, 2}, {false, 3}, {true, 2}, {true, 1}, {true, 0}}) {
        line.stepInLine(caret, forward, caret);
        EXPECT_EQ(caret.getIndex(), index);
    }
    EXPECT_EQ(line.stepInLine(caret, true, caret), xqTextLineStatus::outside);
}

TEST_F(ShapedText, JustifiedArabicFillsItsColumnWithKashidas)
{
    attr.setTypeface("Noto Naskh Arabic");
    attr.setLocale("ar_EG");
    attr.setEnum(xqTextAttr::ParagraphDirection, xqTextAttr::rightToLeft);
    // The margin takes 10 points from the column, which the expected width below leaves out.
    attr.setMeasure(xqTextAttr::MarginLeft, points(10));
    const auto text = U"يولد جميع الناس أحرارا متساوين في الكرامة والحقوق وقد وهبوا عقلا وضميرا "
                      U"وعليهم أن يعامل بعضهم بعضا بروح الإخاء";
    for (const Align align : {Align::right, Align::justify}) {
        attr.setHorizontalAlign(align);
        int kashidas = 0;
        // Ten widths, a point apart, leave the lines different amounts of space to fill.
        for (double width = 120; width < 130; ++width) {
            layOut(text, width);
            ASSERT_GT(lineCount(), 2u);
            for (std::size_t index = 0; index < lineCount(); ++index) {
                const xqTextDispLine& shaped = line(index);
                const auto& glyphs = shaped.getContent().glyphs;
                // Right-to-left lines end at the right edge of the column under both alignments,
                // with or without filling it.
                EXPECT_NEAR(
                    shaped.getLeftInPoints() + shaped.getGlyphEndX(glyphs.size() - 1), width, 0.05);
                // The last line ends the paragraph, and plain `justify` does not stretch it.
                if (align == Align::justify && index + 1 < lineCount()) {
                    EXPECT_NEAR(shaped.getVisibleWidth(), width - 10, 0.05);
                }
                // The text has no U+0640 of its own, so each one counted was put in to fill a
                // line.
                kashidas += std::ranges::count(glyphs,
                    *attr.getFontInstance().getFontInfo()->getGlyphID(0x640, true, true),
                    &xqTextDispGlyph::id);
                // Added glyphs must not cost a character its place in a cluster.
                EXPECT_EQ(visualOrder(shaped).size(), shaped.getCharCount());
            }
        }
        EXPECT_EQ(kashidas > 0, align == Align::justify);
    }
    attr.setHorizontalAlign(Align::justifyAll);
    // A column as wide as this must not be filled with glyphs without end.
    EXPECT_LT(layOut(U"سلام عليكم", 1e9).getGlyphCount(), 100000u);
}

TEST_F(ShapedText, JustifiesThaiAndOldDocumentsBetweenTheirIndents)
{
    attr.setHorizontalAlign(Align::justify);
    // Thai and right-to-left text are the two kinds that shaping justifies. The versions differ so
    // that both ways of learning the width can be covered, and the indents have opposite signs.
    for (const auto& [locale, version, indent, text] :
        {std::tuple{"th_TH", 306, 10.0, U"ภาษาไทย ภาษาไทย ภาษาไทย ภาษาไทย ภาษาไทย ภาษาไทย ภาษาไทย"},
            {"he_IL", 300, -10.0,
                U"שלום עולם שלום עולם שלום עולם שלום עולם שלום עולם שלום עולם"}}) {
        attr.setLocale(locale);
        attr.setMeasure(xqTextAttr::TextIndent, points(indent));
        legacy = xqTextLegacy::forVersion(version);
        layOut(text, 110);
        ASSERT_GT(lineCount(), 2u);
        EXPECT_TRUE(line(0).flags.isJustifiedByShaping);
        // An indent of 10 narrows the first line to 100 points; one of -10 leaves it 110 and
        // narrows the second instead.
        EXPECT_NEAR(line(0).getVisibleWidth(), indent > 0 ? 100 : 110, 0.05) << locale;
        EXPECT_NEAR(line(1).getVisibleWidth(), indent > 0 ? 110 : 100, 0.05) << locale;
    }
}

TEST_F(ShapedText, TooLongARightToLeftLineSticksOutOnTheLeft)
{
    attr.setLocale("he_IL");
    const xqTextDispLine& line = layOut(U"ש", 4);
    // The letter's right edge stays at the column's edge, 4 points from the left, so what doesn't
    // fit goes out at the other side.
    EXPECT_NEAR(line.getLeftInPoints() + line.getGlyphEndX(0), 4, 0.01);
}

TEST_F(ShapedText, CaretPassesOverAListMarker)
{
    layOut(U"αβ");
    xqTextRange(block.get()).wrapInStyle(xqStyleOrderedList());
    xqTextPosnBase caret(block.get(), 2);
    int steps = 0;
    while (steps < 9 && line(0).stepInLine(caret, false, caret) != xqTextLineStatus::outside)
        ++steps;
    // The two letters give two steps, from 2 to 1 and to 0. The marker before them must not add a
    // third.
    EXPECT_EQ(steps, 2);
    // The caret ends where the item's text begins, and not at the marker.
    EXPECT_NEAR(caretX(line(0), caret), 36, 0.01);
}

TEST_F(ShapedText, CaretLeavesAListItemThatRunsAgainstItsParagraph)
{
    attr.setEnum(xqTextAttr::ParagraphDirection, xqTextAttr::leftToRight);
    attr.setEnum(xqTextAttr::RunDirection, xqTextAttr::rightToLeft);
    // The texts are of right-to-left letters, of left-to-right ones, and of a control character
    // with a space.
    for (const std::u32string_view text : {U"אב", U"ab", U"\x18 "}) {
        layOut(text);
        xqTextRange(block.get()).wrapInStyle(xqStyleOrderedList());
        for (const std::size_t start : {0, 1, 2}) {
            for (const bool forward : {true, false}) {
                xqTextPosnBase caret(block.get(), start);
                int steps = 0;
                while (steps < 9
                    && line(0).stepInLine(caret, forward, caret) != xqTextLineStatus::outside)
                    ++steps;
                // Only the end of the walk matters here. A step that kept the old direction after
                // passing the marker could come back to a place it had left.
                EXPECT_LT(steps, 9) << xqString(text).view() << start << forward;
            }
        }
    }
}

TEST_F(ShapedText, SpacesItsLettersAndKeepsMarksOnThem)
{
    for (const std::u32string_view text : {U"x\u0301x\u202Fx", U"אבָג ד"}) {
        // The spacing of the turn before is still in `attr`, and the natural width must be
        // measured without it.
        attr.setMeasurePresent(xqTextAttr::ExtraSpacing, false);
        const auto markFromBase = [&](const xqTextDispLine& line) {
            // The mark is character 1 of the first text and character 2 of the second, and its
            // base comes right before it.
            const std::size_t mark = text[1] == 0x301 ? 1 : 2;
            return line.getGlyphOriginX(line.getFirstGlyphOfChar(mark))
                - line.getGlyphOriginX(line.getFirstGlyphOfChar(mark - 1));
        };
        const float width = layOut(text).getWidth(), mark = markFromBase(line(0));
        // Character 3 is the narrow no-break space in the first text and a letter in the second;
        // both must take up room.
        EXPECT_GT(line(0).getGlyph(line(0).getFirstGlyphOfChar(3)).getAdvance(), 1);
        attr.setMeasure(xqTextAttr::ExtraSpacing, points(2));
        // The mark gets no spacing, and neither does the end. The first text has five characters,
        // thus four without the mark and three gaps, and grows by 6 points.
        EXPECT_NEAR(layOut(text).getWidth(), width + 2 * (text.size() - 2), 0.01);
        // The spacing goes behind the mark, so the mark stays as far from its base as before.
        EXPECT_NEAR(markFromBase(line(0)), mark, 0.01);
    }
}

// Each layout makes new wrappers for its tabs, and frees the old ones.
TEST_F(ShapedText, TabsKeepTheirStopsAndLeaveNoFontsBehind)
{
    layOut(U"αβ\tγ\tδ\t");
    std::size_t bytes = 0;
    for (int width = 500; width < 600; ++width) {
        // The first ten layouts may still fill caches, so the count begins after them.
        if (width == 510)
            bytes = __sanitizer_get_current_allocated_bytes();
        block->setWidth(points(width));
        // The stops are 36 points apart. The tabs are characters 2, 4 and 6, so glyphs 3 and 5
        // begin at the first two stops.
        EXPECT_NEAR(line(0).getGlyph(3).x0, 36, 0.01);
        EXPECT_NEAR(line(0).getGlyph(5).x0, 72, 0.01);
        // The last tab has no text behind it and must still count in the width of the line.
        EXPECT_NEAR(line(0).getGlyph(6).x1, line(0).getWidth(), 0.01);
    }
    // Ninety layouts with three tabs each may leave 10000 bytes, about 37 for a tab, which is too
    // little for a font left behind each time.
    EXPECT_LT(__sanitizer_get_current_allocated_bytes(), bytes + 10000);
}

TEST_F(ShapedText, AnyCharactersEndInClusters)
{
    // Each pair is a first character and how many follow from it on. Marks, joiners, direction
    // controls and variation selectors are among them, so many sequences are ones that no word
    // would have.
    constexpr std::pair<char32_t, int> ranges[] = {{1, 0x7F}, {0x300, 0x70}, {0x5B0, 0x40},
        {0x600, 0x60}, {0x710, 0x30}, {0x900, 0x480}, {0xE00, 0x200}, {0x1780, 0x60}, {0x200B, 5},
        {0x202A, 6}, {0xFE00, 0x200}, {0xE0100, 2}};
    // The fixed seed gives the same texts in each run, so the round printed on a failure is enough
    // to find its text again.
    std::mt19937 random(21);
    for (int round = 0; round < 300; ++round) {
        std::u32string text;
        while (text.size() < 40) {
            const auto [first, count] = ranges[random() % std::size(ranges)];
            // Short pieces of up to five characters change the script often. A piece may also be
            // empty, which only costs another turn.
            for (int length = random() % 6; length > 0; --length)
                text += static_cast<char32_t>(first + random() % count);
        }
        // Rounds 0, 100 and 200 get 3000 copies of one character: an Arabic vowel mark, a
        // Devanagari virama and a left-to-right mark.
        if (round % 100 == 0)
            text.insert(1, 3000, U"\u064E\u094D\u200E"[round / 100]);
        attr.setHorizontalAlign(round % 2 ? Align::justifyAll : Align::left);
        attr.setEnum(xqTextAttr::ParagraphDirection, round % 3);
        // One round in fifty has a size of zero, where the glyphs have no width to divide by.
        attr.setSize(points(round % 50 == 49 ? 0 : 10));
        layOut(text, 60);
        for (std::size_t index = 0; index < lineCount(); ++index) {
            const xqTextDispLine& shaped = line(index);
            // However odd the text, no character may be lost from the clusters.
            ASSERT_EQ(visualOrder(shaped).size(), shaped.getCharCount()) << round;
            xqTextPosnBase caret = *shaped.getStartPosition();
            for (const bool forward : {true, true, false})
                shaped.stepInLine(caret, forward, caret);
        }
    }
}

TEST(GlyphSources, FollowTheEdits)
{
    shaping::EditLog log;
    const auto ligate = [&](std::initializer_list<int> components) {
        log.RecordLigatureStart();
        for (const int component : components)
            log.RecordLigatureComponent(component);
        log.RecordLigatureEnd(0);
    };
    // Writes the characters of each glyph as digits, then a plus if it is one of several, and as
    // many stars as the number of its group.
    const auto describe = [&](std::u32string_view text) {
        const auto sources = TraceGlyphSources(log, text);
        std::string all;
        for (int glyph = 0; glyph < sources.getCount(); ++glyph) {
            sources.at(glyph).characters.forEach(
                [&](std::size_t index) { all += std::to_string(index); });
            all += std::string(sources.at(glyph).isOneOfSeveral, '+')
                + std::string(sources.at(glyph).group, '*') + ' ';
        }
        // The next case starts with an empty log.
        log.clear(0);
        return all;
    };
    // Components count the glyphs as they stand at the time. After the first ligature c and d are
    // glyph 2, so the second joins a with both and passes over b, which stays a glyph of its own.
    ligate({2, 3});
    ligate({0, 2});
    EXPECT_EQ(describe(U"abcde"), "023 1 4 ") << "of a ligature, and over a mark";
    log.RecordMultiple(2, 0);
    ligate({0, 1});
    ligate({2, 3});
    log.RecordMerge(50, 1, 2);
    // The plus stays on the first glyph even after it was joined again.
    EXPECT_EQ(describe(U"abcde"), "01+ 23 4 ");
    log.RecordDeletion(1, 0);
    log.RecordReplace(3, 0, 2);
    log.RecordReplace(2, 2, 3);
    log.RecordReversal(5, 0);
    // The last character, U+0E33, stands for two glyphs without an edit that says so. The reversal
    // is recorded last and puts them in front.
    EXPECT_EQ(describe(U"abcdeำ"), "5+ 5+** 4** 3* 012* ");
}

}

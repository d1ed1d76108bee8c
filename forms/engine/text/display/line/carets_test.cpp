/*
 * Checks where carets stand in laid-out lines, and that clicks and steps lead to the same
 * positions. The tests lay text out through the fixture and compare caret places with sums worked
 * out by hand, mostly in widths of one character, or send each caret's place back through the hit
 * test. Attributes set on the fixture stay for later layouts in the same test, so the order of the
 * blocks within a test matters.
 */
#include "forms/engine/text/display/line/testing.h"
#include "forms/engine/text/styles/lists.h"
#include "forms/engine/text/styles/text_field.h"

namespace {

class CaretTest : public LineTest {
protected:
    std::size_t hitAt(double x, std::size_t lineIndex = 0)
    {
        xqTextPosnBase hit;
        // Only the status is checked for the line; that the hit is in the block itself, and not in
        // something nested, is checked below.
        EXPECT_NE(
            line(lineIndex).hitTest(block.get(), points(x), hit, false), xqTextLineStatus::outside);
        EXPECT_EQ(hit.getStream(), block.get());
        return hit.getIndex();
    }

    void expectClicksToFindTheirCarets()
    {
        const xqTextDisplay& display = block->createDisplay();
        // Runs up to and including the count, as there is a caret behind the last character too.
        // It compares the places of the carets, not the indexes, since several positions may share
        // one place.
        for (std::size_t index = 0; index <= block->getCharCount(); ++index) {
            xqTextPosnBase position(block.get(), index), hit;
            xqMeasureRect caret, found;
            // A failed ASSERT leaves only this helper; the test that called it goes on.
            ASSERT_TRUE(display.getCaretRect(position, caret, false)) << index;
            ASSERT_TRUE(
                display.hitTest(*block, {caret.x0(), (caret.y0() + caret.y1()) / 2}, hit, false));
            ASSERT_TRUE(display.getCaretRect(hit, found, false)) << index;
            EXPECT_EQ(found.y0(), caret.y0()) << index;
            EXPECT_NEAR(found.x0().getValue(), caret.x0().getValue(), 2) << index;
        }
    }
};

TEST_F(CaretTest, LinesAlignBetweenTheirMargins)
{
    attr.setMeasure(xqTextAttr::MarginLeft, points(10));
    attr.setMeasure(xqTextAttr::MarginRight, points(20));
    attr.setMeasure(xqTextAttr::RadixOffset, points(30));
    // The margins leave 10 to 80 of the 100 points, with the middle at 45. The space after "ab"
    // doesn't count, so the centred text starts one cell before 45. The radix stands at 10 + 30 =
    // 40: "12" ends there both before a point and without one, and "none", which has no digits, is
    // set to the right.
    for (auto [alignment, text, left] :
        std::initializer_list<std::tuple<Align, const char*, double>>{
            {Align::left, "ab ", 10},
            {Align::center, "ab ", 45 - cell},
            {Align::center, "  ", 45},
            {Align::right, "ab ", 80 - 2 * cell},
            {Align::justify, "a b", 10},
            {Align::radix, "12.345", 40 - 2 * cell},
            {Align::radix, "12 kg", 40 - 2 * cell},
            {Align::radix, "none", 80 - 4 * cell},
        }) {
        attr.setHorizontalAlign(alignment);
        layOut(text, 100);
        EXPECT_NEAR(caretX(0), left, near) << text;
    }
    // The comma is now the radix, so the point at index 1 is passed over and index 3 lands on 40.
    attr.setEnum(xqTextAttr::RadixChar, 3);
    layOut("1.2,3", 100);
    EXPECT_NEAR(caretX(3), 40, near);
}

TEST_F(CaretTest, PlacingAgainGivesWhatPlacingOnceDoes)
{
    // Placing must start from the line's natural widths. If it added to the last placing, going to
    // 177.7 and back to 100 would not give exactly the same caret.
    for (const Align alignment : {Align::center, Align::justifyAll, Align::combRight}) {
        attr.setHorizontalAlign(alignment);
        xqTextDispLine& placed = layOut("a b c", 100);
        const float before = placed.getCaretX(4, 0, false);
        placed.place(points(177.7));
        EXPECT_GT(placed.getCaretX(4, 0, false), before + 20);
        placed.place(points(100));
        EXPECT_EQ(placed.getCaretX(4, 0, false), before);
    }
}

TEST_F(CaretTest, JustifiedLinesFillTheirWidth)
{
    attr.setHorizontalAlign(Align::justify);
    layOut("aa b\u00A0c dd eeeeee f", 70);
    // Index 9 is behind "dd", where the first line ends, so it is stretched to 70. The last line,
    // with 8 characters, keeps its natural width.
    EXPECT_NEAR(caretX(9), 70, near);
    EXPECT_NEAR(caretX(18), 8 * cell, near);
    layOut("a b\nc d", 70);
    // A line before a line feed is not stretched either.
    EXPECT_NEAR(caretX(3), 3 * cell, near);

    xqTextTabList tabs;
    tabs.parse("left 20pt", true, false);
    attr.setTabs(tabs);
    layOut("1 2\tb c dd eeeeee f", 70);
    // Only what follows the tab is stretched: "b" stays on the stop at 20, and "dd" ends at 70.
    EXPECT_NEAR(caretX(4), 20, near);
    EXPECT_NEAR(caretX(10), 70, near);

    attr.setFontParts("Noto Sans Arabic", tenPoints, 400, 1);
    attr.setLocale("ar_EG");
    attr.setMeasure(xqTextAttr::MarginRight, points(10));
    layOut("هذا نص عربي طويل يلتف على عدة أسطر في العمود الضيق", 120);
    ASSERT_TRUE(line(0).flags.isJustifiedByShaping);
    // The right margin takes 10 of the 120 points. The text begins at the right edge, 110, and its
    // visible end is at 0.
    EXPECT_NEAR(line(0).getVisibleWidth(), 110, 0.1);
    EXPECT_NEAR(caretX(0), 110, 0.1);
    EXPECT_NEAR(caretX(line(0).getVisibleEnd()), 0, 0.1);
}

TEST_F(CaretTest, CombsCentreEachLetterInItsCell)
{
    for (auto [alignment, first] :
        {std::pair(Align::combLeft, 0), {Align::combCenter, 1}, {Align::combRight, 2}}) {
        attr.setHorizontalAlign(alignment);
        fill("Hx\u0301H", 100).setLineCharCount(5);
        // Five cells of 20 points hold three letters, so 0, 1 or 2 cells stay free before them.
        // The first H is centred in its cell: 10 less 3, half its width.
        EXPECT_NEAR(caretX(0), first * 20 + 10 - 3, 0.1);
        // The accent shares the cell of its x, so the second H, at index 3, is two cells on.
        EXPECT_NEAR(caretX(3) - caretX(0), 40, near);
    }
    fill("", 100).setLineCharCount(5);
    xqTextPosnBase(block.get()).applyAttr(attr);
    // The loop ended with combRight, so the caret of an empty text is in the middle of the fifth
    // cell: 4 * 20 + 10.
    EXPECT_NEAR(caretX(0), 90, near);
}

TEST_F(CaretTest, ALineKeepsItsEndOnlyWhereNoSpaceFollows)
{
    // Breaks into "abc ", "defgh", "ijk" with its line feed, and "l". Position 9 lies between two
    // letters and so has two places, one on each line; 4 and 13 follow a space and a line feed and
    // have only the start of the next line.
    layOut("abc defghijk\nl", 5.5 * cell);
    ASSERT_EQ(lineCount(), 4u);
    EXPECT_EQ(caretX(4, true), 0);
    EXPECT_EQ(caretX(9), 0);
    EXPECT_NEAR(caretX(9, true), 5 * cell, near);
    EXPECT_EQ(caretX(13, true), 0);
    // Clicks far to the right stop before the space or line feed that ends a line, at 3 and 12.
    EXPECT_EQ(std::vector({hitAt(99, 0), hitAt(99, 1), hitAt(99, 2), hitAt(99, 3), hitAt(-9, 1)}),
        std::vector<std::size_t>({3, 9, 12, 14, 4}));
    // The middle of a letter decides: a click just before it finds the caret to its left, one just
    // behind it that to its right.
    EXPECT_EQ(hitAt(cell * 1.49), 1u);
    EXPECT_EQ(hitAt(cell * 1.51), 2u);

    xqTextPosnBase edge;
    for (auto [lineIndex, start, end] :
        {std::tuple(0u, 0u, 3u), {1, 4, 9}, {2, 9, 12}, {3, 13, 14}}) {
        for (const bool visual : {false, true}) {
            line(lineIndex).getLineEdgePosition(block.get(), false, visual, edge);
            EXPECT_EQ(edge.getIndex(), start);
            line(lineIndex).getLineEdgePosition(block.get(), true, visual, edge);
            EXPECT_EQ(edge.getIndex(), end);
        }
    }
}

TEST_F(CaretTest, RightToLeftTextRunsFromTheRight)
{
    EXPECT_EQ(inVisualOrder(layOut("ab אבג 12 דה cd")), U"ab הד 12 גבא cd");
    // Position 3 is where the directions meet: behind the first three characters it is at 3 cells,
    // and as the start of the Hebrew text at the right end of that run, 12.
    EXPECT_NEAR(caretX(3, true), 3 * cell, near);
    EXPECT_NEAR(caretX(3), 12 * cell, near);
    xqMeasurement left, right;
    ASSERT_TRUE(line(0).getRangeExtent(
        xqTextPosnBase(block.get(), 4), xqTextPosnBase(block.get(), 6), left, right));
    // The second and third Hebrew letters stand right to left in cells 10 and 9, so the range
    // covers 9 to 11.
    EXPECT_NEAR(left.toUnits(MeasureUnit::point), 9 * cell, near);
    EXPECT_NEAR(right.toUnits(MeasureUnit::point), 11 * cell, near);

    attr.setEnum(xqTextAttr::ParagraphDirection, xqTextAttr::rightToLeft);
    attr.setHorizontalAlign(Align::right);
    EXPECT_EQ(inVisualOrder(layOut("אבג דהו abc", 8 * cell)), U" והד גבא");
    // The first line fills all 8 cells, starting at the right edge. Behind its seventh character
    // only the space is left, one cell wide.
    EXPECT_NEAR(caretX(0), 8 * cell, near);
    EXPECT_NEAR(caretX(7), cell, near);
    EXPECT_EQ(inVisualOrder(line(1)), U"abc") << "with its own levels, not the first line's";
    layOut("אב cd", 8 * cell);
    // The five characters end at cell 8 and so begin at 3; "cd" comes first from the left and ends
    // at 5.
    EXPECT_NEAR(caretX(5), 5 * cell, near) << "behind the d";
}

// Ligatures, kerning, tabs, empty paragraphs, combining marks and mixed directions have no simple
// sum of cells, so these texts are checked only by going from caret to click and back. The width
// of 70 makes them wrap.
TEST_F(CaretTest, AClickOnACaretFindsThatCaret)
{
    attr.setFontParts("Noto Sans", tenPoints, 400, 1);
    attr.setEnum(xqTextAttr::Ligatures, 1);
    attr.setFlag(xqTextAttr::Kerning, true);
    for (const char* text :
        {"An office AVAIL\tfor\u2029\u2029waffles, e\u0301 ", "Zażółć gęślą jaźń i Ελλάδα",
            "لا سلامٌ عليكم 123 ورحمة الله", "abc שָׁלוֹם עולם def", "น้ำที่ใช้ในประเทศไทย ทำงาน"}) {
        for (const Align alignment : {Align::left, Align::center, Align::justify}) {
            SCOPED_TRACE(text);
            attr.setHorizontalAlign(alignment);
            layOut(text, 70);
            expectClicksToFindTheirCarets();
        }
    }
}

TEST_F(CaretTest, StepsGoFromLeftToRight)
{
    const xqTextDispLine& mixed = layOut("ab אבג cd");
    xqTextPosnBase position(block.get());
    std::u32string passed;
    // The size limit ends the loop even if the steps never leave the line; the expected text has 9
    // characters.
    for (char32_t character = 0; passed.size() < 20
         && mixed.stepInLine(position, true, position, &character) == xqTextLineStatus::inside;)
        passed += character;
    EXPECT_EQ(passed, U"ab גבא cd");
}

TEST_F(CaretTest, StylesAreTextAndFieldsAreEnteredOnRequest)
{
    fill("ab cdef gh");
    // The style takes up no position of its own, so index 5 is still five cells in.
    xqTextRange(block.get(), 3, 7).wrapInStyle(xqStyleAnchor());
    EXPECT_NEAR(caretX(5), 5 * cell, near);
    EXPECT_EQ(hitAt(5 * cell), 5u);

    xqTextField source;
    source.setReserveSpace(points(30));
    xqTextField* field = xqTextPosnBase(block.get(), 10).insertField(source);
    // The empty field takes the 30 points it reserves and counts as one position in the block, so
    // behind it is 11.
    EXPECT_NEAR(caretX(11), 10 * cell + 30, near);
    xqTextPosnBase hit;
    line(0).hitTest(block.get(), points(10 * cell + 10), hit, true);
    EXPECT_EQ(hit.getStream(), field);

    field->setText("xyz");
    line(0).hitTest(block.get(), points(11 * cell), hit, true);
    // One cell into the field is behind its "x", which is index 1 of the field's own stream.
    EXPECT_TRUE(hit.isAt(xqTextPosnBase(field, 1)));
    line(0).hitTest(block.get(), points(200), hit, true);
    // A click beyond the line's end finds the block behind the field, not the field's end, though
    // fields may be entered.
    EXPECT_TRUE(hit.isAt(xqTextPosnBase(block.get(), 11)));
    expectClicksToFindTheirCarets();
}

TEST_F(CaretTest, ListMarkersHoldNoCaret)
{
    fill("one\u2029two");
    xqTextRange(block.get()).wrapInStyle(xqStyleOrderedList());
    EXPECT_NEAR(caretX(0), 36, near);
    // Index 4 is the first of the second item; both items start at 36, behind their markers. The
    // click at 20 is on the marker and goes to the item's start.
    EXPECT_NEAR(caretX(4), 36, near);
    EXPECT_EQ(hitAt(20, 1), 4u);
    expectClicksToFindTheirCarets();
    // The later range goes first, as deleting the first item's text would move the indexes of the
    // second.
    xqTextRange(block.get(), 5, 7).deleteText();
    xqTextRange(block.get(), 0, 3).deleteText();
    EXPECT_NEAR(caretX(0), 36, near) << "behind the marker of an empty item";
    expectClicksToFindTheirCarets();
}

TEST_F(CaretTest, ACaretMayBeAsHighAsItsFontAlone)
{
    legacy.set(18, true);
    fill("ab");
    // Only the "b" grows to 30 points. The caret before it still has the height of the fixture's
    // own font and spans the baseline.
    restyle(1, 2, [](xqTextAttr& a) { a.setSize(points(30)); });
    xqMeasureRect caret;
    line(0).getCaretRect(xqTextPosnBase(block.get(), 1), true, caret);
    const xqFontInstance& font = attr.getFontInstance();
    EXPECT_EQ(caret.getHeight(), font.getAscent() + font.getDescent());
    EXPECT_LT(caret.y0(), line(0).getBaseline(true));
    EXPECT_GT(caret.y1(), line(0).getBaseline(true));
}

TEST_F(CaretTest, DamageCoversWhatDiffers)
{
    const xqTextDispLine& old = layOut("abcdef");
    // Keeps the block of the old line alive, as the fixture lays out a new one each time. Moving
    // the pointer doesn't move the block, so the reference stays valid.
    const std::unique_ptr<xqTextBlock> kept = std::move(block);
    xqMeasureRect rect;
    EXPECT_FALSE(layOut("abcdef").getLineDamage(&old, false, rect));
    // The damage covers only the cells that differ: the changed third letter, the three that went,
    // from 3 to 6, or the two that came, from 6 to 8.
    for (auto [text, from, to] : {std::tuple("abXdef", 2, 3), {"abc", 3, 6}, {"abcdefgh", 6, 8}}) {
        ASSERT_TRUE(layOut(text).getLineDamage(&old, false, rect)) << text;
        EXPECT_NEAR(rect.x0().toUnits(MeasureUnit::point), from * cell, near) << text;
        EXPECT_NEAR(rect.x1().toUnits(MeasureUnit::point), to * cell, near) << text;
    }
}

}

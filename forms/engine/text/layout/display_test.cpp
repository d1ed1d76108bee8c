/*
 * Checks how a text display reacts to edits, mostly through two observations: which line objects
 * are still the same ones afterwards, and which heights it asked to have drawn again. The tests
 * build a text a few characters wide, edit or restyle it through positions and ranges, and compare
 * the result with numbers worked out by hand. These numbers rest on a fixed line height of 20
 * points, so that without extra spacing line n starts at 20n. Further tests cover carets, hit
 * testing, drawing limits, regions and labels, vertical text and scrolling.
 */
#include "forms/engine/base/testing.h"
#include "forms/engine/text/display/draw/line_drawing.h"
#include "forms/engine/text/display/draw/text_layout.h"
#include "forms/engine/text/layout/scroller.h"
#include "forms/engine/text/layout/testing.h"
#include "forms/engine/text/styles/lists.h"
#include "forms/engine/text/styles/text_field.h"
#include "forms/engine/text/text_error_ids.h"

#include <numeric>

namespace {

using Kind = xqTextDisplayChange::Kind;

TEST(DisplayChange, FollowsItsTextThroughLaterChanges)
{
    const xqTextStream stream;
    xqTextDisplayChange change;
    const auto span = [&] { return std::pair(change.index, change.getEnd()); };
    // The first insertion covers 50 to 52. Inserting 30 characters at 10 pushes that end to 82 and
    // pulls the start to 10; deleting 20 at 5 then takes the end back to 62 and the start to 5.
    change.set(Kind::insertion, &stream, 50, 2);
    change.set(Kind::insertion, &stream, 10, 30);
    EXPECT_EQ(span(), std::pair(10UL, 82UL));
    change.set(Kind::deletion, &stream, 5, 20);
    EXPECT_EQ(span(), std::pair(5UL, 62UL));
    EXPECT_EQ(change.kind, Kind::span);
    // A span without a stream can't be placed in the text, so the change has to widen to
    // everything.
    change.mergeSpan(nullptr, 0, 1);
    EXPECT_EQ(change.kind, Kind::everything);
    change.clear();
    change.setPoint(&stream, 3);
    // Merging a span into a recorded point keeps the point as a lower bound instead of giving it
    // up for everything.
    change.mergeSpan(&stream, 0, 1);
    EXPECT_EQ(change.kind, Kind::everythingAfterPoint);
}

class Display : public LayoutTest {
protected:
    // Expectations below are multiples of this height; changing it means working out nearly all of
    // them again.
    Display() { attr.setMeasure(xqTextAttr::LineHeight, points(20)); }

    xqTextDisplay& show(const char* text, int characters = 5)
    {
        xqTextDisplay& display = write(fill({}, widthOf(characters)), text).createDisplay();
        // The recorder is connected after the display has been created, so the first takeDamage()
        // holds nothing that was reported before this line.
        display.getConnection().setNextConnection(&damage);
        return display;
    }
    // From which height to which it was asked to draw since the last time.
    std::pair<double, double> takeDamage()
    {
        // The union starts from the first rectangle, not from an empty one that might stretch it
        // to the origin. With no rectangles there is no first one to read, hence the separate
        // case.
        const xqMeasureRect all = damage.rects.empty()
            ? xqMeasureRect()
            : std::accumulate(
                damage.rects.begin(), damage.rects.end(), damage.rects[0], UnionRects);
        damage.rects.clear();
        return {all.y0().toUnits(MeasureUnit::point), all.y1().toUnits(MeasureUnit::point)};
    }
    xqTextPosnBase at(std::size_t index) { return xqTextPosnBase(block.get(), index); }

    Damage damage;
};

TEST_F(Display, KeepsTheLinesThatAnEditLeavesAloneAndRedrawsNoOthers)
{
    xqTextDisplay& display = show("aaa¶bbb ccc ddd¶eee¶fff");
    // Holds the addresses of the outer lines, so a line that was replaced by an equal one would be
    // noticed.
    const auto ends = [&] { return std::pair(&line(0), &line(lineCount() - 1)); };
    const auto before = ends();
    // Index 10 lies in "ccc ", the third line. It becomes "ccxc ", which still fits into five
    // cells, so just 40 to 60 is drawn again.
    at(10).insertText("x");
    EXPECT_EQ(takeDamage(), std::pair(40.0, 60.0));
    // Now "ccxx" and "xxc" need a line each. The seventh line moves all that follows, so the
    // damage runs down to 7 * 20 = 140.
    at(10).insertText("xx x");
    EXPECT_EQ(linesOf(*block), "aaa |bbb |ccxx |xxc |ddd |eee |fff");
    EXPECT_EQ(takeDamage(), std::pair(40.0, 140.0));
    // Takes out the five characters inserted above. The damage still reaches 140, because the line
    // that disappears at the bottom has to be erased.
    xqTextRange(block.get(), 10, 15).deleteText();
    EXPECT_EQ(takeDamage(), std::pair(40.0, 140.0));
    EXPECT_EQ(ends(), before);
    display.requestRewrap();
    EXPECT_TRUE(damage.rects.empty());
    restyle(17, 18, [](xqTextAttr& change) { change.setHorizontalAlign(Align::right); });
    EXPECT_EQ(takeDamage(), std::pair(80.0, 100.0));

    // The two ranges differ between 1 and 6, which touches the first two lines, 0 to 40; the part
    // selected in both needs no drawing.
    display.updateSelection(
        xqTextRange(block.get(), 1, 18), xqTextRange(block.get(), 6, 18), nullptr, true);
    EXPECT_EQ(takeDamage(), std::pair(0.0, 40.0));
    display.lock(true);
    at(0).insertText("x");
    EXPECT_EQ(display.getChange().kind, Kind::none);
}

TEST_F(Display, KeepsTheLinesBeforeAnEditInAnyScript)
{
    for (const char* word : {"word ", "слово ", "שלום ", "مرحبا ", "कमल ", "中文"}) {
        std::string text;
        for (int i = 0; i < 8; ++i)
            text += word;
        show(text.c_str());
        ASSERT_GT(lineCount(), 5u) << word;
        const xqTextDispLine* const before = &line(2);
        // Appends at the very end, at least three lines behind the one watched, so its object
        // should survive whatever script decides the line breaks.
        xqTextPosn(block.get(), textEnd).insertText(word);
        EXPECT_EQ(&line(2), before) << word;
    }
}

TEST_F(Display, KeepsTheLinesFarBehindABracketThatNobodyCloses)
{
    // In bidirectional text a bracket takes its direction together with its partner. This one
    // never gets a partner, which must not make all the text behind it depend on what is typed at
    // the end.
    std::string text = "word שלום (";
    for (int i = 0; i < 200; ++i)
        text += i % 3 ? "word " : "שלום ";
    show(text.c_str());
    const std::size_t last = lineCount() - 4;
    const xqTextDispLine* const before = &line(last);
    xqTextPosn(block.get(), textEnd).insertText("שלום ");
    EXPECT_EQ(&line(last), before);
}

TEST_F(Display, KeepsTheLaterItemsOfAListUnlessTheirNumbersChange)
{
    show("a¶bb¶c¶d");
    block->setWidth(points(200));
    xqTextRange(block.get()).wrapInStyle(xqStyleOrderedList());
    const xqTextDispLine* const last = &line(3);
    // Removes one of the two b's, so there are still four items and the last keeps both its number
    // and its line.
    at(2).deleteForward();
    EXPECT_EQ(&line(3), last);
    // Removes the paragraph break after "a". Items are joined, and those behind must be numbered
    // anew.
    at(1).deleteForward();
    EXPECT_EQ(linesOf(*block), "\t1.\tab |\t2.\tc |\t3.\td");
    at(1).insertParagraph();
    EXPECT_EQ(linesOf(*block), "\t1.\ta |\t2.\tb |\t3.\tc |\t4.\td");
}

TEST_F(Display, WhatAFieldShowsStandsInTheParagraphAroundIt)
{
    show("bb¶cc", 10);
    restyle(0, 5, [](xqTextAttr& change) {
        change.setHorizontalAlign(Align::right);
        change.setMeasure(xqTextAttr::SpaceAfter, points(7));
    });
    xqTextField field;
    field.setText("aa");
    attr.setHorizontalAlign(Align::left);
    xqTextRange(&field).setTextAttr(attr);
    at(0).insertField(field);
    // The field's own left alignment must not count: "aabb" is four cells and ends at the right
    // edge of ten.
    EXPECT_NEAR(line(0).getLeft().toUnits(MeasureUnit::point), widthOf(10) - 4 * cell, 0.01);
    // One line of 20 points plus the 7 after the paragraph.
    EXPECT_EQ(line(1).getTop() - line(0).getTop(), points(27));
}

TEST_F(Display, StepsThroughLinesWhoseLinkHasGoneWhileItIsSuspended)
{
    xqTextDisplay& display = show("абв где жз");
    block->setWidth(points(200));
    xqTextRange(block.get(), 2, 6).wrapInStyle(xqStyleAnchor());
    display.suspend();
    xqTextRange(block.get(), 2, 6).deleteText();
    // Runs up to and including the character count, so that the end of the text is tried as a
    // position too.
    for (std::size_t index = 0; index <= block->getCharCount(); ++index) {
        xqTextPosnBase position(block.get(), index);
        position.nextCluster(0, true);
        EXPECT_LE(position.getIndex(), block->getCharCount());
        position.prevCluster(0, true);
        EXPECT_EQ(position.getStream(), block.get());
    }
}

TEST_F(Display, FindsLinesAndCaretsByPlaceAndNumber)
{
    xqTextDisplay& display = show("aaaa b¶cccc dd");
    EXPECT_EQ(display.locateLine(at(5))->line, 1U);
    xqMeasureRect caret;
    // Index 5 is both the end of the first line and the start of the second; with this flag the
    // caret stands on the first.
    display.getCaretRect(at(5), caret, true);
    EXPECT_EQ(caret.y0(), points(0));
    EXPECT_EQ(display.getCaretBaseline(at(7), false).y, line(2).getBaseline(false));
    EXPECT_EQ(display.getLinesExtent(1, 3), points(40));
    EXPECT_EQ(display.getLineTop(9), points(0));

    xqTextPosnBase position = at(3);
    EXPECT_FALSE(position.moveLineUp());
    EXPECT_TRUE(position.moveLineDown());
    EXPECT_EQ(position.getIndex(), 6U);
    // The line "b" is too short for column 3, so the caret stopped at its end, 6. The column is
    // remembered all the same: the next line starts at 7, and 7 + 3 = 10.
    EXPECT_TRUE(position.moveLineDown());
    EXPECT_EQ(position.getIndex(), 10U);
    EXPECT_TRUE(position.setFromPoint({points(500), points(60)}));
    EXPECT_EQ(position.getIndex(), 14U);
    EXPECT_FALSE(position.setFromPoint({points(5), points(81)}));

    bool followsBreak = false;
    std::size_t number = 0;
    EXPECT_EQ(
        display.findLineAtOffset(points(45), position, followsBreak, true, number), points(40));
    EXPECT_EQ(std::tuple(position.getIndex(), followsBreak, number), std::tuple(7, true, 2));
    EXPECT_EQ(display.countLinesAbove(points(900), true), 3U);
    restyle(8, 9, [](xqTextAttr& change) { change.setEnum(xqTextAttr::Widows, 2); });
    // Three lines end above 65, but the third would be parted from the last line of its paragraph.
    // Two widows are required, so both go over and 2 lines remain.
    EXPECT_EQ(display.countLinesAbove(points(65), false), 2U);

    std::vector<xqMeasureRect> rects;
    EXPECT_TRUE(display.getSelectionRects(xqTextRange(block.get(), 5, 9), rects));
    EXPECT_EQ(std::pair(rects.front().y0(), rects.back().y1()), std::pair(points(20), points(60)));

    xqTextStream rest;
    // There are four lines, so this split moves nothing; the next one moves the last two.
    display.splitAtLine(4, &rest);
    display.splitAtLine(2, &rest);
    EXPECT_EQ(block->getPlainText(), "aaaa b");
    EXPECT_EQ(rest.getPlainText(), "cccc dd");
}

TEST_F(Display, DrawsTheLinesInsideTheClipAndStopsAtTheLimit)
{
    xqTextDisplay& display = show("a¶b¶c¶d");
    const auto drawn = [&](const xqMeasureRect& clip, bool isLimited, bool isComplete) {
        Screen screen;
        EXPECT_EQ(
            display.draw({screen}, clip, xqTextDisplay::ContentMode::text, isLimited), isComplete);
        return screen.driver.baselines;
    };
    EXPECT_EQ(drawn({}, false, true).size(), 4U);
    // The first line ends exactly where the clip starts and the last starts exactly where it ends;
    // merely touching doesn't count.
    EXPECT_EQ(drawn({{}, points(20), points(50), points(60)}, false, true),
        (std::set{line(1).getBaseline(false), line(2).getBaseline(false)}));
    // The third line ends at 60. The frame's draw() tolerates a thousandth of a point, so 59.999
    // lets it through and 59.998 does not.
    block->setHeight(points(59.999));
    EXPECT_EQ(drawn({}, true, false).size(), 3U);
    block->setHeight(points(59.998));
    EXPECT_EQ(drawn({}, true, false).size(), 2U);
}

TEST_F(Display, RendersTheLinesBetweenTwoPositions)
{
    write(fill({}), "a¶b¶c¶d");
    xqTextLayout layout;
    const xqTextPosnBase from = at(2);
    const xqTextPosnBase to = at(4);
    // Position 4 is where the line "c" starts, and that line is included.
    EXPECT_TRUE(block->renderInto(layout, true, &from, &to));
    ASSERT_EQ(layout.getLines().size(), 2U);
    EXPECT_EQ(layout.getLines()[1]->getText().view()[0], 'c');
    const xqTextPosnBase nowhere;
    EXPECT_FALSE(block->renderInto(layout, true, &from, &nowhere));
}

TEST_F(Display, RegionsGrowAlignAndRefuseWithinTheirLimits)
{
    attr.setHorizontalAlign(Align::right);
    attr.setVerticalAlign(xqTextAttr::VerticalAlign::bottom);
    xqTextRegion region;
    region.setMinWidth({});
    region.setMinHeight(points(50));
    region.setHeight(points(50));
    xqTextDisplay& display = write(region, "aaaa¶b").createDisplay();
    const auto textRect = [&] { return display.getTextRect(false); };
    // Two lines take 40 of the 50 points, and bottom alignment leaves the other 10 above them.
    EXPECT_EQ(textRect().y0(), points(10));
    EXPECT_NEAR(textRect().x1().toUnits(MeasureUnit::point), 4 * cell, near);
    region.setFixedSize(points(60), points(45));
    EXPECT_EQ(textRect().y0(), points(5));
    EXPECT_NEAR(textRect().x1().toUnits(MeasureUnit::point), 60, near);

    // A third line would need 60 points where 45 are allowed. The refused text must leave no
    // trace, as the next check shows.
    EXPECT_EQ(errorOf([&] { region.appendText("\nc"); }), TextError::noRoom);
    EXPECT_EQ(linesOf(region), "aaaa |b");
    region.setOverflowCheck(false);
    region.setWidth(points(widthOf(2)));
    EXPECT_EQ(linesOf(region), "aa|aa |b");
    EXPECT_EQ(region.getFrameRect().y1(), points(50));

    xqTextRegion copy(region);
    EXPECT_EQ(copy.getMaxWidth(), region.getMaxWidth());
    xqTextLabel label;
    EXPECT_EQ(linesOf(write(label, "never wrapped, however long")), "never wrapped, however long");
    // With bottom alignment the label's single line lies above the origin.
    EXPECT_EQ(label.getFrameRect().y0(), points(-20));
    EXPECT_EQ(xqTextLabel(label).getContext(), label.getContext());
}

TEST_F(Display, ItsOwnAttributeHoldsThroughEdits)
{
    xqTextLabel label;
    label.setServices({&pool, &service});
    xqTextDisplay& display = label.attachDisplayWithAttr(&attr);
    label.appendText("ab\ncd");
    label.appendText("e");
    EXPECT_EQ(display.getTextRect(false).y1(), points(40));
    EXPECT_NEAR(display.getTextRect(false).x1().toUnits(MeasureUnit::point), 3 * cell, near);
    label.clear();
    // Clearing the label drops its display, so the reference taken above must not be used from
    // here on.
    EXPECT_FALSE(label.getDisplay());
    EXPECT_EQ(linesOf(write(label, "again")), "again");
}

TEST_F(Display, VerticalTextRunsDownwardsFromTheRight)
{
    attr.setEnum(xqTextAttr::GlyphProgression, 1);
    // Lines run downwards here, so it is the height of five cells that breaks them; the width of
    // 100 gives room for columns.
    fill("aaa bbb", 100).setHeight(points(widthOf(5)));
    EXPECT_EQ(linesOf(*block), "aaa |bbb");
    xqMeasureRect caret;
    xqTextPosnBase position = at(5);
    position.getCaretRect(caret);
    // Columns are filled from the right: the first takes 80 to 100, the second 60 to 80.
    EXPECT_EQ(std::pair(caret.x0(), caret.x1()), std::pair(points(60), points(80)));
    // The caret is one cell down the second column; the same height in the first column is index
    // 1.
    EXPECT_TRUE(position.setFromPoint({points(90), caret.y0()}));
    EXPECT_EQ(position.getIndex(), 1U);
}

TEST_F(Display, ScrollsNoFurtherThanShowsTheCaret)
{
    Screen screen;
    auto scroller = std::make_unique<xqTextScroller>();
    scroller->axes = xqGfxScrollingObj::Axes::both;
    scroller->setViewRect({{}, {}, points(30), points(60)});
    scroller->attachEnv(screen);
    write(fill({}), "a¶b¶c¶d¶e¶f¶g¶hhhhhhhhhh").createDisplay(scroller.get(), &screen);
    xqGfxScrollingEnv& view = *scroller->findScrollingEnv(screen);
    const auto topLineFor = [&](std::size_t index) {
        at(index).placeCaret(&screen);
        return view.getVerticalPosition();
    };
    EXPECT_EQ(topLineFor(4), 0);
    EXPECT_EQ(topLineFor(6), 1);
    EXPECT_EQ(topLineFor(24), 5);
    // The last line is ten cells long, so its end is brought just to the right edge of the view.
    EXPECT_NEAR(view.getOffset().x.toUnits(MeasureUnit::point), 30 - 10 * cell, near);
    EXPECT_EQ(topLineFor(10), 5);
    EXPECT_EQ(topLineFor(2), 1);

    // What is looked for lies above the first line, which no longer starts at the top.
    restyle(0, 1,
        [](xqTextAttr& change) { change.setVerticalAlign(xqTextAttr::VerticalAlign::middle); });
    // The eight lines need 160 of 180 points, so middle alignment starts them at 10.
    scroller->setViewRect({{}, {}, points(30), points(180)});
    view.scrollToPositions(0, 5);
    EXPECT_EQ(topLineFor(0), 0);

    // The display must get through an edit after its scroller has been destroyed.
    scroller.reset();
    at(0).insertText("x");
}

}

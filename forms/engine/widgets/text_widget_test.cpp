/*
 * Drives a text widget with keys, the mouse and owner calls, then checks the text, the selection,
 * what listeners heard, repaints, scrolling and font sizes. Each test calls show for a fresh
 * region and may call it again to start over. The watcher logs events, and its rewrite function
 * can alter or refuse a change before it is made. Expected texts use a notation in which ¶ is a
 * paragraph mark, {ol {li a}} a list, {a x} a link and *x* weighted text.
 */
#include "forms/engine/base/testing.h"
#include "forms/engine/markup/testing.h"
#include "forms/engine/text/model/testing.h"
#include "forms/engine/text/text_error_ids.h"
#include "forms/engine/widgets/editing/auto_font_size.h"
#include "forms/engine/widgets/testing.h"

#include <random>

namespace {

using namespace WidgetKeys;
using namespace WidgetModifier;

const auto numbers
    = xqTextEditor::makeListCommand(StyleKind::orderedList, ListFormat::decimal, 1, false, false);

// Leaves a change with nothing to insert and nothing to replace, so carrying it out would alter
// nothing.
void refuse(xqWidgetTextChange& change)
{
    change.clearText();
    change.range.setEnd(change.range.getStart());
}

// A box on a region of its own, sized in character cells and rows. One row means a box with a
// single line that doesn't wrap.
class TextBox : public WidgetTest {
protected:
    void show(const xqString& text, int columns = 30, int rows = 5)
    {
        // The box holds a plain pointer to the region, so it lets go before the old region is
        // destroyed.
        box.detach();
        region = std::make_unique<xqTextRegion>();
        prepare(*region, text, widthOf(columns), rows * row);
        region->setNoWrap(rows == 1);
        box.setSize(points(widthOf(columns)), points(rows * row));
        box.attach(region.get(), &screen);
        box.setMultiLine(rows > 1);
        // Showing again in one test is harmless here, as a listener already in the list isn't
        // added twice.
        box.addListener(watcher);
        box.activate({});
        // Drops what attaching and activating logged, so that a test sees its own events only.
        watcher.take();
    }
    // Sends the keys one by one and checks that none causes more than one repaint.
    void type(std::u16string_view keys, WidgetModifiers modifiers = 0)
    {
        for (const char16_t key : keys) {
            watcher.repaints = 0;
            box.onKeyDown(key, modifiers);
            EXPECT_LE(watcher.repaints, 1);
        }
    }
    std::string text() { return describe(*region); }
    double fontSize()
    {
        xqTextAttr common;
        xqTextRange(region.get()).getTextAttr(common);
        return common.getSize().toUnits(MeasureUnit::point);
    }

    // Declared before the box so that it is destroyed after it, since the box points to it.
    std::unique_ptr<xqTextRegion> region;
    WithScrollBar<xqTextWidget> box;
};

TEST_F(TextBox, KeysAndTheMouseEdit)
{
    show("one two");
    type(u"é");
    EXPECT_EQ(watcher.take(), "change(é) selection ");
    EXPECT_EQ(watcher.repaints, 1);
    // Activation left the caret at the end, so é is the eighth character and the caret stands
    // eight cells in.
    EXPECT_NEAR(screen.driver.caret.x.toUnits(MeasureUnit::point), 8 * cell, 1);
    // With alternate the backspace takes the whole word "twoé". The keys after it add a line with
    // "x" and go back to the start, where the last one removes the "o".
    type(u"\b", alternate);
    type(u"\rx\x02\x1c\x1e\x7f");
    EXPECT_EQ(box.getText(), "ne \rx");
    type(u"\x04", extend | alternate);
    type(u"\x1d\b");
    EXPECT_EQ(box.getText(), "ne \r");

    click(box, at(7, 5));
    box.onDoubleClick(at(7, 5), 0);
    EXPECT_TRUE(box.getSelectedText().view().starts_with("ne"));
    // The drag covers just the "n", so clearing leaves "e " on the first line.
    box.onMouseDown(at(0, 5), 0);
    box.onMouseMove(at(6, 5), 0);
    box.onMouseUp(at(6, 5), 0);
    box.clear();
    box.setEditable(false);
    type(u"a\b\x7f\r");
    EXPECT_EQ(box.getText(), "e \r");
    // Neither key is used up by the box, so both return false.
    EXPECT_FALSE(box.onKeyDown(tab, 0) || box.onKeyDown(escape, 0));
}

TEST_F(TextBox, InsertionsAreCutToTheLimitAndTheBox)
{
    show("12345678");
    box.setMaxChars(10);
    // Seven characters stay when the eighth is replaced, so a limit of 10 leaves room for three of
    // the five. The listener hears of the cut before the change.
    box.setSelection(7, 8);
    box.insertText("abcde");
    EXPECT_EQ(watcher.take(), "cut(abcde) change(abc) selection ");
    box.setText("a text that is too long");
    EXPECT_EQ(text(), "a text tha");

    for (const auto align : {Align::left, Align::center, Align::right}) {
        attr.setHorizontalAlign(align);
        show("ab", 5, 1);
        // Five cells hold "ab" and three more letters, however the line is aligned. The typed "z"
        // then finds no room.
        box.insertText("cdefghijk");
        type(u"z");
        EXPECT_EQ(text(), "abcde");
    }
    attr.setHorizontalAlign(Align::combLeft);
    show("a", 30, 1);
    // Here the number of comb cells sets the limit, not the width, which would hold 30.
    region->setLineCharCount(3);
    type(u"bcd");
    EXPECT_EQ(text(), "abc");

    attr.setHorizontalAlign(Align::left);
    show("a¶b", 4, 2);
    box.setRichText(true);
    // The second row has four cells: "bbb" and the blank fill it. "ccc" and the return would each
    // need a third row, so neither gets in.
    box.insertText("bb ccc");
    type(u"\r");
    EXPECT_EQ(text(), "a¶bbb ");
    // Fitting the insertion mustn't leave the overflow check switched off.
    EXPECT_TRUE(region->getOverflowCheck());
}

TEST_F(TextBox, ListenersRefuseAndRewrite)
{
    show("one two", 10, 1);
    region->setTextAttr(4, 7, weighted());
    box.setSelection(2, 6);
    watcher.rewrite = refuse;
    // Typing, deleting, list formatting and normalizing all have to ask the listeners. After the
    // refusals, the text and the selection from 2 to 6 are as they were.
    type(u"x\b");
    box.applyListFormat(numbers);
    box.normalizeEditorText();
    EXPECT_EQ(text(), "one |*two*");
    EXPECT_EQ(box.getSelectedText(), "e tw");

    watcher.rewrite = [](xqWidgetTextChange& change) {
        change.setText("far too long");
        // The listener moves the target as well: characters 0 to 3, "one", give way to the new
        // text, and 4 to 7 of the result, "too", are then selected.
        change.setSelectionChars(0, 3);
        change.setPendingSelection(4, 7);
    };
    // Sixteen characters don't fit in ten cells, so the error is reported, yet a listener's own
    // text stands uncut.
    EXPECT_EQ(errorOf([&] { box.insertText("x"); }), TextError::noRoom);
    EXPECT_EQ(text(), "far too long |*two*");
    EXPECT_EQ(box.getSelectedText(), "too");

    // A listener may destroy the text in the middle of a change. The "x" has to survive that, and
    // the "y" reaches a box with no text at all.
    watcher.rewrite = [&](xqWidgetTextChange&) {
        box.detach();
        region.reset();
    };
    type(u"xy");
}

TEST_F(TextBox, AnErrorOrAWantOfRoomLosesNothing)
{
    show("one two", 10, 1);
    region->setMultiLine(false);
    box.selectAll();
    // The region itself takes one line only, so the line feed is an error. The selected text must
    // not be gone by then.
    EXPECT_EQ(errorOf([&] { box.insertText("a\nb"); }), TextError::holdsOneLine);
    EXPECT_EQ(box.getSelectedText(), "one two");

    show("a¶b", 12, 2);
    region->wrapInStyle(0, 3, xqStyleOrderedList());
    // An editor without the widget reports a want of room instead of cutting the insertion. Four
    // lines can't fit in two rows, so the list and the two selected characters must come back
    // whole.
    xqTextEditor plain(region.get(), nullptr);
    plain.select(xqTextRange(region.get(), 1, 3));
    EXPECT_EQ(errorOf([&] { plain.insertText("1\n2\n3\n4"); }), TextError::noRoom);
    EXPECT_EQ(text(), "{ol {li a¶}{li b}}");
    EXPECT_EQ(plain.getSelection().getLength(), 2U);
}

TEST_F(TextBox, ListsComeWithoutTheirHelperSpace)
{
    // The caret stands in the empty paragraph. Without a limit it becomes an item and no extra
    // character stays behind. The text already has four characters, so a limit of 4 prevents the
    // list, just as a refusal does.
    for (const auto& [limit, refuses, expected] :
        {std::tuple{0, false, "a¶{ol {li ¶}}b"}, {4, false, "a¶¶b"}, {0, true, "a¶¶b"}}) {
        show("a¶¶b");
        box.setMaxChars(limit);
        watcher.rewrite = refuses ? refuse : nullptr;
        box.setSelection(2, 2);
        box.applyListFormat(numbers);
        EXPECT_EQ(text(), expected);
    }
    watcher.rewrite = nullptr;
    // The first row is full and so are both rows, so there is no place for an item's number and
    // the text stays unchanged.
    show("abcdefgh¶b", 8, 2);
    box.setSelection(0, 1);
    box.applyListFormat(numbers);
    EXPECT_EQ(text(), "abcdefgh¶b");

    show("a");
    box.setRichText(true);
    box.applyListFormat(numbers);
    // The return carries the list on with a new item, and the backspace takes only the "c".
    type(u"\rbc\b");
    EXPECT_EQ(text(), "{ol {li a¶}{li b}}");
}

TEST_F(TextBox, FormatsAndLinksKeepTheStructure)
{
    // The same steps run on plain paragraphs and on list items, as replacing the text must not
    // lose the items.
    for (const bool isList : {false, true}) {
        show("one two¶x");
        box.setRichText(true);
        if (isList)
            region->wrapInStyle(0, textEnd, xqStyleOrderedList());
        const std::string plain = text();
        box.setSelection(4, 7);
        box.setSelectionAttr(TextChangeKind{2}, weighted());
        box.makeLink("there");
        EXPECT_EQ(text(), isList ? "{ol {li one {a *two*}¶}{li x}}" : "one {a *two*}¶x");
        // A caret inside the link, which covers 4 to 7, is enough to find it and to remove it.
        box.setSelection(5, 5);
        EXPECT_EQ(box.getLinkTarget(), "there");
        box.removeLink();
        box.setSelection(1, 1);
        // Together with the removal this brings back the text from before the formatting, and the
        // caret stays at 1.
        box.normalizeEditorText();
        EXPECT_EQ(text(), plain);
        EXPECT_EQ(box.getSelection().getEnd().getIndex(), 1U);
    }

    xqTextAttr turned, now;
    turned.setEnum(xqTextAttr::ParagraphDirection, xqTextAttr::rightToLeft);
    box.setSelectionAttr(TextChangeKind::paragraphDirection, turned);
    box.getSelectionAttr(now);
    // No alignment was set: it follows from the direction of the paragraph.
    EXPECT_EQ(now.getHorizontalAlign(), Align::right);
}

TEST_F(TextBox, RestylingMovesNoBorderOfAList)
{
    show("one¶two");
    box.setRichText(true);
    region->wrapInStyle(4, 7, xqStyleOrderedList());
    // The selection begins in a paragraph and ends inside an item. The link is made in two parts,
    // "ne" and "tw", and the paragraph mark between them stays outside both.
    box.setSelection(1, 6);
    box.normalizeEditorText();
    box.makeLink("there");
    EXPECT_EQ(text(), "o{a ne}¶{ol {li {a tw}o}}");

    show("one");
    // The field has to come through both restylings as a field, not as the letter it shows.
    region->insertField(xqTextPosnBase(region.get(), 1), xqTextField())->setText("x");
    region->wrapInStyle(0, textEnd, xqStyleOrderedList());
    box.selectAll();
    box.makeLink("there");
    box.removeLink();
    EXPECT_EQ(text(), "{ol {li o[x]ne}}");
}

TEST_F(TextBox, ReturnAndBackspaceLeaveAList)
{
    // The first two paragraphs are the list. With the switches on, a return in an empty item
    // leaves the list, and a backspace at the start of an item takes it out before a second one
    // joins the lines. With them off, "x" stays in the list and one backspace joins the items.
    for (const auto& [areOn, caret, keys, expected] : {
             std::tuple{true, 3, u"\r\rx", "{ol {li a¶}{li b¶}}x¶c"},
             {true, 2, u"\b", "{ol {li a¶}}b¶c"},
             {true, 2, u"\b\b", "{ol {li ab¶}}c"},
             {false, 3, u"\r\rx", "{ol {li a¶}{li b¶}{li x¶}}c"},
             {false, 2, u"\b", "{ol {li ab¶}}c"},
         }) {
        show("a¶b¶c");
        box.setRichText(true);
        region->wrapInStyle(0, 3, xqStyleOrderedList());
        box.setSelection(caret, caret);
        SetListKeySwitches(areOn, areOn);
        type(keys);
        EXPECT_EQ(text(), expected);
    }
    // The switches outlive the test, and the last row turned them off.
    SetListKeySwitches(true, true);
}

TEST_F(TextBox, AnEditorsHooksHearOfEachStep)
{
    struct Recorder final : xqWidgetTextEditor {
        using xqWidgetTextEditor::xqWidgetTextEditor;
        void onChangeProposed(xqWidgetTextChange&) override { log += "proposed "; }
        void onChangeAccepted(xqWidgetTextChange&) override { log += "accepted "; }
        void onChangeCommitted(bool isUntouched) override { log += isUntouched ? "on " : "anew "; }
        void onChangeApplied(xqWidgetTextChange&) override { log += "applied"; }
        void onChangeFailed(bool) override { log += "failed"; }
        std::string log;
    } editor(box);
    show("a", 5, 1);
    editor.attachStream(region.get(), false);
    editor.isMultiLine = false;
    // Makes the next insertion count as a new step rather than as part of the one before. The
    // refused change doesn't use this up, so the first accepted one logs "anew" and the second
    // "on".
    editor.hasCaretMoved = true;
    const auto stepsWith = [&](std::function<void(xqWidgetTextChange&)> rewrite) {
        watcher.rewrite = rewrite;
        // Catches the error of an insertion that fails, so that its log can still be read.
        errorOf([&] { editor.insertText("x"); });
        return std::exchange(editor.log, {});
    };
    EXPECT_EQ(stepsWith(refuse), "proposed ");
    EXPECT_EQ(stepsWith(nullptr), "proposed accepted anew applied");
    EXPECT_EQ(stepsWith(nullptr), "proposed accepted on applied");
    // "too long" doesn't fit in five cells, so the change fails after it was accepted and is
    // neither committed nor applied.
    EXPECT_EQ(stepsWith([](xqWidgetTextChange& change) { change.setText("too long"); }),
        "proposed accepted failed");
}

TEST_F(TextBox, PointsAndRepaintsGoByTheContentRectangle)
{
    show("a\nb\ncd\ne\nf", 10, 5);
    box.setSize(points(100), points(100));
    // This has to follow setSize, which makes the content rectangle the whole box again. It shows
    // two of the five rows.
    box.setContentRect({at(20, 30), at(20 + widthOf(10), 30 + 2 * row)});
    region->setOverflowCheck(false);
    box.setupScrolling(xqTextWidget::Orientation::vertical, true);
    // Character 4 is the "c" of the third line, which goes to the top at position 2.
    box.moveCaretToPosition(box.getPositionAt(4));
    EXPECT_EQ(box.getScrollBar()->getPosition(), 2);
    // One cell in from the content's left edge and within its first row, so "x" lands between "c"
    // and "d".
    click(box, at(20 + cell, 35));
    type(u"x");
    EXPECT_EQ(box.getText(), "a\rb\rcxd\re\rf");
    EXPECT_TRUE(watcher.repainted.containsPoint(at(20 + 2 * cell, 35)));
    // The caret is kept in the content's coordinates, so its top on the device is that of the
    // content rectangle, 30.
    EXPECT_NEAR(box.toDeviceCoords(screen.driver.caret).y.toUnits(MeasureUnit::point), 30, 2);
}

TEST_F(TextBox, WhateverIsTypedFitsAndComesBackFromMarkup)
{
    RichText markup;
    markup.base = attr;
    for (unsigned seed = 0; seed < 300; ++seed) {
        // The generator starts from the seed, which a failure prints, so that run can be looked at
        // by itself.
        std::mt19937 random(seed);
        show("one two¶three", 24, 5);
        box.setRichText(true);
        for (int count = 0; count < 40; ++count) {
            // About one step in eight is refused, and the text must then be the same as before it.
            const bool refuses = random() % 8 == 0;
            watcher.rewrite = refuses ? refuse : nullptr;
            const std::string before = text();
            constexpr std::u16string_view keys = u"ab  \r\b\x7f\x1c\x1c\x1d\x1e\x1f";
            xqTextStream copied;
            switch (random() % 16) {
            case 0:
                box.applyListFormat(numbers);
                break;
            case 1:
                box.makeLink("there");
                break;
            case 2:
                box.normalizeEditorText();
                break;
            case 3:
                // Puts in up to eight characters from the start of the text, with whatever
                // structure they have, or none at all.
                region->copySpanTo(copied, 0, random() % 9);
                box.getEditor().insertStream(copied);
                break;
            default:
                // Three quarters of the steps are keys, and about half of those extend the
                // selection.
                type(keys.substr(random() % keys.size(), 1), random() % 2 * extend);
            }
            ASSERT_EQ(findFault(*region), "") << seed;
            ASSERT_TRUE(!refuses || text() == before) << seed << before << ' ' << text();
        }
        xqTextStream again;
        again.setServices(region->getServices());
        markup.readInto(again, markup.write(*region));
        // Blanks and paragraph separators are left out of the comparison, so it shows that no
        // other character is lost or added on the way through markup.
        const auto lettersOf = [](const xqTextStream& stream) {
            return stream.getPlainText().replaceAll(" ", "").replaceAll("\u2029", "");
        };
        ASSERT_EQ(lettersOf(again), lettersOf(*region)) << seed << text();
    }
}

TEST_F(TextBox, TheBarAndTheCaretFollowTheText)
{
    show("a", 30, 4);
    region->setOverflowCheck(false);
    box.setupScrolling(xqTextWidget::Orientation::vertical, true);
    box.activate({});
    const xqScrollWidget& bar = *box.getScrollBar();
    EXPECT_FALSE(bar.isScrollable());
    type(u"\rb\rc\rd\re\rf");
    // Six lines in four rows leave two above the view, and the caret is in the fourth row shown.
    EXPECT_EQ(bar.getPosition(), 2);
    EXPECT_NEAR(screen.driver.caret.y.toUnits(MeasureUnit::point), 3 * row, 2);

    // This hits the bar at the right edge and scrolls up by one line. The next click, in the top
    // row, therefore lands on "b", which the key then deletes.
    click(box, at(widthOf(30) - 5, 5));
    EXPECT_EQ(watcher.repainted, box.getExtent());
    click(box, at(0, 5));
    type(u"\x7f");
    EXPECT_EQ(box.getText(), "a\r\rc\rd\re\rf");
    box.moveCaretToPosition(box.getPositionAt(3));
    // The line with "c" was already in view, but moving the caret this way brings it to the top.
    EXPECT_EQ(bar.getPosition(), 2);
    // One line needs no scrolling, so the bar must go back to 0 as well.
    box.setText("short");
    EXPECT_FALSE(bar.isScrollable() || bar.getPosition() > 0);

    show("", 5, 1);
    region->setOverflowCheck(false);
    box.setupScrolling(xqTextWidget::Orientation::horizontal, false);
    type(u"0123456789");
    // Ten digits in five cells: the text scrolls sideways and keeps the caret at the right edge.
    EXPECT_NEAR(screen.driver.caret.x.toUnits(MeasureUnit::point), widthOf(5), 2);
}

TEST_F(TextBox, AnAutomaticFontFollowsTheText)
{
    attr.setMeasure(xqTextAttr::LineHeight, {});
    // Without a size of its own the text takes one that fits the box.
    attr.setSize({});
    for (const auto align : {xqTextAttr::VerticalAlign::top, xqTextAttr::VerticalAlign::middle,
             xqTextAttr::VerticalAlign::bottom}) {
        attr.setVerticalAlign(align);
        show("", 10, 1);
        box.setEditorFitMode(true);
        box.activate({});
        EXPECT_NEAR(fontSize(), 10, 2);
        type(u"mmmmmmmmmmmmmmmmmmmm");
        EXPECT_NEAR(fontSize(), 5.1, 0.1);
        box.insertText("mmmmmmmmmm");
        // The font shrinks only so far. Of the ten letters five still get in, which makes 25.
        EXPECT_EQ(box.getCharCount(), 25U);
        box.setText("m");
        EXPECT_NEAR(fontSize(), 10, 2);
    }

    attr.setVerticalAlign(xqTextAttr::VerticalAlign::top);
    show("a", 10, 3);
    box.setEditorFitMode(true);
    box.activate({});
    EXPECT_EQ(fontSize(), 12);
    type(u"\rb\rc\rd");
    // Four lines in a box for three make the font smaller, though each line is short.
    EXPECT_NEAR(fontSize(), 7.5, 1);

    const xqString items[] = {"ab", "twenty characters ab", "twenty characters cd"};
    // Of two entries with twenty characters each, the first is given.
    EXPECT_EQ(FindWidestText(*region, items), items[1]);
    EXPECT_NEAR(
        FitChoiceFontSize(region.get(), {{}, at(60, 30)}, items[1]).toUnits(MeasureUnit::point), 5,
        0.1);
    EXPECT_EQ(FitChoiceFontSize(region.get(), {{}, at(60, 9)}, ""), points(9));
}

}

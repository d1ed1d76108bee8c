/*
 * Drives an editor over a laid-out block and checks the text, selection and caret that come out. A
 * test opens a text before it uses the editor, because the editor is built on the display that
 * open creates. From then on select places the selection, and state shows the outcome as one
 * string to compare. The screen's driver records where the caret went.
 */
#include "forms/engine/text/edit/editor.h"

#include "forms/engine/text/layout/testing.h"
#include "forms/engine/text/styles/text_field.h"

namespace {

class Editor : public LayoutTest {
protected:
    // With lines fixed at 20 points, the second one starts at y 20, and a point at y 5 lies in the
    // first.
    Editor() { attr.setMeasure(xqTextAttr::LineHeight, points(20)); }
    ~Editor() override { editor.reset(); }

    void open(const char* text, int characters = 20)
    {
        write(fill({}, widthOf(characters)), text).createDisplay();
        editor.emplace(block.get(), &screen);
    }
    void select(std::size_t anchor, std::size_t focus)
    {
        editor->select(xqTextRange(block.get(), anchor, focus));
    }
    // The text with brackets around the selection.
    std::string state()
    {
        const std::size_t start = editor->getSelection().getStart().getIndex();
        const std::size_t end = editor->getSelection().getEnd().getIndex();
        return std::string(block->getTextOf(0, start)) + '[' + editor->getSelectedText().c_str()
            + ']' + block->getTextOf(end, textEnd).c_str();
    }

    Screen screen;
    std::optional<xqTextEditor> editor;
};

TEST_F(Editor, TypesAndDeletesAtTheSelection)
{
    open("one two");
    editor->insertChar('s');
    EXPECT_EQ(state(), "one twos[]");
    EXPECT_TRUE(screen.driver.showsCaret);
    EXPECT_NEAR(screen.driver.caret.x.toUnits(MeasureUnit::point), 8 * cell, near);
    select(0, 3);
    editor->insertText("three", true);
    EXPECT_EQ(state(), "[three] twos");
    EXPECT_FALSE(screen.driver.showsCaret);
    editor->deleteChar(false);
    EXPECT_EQ(state(), "thre[] twos");
    editor->insertParagraph();
    EXPECT_EQ(editor->getSelection().getStart().getIndex(), 5U);
    EXPECT_EQ(screen.driver.caret, (xqMeasurePoint{{}, points(20)}));
    // The text is now "thre¶ twos". Five elements, the space and the t come before 7, so the caret
    // stands inside the word.
    select(7, 7);
    editor->deleteWord(true, false);
    select(1, 1);
    editor->deleteLine();
    editor->deleteChar(false);
    EXPECT_EQ(state(), "[] ");
    editor->setActive(false);
    EXPECT_FALSE(screen.driver.showsCaret);
    EXPECT_FALSE(editor->clone()->isActive());

    xqTextEditor unattached;
    unattached.insertChar('x');
    unattached.insertParagraph();
    EXPECT_FALSE(unattached.moveByLine(true, true));
    EXPECT_FALSE(unattached.moveToPoint({}, false));
}

TEST_F(Editor, MovesTheFocusByUnitsAndToPoints)
{
    // Eight cells break the text into "one two ", "three " and "four", which begin at 0, 8 and 14.
    open("one two three four", 8);
    editor->moveToBoundary(true, false, false, true);
    editor->moveByWord(true, false, true, false);
    editor->moveByCluster(true, true, false);
    EXPECT_EQ(state(), "one [t]wo three four");
    editor->moveByLine(true, true);
    // The focus stood at 5, five cells into the first line. One line down that is 8 + 5 = 13, just
    // behind "three".
    EXPECT_EQ(state(), "one [two three] four");
    editor->moveByCluster(true, false, false);
    EXPECT_EQ(state(), "one two three []four");
    EXPECT_FALSE(editor->moveByLine(true, false));
    EXPECT_TRUE(editor->moveByLine(true, true));
    EXPECT_EQ(state(), "one two three [four]");
    select(8, 8);
    editor->moveByCluster(false, false, false);
    EXPECT_EQ(state(), "one two[] three four");

    xqTextField field;
    field.setText("abc");
    xqTextPosnBase(block.get(), 1).insertField(field);
    EXPECT_TRUE(editor->moveToPoint({points(2.4 * cell), points(5)}, false, true));
    // The field's three letters cover the cells from 1 to 4, and so the point at 2.4. In the block
    // it counts as one element, so the selection starts at 1 and has length 1.
    EXPECT_EQ(editor->getSelection().getStart().getIndex(), 1U);
    EXPECT_EQ(editor->getSelection().getLength(), 1U);
    EXPECT_FALSE(editor->moveToPoint({{}, points(-5)}, false));
}

TEST_F(Editor, ALinkMayTakeAClickOrReplaceTheTextUnderIt)
{
    struct Link : xqStyleAnchor {
        Link() = default;
        Link(const Link& source, std::size_t from, std::size_t to)
            : xqStyleAnchor(source, from, to)
        {
        }
        // A copy of part of the link has to be a Link again, or it would lack the event overrides
        // below.
        xqRef<xqTextNestedStream> cloneRange(std::size_t from, std::size_t to) const override
        {
            return new Link(*this, from, to);
        }
        int queryEvent(const xqTextPosnBase&, int event) override { return event; }
        int handleEvent(const xqTextPosnBase&, int event) override
        {
            // The parent's text includes this link, so replacing it takes the link out while its
            // handler is still running. After that only the parameter is used.
            if (event == 1)
                getParentStream()->setText("gone");
            return event;
        }
    };
    open("one two", 8);
    xqTextRange(block.get(), 0, 3).wrapInStyle(Link());
    const xqMeasurePoint onLink{points(cell), points(5)};
    EXPECT_TRUE(editor->dispatchEventAtPoint(2, onLink));
    EXPECT_FALSE(editor->dispatchEventAtPoint(2, {points(5 * cell), points(5)}));
    EXPECT_TRUE(editor->moveToPoint(onLink, false, true, 2));
    EXPECT_EQ(state(), "one two[]");
    EXPECT_TRUE(editor->moveToPoint(onLink, false, true, 1));
    EXPECT_EQ(state(), "gone[]");
}

TEST_F(Editor, TheCaretOfTurnedTextLiesFlat)
{
    struct Turned : xqTextEditor {
        using xqTextEditor::xqTextEditor;
        xqAngle getRotation() const override { return xqAngle(90); }
    };
    open("ab");
    Turned turned(block.get(), &screen);
    // A call from the base constructor could not reach the override, so the caret is updated once
    // the object is complete.
    turned.updateCaret();
    EXPECT_EQ(screen.driver.caretSize, (xqMeasurePoint{points(20), {}}));
}

TEST_F(Editor, ContinuesTheNumbersOfTheItemAround)
{
    open("a¶b¶c");
    xqTextRange(block.get(), 0, 3).wrapInStyle(xqStyleOrderedList());
    xqTextRange(block.get(), 2, 4).increaseIndent();
    const xqTextRange inner(block.get(), 2, 3);
    xqTextEditor::setListContinuation(inner, true);
    // The item of b lies one level deeper. Continued, its number takes up the 1 of a and reads
    // 1.1; otherwise it stands alone as 1.
    EXPECT_EQ(linesOf(*block), "\t1.\ta |\t1.1.\tb |c");
    EXPECT_TRUE(xqTextEditor::getListState(inner)->continuation);
    xqTextEditor::setListContinuation(inner, false);
    EXPECT_EQ(linesOf(*block), "\t1.\ta |\t1.\tb |c");
}

TEST_F(Editor, MakesAndChangesLists)
{
    using enum StyleKind;
    open("a¶b¶c");
    const auto apply = [&](StyleKind kind, ListFormat format, int start) {
        select(0, 3);
        editor->applyListCommand(editor->getSelection(),
            xqTextEditor::makeListCommand(kind, format, start, false, false));
        return linesOf(*block);
    };
    EXPECT_FALSE(xqTextEditor::getListState(xqTextRange(block.get(), 0, 1)));
    EXPECT_EQ(apply(orderedList, ListFormat::decimal, 4), "\t4.\ta |\t5.\tb |c");
    // The list keeps its start of 4 against the 1 that is asked for, and 4 is d in letters.
    EXPECT_EQ(apply(orderedList, ListFormat::lowerAlpha, 1), "\td.\ta |\te.\tb |c");
    EXPECT_EQ(xqTextEditor::getListState(editor->getSelection()),
        (xqTextEditor::ListSettings{orderedList, ListFormat::lowerAlpha, 4, false}));

    select(1, 1);
    editor->insertParagraph();
    EXPECT_TRUE(editor->wasParagraphInserted());
    // In the empty item this adds no paragraph: x still lands in e, and b has moved on by one
    // letter only.
    editor->insertParagraph();
    EXPECT_FALSE(editor->wasParagraphInserted());
    editor->insertChar('x');
    EXPECT_EQ(linesOf(*block), "\td.\ta |\te.\tx |\tf.\tb |c");
    // The selection from 0 to 3 ends behind x, yet b changes too, since kind and format are set on
    // the whole list.
    EXPECT_EQ(apply(unorderedList, ListFormat::circle, 1), "\to\ta |\to\tx |\to\tb |c");
}

}

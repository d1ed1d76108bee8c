/*
 * Drives text fields through clicks, keys and changes of focus, and checks values, notifications,
 * drawings and the saved file. A typical test builds a form from dictionary entries, clicks a
 * field, types and calls leave(), since the value is stored only when the edit ends. Listeners
 * that live as long as the test record the notifications on the way, and some alter them. A typed
 * "|" often serves to show where the caret was.
 */
#include "forms/fields/textedit/testing.h"

#include "forms/fields/support/edit_keys.h"
#include "forms/fields/textedit/services/interactive_context.h"
#include "forms/fields/textedit/text_edit.h"
#include "forms/host/values/stream_data.h"
#include "pellumo/graphics/pdf_content.h"
#include "pellumo/view/undo.h"

#include <gmock/gmock.h>

namespace {

using pellumo::view::beepCount;
using ::testing::ElementsAre;
using ::testing::HasSubstr;

using TextFieldEditingTest = FormFillingTest;

std::string utf8(const FormString& text)
{
    return text.toText().utf8();
}

TEST_F(TextFieldEditingTest, WhatIsTypedStandsInTheSavedFile)
{
    openForm("resources/sample.pdf");
    click("name");
    type(u"Jane Roe");
    EXPECT_EQ(valueOf("name"), "") << "until the field is left";
    leave();
    EXPECT_EQ(valueOf("name"), "Jane Roe");

    // The process number in the name keeps test runs at the same time from sharing the file.
    const std::filesystem::path file
        = std::filesystem::temp_directory_path() / ("typed-" + std::to_string(getpid()) + ".pdf");
    const Path path
        = PeluSupport.createPath(nullptr, pellumo::internAtom("POSIXPath"), file.c_str(), nullptr);
    // An assertion that stops the test, as nothing below makes sense without a written file.
    ASSERT_EQ(pellumo::view::saveTo(view, nullptr, path, SaveParams::copy), 0);
    PeluSupport.releasePath(nullptr, path);
    openForm(file);
    std::filesystem::remove(file);
    EXPECT_EQ(valueOf("name"), "Jane Roe");
    // The value alone would not show that the drawn appearance was brought up to date too.
    EXPECT_THAT(ReadStreamData(find("name")->getWidget(0)->getCurrentAppearance()),
        HasSubstr("(Jane Roe)"));
}

TEST_F(TextFieldEditingTest, ListenersRefuseAndRewriteChanges)
{
    showForm({{"a", "/FT /Tx /V (12)"}});
    std::vector<std::string> changes;
    const TestListener listener{
        FormsNotification::FieldValidateChange, [&](FormsNotificationRecord& record) {
            // An entry holds the value before the change, the selection and the new text: "12 2-2
            // a" is an "a" typed behind "12".
            changes.push_back(utf8(record.value) + " " + std::to_string(record.selectionStart) + "-"
                + std::to_string(record.selectionEnd) + " " + utf8(record.change));
            // Refuses the character, which is why the next entry still starts from "12a" at 3-3.
            if (utf8(record.change) == "x")
                record.result = 1;
            if (utf8(record.change) == "r") {
                // Three characters take the place of one, so the caret moves from 3 to 6 and "b"
                // arrives at 6-6.
                record.change = FormString::plain("[R]");
                record.changed = 1;
            }
            if (utf8(record.change) == "0") { // in the place of all that is there
                // The end of the selection stays at the caret: in "12a[R]" it grows from 6-6 to
                // 0-6, and the "0" replaces everything.
                record.selectionStart = 0;
                record.changed = 1;
            }
        }};
    click("a", 90);
    type(u"axrb");
    // Comes to the listener as an empty change over the character before the caret, here 6-7.
    press(backspaceKey);
    EXPECT_THAT(
        changes, ElementsAre("12 2-2 a", "12a 3-3 x", "12a 3-3 r", "12a[R] 6-6 b", "12a[R]b 6-7 "));
    leave();
    EXPECT_EQ(valueOf("a"), "12a[R]");
    click("a", 90);
    type(u"0");
    leave();
    EXPECT_EQ(valueOf("a"), "0");
}

TEST_F(TextFieldEditingTest, ScriptsMayEndTheEditAtAnyCharacter)
{
    for (const std::string event : {"delete", "leave", "move on", "close"}) {
        // Built anew for each event, as the one before may have deleted the field or closed the
        // document.
        showForm({{"a", "/FT /Tx"}, {"b", "/FT /Tx"}});
        const TestListener listener{
            FormsNotification::FieldValidateChange, [&](FormsNotificationRecord& record) {
                // Only "!" sets off the event. The "x" before it goes through a normal edit, and
                // the "y" after it shows where later keys end up.
                if (utf8(record.change) != "!")
                    return;
                if (event == "delete")
                    remove("a");
                else if (event == "leave")
                    PeluView.clearFocusAnnot(pageView);
                else if (event == "move on")
                    PeluView.setFocusAnnot(pageView, widgetOf("b"), nullptr);
                else
                    pellumo::view::closeDoc(view);
            }};
        click("a");
        type(u"x!y");
        // Also called when the edit is already over, which must do no harm.
        leave();
        if (event == "close") {
            // A closed document has no fields left to ask, so the round ends here.
            EXPECT_TRUE(PeluView.isViewDocDead(view));
            continue;
        }
        // The "!" is kept although the edit ended during its own notification. The "y" reaches a
        // field only where the focus moved on to "b".
        EXPECT_EQ(valueOf("a"), event == "delete" ? "gone" : "x!") << event;
        EXPECT_EQ(valueOf("b"), event == "move on" ? "y" : "") << event;
        EXPECT_EQ(FindActiveTextContext(view), nullptr);
        EXPECT_EQ(FindEndingTextContext(view), nullptr);
    }
}

TEST_F(TextFieldEditingTest, KeysThatEndTheEditAreKnownToItsCommit)
{
    // Return commits the first field, while in the second, with its /Ff 4096, it goes into the
    // text.
    showForm({{"line", "/FT /Tx"}, {"lines", "/FT /Tx /Ff 4096"}});
    std::vector<std::string> commits;
    const TestListener listener{
        FormsNotification::FieldValueWillChange, [&](FormsNotificationRecord& record) {
            // Asks for the key while the commit is under way; after it the answer is 0 again.
            commits.push_back(utf8(record.value) + " by " + std::to_string(GetLastEditKey()));
        }};
    click("line");
    type(u"one\r");
    click("line");
    type(u"two\t"); // over the selection that the focus by Tab leaves
    // Needs no click, as the Tab has moved the focus on to "lines".
    type(u"three\rlines");
    leave();
    // The codes are those of the last characters typed: 13 for Return, 9 for Tab and 115 for the
    // "s" of "lines".
    EXPECT_THAT(commits, ElementsAre("one by 13", "onetwo by 9", "three\rlines by 115"));
    EXPECT_EQ(GetLastEditKey(), 0);

    click("line");
    // Escape drops what was typed: the value stays "onetwo" and no fourth commit is noted.
    type(u"never\x1B");
    EXPECT_EQ(FindActiveTextContext(view), nullptr);
    EXPECT_EQ(valueOf("line"), "onetwo");
    EXPECT_EQ(commits.size(), 3u);
}

TEST_F(TextFieldEditingTest, AFullFieldTellsWhatDidNotFit)
{
    showForm({{"three", "/FT /Tx /MaxLen 3 /V (ab)"}});
    std::vector<std::string> changes;
    const TestListener listener{
        FormsNotification::FieldValidateChange, [&](FormsNotificationRecord& record) {
            // The full change is noted only for a full field, so a change that fits appears as its
            // text alone.
            changes.push_back(
                utf8(record.change) + (record.fieldIsFull ? " of " + utf8(record.fullChange) : ""));
        }};
    click("three", 90);
    // The test compares with this count, as the counter need not start at zero.
    const int beeps = beepCount();
    // With "ab" there and room for three, "c" fits. For "d" the change is empty, the full change
    // still holds it, and there is one beep.
    type(u"cd");
    EXPECT_EQ(beepCount(), beeps + 1);
    EXPECT_THAT(changes, ElementsAre("c", " of d"));
    // Replacing the whole text makes room for three characters, so "12345" is cut to "123".
    FindActiveTextContext(view)->selectAll();
    FindActiveTextContext(view)->setText(CAS::Text::fromBytes("12345"));
    leave();
    EXPECT_THAT(changes, ElementsAre("c", " of d", "123 of 12345"));
    EXPECT_EQ(valueOf("three"), "123");
}

TEST_F(TextFieldEditingTest, FieldsThatTakeNoInputRefuse)
{
    showForm({{"readOnly", "/FT /Tx /Ff 1 /V (old)"}, {"hidden", "/FT /Tx /F 2 /V (old)"},
        {"barcode", "/FT /Tx /PMD <<>> /V (old)"}, {"file", "/FT /Tx /Ff 1048576"}});
    for (const std::string name : {"readOnly", "hidden", "barcode", "file"}) {
        // Compared with what was there before, as the last field has no value to begin with.
        const std::string before = valueOf(name);
        click(name);
        // Focus is tried as well as the click, since either could start an edit.
        PeluView.setFocusAnnot(pageView, widgetOf(name), nullptr);
        type(u"new");
        leave();
        EXPECT_EQ(valueOf(name), before) << name;
    }
}

TEST_F(TextFieldEditingTest, AClickPutsTheCaretBetweenTheNearestCharacters)
{
    // Each case gives extra entries, the distance of the click from the left and the result.
    // Left-aligned text has its middle near 19; aligned to the right or turned by 180 degrees it
    // is near 81, the mirror image about 50. With /Ff 8192 asterisks are drawn instead of the
    // letters, and the middle of four is already near 10.
    for (const auto& [look, fromLeft, expected] :
        std::initializer_list<std::tuple<std::string, int, std::string>>{{"", 3, "|MMMM"},
            {"", 19, "MM|MM"}, {"", 95, "MMMM|"}, {"/Q 1", 50, "MM|MM"}, {"/Q 2", 81, "MM|MM"},
            {"/MK <</R 180>>", 81, "MM|MM"}, {"/Ff 16777216 /MaxLen 10", 21, "MM|MM"},
            {"/Ff 8192", 10, "MM|MM"}}) {
        showForm({{"a", "/FT /Tx /V (MMMM) " + look}});
        click("a", fromLeft);
        type(u"|");
        leave();
        EXPECT_EQ(valueOf("a"), expected) << look << " at " << fromLeft;
    }
}

TEST_F(TextFieldEditingTest, KeysMoveTheCaretAndSelect)
{
    using namespace pellumo::view;
    showForm({{"a", "/FT /Tx /Ff 4096 /V (one\rtwo) /Rect [10 10 110 60]"}});
    // The keys start from the end of "two". Home stops at the start of that line, and Left from
    // there crosses the return to the end of "one". With Shift, Home selects "two" and two Lefts
    // select "wo", which the typed "|" then replaces.
    for (const auto& [keys, modifiers, expected] :
        std::initializer_list<std::tuple<std::u16string, std::int16_t, std::string>>{
            {{homeKey}, 0, "one\r|two"}, {{homeKey, leftKey}, 0, "one|\rtwo"},
            {{upKey}, 0, "one|\rtwo"}, {{homeKey, upKey, downKey}, 0, "one\r|two"},
            {{homeKey}, shiftKey, "one\r|"}, {{leftKey, leftKey}, shiftKey, "one\rt|"},
            {{backspaceKey, backspaceKey}, 0, "one\rt|"}}) {
        // Undoes the "|" of the previous round.
        find("a")->setValueText(FormString::plain("one\rtwo"));
        const FocusRecord atEnd;
        PeluView.setFocusAnnot(pageView, widgetOf("a"), &atEnd);
        for (const char16_t key : keys)
            press(key, modifiers);
        type(u"|");
        leave();
        EXPECT_EQ(valueOf("a"), expected);
    }
}

TEST_F(TextFieldEditingTest, WhatIsShownDoesNotGrowWithUndoAndRedo)
{
    using namespace pellumo::view;
    openForm("resources/sample.pdf"); // the field's own background covers the page
    click("name");
    type(u"Jane");
    leave();
    // Gives the number of drawing calls after one undo and redo.
    const auto roundTrip = [&] {
        EXPECT_TRUE(takeStep(view, UndoWay::undo) && takeStep(view, UndoWay::redo));
        drawNow(pageView);
        return drawnOn(pageView).size();
    };
    // Measured after a first round trip, so that later ones are compared with a page drawn in the
    // same way.
    const std::size_t atFirst = roundTrip();
    for (int i = 0; i < 5; ++i)
        EXPECT_EQ(roundTrip(), atFirst);
}

TEST_F(TextFieldEditingTest, TheEditedTextIsDrawnWithItsSelection)
{
    using pellumo::graphics::DrawKind;
    showForm({{"a", "/FT /Tx /V (old)"}, {"secret", "/FT /Tx /Ff 8192"}});
    // Sums up what is drawn as a string. Only appearances are matched by the widget's rectangle; a
    // caret or selection counts wherever it is on the page.
    const auto drawn = [&](const std::string& name) {
        std::string contents;
        const DeviceRect rect = PeluView.getAnnotRect(pageView, widgetOf(name));
        for (const auto& call : pellumo::view::drawnOn(pageView))
            if (call.kind == DrawKind::appearance && call.rect == rect)
                contents += pellumo::graphics::writeAsFile(*call.content, 0);
            else if (call.kind == DrawKind::invert)
                contents += " caret";
            else if (call.kind == DrawKind::fill
                && call.color == PeluViewUserInterface.getUIColor(0))
                contents += " selected";
        return contents;
    };
    click("a", 90);
    type(u"er");
    EXPECT_THAT(drawn("a"), HasSubstr("(older)"));
    EXPECT_THAT(drawn("a"), HasSubstr(" caret"));
    EXPECT_THAT(drawn("a"), testing::Not(HasSubstr(" selected")));
    // Selects from the caret back to the start of the line.
    press(homeKey, shiftKey);
    EXPECT_THAT(drawn("a"), HasSubstr(" selected"));
    click("secret");
    type(u"ab");
    // One asterisk for each typed letter; the letters themselves must not be drawn.
    EXPECT_THAT(drawn("secret"), HasSubstr("(**)"));
}

TEST_F(TextFieldEditingTest, RichTextIsStoredInBothItsForms)
{
    showForm({{"a", "/FT /Tx /Ff 33554432 /V (old) /RV (<body><p>old</p></body>)"}});
    click("a", 90);
    type(u" <&");
    leave();
    // The plain form holds the characters as typed, the rich form has them escaped.
    EXPECT_EQ(entryOf("a", "V"_atom), "old <&");
    EXPECT_THAT(entryOf("a", "RV"_atom), HasSubstr("old &lt;&amp;"));
    click("a");
    FindActiveTextContext(view)->selectAll();
    press(backspaceKey);
    leave();
    EXPECT_EQ(entryOf("a", "V"_atom), "");
}

}

/*
 * Drives a text field's in-place edit with posted clicks, keys and pointer moves, then checks the
 * value, the selection, the XML or the recorded drawing. The tests share one fixture whose
 * document, view and pageView are set anew by showForm, and control() looks up the edit of field
 * "a" on that page. A click or a focus change has to begin the edit before control() is used, and
 * leave() ends it before a typed value is compared. Caret and spelling checks depend on idle time,
 * which the tests advance with runIdle.
 */
#include "forms/fields/textedit/testing.h"

#include "forms/fields/base/in_place_edit.h"
#include "forms/fields/textedit/text_edit.h"
#include "forms/util/values/geometry.h"
#include "pellumo/speller/speller_tables.h"
#include "pellumo/ui/document_windows.h"
#include "pellumo/view/selection.h"
#include "system/pasteboard.h"

#include <gmock/gmock.h>

namespace {

using namespace pellumo::view;
using pellumo::graphics::DrawKind;
using ::testing::ElementsAre;
using ::testing::HasSubstr;
using ::testing::Not;

class EditControlTest : public FormFillingTest {
protected:
    // Field "a" must be in edit on the current pageView, because the edit that is looked up is
    // dereferenced at once.
    PeluTextEditCtrl& control() { return *FindInPlaceEdit(pageView, widgetOf("a")); }
    std::string selection()
    {
        std::uint32_t anchor = 0, focus = 0;
        control().getAnchorAndFocus(anchor, focus);
        return std::to_string(anchor) + "-" + std::to_string(focus);
    }
    DeviceRect widgetRect() { return PeluView.getAnnotRect(pageView, widgetOf("a")); }
    // Posts the keys without running them, so that later keys are still waiting while the control
    // handles the earlier ones; runInput then works through the queue.
    void typeAhead(std::u16string_view keys)
    {
        for (const char16_t key : keys)
            postInput(pageView, {.kind = InputEvent::key, .character = key, .isTypedAhead = true});
    }
    // The caret is drawn by inverting, so the invert calls recorded for the page view are the
    // carets on show. The list is empty while the caret is in the dark half of its blink.
    std::vector<DeviceRect> carets()
    {
        std::vector<DeviceRect> rects;
        for (const auto& call : drawnOn(pageView))
            if (call.kind == DrawKind::invert)
                rects.push_back(call.rect);
        return rects;
    }
};

TEST_F(EditControlTest, KeysTypedAheadGoInInBatchesAndNoneIsLost)
{
    showForm({{"a", "/FT /Tx"}, {"b", "/FT /Tx"}});
    std::vector<std::string> changes;
    const TestListener listener{FormsNotification::FieldValidateChange,
        [&](FormsNotificationRecord& record) { changes.push_back(record.change.toText().utf8()); }};
    click("a");
    typeAhead(u"abcdef");
    runInput();
    // With a batch of 1, "a" is held and "b" fills it, so "ab" goes in and the batch becomes 2.
    // Now "c" and "d" are held and "e" sends "cde". Nothing waits behind "f", so it goes in by
    // itself.
    EXPECT_THAT(changes, ElementsAre("ab", "cde", "f"));

    os::generalPasteboard().clear();
    os::generalPasteboard().put(os::stringFlavour, "P");
    // Every one of these events comes while "xyz" may still be held back, so the held text has to
    // go in first. Backspace shows the order best: "xy" results only if "z" was inserted before
    // the deletion. Control with 0x16 pastes the "P" behind the typed text, and the press at -1,-1
    // falls outside the field.
    const std::pair<InputEvent, const char*> endings[] = {
        {{InputEvent::key, 0, 0, returnKey}, "xyz"},
        {{InputEvent::key, 0, 0, tabKey}, "xyz"},
        {{InputEvent::key, 0, 0, backspaceKey}, "xy"},
        {{InputEvent::key, 0, 0, 0x16, controlKey}, "xyzP"},
        {{InputEvent::press, -1, -1}, "xyz"},
    };
    for (auto [event, value] : endings) {
        // The former round's edit must be over and the value emptied before the next click, or the
        // earlier text would still be in front of "xyz".
        leave();
        find("a")->setValueText(FormString::plain(""));
        click("a");
        typeAhead(u"xyz");
        event.isTypedAhead = true;
        postInput(pageView, event);
        runInput();
        leave();
        EXPECT_EQ(valueOf("a"), value) << int(event.character);
    }
}

TEST_F(EditControlTest, ScriptsCountUnitsWhereTheControlCountsCharacters)
{
    showForm({{"a", "/FT /Tx"}});
    std::vector<std::int32_t> starts;
    const TestListener listener{
        FormsNotification::FieldValidateChange, [&](FormsNotificationRecord& record) {
            starts.push_back(record.selectionStart);
            if (record.change.toText().utf8() == "!") { // in the place of the last unit
                // The start goes from 4 to 3 with one unit to replace, so "!" takes the place of
                // "b" instead of following it.
                --record.selectionStart;
                record.changed = 1;
            }
        }};
    click("a");
    type(u"😀ab!\x07\xD83D");
    // The emoji is two units of UTF-16, so "a" starts at 2 for the script although it is the
    // control's second character. The bell character and the lone surrogate bring no notification,
    // as XML allows neither. The final text has three characters in the control's count, hence the
    // selection 3-3.
    EXPECT_THAT(starts, ElementsAre(0, 2, 3, 4));
    EXPECT_EQ(selection(), "3-3");
    leave();
    EXPECT_EQ(valueOf("a"), "😀a!");
}

TEST_F(EditControlTest, ControlMovesAndDeletesByWords)
{
    showForm({{"a", "/FT /Tx /Ff 4096 /V (one two\rthree) /Rect [10 10 110 60]"}});
    click("a");
    press(homeKey, controlKey);
    EXPECT_EQ(selection(), "0-0");
    // A move by words stops where the next word starts, so the space after "one" is selected too
    // and the focus lands on 4.
    press(rightKey, controlKey | shiftKey);
    EXPECT_EQ(selection(), "0-4");
    press(endKey, controlKey);
    // From the end of the text this removes "three" and stops at the line break, which stays.
    press(backspaceKey, controlKey);
    EXPECT_EQ(control().getText().utf8(), "one two\r");
    EXPECT_FALSE(control().keyDown(u"\x0C", 0)) << "the page view turns pages";
}

TEST_F(EditControlTest, ThePointerSelectsWordsLinesAndWhatItIsDraggedOver)
{
    showForm({{"a", "/FT /Tx /Ff 4096 /V (MM MM\rMM) /Rect [10 10 110 60]"}});
    const std::int32_t left = widgetRect().left, y = widgetRect().top + 8;
    click("a");
    // In "MM MM\rMM" the second word spans 3 to 5, which two clicks select. Three clicks select
    // from the start of the line; the end is left open here.
    for (const auto& [clicks, expected] :
        {std::pair<std::int16_t, std::string>{2, "3-5"}, {3, "0-"}}) {
        postInput(pageView, {InputEvent::press, left + 30, y, 0, 0, clicks});
        runInput();
        EXPECT_THAT(selection(), testing::StartsWith(expected));
    }
    // The same x gives offset 1 in either line. The second line starts at 6, behind the line break
    // at 5, so dragging down one line moves the focus from 1 to 7.
    postInput(pageView, {InputEvent::press, left + 11, y});
    postInput(pageView, {InputEvent::move, left + 11, y + 12});
    postInput(pageView, {InputEvent::release, left + 11, y + 12});
    runInput();
    EXPECT_EQ(selection(), "1-7");
    // The name is qualified because the fixture's own click would hide the function. With Shift
    // the anchor stays at 1 and just the focus moves, here back to 2.
    pellumo::view::click(pageView, left + 19, y, shiftKey);
    EXPECT_EQ(selection(), "1-2");
}

TEST_F(EditControlTest, PasswordsStayOffThePasteboardAndLinesAreJoinedInOneLine)
{
    showForm({{"a", "/FT /Tx /Ff 8192 /V (secret)"}, {"b", "/FT /Tx"}});
    os::generalPasteboard().clear();
    os::generalPasteboard().put(os::stringFlavour, " x\r\ny\tz\r\n");
    click("a");
    control().selectAll();
    EXPECT_FALSE(perform(view, EditCommand::copy));
    // These calls reach runClipboardKey directly. It reports a cut or copy key as dealt with even
    // when the command is refused, so the key is not typed into the password either.
    for (const char16_t* copyOrCut : {u"\x03", u"\u02D8"}) // past the client, who sees Enter in one
        control().handleTypedText(copyOrCut, controlKey);
    click("b");
    EXPECT_TRUE(perform(view, EditCommand::paste));
    leave();
    EXPECT_EQ(valueOf("a"), "secret");
    // In a single line each inner line break or tab becomes one space, with \r\n counting as one
    // break. The break at the end is dropped, while the leading space is kept.
    EXPECT_EQ(valueOf("b"), " x y z");
}

TEST_F(EditControlTest, TheCaretBlinksInsideTheFieldAndLeavesNothingBehind)
{
    for (const std::string look : {"", "/Q 2", "/MK <</R 90>>", "/MK <</R 180>>", "/MK <</R 270>>",
             "/DA (/Helv 0 Tf 0 g)", "/Ff 4096"}) {
        showForm({{"a", "/FT /Tx /Rect [10 10 70 70] " + look}});
        click("a");
        for (const char16_t* text : {u"", u"a", u" text that is longer than the field is wide"}) {
            type(text);
            // Typing may leave the caret in either half of its blink, so idle time is run until it
            // shows.
            if (carets().empty())
                runIdle(40);
            ASSERT_EQ(carets().size(), 1u) << look;
            const DeviceRect caret = carets().front(), field = widgetRect();
            EXPECT_TRUE(caret.left >= field.left && caret.right <= field.right
                && caret.top >= field.top && caret.bottom <= field.bottom)
                << look;
            // The caret is one unit thick, but at 90 and 270 degrees it lies flat, so its height
            // is measured instead of its width. The rotation is read from the look's text, so a
            // new look must not contain "90" or "270" for another reason.
            const bool isUpright = look.find("90") == look.npos && look.find("270") == look.npos;
            EXPECT_EQ(isUpright ? caret.right - caret.left : caret.bottom - caret.top, 1) << look;
        }
        runIdle(40);
        EXPECT_EQ(carets().size(), 0u) << look;
        // Brings the caret back before the field is left, so that leaving has a visible caret to
        // remove.
        runIdle(40);
        leave();
        EXPECT_EQ(carets().size(), 0u) << look;
    }
}

TEST_F(EditControlTest, OnlyTheWindowInFrontHasACaretAndTakesStyleKeys)
{
    showForm({{"a", "/FT /Tx /Ff 33554432"}});
    click("a");
    type(u"text");
    // showForm replaces the fixture's document, view and pageView, so the first window's are kept
    // here and put back once the second window has its own edit. The helpers then look at the
    // window behind.
    const auto first = std::tuple{document, view, pageView};
    showForm({{"a", "/FT /Tx /Ff 33554432"}});
    click("a");
    std::tie(document, view, pageView) = first;
    // Two rounds with idle time between them cover both halves of a blink, so a caret that is
    // merely dark at one moment can't pass the test.
    for (int blink = 0; blink < 2; ++blink, runIdle(40))
        EXPECT_EQ(carets().size(), 0u);

    setActiveViewDoc(view);
    runIdle();
    if (carets().empty())
        runIdle(40);
    EXPECT_EQ(carets().size(), 1u);
    control().selectAll();
    press(u'b', commandKey);
    EXPECT_THAT(control().getValueAsXML().utf8(), HasSubstr("bold"));
}

TEST_F(EditControlTest, DrawingWhatHasChangedShowsWhatDrawingAllWould)
{
    std::u16string manyWords;
    while (manyWords.size() < 300)
        manyWords += u"many ward ";
    for (const std::string look : {"", "/Q 2 /MK <</R 90>>", "/DA (/TiRo 0 Tf 0 g) /Q 1",
             "/Ff 4096 /MK <</BC [0] /BG [0.9]>>", "/Ff 33558528", "/Ff 16777216 /MaxLen 9"}) {
        showForm({{"a", "/FT /Tx /Rect [10 10 70 50] " + look}});
        click("a");
        // The steps build on each other: Shift with the left arrow selects two characters, End
        // drops that selection, and Control with Home takes the caret to the start, where thirty
        // deletions follow.
        for (const auto& [keys, modifiers] :
            std::initializer_list<std::pair<std::u16string, std::int16_t>>{{u"Jig off ", 0},
                {{leftKey, leftKey}, shiftKey}, {{endKey}, 0},
                {u"a text that has to scroll in this field ", 0}, {{homeKey}, controlKey},
                {std::u16string(30, deleteKey), 0}, {manyWords, 0}, {{leftKey, leftKey, u'x'}, 0},
                {{homeKey, u'x'}, 0}}) {
            for (const char16_t key : keys)
                press(key, modifiers);
            // The caret's blink would otherwise make the two pictures differ.
            control().hideCaret();
            // The negative inset widens the area by 18 on each side, so whatever is drawn or left
            // behind just outside the field is compared as well.
            const DeviceRect area = InsetIntRect(widgetRect(), -18, -18);
            // This picture is the result of the drawing done key by key. The second one is taken
            // after the whole page view was invalidated and drawn again, and both must be the
            // same.
            const std::string shown = pictureOf(pageView, area);
            PeluView.invalidateRect(pageView, nullptr);
            PeluView.drawNow(pageView);
            const std::string all = pictureOf(pageView, area);
            EXPECT_TRUE(shown == all) << look << " after " << int(keys[0]);
        }
    }
}

TEST_F(EditControlTest, WhatIsTypedAtTheEndOfALongLineIsSeen)
{
    for (const std::u16string word : {u"word ", u"слово ", u"מילה "}) {
        showForm({{"a", "/FT /Tx /Rect [10 10 70 30]"}});
        click("a");
        const auto shown = [&] {
            control().hideCaret();
            return pictureOf(pageView, widgetRect());
        };
        // The second round adds 30 words to the first 20, so the line is tested at two lengths.
        // One more character changes the picture only if the end of the line has been scrolled
        // into view, for Hebrew as well, which runs from right to left.
        for (const int words : {20, 30}) {
            for (int i = 0; i < words; ++i)
                type(word);
            const std::string before = shown();
            type(u"1");
            EXPECT_FALSE(shown() == before) << words;
        }
    }
}

TEST_F(EditControlTest, MisspelledWordsAreMarkedWhereverTheTextHasScrolled)
{
    showForm({{"a", "/FT /Tx /Ff 4096 /Rect [10 10 110 40]"}});
    // Draws the page view afresh before counting lines, so a mark left over from an earlier scroll
    // position is not counted.
    const auto isMarked = [&] {
        PeluView.invalidateRect(pageView, nullptr);
        PeluView.drawNow(pageView);
        return std::ranges::count(
                   drawnOn(pageView), DrawKind::line, &pellumo::graphics::DrawCall::kind)
            > 0;
    };
    click("a");
    // The line breaks scroll the misspelled word out of the low field, so no mark may show. The
    // second "kyte " is marked at the bottom, and going back to the start must show the first
    // word's mark again.
    type(u"kyte \r\r\r\r\r");
    EXPECT_FALSE(isMarked());
    type(u"kyte ");
    EXPECT_TRUE(isMarked());
    press(homeKey, controlKey);
    EXPECT_TRUE(isMarked());
}

TEST_F(EditControlTest, WhatOnlyTheWindowNeedsWaitsForTheEndOfTheInput)
{
    showForm({{"a", "/FT /Tx"}});
    click("a");
    const auto shown = [&] {
        control().hideCaret();
        return pictureOf(pageView, widgetRect());
    };
    const std::string empty = shown();
    const std::uint64_t checks = pellumo::speller::checkCount();
    {
        // While this object lives, further input counts as on its way, so neither the picture nor
        // the number of spelling checks may change.
        const InputToCome more;
        type(u"kyte kite ");
        EXPECT_TRUE(shown() == empty);
        EXPECT_EQ(pellumo::speller::checkCount(), checks);
    }
    for (int words = 0; words < 2; ++words)
        runIdle();
    // End goes through moveCaret, which has the spelling finish its pending word before the caret
    // moves.
    press(endKey);
    EXPECT_FALSE(shown() == empty);
    EXPECT_GT(
        std::ranges::count(drawnOn(pageView), DrawKind::line, &pellumo::graphics::DrawCall::kind),
        0);
}

TEST_F(EditControlTest, WhatThePageViewShowsDoesNotPileUp)
{
    showForm({{"a", "/FT /Tx /Ff 4096 /Rect [10 10 110 60] /MK <</BC [0]>>"}});
    click("a");
    const auto callsAfter = [&](int words) {
        for (int i = 0; i < words; ++i) {
            type(u"word ");
            runIdle(40);
        }
        return drawnOn(pageView).size();
    };
    // The second call ends at 240 words, six times as many as the first, yet the recorded drawing
    // may at most double.
    const std::size_t early = callsAfter(40);
    EXPECT_LE(callsAfter(200), 2 * early);
}

TEST_F(EditControlTest, LookingAroundAndEscapeLeaveTheDocumentUnmodified)
{
    for (const std::string flags : {"4096", "33558528", "4096 /MK <</BC [0] /BG [0.9]>>"}) {
        showForm({{"a", "/FT /Tx /V (1\r2\r3\r4\r5\r6\r7\r8) /Rect [10 10 110 40] /Ff " + flags}});
        // Cleared once the form is set up, so that the flag tells just what the edit did.
        PDModel.clearDocFlags(document, docModified);
        click("a");
        for (int i = 0; i < 8; ++i)
            press(downKey);
        pellumo::view::click(pageView, widgetRect().right + 7, widgetRect().top + 3); // the bar
        ASSERT_TRUE(IsAnnotInActiveEdit(view, widgetOf("a")));
        type(u"żΩ");
        runIdle(200);
        press(escapeKey);
        EXPECT_EQ(FindActiveTextContext(view), nullptr);
        EXPECT_FALSE(PDModel.getDocFlags(document) & docModified) << flags;
    }
}

TEST_F(EditControlTest, ThePageViewScrollsToTheCaret)
{
    showForm({{"a", "/FT /Tx /Ff 4096 /Rect [10 10 110 190]"}});
    setZoom(pageView, 8);
    click("a");
    type(std::u16string(12, returnKey));
    if (carets().empty())
        runIdle(40);
    const DeviceRect aperture = PeluView.getAperture(pageView);
    ASSERT_EQ(carets().size(), 1u);
    EXPECT_GT(aperture.top, 0);
    EXPECT_LE(carets().front().bottom, aperture.bottom);
}

TEST_F(EditControlTest, LinksAreSetFoundAndRemoved)
{
    showForm({{"a", "/FT /Tx /Ff 33554432 /V (MM MM)"}});
    click("a");
    control().select(3, 5);
    control().getContext().setLinkAddress(CAS::Text::fromBytes("https://example.org/"));
    EXPECT_EQ(selection(), "3-5");
    EXPECT_THAT(control().getValueAsXML().utf8(), HasSubstr("href=\"https://example.org/\""));

    postInput(pageView, {InputEvent::move, widgetRect().left + 30, widgetRect().top + 8});
    runInput();
    EXPECT_THAT(pellumo::ui::shownTooltip(), testing::StartsWith("https://example.org/\n"));

    control().select(4, 4);
    control().copyLinkAddress();
    EXPECT_EQ(os::generalPasteboard().get(os::stringFlavour), "https://example.org/");
    control().selectLink();
    EXPECT_EQ(selection(), "3-5");
    control().removeLink();
    EXPECT_THAT(control().getValueAsXML().utf8(), Not(HasSubstr("href")));
    EXPECT_EQ(control().getText().utf8(), "MM MM");
}

TEST_F(EditControlTest, StyleKeysReachTheEditThatBeganBeforeTheLastOneWasGone)
{
    showForm({{"b", "/FT /Tx /Ff 33554432"}, {"a", "/FT /Tx /Ff 33554432 /V (text)"}});
    click("b");
    {
        // The focus moves to "a" while "b" is still handling its "x", so the new edit begins
        // before the old one is gone. The inner block removes the listener before the style key is
        // pressed.
        const TestListener movesOn{FormsNotification::FieldValidateChange, [&](auto&) {
                                       const FocusRecord byTab{.origin = FocusRecord::tab};
                                       PeluView.setFocusAnnot(pageView, widgetOf("a"), &byTab);
                                   }};
        type(u"x");
    }
    press(u'b', commandKey);
    EXPECT_THAT(control().getValueAsXML().utf8(), HasSubstr("bold"));
    EXPECT_THAT(valueOf("b"), HasSubstr(">x<"));
}

TEST_F(EditControlTest, FieldsThatCannotBeLaidOutKeepTheirValues)
{
    const std::string wide(20'000, 'W');
    // Among the cases are a border of 9 in a box 3 by 3, a font name that is not among the usual
    // ones, rich text whose tags don't match, and a value longer than its /MaxLen.
    for (const std::string& entries : std::initializer_list<std::string>{
             "/V (old) /Rect [10 10 13 13] /BS <</W 9>> /MK <</BC [0]>>",
             "/V (old) /Rect [10 10 13 13] /DA (/Helv 0 Tf)",
             "/V (old) /DA (/Missing 10 Tf)",
             "/V (old) /DA (/Helv 32000 Tf)",
             "/V (old) /Rect [-32000 -32000 32000 32000]",
             "/V (old) /Ff 33554432 /RV (<body xmlns=\"http://www.w3.org/1999/xhtml\"><p>old</b)",
             "/V (" + wide + ")",
             "/V (longer than it may be) /MaxLen 3",
         }) {
        showForm({{"a", "/FT /Tx " + entries}});
        const std::string before = valueOf("a");
        const FocusRecord byTab{.origin = FocusRecord::tab};
        PeluView.setFocusAnnot(pageView, widgetOf("a"), &byTab);
        // These keys just move the caret, so a value that differs afterwards was changed by
        // opening or leaving the edit.
        type(std::u16string{endKey, leftKey, homeKey});
        leave();
        EXPECT_EQ(valueOf("a"), before) << entries.substr(0, 80);
    }
}

}

/*
 * Drives the edit control much as a person would, with typing, keys, menu commands, pastes and
 * attribute settings, and compares what comes out with literal results, an earlier state or the
 * output of another program. The fixture's edit and editRich open a field with given entries or
 * formatted text. What follows then goes through control() to its one editor, so the steps of a
 * test build on each other's text, selection and undo steps. leave ends the edit, and only after
 * that do the stored entries of the field tell what was kept. Results are read as plain text,
 * XHTML, attributes or beeps, depending on what a change could spoil.
 */
#include "forms/fields/textedit/editor/testing.h"

#include "forms/fields/textedit/text/text_handler.h"
#include "pellumo/testing/replaced.h"

#include <random>

namespace {

using pellumo::view::beepCount;
using testing::HasSubstr;
using testing::Not;

// Counted in characters and breaks, "bold" is 6 to 10, the link 15 to 21, the first break 22,
// "one" 23 to 26 and "two" 27 to 30. Tests that use this text rely on these indices, so a change
// of its wording moves their selections.
constexpr char mixedText[] = "<p style=\"margin-left:6pt\">Plain <b>bold</b> and "
                             "<a href=\"https://example.org/\">a link</a>.</p>"
                             "<p>one</p><p>two <i>more</i></p>"
                             "<p style=\"text-align:right\">x<sup>2</sup> last</p>";

TEST_F(EditorTest, InsertionsAreCutToTheMaximumLength)
{
    struct Case {
        const char* entries;
        std::uint32_t from, to;
        const char* pasted;
        const char* result;
    };
    // Room is the maximum less what stays outside the selection. In the second case 3 of 5
    // characters stay, so "12" of "123" goes in. In the fourth the 3 that stay fill the field, so
    // nothing is inserted and the selected text isn't deleted either. The emoji of the first case
    // counts as one character, though it takes two UTF-16 units.
    for (const auto& [entries, from, to, pasted, result] : std::initializer_list<Case>{
             {"/MaxLen 5 /V (abc)", 3, 3, "1😀34", "abc1😀"},
             {"/MaxLen 5 /V (abcde)", 1, 3, "123", "a12de"},
             {"/MaxLen 5 /V (abcde)", 2, 2, "1", "abcde"},
             {"/MaxLen 3 /V (abcde)", 1, 3, "1", "abcde"},
             {"/MaxLen 3 /V (abcde)", 0, 4, "123", "12e"},
         }) {
        edit(0, entries);
        control().select(from, to);
        const int beeps = beepCount();
        paste(pasted);
        EXPECT_EQ(text(), result);
        EXPECT_EQ(beepCount(), beeps + 1);
    }

    // The text is five characters long with its break. The selection takes "b", the break and "c",
    // so two stay and three of the four pasted ones fit.
    editRich("<p>ab</p><p>cd</p>");
    control().getTextHandler().setMaxChars(5);
    control().select(1, 4);
    paste("1234");
    EXPECT_EQ(text(), "a123d") << "a selected paragraph break gives room";
    control().getTextHandler().setMaxChars(2);
    type(u"x");
    EXPECT_EQ(text(), "a123d") << "an overfull field has none";
}

TEST_F(EditorTest, ABoxThatDoesNotScrollTakesWhatFits)
{
    edit(flagDoNotScroll, "/V (helo )");
    paste(std::string(40, 'M')); // each is 8.33 points wide, and 75 of the 96 are left
    EXPECT_EQ(text(), "helo " + std::string(8, 'M'));
    // The W takes the place of the selected "h" and is wider, but still fits. After it there is no
    // room for another M, so the two typed at the end leave no trace in the value.
    control().select(0, 1);
    type(u"W");
    press(endKey);
    type(u"MM\r");
    EXPECT_EQ(valueOf("a"), "Welo " + std::string(8, 'M'));

    editRich(mixedText, flagMultiline | flagDoNotScroll);
    const std::string before = xhtml();
    control().selectAll();
    const int beeps = beepCount();
    // The new size is applied to all of the text, found too large for the box and undone again. It
    // must leave neither a different XHTML nor a count of changes behind.
    control().setAttribute(Id::size, {.size = 200});
    EXPECT_EQ(xhtml(), before) << "a style that overflows is taken back";
    EXPECT_EQ(beepCount(), beeps + 1);
    EXPECT_FALSE(control().isModified());

    control().select(2, 2);
    control().setAttribute(Id::spaceAfter, {.length = fixedFromInt(500)});
    EXPECT_TRUE(control().isModified()) << "without a selection it stays, and counts";
    choose("Undo");
    EXPECT_EQ(xhtml(), before);
}

TEST_F(EditorTest, TheClientMayRefuseOrRewriteAChange)
{
    edit(0, "/V (abcdef)");
    // The listener refuses "!" and lets all else pass with another range. Its ends are reversed
    // and 99 lies behind the text, so the editor has to order and clip them: 2 to 6 of "abcdef" is
    // replaced, which gives "abX".
    const TestListener listener{
        FormsNotification::FieldValidateChange, [](FormsNotificationRecord& record) {
            record.result = record.change.toText().utf8() == "!";
            record.selectionStart = 99;
            record.selectionEnd = 2;
            record.changed = 1;
        }};
    type(u"!");
    EXPECT_FALSE(control().isModified() || choose("Undo"));
    type(u"X");
    EXPECT_EQ(text(), "abX");
    // Undo has to work with the range the client chose, not with the one that was selected when X
    // was typed. So "cdef" comes back, and comes back selected.
    choose("Undo");
    EXPECT_EQ(text() + "|" + selected(), "abcdef|cdef");
}

TEST_F(EditorTest, AScriptThatPutsTheChangeBackAltersNothing)
{
    // The selection from 12 to 24 starts within "and", runs over the link and a paragraph break
    // and ends after the "o" of "one". A change rebuilt from the script's answer could lose any of
    // these.
    const auto edited = [&](const char* entries) {
        editRich(mixedText, flagMultiline, entries);
        control().select(12, 24);
        press(u'b', commandKey);
        control().select(2, 2);
        control().setAttribute(Id::alignment, {.measured = {Value::centre}});
        press(returnKey);
        control().setAttribute(Id::bulletedList, {.list = {.style = 9}});
        return xhtml();
    };
    // There is no "q" in the text, so the script assigns the same string it was given. The outcome
    // has to equal that of a field without a script, formatting included.
    EXPECT_EQ(
        edited("/AA <</K <</S /JavaScript /JS (event.change = event.change.replace(/q/, ''))>>>>"),
        edited(""));
}

TEST_F(EditorTest, WhatStaysAfterAnErrorOfTheHostIsStored)
{
    edit(0, "/V (a)");
    {
        // The caret is placed once the text has changed.
        const pellumo::Replaced failing{PeluView.getDeviceScale,
            [](PageView, auto*, auto*) { raiseHostError(errBadParameter); }};
        // The editor is called directly, so the error arrives here as it was raised. The
        // replacement ends with the block, and leaving the field below works with the real
        // function again.
        EXPECT_EQ(tryHost([&] { editor().insertChar(U'b'); }), errBadParameter);
    }
    ASSERT_EQ(text(), "ab");
    leave();
    EXPECT_EQ(valueOf("a"), "ab");
}

TEST_F(EditorTest, TypingIsUndoneByWords)
{
    edit(0, "/V (😀)");
    control().setText(CAS::Text::fromBytes(""));
    type(u"a😀b cd");
    EXPECT_EQ(pellumo::ui::titleOf(pellumo::ui::findMenuItem("Undo")), "Undo Typing");
    // The typed text makes three steps: the first word, the blank and "cd". The first undo takes
    // "cd", the second the blank and the third the word with its emoji.
    for (const char* expected : {"a😀b ", "a😀b", ""}) {
        choose("Undo");
        EXPECT_EQ(text(), expected);
    }
    choose("Redo");
    EXPECT_EQ(text() + "|" + selected(), "a😀b|");

    // The "x" continues the word just redone, yet must not merge with it: the last of the three
    // undos below takes away "x" alone. The step that could still be redone, the blank, is dropped
    // by this change.
    type(u"x");
    EXPECT_FALSE(choose("Redo")) << "typing after an undo is a step of its own";
    control().select(0, 0);
    type(u"y");
    // This deletes the word ahead of the caret and leaves "y", so the first undo has to bring back
    // "a😀bx" as a whole.
    press(deleteKey, controlKey);
    for (const char* expected : {"ya😀bx", "a😀bx", "a😀b"}) {
        choose("Undo");
        EXPECT_EQ(text(), expected);
    }
    press(escapeKey);
    EXPECT_FALSE(choose("Undo") || choose("Redo")) << "the steps go with the edit";
}

TEST_F(EditorTest, AnyRunOfChangesIsUndoneAndRedoneExactly)
{
    // RANDOM_RUNS sets how many seeds are tried, from 0 on. To run seed 40 again it must be at
    // least 41. The trace names the seed of a failure.
    const char* const runs = std::getenv("RANDOM_RUNS");
    for (int seed = 0; seed < (runs ? std::atoi(runs) : 12); ++seed) {
        SCOPED_TRACE(seed);
        // The generator gives the same numbers for a seed with every standard library, while the
        // standard distributions may differ. That is why the helpers take a remainder instead.
        std::mt19937 random(seed);
        const auto below
            = [&](std::uint32_t limit) { return static_cast<std::uint32_t>(random() % limit); };
        const auto small
            = [&](std::uint32_t limit) { return static_cast<std::int8_t>(below(limit)); };
        const auto set = [&](Id id, const Value& value) { control().setAttribute(id, value); };
        // Every third seed, such as 2, 5 and 8, edits plain text. Rich fields always have several
        // lines, plain ones about half the time, and about a third of both don't scroll.
        const bool isRich = seed % 3 != 2;
        const std::uint32_t flags
            = flagMultiline * (isRich || below(2)) | flagDoNotScroll * (below(3) == 0);
        const char16_t newLine = flags & flagMultiline ? returnKey : spaceKey;
        const std::function<void()> actions[] = {
            [&] { type(std::u16string_view{u"ab cd, x😀"}.substr(below(8))); },
            [&] { press(below(2) ? backspaceKey : deleteKey, below(3) ? 0 : controlKey); },
            [&] { press(newLine, below(2) ? shiftKey : 0); },
            [&] { press(leftKey + below(4), below(2) ? shiftKey : 0); },
            [&] {
                // below leaves out its limit, so one is added to make the end of the text
                // possible. The two indices come in either order, which also gives selections that
                // run backwards.
                control().select(
                    below(control().getTextLength() + 1), below(control().getTextLength() + 1));
            },
            [&] { choose(below(2) ? "Copy" : "Cut"); },
            [&] { choose("Paste"); },
            [&] { paste("two\r\nlines"); },
            [&] { press(u"biu="[below(4)], commandKey); },
            [&] { set(Id::size, {.size = 6.5 + below(12)}); },
            [&] {
                set(below(2) ? Id::alignment : Id::verticalAlignment, {.measured = {small(3)}});
            },
            [&] { set(Id::paragraphDirection, {.code = small(3)}); },
            [&] { set(Id::firstLineIndent, {.length = fixedFromInt(small(9))}); },
            [&] { set(Id::bulletedList, {.list = {.style = 8 + below(3), .start = 1}}); },
            [&] { set(Id::numberedList, {.list = {.style = 23 + below(2), .start = small(4)}}); },
            [&] { set(below(2) ? Id::increaseIndent : Id::decreaseIndent, {}); },
            [&] { control().setLinkAddress(CAS::Text::fromBytes("https://example.com/")); },
            [&] { below(2) ? control().removeLink() : control().makePlain(); },
            [&] { choose(below(3) ? "Undo" : "Redo"); },
        };
        // Plain runs draw from the first eight entries of the array, so the order there matters:
        // an action that plain text can take goes in front of the formatting ones, and this number
        // grows with it. Undo and Redo stand last, so a plain run is not taken back midway.
        constexpr std::size_t forPlainText = 8; // the first ones
        // The lines must follow, too.
        const auto state = [&] {
            return !isRich
                ? text()
                : xhtml() + std::to_string(control().getTextHandler().getDisplay()->getLineCount());
        };

        // The plain variants test one limit each. A size of 0 in the appearance string asks for a
        // fitted font size, and /MaxLen 20 leaves room for 12 characters beside the 8 of "som
        // text", so that long runs are cut.
        if (isRich)
            editRich(mixedText, flags);
        else
            edit(flags, below(2) ? "/V (som text) /DA (/Helv 0 Tf)" : "/V (som text) /MaxLen 20");
        const std::string first = state();
        for (int i = 0; i < 40; ++i)
            actions[below(isRich ? std::size(actions) : forPlainText)]();
        // The marks at this point come from checks made change by change. A check of the whole
        // text from scratch must find the same words, or else some change left a stale or missing
        // mark.
        const std::string marked = suspects();
        control().recheckSpelling();
        ASSERT_EQ(marked, suspects());
        // A new change drops the steps that could be redone. Where a limit refuses the full stop
        // they may remain, and the loop then goes forward to the newest state. Either way `last`
        // is the state with all steps done.
        type(u".");
        while (choose("Redo")) { }
        const std::string last = state();
        while (choose("Undo")) { }
        ASSERT_EQ(state(), first);
        // Undo has to take the count of changes back to zero along with the text, since the count
        // decides whether the field is modified.
        ASSERT_FALSE(control().isModified());
        while (choose("Redo")) { }
        ASSERT_EQ(state(), last);
        // The text and its steps are taken out, the field is left and entered again, and both are
        // put back into the new edit. The loops go by the number of steps, so each of them must
        // still be a single undo and redo there.
        if (!isRich) {
            const PeluTextEditCtrl::TypedText typed{
                .text = control().getText(), .isOffered = true, .steps = control().getUndoSteps()};
            leave();
            click("a");
            control().putBack(typed);
            for (std::size_t i = 0; i < typed.steps.size(); ++i)
                choose("Undo");
            ASSERT_EQ(state(), first) << "in an edit that went on";
            for (std::size_t i = 0; i < typed.steps.size(); ++i)
                choose("Redo");
            ASSERT_EQ(state(), last);
        }
        pellumo::view::closeDoc(view);
    }
}

TEST_F(EditorTest, ARichFieldKeepsItsFormattingAndLinks)
{
    editRich(mixedText);
    type(u" words");
    leave();
    const std::string stored = entryOf("a", "RV"_atom);
    for (const char* part : {"https://example.org/", "a link</", "bold", "text-align:right",
             "margin-left:6pt", "last words"})
        EXPECT_THAT(stored, HasSubstr(part));
    // Entering the field again builds the text from the stored entry, so bold at its old place
    // shows that reading and writing agree.
    click("a");
    EXPECT_TRUE(attribute(Id::bold, 6, 10)->flag);

    // The selection runs from within "one" into "two" and so numbers both paragraphs. Index 28
    // lies in the second. That "two" is still found at 27 to 30 shows that the numbers of a list
    // take up no indices.
    control().select(24, 30);
    control().setAttribute(Id::numberedList, {.list = {.style = 5, .start = 1}});
    EXPECT_TRUE(attribute(Id::numberedList, 28, 28) && !attribute(Id::bulletedList, 28, 28));
    control().select(27, 30);
    ASSERT_EQ(selected(), "two");
    const std::string words = text();
    control().setLinkAddress(CAS::Text::fromBytes("https://example.com/"));
    EXPECT_EQ(text(), words) << "a link in a list adds no item";

    // With all text deleted the value must be empty too, with nothing left over from the
    // paragraphs or the list.
    choose("SelectAll");
    choose("Clear");
    leave();
    EXPECT_EQ(entryOf("a", "V"_atom), "");
}

TEST_F(EditorTest, AttributesReadAsTheyWereWritten)
{
    editRich("<p>one two</p><p>three</p>");
    PeluView.setAppPref(39, 1);
    control().select(0, 3);
    const std::pair<Id, Value> same[] = {
        {Id::alignment, {.measured = {Value::justify}}},
        {Id::verticalAlignment, {.measured = {2}}},
        {Id::color, {.color = {1, fixedOne, 0, fixedOne / 2}}},
        {Id::bold, {.flag = 1}},
        {Id::italic, {.flag = 1}},
        {Id::lineThrough, {.code = 2}},
        {Id::underline, {.code = Value::doubleWords}},
        {Id::overline, {.code = Value::singleLine}},
        {Id::lineSpacing, {.measured = {Value::oneAndAHalf}}},
        {Id::lineSpacing, {.measured = {Value::exactSpacing, fixedFromInt(17)}}},
        {Id::firstLineIndent, {.length = fixedFromInt(-3)}},
        {Id::spaceAfter, {.length = fixedOne / 2}},
        {Id::runDirection, {.code = Value::rightToLeft}},
        {Id::tabInterval, {.length = fixedOne / 4}},
        {Id::tabStops, {.tabs = {{{2, fixedOne}, {3, fixedFromInt(2)}}, 2}}},
        {Id::size, {.size = 12.5}},
    };
    // Reduces a value to the parts that count for its id, as numbers that can be compared and
    // printed. The default case relies on the order of the ids: from leftMargin on they hold a
    // length, except runDirection, and those before it a code. For the tab stops it takes the code
    // of the first and the length of the second.
    const auto partsOf = [](const Value& value, Id id) -> std::vector<double> {
        const Value::Measured* stops = value.tabs.stops;
        switch (id) {
        case Id::color:
            return {1. * value.color.red, 1. * value.color.green, 1. * value.color.blue};
        case Id::lineSpacing:
            return {1. * value.measured.code, 1. * value.measured.length};
        case Id::tabStops:
            return {1. * value.tabs.count, 1. * stops[0].code, 1. * stops[1].length};
        case Id::size:
            return {value.size};
        default:
            return {
                1. * (id >= Id::leftMargin && id != Id::runDirection ? value.length : value.code)};
        }
    };
    for (const auto& [id, value] : same) {
        control().setAttribute(id, value);
        const auto read = attribute(id, 0, 3);
        ASSERT_TRUE(read) << int(id);
        EXPECT_EQ(partsOf(*read, id), partsOf(value, id)) << int(id);
    }
    // The last stop is at 2 and the interval is a quarter, so the next default one is at 2.25, or
    // 9/4.
    EXPECT_EQ(attribute(Id::nextDefaultTab, 0, 3)->length, fixedOne * 9 / 4);
    PeluView.setAppPref(39, 0);
    // Bold covers only "one", and index 5 lies beyond it. Index 9 lies in the second paragraph,
    // which was given no tab stops. Neither range has one value throughout, so there is none to
    // read.
    EXPECT_FALSE(attribute(Id::bold, 0, 5) || attribute(Id::tabStops, 0, 9));
    // The vertical alignment was set with only "one" selected, yet the other paragraph has it: it
    // belongs to the whole text.
    EXPECT_EQ(attribute(Id::verticalAlignment, 9, 9)->code, 2);
    // The text has 13 characters with its break, 7 + 1 + 5, so 13 is its end and 14 lies outside.
    EXPECT_EQ(tryHost([&] { attribute(Id::bold, 0, 14); }), errBadParameter);

    control().select(9, 9);
    control().setAttribute(Id::paragraphDirection, {.code = Value::rightToLeft});
    EXPECT_EQ(attribute(Id::alignment, 9, 9)->code, Value::right);
    // With only a caret the shift waits for the next character typed. It is written as -2 and read
    // back as 2, so the two directions have opposite signs.
    control().setAttribute(Id::baselineShift, {.length = fixedFromInt(-2)});
    type(u"x");
    EXPECT_EQ(attribute(Id::baselineShift, 9, 10)->length, fixedFromInt(2));
}

TEST_F(EditorTest, OnlyShiftedTextGrowsWhenShiftsAreTakenAway)
{
    editRich("<p>x2 <b>y</b></p>");
    // The order of the passes matters: the plain style also takes the bold that the first pass
    // still expects on "y".
    for (const bool byPlainStyle : {false, true}) {
        control().select(1, 2);
        press(u'+', commandKey | shiftKey);
        EXPECT_EQ(attribute(Id::size, 1, 2)->size, 6.6);
        EXPECT_NEAR(attribute(Id::baselineShift, 1, 2)->length, 3.1 * fixedOne, 1);
        // Only the "2" is shifted, and it was reduced from 10 to 6.6. Taking the shift away must
        // enlarge that character alone. If all were scaled back, the others would grow to about
        // 15.
        control().selectAll();
        byPlainStyle ? control().makePlain() : press(u'+', commandKey | shiftKey);
        EXPECT_EQ(attribute(Id::size, 0, 4).value().size, 10);
        EXPECT_EQ(attribute(Id::bold, 3, 4)->flag, !byPlainStyle);
    }
}

TEST_F(EditorTest, AVariationReplacesCharacterAndSelector)
{
    edit(0);
    paste("a\u845B\U000E0100b");
    // The caret stands before the ideograph, whose selector is a code point of its own. The
    // replacement has to take both, or the selector would be left behind the X.
    control().select(1, 1);
    EXPECT_EQ(control().getCharAtCaret().variationSelector, U'\U000E0100');
    control().replaceCharAtCaret(CAS::Text::fromBytes("X"));
    EXPECT_EQ(text(), "aXb");
}

TEST_F(EditorTest, TheMarkedWordsAreThoseThatHunspellLists)
{
    // The reference is the hunspell program itself, given the same text with line feeds for the
    // field's returns. The lists are compared whole, so order and repeated words count. The last
    // check keeps two empty lists from passing as equal.
    const auto expectSame = [&](const char* when) {
        std::string lines = text();
        std::ranges::replace(lines, '\r', '\n');
        EXPECT_EQ(suspects(), filtered("LC_ALL=C.UTF-8 hunspell -d en_US -l", lines + "\n"))
            << when;
        EXPECT_THAT(suspects(), HasSubstr("wrld"));
    };
    edit(flagMultiline,
        "/V (  Helo,wrld!  It's teh frst\\r\\rline: see http://exmple.org/qq or foo-barx)");
    expectSame("at the start");
    type(u" 😀 😀misteak naïve 1st don't");
    expectSame("after typing");
    paste(" A longg text is checkd in the background,\nword for word, while the person goes on "
          "typng it.");
    expectSame("after a long paste");
    // The "l" turns "Helo" into "Hello", whose mark must go. After that, index 19 is the blank
    // between "It's" and "teh", and deleting it makes one word of two, which has to be checked
    // anew.
    control().select(5, 5);
    type(u"l");
    control().select(19, 19);
    press(deleteKey);
    expectSame("after corrections");
    while (choose("Undo"))
        expectSame("after an undo");

    press(endKey, controlKey);
    type(u" qwrt");
    const auto isLastMarked = [&] {
        const TextSpelling& spelling = editor().getSpelling();
        return spelling.isMarked(*spelling.getSuspects().rbegin());
    };
    // The word just typed is already among the suspects but isn't marked yet. The mark comes only
    // once idle time has run.
    EXPECT_FALSE(isLastMarked());
    pellumo::view::runIdle(180);
    EXPECT_TRUE(isLastMarked());
    paste(std::string(100, ' ') + "x");
    press(escapeKey);
    pellumo::view::runIdle(180); // nothing of the editor is left to run
}

TEST_F(EditorTest, ALongRunWithoutBlanksIsCheckedInPieces)
{
    std::string run, wrong;
    // Each round adds 31 characters without a blank, so the run is 3100 long before the 600 of
    // "z". Wherever it is divided for checking, no word may be cut in two: each "qq" is listed
    // once, "don't" isn't listed, and the long word comes out whole.
    for (int i = 0; i < 100; ++i) {
        run += "information,qq,wonderful,don't,";
        wrong += "qq\n";
    }
    edit(flagMultiline, "/V (" + run + std::string(600, 'z') + ")");
    EXPECT_EQ(suspects(), wrong + std::string(600, 'z') + "\n");
}

TEST_F(EditorTest, ThaiTextSetsTheLocaleThroughUndoAndRedo)
{
    // Reads the locale from the attributes at the start of the text, before the character that is
    // typed.
    const auto locale
        = [&] { return xqTextPosnBase(editor().getStream()).getAttrAtOrDefault().getLocale(); };
    edit(flagMultiline, "/V (a)");
    EXPECT_EQ(locale().view(), "en_US");
    type(u"ก");
    EXPECT_EQ(locale().view(), "th_TH");
    // Redo has to bring the text back without losing the locale that came with it.
    EXPECT_TRUE(choose("Undo") && choose("Redo"));
    EXPECT_EQ(locale().view(), "th_TH");
}

TEST_F(EditorTest, CopiedTextIsOfferedAsStringXHTMLAndRTF)
{
    editRich("<p style=\"text-align:center\">{a} <b>bold</b> <span "
             "style=\"color:#ff0000\"><i>caf&#233;</i></span></p>"
             "<p><a href=\"https://example.org/\">link</a></p>");
    choose("SelectAll");
    choose("Copy");
    const os::Pasteboard& pasteboard = os::generalPasteboard();
    EXPECT_EQ(pasteboard.get(os::stringFlavour), "{a} bold café\rlink");
    // The RTF is judged by another program's reading of it. Braces are part of the syntax of RTF
    // and "é" is no ASCII character, so both come through only if they were escaped.
    const std::string html = filtered("unrtf --html", pasteboard.get(os::rtfFlavour).value());
    for (const char* part :
        {"<center>", "{a} ", "<b>bold</b>", "#ff0000", "<i>caf&eacute;", "link"})
        EXPECT_THAT(html, HasSubstr(part));

    editRich("<p></p>");
    choose("Paste");
    // "{a} " takes four characters, so "bold" lies at 4 to 8. The plain string holds neither the
    // style nor the address, so finding both shows that a richer form was pasted.
    EXPECT_TRUE(attribute(Id::bold, 4, 8)->flag);
    EXPECT_THAT(xhtml(), HasSubstr("https://example.org/"));

    // The text of a password field must not reach the pasteboard, so neither command can be chosen
    // even with all of it selected.
    edit(flagPassword, "/V (secret)");
    choose("SelectAll");
    EXPECT_FALSE(choose("Copy") || choose("Cut"));
}

}

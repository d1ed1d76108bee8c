/*
 * Opens small forms in a live view, clicks and types as a person would, and checks what the form
 * has stored, what is shown and which script events were heard. The fixture builds the markup of
 * fields, values and events, and turns the current edit into a string with its caret or selection.
 * Scripts report through the console, whose lines are collected until the next look at the log.
 * Many tests leave the field before they check its value, since that is when typed text is stored.
 * The later tests let scripts move the focus, rebuild the form or close the document in the middle
 * of an edit.
 */
#include "forms/document/xfa_form/editors/testing.h"
#include "forms/engine/base/at_end.h"
#include "forms/engine/widgets/text_widget.h"
#include "forms/fields/autofill/auto_fill.h"
#include "forms/fields/autofill/engine/interface.h"
#include "forms/host/preferences/forms_preferences.h"
#include "pellumo/api/keys.h"
#include "pellumo/text/text.h"
#include "pellumo/ui/hands.h"
#include "pellumo/ui/menus.h"
#include "pellumo/view/accessibility.h"
#include "pellumo/view/selection.h"
#include "pellumo/view/undo.h"
#include "pellumo/view/view.h"

#include <gmock/gmock.h>
#include <random>

namespace {

class XFATexts : public XFAEditingTest {
protected:
    using Edit = pellumo::view::EditCommand;

    static std::string textField(const std::string& name, const std::string& more = {})
    {
        return fieldOf(name, "<textEdit/>", more);
    }
    static std::string valueOf(const std::string& content)
    {
        return "<value>" + content + "</value>";
    }
    static std::string event(const std::string& activity, const std::string& text)
    {
        return "<event activity='" + activity + "'>" + script(text) + "</event>";
    }
    static std::string richText(const std::string& paragraphs)
    {
        return valueOf("<exData contentType='text/html'><body xmlns='http://www.w3.org/1999/xhtml'>"
            + paragraphs + "</body></exData>");
    }
    bool perform(Edit command) { return pellumo::view::perform(view, command); }
    // What is being edited, and where the caret is, or the selection: "ab|c", "a[b]c".
    std::string shown()
    {
        // Without an active editor, or when its widget is no text widget, the cast gives null and
        // the answer is "nothing".
        const auto* const text = dynamic_cast<const xqTextWidget*>(
            manager()->getActiveEditor() ? manager()->getActiveEditor()->getWidget() : nullptr);
        if (!text)
            return "nothing";
        std::string all(text->getText().view());
        const std::size_t start = CountCharsBefore(text->getSelection().getStart());
        const std::size_t end = CountCharsBefore(text->getSelection().getEnd());
        // The end mark goes in first, so that the start offset still holds: "abc" from 1 to 2
        // becomes "ab]c" and then "a[b]c". The offsets count characters but serve as byte
        // positions, which agrees for the ASCII texts used here.
        all.insert(end, start == end ? "|" : "]");
        return start == end ? all : all.insert(start, "[");
    }
    std::string log()
    {
        std::string all;
        // The exchange empties the console, so each call returns only the lines since the one
        // before. A test that calls it without using the result discards earlier lines.
        for (const std::string& line : std::exchange(console, {}))
            all += line + "; ";
        return all;
    }
};

}

TEST_F(XFATexts, ATypedTextIsStoredWhenTheFieldIsLeft)
{
    // Each handler prints its own event name and the stored value at that moment, which shows both
    // the order of events and when the value arrives.
    std::string events;
    for (const char* const name : {"mouseDown", "enter", "mouseUp", "click", "change", "exit"})
        events += event(name, "console.println(xfa.event.name + ' ' + this.rawValue)");
    openLive(
        textField("a", events) + textField("b") + fieldOf("lines", "<textEdit multiLine='1'/>"));
    click("a");
    keys(u"x");
    click("b");
    // The value is still null during change, although the letter is typed by then. It is stored
    // before exit runs, which is the first event to see it.
    EXPECT_EQ(log(), "mouseDown null; enter null; mouseUp null; click null; change null; exit x; ");
    EXPECT_EQ(inForm("a"), "x");

    keys(u"Ann Lee");
    key(returnKey); // ends the edit
    EXPECT_EQ(inForm("b"), "Ann Lee");
    EXPECT_EQ(shown(), "nothing");
    key(returnKey); // and leads back
    EXPECT_EQ(shown(), "[Ann Lee]");
    key(escapeKey);

    // The return key types a line break here instead of ending the edit, because the field is
    // multi-line. It is stored as a line feed.
    click("lines");
    keys(u"two\rlines");
    key(tabKey);
    EXPECT_EQ(inForm("lines"), "two\nlines");
}

TEST_F(XFATexts, WhoeverOnlyPassesThroughChangesNothing)
{
    // Each field below holds something an edit could spoil by merely showing it: text above its
    // limit, more decimals than its picture has, a calculated value, markup, or blanks and empty
    // lines at the end.
    const std::string markup = "<p>Some <b>bold</b> and <i>slanted</i> text</p><p>in two</p>";
    openLive(textField("long", valueOf("<text maxChars='3'>longer</text>"))
        + fieldOf("price", "<numericEdit/>",
            "<format><picture>$z,zz9.99</picture></format>"
                + valueOf("<decimal fracDigits='8'>1234.56789</decimal>"))
        + textField("total",
            valueOf("<decimal>2</decimal>") + "<calculate>" + script("a.rawValue * 2")
                + "</calculate>")
        + fieldOf("a", "<numericEdit/>", valueOf("<integer>1</integer>"))
        + fieldOf("rich", "<textEdit multiLine='1' allowRichText='1'/>", richText(markup))
        + fieldOf("secret", "<passwordEdit/>", valueOf("<text>abc</text>"))
        + fieldOf("lines", "<textEdit multiLine='1'/>", valueOf("<text>a\n b\n\n</text>")));
    // The attribute is taken out on both sides, so that a form that states override as 0 equals
    // one that leaves it out.
    const auto all = [&] { return run("xfa.form.form.saveXML().replace(/ override=\"0\"/g, '')"); };
    const std::string before = all();
    click("long");
    // Seven steps ahead and seven back, for the seven fields.
    for (int i = 0; i < 14; ++i)
        key(tabKey, i < 7 ? 0 : shiftKey);
    leave();
    EXPECT_EQ(all(), before);
    click("a");
    // The 5 joins the 1 that is there, so a becomes 15 and total 30. Had passing through total
    // counted as an entry by hand, the calculation would no longer replace it.
    keys(u"5");
    leave();
    EXPECT_EQ(inForm("total"), "30"); // which nobody has overridden
}

TEST_F(XFATexts, TabGoesWhereFieldsHaveMovedAndScriptsLead)
{
    std::string fields;
    // The fields stand one inch apart, a at 0in and f at 5in. Only a has a traversal script, which
    // leads to c when its value is 1 and to b otherwise; the others follow their place on the
    // page.
    for (int i = 0; i < 6; ++i)
        fields += "<field name='" + std::string(1, "abcdef"[i]) + "' y='" + std::to_string(i)
            + "in' w='3in' h='0.4in'><ui><textEdit/></ui>"
            + (i ? ""
                 : "<traversal><traverse>" + script("this.rawValue == '1' ? 'c' : 'b'")
                        + "</traverse></traversal>")
            + "</field>";
    openLive("<subform name='box'>" + fields + "</subform>");
    const auto after = [&](const std::string& field) {
        click("box[0]." + field);
        key(tabKey);
        return std::string(manager()->getFocusFormNode()->getName().view());
    };
    // From a the script leads to b, and from d the next field down is e.
    EXPECT_EQ(after("a") + after("d"), "be");
    click("box[0].a");
    keys(u"1");
    leave();
    // At 5.5in, e stands below f at 5in, so Tab from d now reaches f. The script of a sees the
    // value 1 and leads to c.
    run("xfa.form.form.box.e.y = '5.5in'");
    // Gives the layout idle time to follow the move before Tab is tried.
    pellumo::view::runIdle(60);
    EXPECT_EQ(after("a") + after("d"), "cf");
}

TEST_F(XFATexts, NobodyTypesIntoWhatTheFieldBeforeHasTakenAway)
{
    struct Way {
        std::string exit; // of b
        int direction; // of Tab; with the pointer, c is clicked before
        std::string expected;
    };
    enum { forward, back, pointer };
    // The first entry has to stay first: with a hidden, Shift+Tab from b leaves its group, and
    // only g0 has e0 right before it. In the last entry c is hidden and then comes back through
    // the remerge, so it can be entered after all.
    const std::vector<Way> ways{{"a.presence = 'hidden'", back, "e0"},
        {"c.presence = 'hidden'", forward, "d"}, {"c.presence = 'hidden'", pointer, "d"},
        {"b.presence = c.presence = 'hidden'", forward, "d"},
        {"c.access = 'protected'", forward, "d"}, {"c.access = 'protected'", pointer, "d"},
        {"_row.setInstances(1)", forward, "new"}, {"shown.presence = 'visible'", forward, "shown"},
        {"c.presence = 'hidden'; xfa.form.remerge()", forward, "c"}};
    std::string groups = textField("e0");
    // Each way gets its own group with the fields a, b, c and d. Between b and c lie a row that
    // has no instance yet and a hidden field, which the exit scripts can bring up as new targets
    // for Tab.
    for (std::size_t i = 0; i < ways.size(); ++i)
        groups += "<subform layout='tb' name='g" + std::to_string(i) + "'>" + textField("a")
            + textField("b", event("exit", ways[i].exit))
            + "<subform layout='tb' name='row'><occur min='0' max='2' initial='0'/>"
            + textField("new") + "</subform><field name='shown' presence='hidden' w='2in' "
            + "h='0.1in'><ui><textEdit/></ui></field>" + textField("c") + textField("d")
            + "</subform>";
    openLive(groups);
    for (std::size_t i = 0; i < ways.size(); ++i) {
        const std::string group = "g" + std::to_string(i) + "[0].";
        ASSERT_TRUE(manager()->setFocusToFormNode(node(group + "b"), activationByProgram));
        keys(u"x");
        if (ways[i].direction == pointer) {
            // The exit script of b runs during this click and takes c away, so the click ends with
            // no field in focus. The Tab below must then go on to d from there.
            LiveXFATest::click(group + "c");
            EXPECT_FALSE(manager()->getFocusFormNode());
        }
        key(tabKey, ways[i].direction == back ? shiftKey : 0);
        const XFANode field = manager()->getFocusFormNode();
        EXPECT_EQ(field ? std::string(field->getName().view()) : "nowhere", ways[i].expected)
            << ways[i].exit;
    }
}

TEST_F(XFATexts, EachLanguageHasItsNumbersAndDates)
{
    openLive(typedFields());
    for (const auto& [locale, name, typed, stored] : typedEntries) {
        const std::string field = std::string{locale} + "[0]." + name;
        ASSERT_TRUE(manager()->setFocusToFormNode(node(field), activationByProgram));
        // The field is emptied and left before the entry is typed, so the stored value can come
        // only from what is typed now.
        perform(Edit::selectAll);
        perform(Edit::clear);
        leave();
        ASSERT_TRUE(manager()->setFocusToFormNode(node(field), activationByProgram));
        keys(typed);
        leave();
        EXPECT_EQ(inForm(field), stored) << field << ' ' << stored;
    }
}

TEST_F(XFATexts, ScriptsMayRewriteAChange)
{
    // The script prints the event before it alters it, so the log shows what was typed and the
    // field shows what the script made of it. Moving selStart to 0 widens the part that is
    // replaced.
    openLive(textField("a",
                 event("change",
                     "console.println([xfa.event.prevText, xfa.event.change, xfa.event.selStart, "
                     "xfa.event.selEnd, xfa.event.newText, xfa.event.fullText].join(','));"
                     "xfa.event.change = xfa.event.change.toUpperCase();"
                     "if (xfa.event.change == 'Z') { xfa.event.selStart = 0; }")
                     + valueOf("<text>abcd</text>"))
        + textField("short",
            event("change", "console.println('change ' + xfa.event.change)")
                + event("full", "console.println('full ' + xfa.event.fullText)")
                + valueOf("<text maxChars='3'>ab</text>")));
    click("a");
    // Home and one step right put the caret at 1, and two steps with Shift extend the selection to
    // 3.
    key(homeKey);
    key(rightKey);
    key(rightKey, shiftKey);
    key(rightKey, shiftKey);
    EXPECT_EQ(shown(), "a[bc]d");
    keys(u"x");
    // The x would replace the characters from 1 to 3, so "abcd" becomes "axd" in the event. The
    // capital X is put in after the script has run.
    EXPECT_EQ(log(), "abcd,x,1,3,axd,axd; ");
    EXPECT_EQ(shown(), "aX|d");
    // The caret stands at 2. With selStart moved to 0, the Z replaces "aX" and not just the empty
    // selection.
    keys(u"z");
    EXPECT_EQ(shown(), "Z|d");
    leave();
    log();

    click("short", 0.9);
    keys(u"cd");
    // The c fills the field to its limit of 3. The d no longer fits, so change hears an empty
    // text, and full hears the "abcd" that would have come out.
    EXPECT_EQ(log(), "change c; change ; full abcd; ");
    EXPECT_EQ(shown(), "abc|");
}

TEST_F(XFATexts, TheViewersCommandsActOnTheText)
{
    openLive(textField("a", valueOf("<text>one two</text>")) + textField("b")
        + fieldOf("secret", "<passwordEdit/>", valueOf("<text>abc</text>")));
    click("a");
    ASSERT_TRUE(perform(Edit::selectAll));
    ASSERT_TRUE(perform(Edit::cut));
    EXPECT_EQ(shown(), "|");
    click("b");
    ASSERT_TRUE(perform(Edit::paste));
    keys(u"!");
    EXPECT_EQ(shown(), "one two!|");
    EXPECT_EQ(inForm("a"), "");

    click("secret");
    // With everything selected, copy and cut are refused only because the field is secret.
    // Clearing gives nothing away and stays allowed.
    perform(Edit::selectAll);
    EXPECT_FALSE(perform(Edit::copy));
    EXPECT_FALSE(perform(Edit::cut));
    EXPECT_TRUE(perform(Edit::clear));
}

TEST_F(XFATexts, AButtonActsOnNoNumberThatWasJustRefused)
{
    openLive(fieldOf("n", "<numericEdit/>", valueOf("<decimal>7</decimal>"))
        + fieldOf("go", "<button/>", event("click", "console.println('sent ' + n.rawValue)")));
    const auto enter = [&](std::u16string_view number) {
        click("n");
        perform(Edit::selectAll);
        keys(number);
        click("go");
        return log();
    };
    // "1.2.3" is no number, so the click that ends the edit doesn't reach the script of the
    // button, which would have printed the old 7.
    EXPECT_EQ(enter(u"1.2.3"), "");
    // The focus returns to the refused field in idle time, not during the click.
    pellumo::view::runIdle(10);
    EXPECT_EQ(manager()->getFocusFormNode(), node("n"));
    EXPECT_EQ(enter(u"8"), "sent 8; ");
}

TEST_F(XFATexts, ScriptsHearOfWhatIsUndoneAndCantAlterIt)
{
    openLive(textField(
        "a", event("change", "console.println(xfa.event.newText); xfa.event.change = 'x'")));
    click("a");
    keys(u"a");
    // Drops the line that typing the a has printed. The script has turned that letter into x.
    log();
    pellumo::view::takeStep(view, pellumo::view::UndoWay::undo);
    pellumo::view::takeStep(view, pellumo::view::UndoWay::redo);
    // Undo reports an empty new text and redo reports x. The script sets change to x both times,
    // but undo still leaves the field empty.
    EXPECT_EQ(log(), "; x; ");
    leave();
    EXPECT_EQ(inForm("a"), "x");
}

// After random edits, undoing all of them gives the text again, and a field that counts as
// unchanged.
TEST_F(XFATexts, EveryEditCanBeUndone)
{
    openLive(
        fieldOf("plain", "<textEdit multiLine='1'/>", valueOf("<text>The first\nlines.</text>"))
        + fieldOf("rich", "<textEdit multiLine='1' allowRichText='1'/>",
            richText("<p>Some <b>bold</b> text</p><ul><li>one</li><li>two</li></ul>")));
    const auto form = [&] { return run("xfa.form.form.saveXML()"); };
    const std::string before = form();
    // A fixed seed gives the same keys on every run, so a failure can be repeated.
    std::mt19937 random(7);
    for (const char* const name : {"plain", "rich"}) {
        click(name);
        const std::string text = shown();
        for (int i = 0; i < 60; ++i) {
            static constexpr char16_t choice[]
                = {u'a', u'b', u' ', returnKey, backspaceKey, deleteKey, leftKey, rightKey, upKey};
            // One of nine keys, with Shift about a third of the time, so selections are typed over
            // and deleted as well.
            key(choice[random() % std::size(choice)], random() % 3 == 0 ? shiftKey : 0);
        }
        // 60 keys can't need 200 steps, and the surplus must do no harm. Each field has to be back
        // before the next one starts, because the whole form is compared.
        for (int i = 0; i < 200; ++i)
            pellumo::view::takeStep(view, pellumo::view::UndoWay::undo);
        // Only for the message of the check below: it shows what the undone text looked like.
        perform(Edit::selectAll);
        const std::string undone = shown();
        leave();
        EXPECT_EQ(form(), before) << name << ": " << text << " became " << undone;
    }
}

TEST_F(XFATexts, TheContextMenuCorrectsTheWordUnderThePointer)
{
    openLive(textField("a"));
    click("a");
    keys(u"A kyte flies");
    // The word is marked in idle time, so the checker gets several rounds before the menu is asked
    // for.
    for (int i = 0; i < 20; ++i)
        pellumo::view::runIdle(10);
    std::string menu;
    // Answers the menu while it is open: its text is kept for the check below, and the item with
    // the correction is chosen.
    pellumo::ui::person().chooseInMenu = [&](Menu shown) {
        menu = pellumo::ui::describeMenu(shown);
        return pellumo::ui::findShownItem(shown, "kite");
    };
    const DeviceRect rect = manager()->getDisplay().getNodeDeviceRect(*place("a"), true);
    // The press lands 18 pixels into the field, past the "A " and on the misspelled word. Both
    // events are posted before the input is run, so the release is waiting when the menu has
    // closed.
    for (const auto kind :
        {pellumo::view::InputEvent::contextPress, pellumo::view::InputEvent::release})
        pellumo::view::postInput(pageView(), {kind, rect.left + 18, rect.top + 5});
    pellumo::view::runInput();
    EXPECT_THAT(menu, testing::HasSubstr("[Undo] Undo Typing"));
    leave();
    EXPECT_EQ(inForm("a"), "A kite flies");
}

TEST_F(XFATexts, NumbersTakeNothingElse)
{
    openLive(fieldOf("n", "<numericEdit/>", valueOf("<decimal>12.5</decimal>"))
        + fieldOf("price", "<numericEdit/>",
            "<format><picture>$zz,zz9.99</picture></format>"
                + valueOf("<decimal fracDigits='2'>1234.5</decimal>")));
    click("price");
    // The edit shows 1234.5 with the caret behind it, so the 6 becomes the second decimal.
    key(endKey);
    keys(u"6");
    leave();
    EXPECT_EQ(inForm("price"), "1234.56");
    click("n");
    perform(Edit::selectAll);
    // The letter would have replaced the whole selection. As it is refused, the old number must
    // still be there.
    keys(u"x");
    EXPECT_EQ(shown().find("12.5") != std::string::npos, true) << shown();
    perform(Edit::selectAll);
    // If only the x were dropped, -7.5 would be stored. The whole entry is refused instead, and
    // 12.5 stays.
    keys(u"-7.x5");
    leave();
    EXPECT_EQ(inForm("n"), "12.5") << "left out, the letter would join the digits";
}

TEST_F(XFATexts, AValueMayBeWrittenAsThePageShowsIt)
{
    const std::string format = "<format><picture>text{999-99}</picture></format>";
    // The first field has only a picture for display; the second has another one for editing, with
    // a slash in place of the hyphen.
    openLive(fieldOf("code", "<textEdit/>", format)
        + fieldOf("other", "<textEdit/><picture>text{999/99}</picture>", format));
    // An entry may follow the picture for editing or the one the page uses, or be bare digits. All
    // four are stored as 12345, without the separators.
    for (const auto& [name, typed] : std::initializer_list<std::pair<std::string, const char16_t*>>{
             {"code", u"123-45"}, {"code", u"12345"}, {"other", u"123/45"}, {"other", u"123-45"}}) {
        click(name);
        perform(Edit::selectAll);
        keys(typed);
        leave();
        EXPECT_EQ(inForm(name), "12345");
    }
}

TEST_F(XFATexts, RichTextKeepsItsLook)
{
    openLive(fieldOf("rich", "<textEdit multiLine='1' allowRichText='1'/>",
        richText("<p>Some <b>bold</b> text</p>")));
    const auto value = [&] { return run("xfa.form.form.rich.value.exData.saveXML()"); };
    click("rich");
    key(endKey, controlKey);
    keys(u"!");
    leave();
    // The plain value has no markup, so the bold part is looked for in the saved markup below.
    EXPECT_EQ(inForm("rich"), "Some bold text!");
    EXPECT_NE(value().find("bold"), std::string::npos);
    EXPECT_NE(value().find("font-weight"), std::string::npos) << value();
    // Clearing everything must leave an empty value, not empty markup that reads as text.
    click("rich");
    perform(Edit::selectAll);
    perform(Edit::clear);
    leave();
    EXPECT_EQ(inForm("rich"), "");
}

TEST_F(XFATexts, ALinkIsFollowedInsteadOfEditingItsField)
{
    std::vector<std::string> opened;
    // Records the address instead of opening it, and reports success.
    pellumo::ui::person().openURL = [&](const std::string& url) {
        opened.push_back(url);
        return true;
    };
    const std::string link = richText("<p><a href='https://example.org/'>Read this first</a></p>");
    const std::string ui = "<textEdit multiLine='1' allowRichText='1'/>";
    const std::string middle = "<para vAlign='middle'/>";
    openLive(fieldOf("open", ui, middle + link + event("enter", "console.println('enter')"))
        + "<subform access='readOnly'>" + fieldOf("closed", ui, middle + link) + "</subform>");
    // At a tenth of the width the click falls on the linked words. It must open the link without
    // running enter or starting an edit.
    click("open", 0.1);
    const DeviceRect rect = manager()->getDisplay().getNodeDeviceRect(*place("open"), true);
    pellumo::view::postInput(pageView(),
        {pellumo::view::InputEvent::press, rect.left + 21, (rect.top + rect.bottom) / 2, 0, 0, 2});
    pellumo::view::runInput();
    EXPECT_EQ(opened.size(), 1U);
    EXPECT_EQ(log(), "");
    EXPECT_EQ(shown(), "nothing");
    // At nine tenths the click lies beyond the short text, so the field is entered as usual and no
    // second link is opened.
    click("open", 0.9);
    EXPECT_EQ(log(), "enter; ");
    EXPECT_EQ(opened.size(), 1U);
}

// In all rotations.
TEST_F(XFATexts, AClickPutsTheCaretAtTheLetterUnderIt)
{
    for (const int degrees : {0, 90, 180, 270}) {
        openLive("<field name='a' w='2in' h='2in' rotate='" + std::to_string(degrees)
            + "'><ui><textEdit/></ui><font typeface='Liberation Mono' size='20pt'/>"
              "<para vAlign='middle'/><value><text>abcdefgh</text></value></field>");
        const DeviceRect rect = manager()->getDisplay().getNodeDeviceRect(*place("a"), true);
        const int middle = (rect.left + rect.right) / 2, centre = (rect.top + rect.bottom) / 2;
        // The letters of this font are 0.6 of their size wide, so 20pt gives 12 pixels each. Three
        // letters make 36, the boundary between c and d.
        constexpr int letter = 12, along = 3 * letter; // in pixels
        // The distance is measured from the edge where the rotated text begins: left at 0 degrees,
        // bottom at 90, right at 180 and top at 270.
        const auto [x, y] = degrees == 0 ? std::pair(rect.left + along, centre)
            : degrees == 90              ? std::pair(middle, rect.bottom - along)
            : degrees == 180             ? std::pair(rect.right - along, centre)
                                         : std::pair(middle, rect.top + along);
        pellumo::view::click(pageView(), x, y);
        EXPECT_EQ(shown(), "abc|defgh") << degrees;
        keys(u"-");
        leave();
        EXPECT_EQ(inForm("a"), "abc-defgh");
    }
}

TEST_F(XFATexts, EarlierEntriesAreOffered)
{
    SetFormsBoolPreference(FormsPreference::InlineAutoComplete, true);
    // Puts the preference back however the test ends, as the other tests expect nothing to be
    // offered.
    const AtEnd reset([] { SetFormsBoolPreference(FormsPreference::InlineAutoComplete, false); });
    InitAutoFill();
    AFSetMemoryLimit(0); // forgets what earlier tests taught
    AFSetMemoryLimit(1'000'000);
    // Johnson is entered twice, which puts it ahead of Joanna. The street begins with a digit for
    // the sake of the number field at the end.
    for (const char16_t* const entry : {u"Joanna", u"Johnson", u"Johnson", u"7th Street"}) {
        openLive(textField("name"));
        click("name");
        keys(entry);
        // Removes a selected completion, so that what is learned is exactly what was typed.
        key(deleteKey);
        leave();
        SetAutoFillKeepEntries(view);
        EndAutoFillForDocument(view);
    }
    openLive(textField("name", event("change", "console.println(xfa.event.change)")));
    click("name");
    keys(u"J");
    EXPECT_EQ(shown(), "J[ohnson]");
    EXPECT_EQ(log(), "J; ") << "the form hears of what is typed alone";
    // The second press reaches the second entry, and the typed J stays outside the selection.
    key(downKey);
    key(downKey);
    EXPECT_EQ(shown(), "J[oanna]");
    keys(u"i"); // nothing goes on from that
    EXPECT_EQ(shown(), "Ji|");
    // Takes the i away again, so that only the J is left and the list has entries to offer.
    key(backspaceKey);
    const DeviceRect rect = manager()->getDisplay().getNodeDeviceRect(*place("name"), true);
    // The list hangs below the field, so a click 8 pixels under its lower edge falls on the first
    // entry.
    pellumo::view::click(pageView(), rect.left + 20, rect.bottom + 8); // the first one
    EXPECT_EQ(shown(), "J[ohnson]");
    leave();
    EXPECT_EQ(inForm("name"), "Johnson");

    // A number field must not be offered the street that also begins with 7.
    openLive(fieldOf("name", "<numericEdit/>", valueOf("<decimal/>")));
    click("name");
    keys(u"7");
    EXPECT_EQ(shown(), "7|");
}

TEST_F(XFATexts, ABarcodeThatNobodyMayChangeCanBeCopied)
{
    openLive("<subform access='readOnly'>"
        + fieldOf("code", "<barcode type='code128'/>", valueOf("<text>AB12</text>"))
        + "</subform>");
    // The text is selected with the selection tool, and the hand tool is put back at the end for
    // the other tests.
    PeluView.setActiveTool(PeluView.getToolByType("Select"_atom), true);
    const AtEnd reset([] { PeluView.setActiveTool(PeluView.getToolByType("Hand"_atom), true); });
    click("code");
    // The letter must have no effect, while selecting still works on the read-only text.
    keys(u"x");
    EXPECT_TRUE(perform(Edit::selectAll));
    EXPECT_EQ(shown(), "[AB12]");
}

// Whatever the form does meanwhile, no letter is lost that its field still takes, and none is found
// in another field.
TEST_F(XFATexts, ScriptsMayEndAnEditAtAnyMoment)
{
    const char* const activities[] = {"mouseDown", "enter", "change", "click", "exit"};
    for (const char* const text : {
             "xfa.host.setFocus('form[0].b[0]')",
             "this.presence = 'hidden'",
             "xfa.host.resetData()",
             "xfa.layout.relayout()",
             "_row.addInstance()",
             "xfa.form.remerge()",
         }) {
        // The row may be repeated up to 20 times, which leaves room for the instances that the
        // script adds as each of the five fields is used.
        std::string content = "<subform name='row'><occur max='20'/></subform>" + textField("b");
        // Each field is named after the one event that carries the script, so every script is
        // tried at every moment.
        for (const char* const activity : activities)
            content += textField(activity, event(activity, text));
        openLive(content);
        for (const char* const activity : activities) {
            click(activity);
            keys(u"xy");
            // Only when both letters have arrived must they be stored. A script that ends the edit
            // before that may keep them from being typed at all.
            const bool isEdited = shown() == "xy|";
            pellumo::view::runIdle(60);
            click("b");
            leave();
            // Must be empty even when the script sends the focus to b while keys are still to
            // come.
            EXPECT_EQ(inForm("b"), "") << activity << ": " << text;
            // A reset is left out because it wipes the stored values by design.
            if (isEdited && std::string_view(text) != "xfa.host.resetData()") {
                EXPECT_EQ(inForm(activity), "xy") << activity << ": " << text;
            }
        }
    }
}

TEST_F(XFATexts, WhatIsTypedIntoARemovedRowIsNotFoundInTheNextOne)
{
    // The rows come from the data, with A, B and C. The script removes the first one while its own
    // field is being edited.
    openLive("<subform name='row' layout='tb'><occur max='-1'/>"
            + textField("t", event("change", "if (xfa.event.change == 'x') _row.removeInstance(0)"))
            + "</subform>",
        "<row><t>A</t></row><row><t>B</t></row><row><t>C</t></row>");
    click("row[0].t");
    keys(u"x");
    pellumo::view::runIdle(60);
    leave();
    // The rows have moved up, so row 0 is now the old row 1. The x must have gone with the removed
    // row and not landed in the field that took its place.
    EXPECT_EQ(inForm("row[0].t"), "B");
    EXPECT_EQ(inForm("row[1].t"), "C");
    EXPECT_TRUE(alerts.empty()) << testing::PrintToString(alerts);
}

TEST_F(XFATexts, AnEditEndsWithItsPage)
{
    // The tall field fills most of the first page and pushes a onto the second. Once a is hidden,
    // that page has nothing left and goes.
    openLive("<field name='tall' w='1in' h='9.5in'/>"
        + textField("a", event("change", "this.presence = 'hidden'")));
    manager()->scrollIntoView(place("a"));
    click("a");
    ASSERT_EQ(manager()->getFocusPageIndex(), 1U);
    keys(u"x");
    pellumo::view::runIdle(60);
    EXPECT_EQ(PDModel.getPageCount(document), 1);
    EXPECT_EQ(shown(), "nothing");
    // The letter is kept although its field and its page are no longer shown.
    EXPECT_EQ(inForm("a"), "x");
}

TEST_F(XFATexts, AScriptMayCloseTheDocumentDuringAnEdit)
{
    // The click covers the first two events and click itself, x and y cover change, and the Tab
    // covers exit. The document is closed from inside the alert, so the script is still running
    // when its view goes.
    for (const char* const activity : {"mouseDown", "enter", "change", "click", "exit"}) {
        openLive(textField("b") + textField("a", event(activity, "xfa.host.messageBox('bye')")));
        pellumo::ui::person().answerAlert = [&](const pellumo::ui::Alert&) {
            pellumo::view::closeDoc(view);
            return pellumo::ui::AlertAnswer{1, false};
        };
        // Fetched before anything is closed. Later keys are sent straight to this page view, as
        // they may arrive after the document is gone.
        const PageView page = pageView();
        click("a");
        for (const char16_t typed : {u'x', u'y', char16_t{tabKey}})
            pellumo::view::pressKey(page, typed);
        EXPECT_TRUE(PeluView.isViewDocDead(view)) << activity;
    }
}

TEST_F(XFATexts, ScreenReadersReadTheTextThatIsEdited)
{
    namespace Procs = AccessibleTextProcs;
    pellumo::view::startAssistiveTechnology();
    openLive(textField("a", valueOf("<text>one two three</text>")));
    click("a", 0.9);
    // Looks up a procedure and the data pointer that goes with it, by names made from the same
    // stem. The casts below must match the types of these procedures.
    const auto find = [](const std::string& name) {
        const HostCab all = pellumo::view::accessibleTextProcedures();
        return std::pair(pellumo::text::getCabPointer(
                             all, (name + "Proc").c_str(), ("AAA" + name + "Proc").c_str()),
            pellumo::text::getCabPointer(all, (name + "Data").c_str(), "void*"));
    };
    ASSERT_TRUE(pellumo::view::accessibleTextProcedures());
    const auto [caret, data] = find("GetCaretOffset");
    // The click near the right edge puts the caret behind the last of the 13 characters.
    EXPECT_EQ(reinterpret_cast<Procs::GetCaretOffset>(caret)(data), 13);
    const auto rangeAt = reinterpret_cast<Procs::GetRangeAt>(find("GetRangeAt").first);
    std::int32_t range[2] = {};
    // Offset 5 lies within "two", which runs from 4 to 7. Offset 50 is beyond the text and must be
    // refused.
    EXPECT_TRUE(rangeAt(5, Procs::word, range, data));
    EXPECT_EQ(std::pair(range[0], range[1]), std::pair(4, 7));
    EXPECT_FALSE(rangeAt(50, Procs::line, range, data));
    keys(u"!");
    // The exclamation mark was typed at 13, so the new range runs from 13 to 14.
    EXPECT_TRUE(reinterpret_cast<Procs::GetNewRange>(find("GetNewRange").first)(range, data));
    EXPECT_EQ(std::pair(range[0], range[1]), std::pair(13, 14));
    leave();
    // The procedures are offered only while a text is edited, and must be gone once the field is
    // left.
    EXPECT_FALSE(pellumo::view::accessibleTextProcedures());
}

/*
 * Runs the context menu, the toolbar, the property pages and the spelling and list dialogs against
 * a live edit. The callbacks of person() play the user: they pick a menu item, fill in a dialog,
 * or note what was looked up or opened. They have to be set before the command that calls them.
 * Results are read from the text, its XHTML and its attributes, and from the controls, which are
 * refreshed at idle time and therefore read through helpers that run the idle work first.
 */
#include "forms/engine/text/styles/lists.h"
#include "forms/fields/textedit/editor/testing.h"

#include "pellumo/ui/controls/window.h"
#include "pellumo/ui/pages/property_container.h"
#include "system/keyboards.h"

namespace {

using namespace pellumo::ui;
using testing::HasSubstr;
using testing::Not;

class TextCommandsTest : public EditorTest {
protected:
    // The text of the menu at that character; the item is chosen, if one is named.
    std::string menuAt(std::uint32_t index, const std::string& item = {})
    {
        std::string lines;
        // The menu is described before an item is looked up, so its text comes back even when
        // nothing is chosen. A null item closes the menu without a command.
        person().chooseInMenu = [&](Menu menu) {
            lines = describeMenu(menu);
            return item.empty() ? nullptr : findShownItem(menu, item);
        };
        xqMeasureRect caret;
        // The pointer is put where the caret stands before the character. The small offsets from
        // the field's corner bring it inside the border and onto the first line.
        xqTextPosnBase{editor().getStream(), index}.getCaretRect(caret);
        const DeviceRect field = PeluView.getAnnotRect(pageView, widgetOf("a"));
        control().popUpContextMenu(
            field.left + 2 + static_cast<int>(caret.getTopLeft().x.toUnits(MeasureUnit::point)),
            field.top + 9);
        return lines;
    }

    static std::string shown(const std::string& item)
    {
        // Controls catch up with the selection at idle time; read earlier, they would show the
        // state before the last change.
        pellumo::view::runIdle();
        return findControl(item).value();
    }
    static bool isPressed(const std::string& item)
    {
        pellumo::view::runIdle();
        return findControl(item).isMarked();
    }
    void openPage(const char* title)
    {
        chooseCommand("Properties");
        clickItem(title);
    }
    void TearDown() override
    {
        EditorTest::TearDown();
        // Closes what openPage has opened, so that the next test doesn't find controls of this
        // one.
        pellumo::ui::closePropertyContainers();
    }
};

TEST_F(TextCommandsTest, TheMenuCorrectsTheWordUnderThePointer)
{
    edit(0);
    type(u"😀(helo) qwrt form zzyx");
    // The emoji is one character but two UTF-16 units. If the two were mixed up, the replacement
    // would be off by one letter; the brackets must survive as well.
    const std::string menu = menuAt(4, "hello");
    EXPECT_THAT(menu, HasSubstr("[PDTE_Spell_Add] Add \"helo\" to Dictionary"));
    EXPECT_THAT(menu, HasSubstr("[Undo] Undo Typing\n([Redo] Redo)"));
    EXPECT_THAT(menu, Not(testing::ContainsRegex("PLTS_|Lookup")));
    EXPECT_EQ(text(), "😀(hello) qwrt form zzyx");

    press(homeKey);
    suspects();
    // Characters 11, 16 and 21 lie in "qwrt", "form" and "zzyx". Ignoring the first leaves one
    // suspect. The second is spelled correctly, so the menu offers to remove it rather than to add
    // it.
    menuAt(11, "PDTE_Spell_IgnoreAll");
    EXPECT_EQ(suspects(), "zzyx\n");
    std::string lookedUp;
    person().lookUp = [&](const std::string& word) { lookedUp = word; };
    EXPECT_THAT(menuAt(16, "PDTE_Spell_Lookup"), HasSubstr("Remove \"form\" from Dictionary"));
    EXPECT_EQ(lookedUp, "form");
    menuAt(21, "PDTE_Spell_Add");
    EXPECT_EQ(suspects(), "");
    // Takes the word out of the user's dictionary again, which also undoes the step before.
    menuAt(21, "PDTE_Spell_Remove");
    EXPECT_EQ(suspects(), "zzyx\n");
}

TEST_F(TextCommandsTest, TheSpellingDialogCorrectsPlainAndRichText)
{
    // Each suspect gets the same answer, so both wrong words become "right".
    person().workInDialog = [] {
        setItem("word", "right");
        clickItem("Change");
        return true;
    };
    edit(0, "/V (is helo or wrld)");
    menuAt(1, "PDTE_Spell_Dialog");
    EXPECT_EQ(text(), "is right or right");

    // Rich text is corrected word by word. The first correction makes the text one letter longer,
    // and the emoji adds a unit, so the second word is hit and keeps its bold only if the offsets
    // allow for both.
    editRich("<p>is &#x1F600; helo or <b>wrld</b></p>");
    menuAt(1, "PDTE_Spell_Dialog");
    EXPECT_EQ(text(), "is 😀 right or right");
    EXPECT_TRUE(attribute(Id::bold, 14, 19)->flag);
}

TEST_F(TextCommandsTest, TheMenuStylesAndLinksRichText)
{
    editRich("<p>some <a href=\"https://example.org/\">words</a></p>");
    control().select(0, 4);
    EXPECT_THAT(menuAt(1, "Bold"), HasSubstr("[PDTE_Hyperlink]"));
    // Each menu is described before its item is chosen, so Bold, chosen in the menu before, shows
    // its mark only in this one.
    EXPECT_THAT(menuAt(1, "PDTE_Hyperlink"), HasSubstr("*[PLTS_Bold]"));
    setItem("Address", "https://example.com/");
    EXPECT_EQ(control().getLinkAddress().utf8(), "https://example.com/");
    clickItem("Remove Link");
    EXPECT_THAT(xhtml(), Not(HasSubstr("example.com")));

    std::string opened;
    person().openURL = [&](const std::string& address) { return opened = address, true; };
    person().answerAlert = [](const Alert&) { return AlertAnswer{}; };
    // An empty selection inside the linked word is enough for the link items.
    control().select(7, 7);
    menuAt(1, "PDTE_Open_Hyperlink");
    EXPECT_EQ(opened, "https://example.org/");

    // An item that is chosen when its edit is over does nothing.
    const std::string before = text();
    // Ends the edit while the menu is up and then picks an item that would have emptied the text.
    control().selectAll();
    person().chooseInMenu = [&](Menu menu) {
        leave();
        return findShownItem(menu, "Clear");
    };
    control().popUpContextMenu(0, 0);
    click("a");
    EXPECT_EQ(text(), before);
}

TEST_F(TextCommandsTest, TheToolbarShowsAndSetsTheSelectionsStyle)
{
    editRich("<p>some <b>words</b></p>");
    control().select(5, 10);
    EXPECT_TRUE(isPressed("tbld"));
    EXPECT_EQ(shown("fste"), "10");
    clickItem("tbld");
    clickItem("tstt");
    setItem("tuln", "Double Underline");
    setItem("fnpp", "Courier");
    setItem("ttal", "#3");
    setItem("tcsl", "#ff0000");
    EXPECT_FALSE(isPressed("tbld"));
    EXPECT_THAT(describeWindows(), HasSubstr("*[PeluForm:Double Underline]"));
    for (const char* style : {"line-through", "Courier", "text-align:right", "color:#ff0000"})
        EXPECT_THAT(xhtml(), HasSubstr(style));
    EXPECT_TRUE(isPressed("tuln"));
    menuAt(6, "PLTS_ClearFormat");
    EXPECT_FALSE(isPressed("tuln"));

    // Sizes out of range are brought to the nearest limit, and 12.5 comes back with two decimals.
    // "big" holds no number, so the size before it stays.
    for (const auto& [typed, size] :
        {std::pair{"2", "4"}, {"500", "300"}, {"12.5", "12.50"}, {"big", "12.50"}}) {
        setItem("fste", typed);
        EXPECT_EQ(shown("fste"), size);
    }
    control().selectAll();
    // Only the second word was resized, so the whole text has more than one size and the box is
    // empty.
    EXPECT_EQ(shown("fste"), "");
    EXPECT_FALSE(findControl("orli").isEnabled()) << "lists are for XFA forms";

    setItem("fnpp", "Helvetica");
    pellumo::view::closeDoc(view); // with a refresh to come
    pellumo::view::runIdle();
}

TEST_F(TextCommandsTest, ListsAreNumberedInAnyWayThatFontsShow)
{
    editRich("<p>words</p>");
    shown("orli");
    findControl("orli").enabled = true; // as in an XFA form
    std::string offered;
    person().workInDialog = [&] {
        offered = describeWindows();
        setItem("slyt", "Uppercase Roman Numerals");
        // The start number is first emptied and then set too high. The list ends up with 32767,
        // the largest signed 16-bit number.
        setItem("xdis", "");
        setItem("xdis", "40000");
        doubleClickRow("slyt", "Uppercase Roman Numerals");
        return true;
    };
    setItem("orli", "More...");
    EXPECT_THAT(offered, HasSubstr("*Lowercase Letters"));
    EXPECT_THAT(offered, Not(HasSubstr("Georgian")));
    const Value::List list = attribute(Id::numberedList, 0, 0)->list;
    EXPECT_EQ(list.style, static_cast<std::uint32_t>(ListFormat::upperRoman));
    EXPECT_EQ(list.start, 32767);
}

TEST_F(TextCommandsTest, DigitsAndDirectionsAreChosenWithAnArabicKeyboard)
{
    // Keyboards and preferences outlast the test, so they are kept here and put back at its end.
    const auto keyboards = os::keyboardSources();
    const auto offer = [](bool on) {
        for (const char* key : {"RTLUI", "DigitsUI"})
            PeluViewUserInterface.setBoolPref("Intl", key, on);
    };
    os::setKeyboardSources({{"arabic", {"ar"}}});
    offer(true);
    editRich("<p>a</p>");
    EXPECT_FALSE(isPressed("tarb"));
    clickItem("tarb");
    EXPECT_TRUE(isPressed("tarb"));
    type(u"1");
    // Both digit items have this name, and the one for 0 to 9 comes first. The 1 typed before it
    // became U+0661, while the 2 stays as typed.
    menuAt(0, "PLTS_Digits");
    type(u"2");
    EXPECT_EQ(text(), "a\u06612");
    EXPECT_FALSE(isPressed("tarb"));

    menuAt(0, "PLTS_RightToLeft");
    EXPECT_EQ(shown("tprg"), "QV_RLParagraph_Lg_N.png");
    // The alignment was never set; it follows the direction of the paragraph.
    EXPECT_EQ(shown("ttal"), "Right");
    clickItem("tprg");
    EXPECT_THAT(menuAt(0), HasSubstr("*[PLTS_LeftToRight]"));
    offer(false);
    os::setKeyboardSources(keyboards);
}

TEST_F(TextCommandsTest, TheFontAndParagraphPagesShowAndSet)
{
    editRich("<p>some words</p>");
    control().select(0, 4);
    openPage("Font");
    // The page wants the whole entry to be a number. "12,5" and "1.2.3" leave the 8 in place,
    // although ParseFontSize would take the 12 from the first.
    for (const auto& [typed, size] :
        {std::pair{"8", "8"}, {"12,5", "8"}, {"1.2.3", "8"}, {"10.25", "10.25"}}) {
        setItem("size", typed);
        EXPECT_EQ(shown("size"), size);
    }
    EXPECT_EQ(shown("fste"), "10.25") << "the toolbar follows";
    setItem("undr", "Word Underline");
    setItem("shft", "2");
    setItem("ital", "on");
    setItem("colr", "#0000ff");
    EXPECT_EQ(shown("tcsl"), "#0000ff");
    EXPECT_EQ(attribute(Id::underline, 0, 4)->code, Value::singleWords);
    EXPECT_EQ(shown("shft"), "2");
    EXPECT_TRUE(attribute(Id::italic, 0, 4)->flag && attribute(Id::superscript, 0, 4)->flag);

    clickItem("Paragraph");
    clickItem("cntr");
    EXPECT_TRUE(isPressed("cntr") && !isPressed("plft"));
    // A hanging indent starts out at 12. The box shows it as a positive number, but it is stored
    // as a negative indent of the first line, so 8 becomes -8.
    setItem("frst", "Hanging");
    EXPECT_EQ(shown("byby"), "12");
    setItem("byby", "8");
    EXPECT_EQ(attribute(Id::firstLineIndent, 0, 0)->length, fixedFromInt(-8));
    setItem("line", "Exactly");
    setItem("atat", "14");
    EXPECT_EQ(attribute(Id::lineSpacing, 0, 0)->measured.length, fixedFromInt(14));
}

TEST_F(TextCommandsTest, TheTabsPageAddsEditsAndDeletesStops)
{
    // Only XFA forms offer the page, and each refresh hides it again.
    const auto showPage = [] {
        pellumo::view::runIdle();
        for (const auto& window : allWindows())
            if (Control* tab
                = window->root->find([](Control& each) { return each.label == u"Tabs and Lists"; }))
                tab->visible = true;
        clickItem("Tabs and Lists");
    };
    for (const bool isModal : {false, true}) {
        // A modal dialog calls workInDialog itself before clickItem returns. A modeless one only
        // opens, so the same steps are then played by hand.
        const auto ask = [&](const char* button, const std::function<void()>& fillIn) {
            person().workInDialog = [&] { return fillIn(), clickItem("OK"), true; };
            clickItem(button);
            if (!isModal)
                person().workInDialog();
            showPage();
        };
        PeluViewUserInterface.setBoolPref("General", "ModalDialogsOnly", isModal);
        editRich("<p>words</p>");
        // The first stop is added without a position and takes 20 from this interval.
        control().setAttribute(Id::tabInterval, {.length = fixedFromInt(20)});
        chooseCommand("Properties");
        showPage();
        ask("adts", [] { setItem("adal", "Right"); });
        ask("adts", [] { setItem("adpt", "50.5"); });
        EXPECT_THAT(describeWindows(), HasSubstr("  Right\t20.00\n  Left\t50.50\n"));
        // Rows count from 1. Moving the Right stop from 20 to 60 takes it past the Left one at
        // 50.5, so the list changes its order and row 1 is then the Left stop. Deleting that
        // leaves the Right stop at 60, whose code is 2.
        setItem("lsts", "#1");
        ask("edts", [] { setItem("adpt", "60"); });
        setItem("lsts", "#1");
        clickItem("dlts");
        const Value::Tabs tabs = attribute(Id::tabStops, 0, 0)->tabs;
        EXPECT_EQ(tabs.count, 1u);
        EXPECT_EQ(tabs.stops[0].code, 2);
        EXPECT_EQ(tabs.stops[0].length, fixedFromInt(60));
    }
    PeluViewUserInterface.setBoolPref("General", "ModalDialogsOnly", false);
}

}

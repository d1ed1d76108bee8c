/*
 * Drives auto-fill from outside, by clicks, keys and submitted forms, and checks what it
 * completes, lists, refuses and remembers. Before each test the fixture empties the engine's store
 * and teaches it Joanna, Bob and, twice, Johnson, so that Johnson leads where both J names fit.
 * The tests then show a form, work on its fields and read the open edit, the field's value or the
 * store itself. What is typed becomes an entry when submit() first marks it to be kept and then
 * ends the document.
 */
#include "forms/fields/autofill/auto_fill.h"

#include "forms/fields/autofill/engine/interface.h"
#include "forms/fields/base/in_place_edit.h"
#include "forms/fields/textedit/testing.h"
#include "forms/host/preferences/forms_preferences.h"

namespace {

class AutoFillTest : public FormFillingTest {
protected:
    void SetUp() override
    {
        FormFillingTest::SetUp();
        SetFormsBoolPreference(FormsPreference::InlineAutoComplete, true);
        InitAutoFill();
        AFSetMemoryLimit(0); // forgets what earlier tests taught
        AFSetMemoryLimit(1'000'000);
        for (const char16_t* name : {u"Joanna", u"Bob", u"Johnson", u"Johnson"}) {
            showForm({{"name", "/FT /Tx"}});
            fill("name", name);
            submit();
        }
    }

    void fill(const std::string& name, std::u16string_view text)
    {
        click(name);
        type(text);
        leave();
    }
    void submit()
    {
        SetAutoFillKeepEntries(view);
        EndAutoFillForDocument(view);
    }
    std::string edited(const std::string& name)
    {
        // The edit is used without a check, so the field must be the one that is being edited.
        return FindInPlaceEdit(pageView, widgetOf(name))->getText().utf8();
    }
    static std::string remembered()
    {
        std::string all;
        std::optional<std::string> text;
        // Each text found is the key to the next one, until none comes back. Johnson, though
        // entered twice, appears once.
        for (AFFirstValue(text); text; AFNextValue(*text, text))
            all += *text + ';';
        return all;
    }
    static std::string onKeystroke(const std::string& script)
    {
        // The script stands in a PDF string between parentheses, so its own must be balanced.
        return "/FT /Tx /AA <</K <</S /JavaScript /JS (" + script + ")>> >>";
    }
};

}

TEST_F(AutoFillTest, CompletesInlineAndFromTheList)
{
    showForm({{"FullName", "/FT /Tx"}});
    click("FullName");
    type(u"J");
    EXPECT_EQ(edited("FullName"), "Johnson");
    type(u"o");
    press(downKey);
    press(downKey);
    EXPECT_EQ(edited("FullName"), "Joanna");
    press(upKey);
    EXPECT_EQ(edited("FullName"), "Johnson");

    const DeviceRect rect = PeluView.getAnnotRect(pageView, widgetOf("FullName"));
    // One field height below the field's lower edge, which is the second row: a field from 100 to
    // 120 is clicked at 140.
    pellumo::view::click(pageView, rect.left + 9, rect.bottom + (rect.bottom - rect.top));
    EXPECT_EQ(edited("FullName"), "Joanna");
    // The completed "anna" is still selected, so the e replaces it. No entry goes on from "Joe",
    // but some do from "Jo", which the backspace brings back.
    type(u"e");
    EXPECT_FALSE(IsAutoFillListVisible(pageView));
    press(backspaceKey);
    EXPECT_TRUE(IsAutoFillListVisible(pageView));
    press(returnKey);
    EXPECT_FALSE(IsAutoFillListVisible(pageView));
    // Deleting completes nothing inline, so Return enters just the two letters.
    EXPECT_EQ(valueOf("FullName"), "Jo");
}

TEST_F(AutoFillTest, WhatWasEnteredIsOfferedWhateverHasComeSince)
{
    showForm({{"name", "/FT /Tx"}});
    // Bert 0 to Bert 149 are each marked to be kept, all of them later than Joanna, who was
    // entered once.
    for (char16_t number = 0; number < 150; ++number) {
        RecordAutoFillValue(view, FormString::plain("name").toText(),
            CAS::Text::fromUTF8("Bert " + std::to_string(number)));
        SetAutoFillKeepEntries(view);
    }
    EndAutoFillForDocument(view);
    showForm({{"name", "/FT /Tx"}});
    click("name");
    // The third letter rules out Johnson, however much heavier he is.
    type(u"Joa");
    EXPECT_EQ(edited("name"), "Joanna");
}

TEST_F(AutoFillTest, TabFillsAnEmptyFieldWithWhatFits)
{
    SetFormsBoolPreference(FormsPreference::AutoCompleteOnTab, true);
    showForm({{"start", "/FT /Tx"}, {"name", "/FT /Tx"}});
    click("start");
    press(tabKey);
    EXPECT_EQ(edited("name"), "Johnson");
    EXPECT_TRUE(IsAutoFillListVisible(pageView));
    leave();
    // SetUp() above doesn't touch this preference, so it is put back here for later tests.
    SetFormsBoolPreference(FormsPreference::AutoCompleteOnTab, false);

    // Of the three names, Johnson is too long for six characters, and just Bob fits into a width
    // of 30. White text shows nothing on paper but is readable on blue, so all three return.
    for (const auto& [entries, count] : {std::pair{"/MaxLen 6", 2u}, {"/Rect [0 0 30 20]", 1u},
             // Nobody would see what he gives away.
             {"/Rect [210 170 310 190]", 0u}, {"/BS <</W 9>>", 0u}, {"/DA (/Helv 9 Tf 1 g)", 0u},
             {"/DA (/Helv 9 Tf 1 g) /MK <</BG [0 0 1]>>", 3u}, {"/DA (/Helv 0.1 Tf)", 0u}}) {
        // The mapping name serves as the key, so "other" shares the entries of "name".
        showForm({{"other", std::string{"/FT /Tx /TM (name) "} + entries}});
        fill("other", u"");
        PrimeAutoFillForPageView(pageView);
        EXPECT_EQ(GetAutoFillSuggestions(view, find("other"), 9, 0).size(), count) << entries;
    }
}

TEST_F(AutoFillTest, TheKeystrokeScriptHasItsSay)
{
    // Anything with an h is refused: the typed J passes, the completed Johnson doesn't.
    showForm({{"name", onKeystroke("event.rc = !/h/.test(event.change + event.value)")}});
    click("name");
    type(u"J");
    EXPECT_EQ(edited("name"), "Johnson");
    leave();
    EXPECT_EQ(valueOf("name"), "") << "it hears of the entry when the field is left";

    showForm({{"name", "/FT /Tx"}});
    click("name");
    const TestListener remover{
        FormsNotification::FieldValidateChange, [&](FormsNotificationRecord&) { remove("name"); }};
    press(downKey);
    EXPECT_EQ(valueOf("name"), "gone");
    EXPECT_FALSE(IsAutoFillListVisible(pageView));
}

TEST_F(AutoFillTest, TheListBelongsToItsOwnDocument)
{
    showForm({{"name", "/FT /Tx"}});
    click("name");
    type(u"J");
    const PageView first = pageView;
    const PDAnnot waiting = widgetOf("name");

    showForm({{"name", "/FT /Tx"}});
    click("name");
    press(downKey);
    EXPECT_EQ(edited("name"), "Johnson");
    // This moves on to Joanna here, while the edit waiting in the first document must keep its
    // Johnson.
    press(downKey);
    EXPECT_EQ(FindInPlaceEdit(first, waiting)->getText().utf8(), "Johnson");

    pellumo::view::closeDoc(view);
    EXPECT_FALSE(IsAutoFillListVisible(pageView));
}

TEST_F(AutoFillTest, AScriptMayEndTheEditDuringACompletion)
{
    for (const char* script : {"getField('other').setFocus()", "event.target.readonly = true",
             "event.target.display = display.hidden", "resetForm()"})
        for (const char16_t key : {u'J', char16_t{downKey}}) {
            showForm({{"name", onKeystroke(script)}, {"other", "/FT /Tx"}});
            click("name");
            press(key);
            // Lets postponed work run after the script has moved the focus, or locked, hidden or
            // reset the field.
            pellumo::view::runIdle(60);
            leave();
            EXPECT_FALSE(IsAutoFillListVisible(pageView)) << script;
        }
}

TEST_F(AutoFillTest, SecretsAndAbandonedFormsAreNotRemembered)
{
    showForm({{"draft", "/FT /Tx"}});
    fill("draft", u"unsaved");
    EndAutoFillForDocument(view);

    showForm({{"secret", "/FT /Tx /Ff 8192"}, {"notes", "/FT /Tx /Ff 4096 /V (long)"},
        {"fixed", "/FT /Tx /Ff 1 /V (fixed)"}, {"card", "/FT /Tx /V (1234 5678)"},
        {"rich", "/FT /Tx /Ff 33554432"}, {"hidden", "/FT /Tx /F 2 /V (unseen)"}});
    fill("secret", u"hush");
    fill("notes", u"er");
    // Makes "1234 5678-9", which is still of digits and marks alone and so isn't stored.
    fill("card", u"-9");
    fill("rich", u"a < b");
    submit();

    for (const bool isSavedBefore : {false, true}) {
        showForm({{"name", "/FT /Tx"}});
        fill("name", u"before the switch");
        if (isSavedBefore)
            SetAutoFillKeepEntries(view);
        // The preference counts when the document ends: switched off by then, it stops even what
        // was marked to be kept before.
        SetFormsBoolPreference(FormsPreference::InlineAutoComplete, false);
        submit();
        SetFormsBoolPreference(FormsPreference::InlineAutoComplete, true);
    }
    EXPECT_EQ(remembered(), "a < b;Bob;Joanna;Johnson;");
    EXPECT_TRUE(HasAutoFillEntries());
}

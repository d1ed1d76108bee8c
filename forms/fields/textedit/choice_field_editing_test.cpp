/*
 * Works combo boxes and list boxes with keys and the pointer, and checks when a choice is only
 * shown, when it is stored and when it is dropped. A test shows a form with the same four fruits,
 * opens or focuses the field, chooses, and then leaves or presses Return. It compares the text in
 * the edit with the value of the field, which differ until the choice is committed. Listeners
 * registered for a scope refuse, replace or disturb the change on its way.
 */
#include "forms/fields/textedit/testing.h"

#include "forms/fields/base/field_edit_handler.h"
#include "forms/fields/kinds/combo_box/combo_drop_down.h"
#include "forms/fields/textedit/services/interactive_context.h"
#include "forms/fields/textedit/text_edit.h"
#include "pellumo/view/drawing.h"

#include <gmock/gmock.h>

namespace {

using namespace pellumo::view;
using ::testing::ElementsAre;

// Combo boxes and list boxes.
class ChoiceFieldEditingTest : public FormFillingTest {
protected:
    // Each pair is an export value and the text that is shown for it. The two never coincide, so a
    // test can tell a stored "2" from a displayed "Banana".
    static constexpr const char* fruits
        = "/Opt [[(1) (Apple)] [(2) (Banana)] [(3) (Berry)] [(4) (Cherry)]] ";
    static std::string combo(int flags = 0)
    {
        return "/FT /Ch /Ff " + std::to_string(flagCombo | flags) + " " + fruits;
    }
    static std::string listBox(int flags = 0)
    {
        return "/FT /Ch /Ff " + std::to_string(flags) + " " + fruits;
    }

    // At the right edge of the widget.
    void clickButton(const std::string& name)
    {
        const DeviceRect rect = PeluView.getAnnotRect(pageView, widgetOf(name));
        // Five pixels in from the right edge, at half height, is on the button that opens the
        // list.
        pellumo::view::click(pageView, rect.right - 5, (rect.top + rect.bottom) / 2);
    }
    // So many rows below the widget.
    void clickRow(const std::string& name, int row)
    {
        const DeviceRect rect = PeluView.getAnnotRect(pageView, widgetOf(name));
        // Rows count as 12 pixels high and 6 is the middle of the first, so row 2 is hit 30 pixels
        // below the widget.
        pellumo::view::click(pageView, rect.left + 20, rect.bottom + 6 + 12 * row);
    }
    bool isListShown()
    {
        const ComboDropDownState* state = FindComboDropDownState(pageView);
        return state && state->list && state->list->isShown();
    }
    std::string editedText()
    {
        // The word "nothing" tells a missing edit from one whose text is empty.
        auto* edit = FindActiveTextContext(view);
        return edit ? edit->getText().utf8() : "nothing";
    }
};

TEST_F(ChoiceFieldEditingTest, AComboBoxIsChosenFromByKeysAndPointer)
{
    // /I counts options from 0, so [1] is the option that exports 2, and value and selection agree
    // from the start.
    showForm({{"fruit", combo() + "/V (2) /I [1]"}, {"text", "/FT /Tx"}});
    std::vector<std::string> choices;
    const TestListener listener{
        FormsNotification::FieldValidateChange, [&](FormsNotificationRecord& record) {
            // In this notification selectionStart tells how the change came about: one value marks
            // keys, another the pointer, and the rest counts as typed.
            choices.push_back(record.change.toText().utf8()
                + (record.selectionStart == 0x10000000        ? " by key"
                        : record.selectionStart == 0x20000000 ? " by pointer"
                                                              : " typed"));
        }};
    click("fruit");
    // The first Down only opens the list, which is why the text is still Banana. The second moves
    // on to Berry, and Return stores its export value.
    press(downKey);
    EXPECT_TRUE(isListShown());
    EXPECT_EQ(editedText(), "Banana");
    press(downKey);
    press(returnKey);
    EXPECT_EQ(valueOf("fruit"), "3");
    EXPECT_EQ(entryOf("fruit", "I"_atom), "[array]");

    clickButton("fruit");
    EXPECT_TRUE(isListShown());
    clickButton("fruit");
    EXPECT_FALSE(isListShown());
    clickButton("fruit");
    // A click on a row closes the list and puts its text into the edit. The value follows when Tab
    // leaves the field.
    clickRow("fruit", 0);
    EXPECT_FALSE(isListShown());
    EXPECT_EQ(editedText(), "Apple");
    press(tabKey);
    EXPECT_EQ(valueOf("fruit"), "1");
    EXPECT_THAT(choices, ElementsAre("Berry by key", "Apple by pointer"));

    click("fruit");
    press(downKey);
    press(endKey);
    press(escapeKey);
    EXPECT_EQ(valueOf("fruit"), "1") << "Escape leaves the old value";
}

TEST_F(ChoiceFieldEditingTest, NothingPilesUpBelowAListThatIsGoneThrough)
{
    for (const std::string background : {"", "/MK << /BG [1] >> "}) {
        showForm({{"fruit", combo() + background}});
        click("fruit");
        const auto drawAgain = [&] {
            press(downKey);
            press(upKey);
            return drawnOn(pageView).size();
        };
        // The first rounds let the drawing settle. After that each round must draw as many objects
        // as the one before; a growing count would mean that earlier layers are still drawn
        // beneath the list.
        for (int i = 0; i < 5; ++i)
            drawAgain();
        const std::size_t drawn = drawAgain();
        for (int i = 0; i < 5; ++i)
            EXPECT_EQ(drawAgain(), drawn) << background;
    }
}

TEST_F(ChoiceFieldEditingTest, TypedTextAndChoicesAreKeptApart)
{
    struct Case {
        int flags;
        std::u16string keys; // after the list was opened
        std::string value;
    };
    const int sorted = flagEdit | flagSort;
    // Text that matches an option is stored as its export value: "Berry!" without its last letter
    // is Berry again, thus 3. Text that matches none, such as Plum, is stored as typed. Typing or
    // Backspace straight after opening replaces the whole old text. Without flagEdit letters only
    // search, so "xyz" leaves 2.
    for (const auto& [flags, keys, value] : {
             Case{flagEdit, u"", "2"},
             Case{flagEdit, {endKey, u'x', backspaceKey}, "2"}, // what is shown is no other value
             Case{flagEdit, {downKey}, "3"},
             Case{sorted, {downKey, endKey, u'!'}, "Berry!"},
             Case{flagEdit, {downKey, endKey, u'!', backspaceKey}, "3"},
             Case{flagEdit, {backspaceKey}, ""},
             Case{flagEdit, u"Plum", "Plum"},
             Case{0, u"c", "4"}, // goes to the next option with that letter
             Case{0, u"xyz", "2"},
         }) {
        showForm({{"fruit", combo(flags) + "/V (2) /I [1]"}});
        click("fruit");
        press(downKey);
        type(keys);
        press(returnKey);
        EXPECT_EQ(valueOf("fruit"), value) << flags << " " << testing::PrintToString(keys);
    }
}

TEST_F(ChoiceFieldEditingTest, OptionsThatShowWhatOthersExportAreToldApart)
{
    // A lookup by text would go wrong twice here: the stored 2 is also what the first option
    // shows, and the last two options both show 3. Each round starts from the value the previous
    // one stored, so the keys lead from 2 to 1, back to 2 and on to 4.
    showForm({{"n", "/FT /Ch /Ff 131072 /V (2) /I [1] /Opt [[(1) (2)] [(2) (3)] [(4) (3)]]"}});
    for (const auto& [key, value] :
        {std::pair<char16_t, const char*>{upKey, "1"}, {downKey, "2"}, {downKey, "4"}}) {
        click("n");
        press(downKey);
        press(key);
        press(returnKey);
        EXPECT_EQ(valueOf("n"), value);
    }
}

TEST_F(ChoiceFieldEditingTest, TypingNarrowsTheListUnlessItIsSorted)
{
    for (const auto& [flags, rows] :
        {std::pair<int, std::uint32_t>{flagEdit, 2}, {flagEdit | flagSort, 4}}) {
        showForm({{"fruit", combo(flags)}});
        click("fruit");
        press(downKey);
        type(u"B");
        EXPECT_EQ(FindComboDropDownState(pageView)->list->getRowCount(), rows);
        press(backspaceKey);
        EXPECT_EQ(FindComboDropDownState(pageView)->list->getRowCount(), 4u);
        // In the narrowed list only Berry is left, so Down takes it and 3 is stored. The sorted
        // list still has all four rows, and Down takes Apple at the top.
        type(u"Be");
        press(downKey); // the first that is shown
        press(returnKey);
        EXPECT_EQ(valueOf("fruit"), flags & flagSort ? "1" : "3");
    }
}

TEST_F(ChoiceFieldEditingTest, ListenersRefuseReplaceAndDeleteInComboBoxes)
{
    // The field is deleted or loses its focus from inside the notification, while its own commit
    // is still under way. A deleted field reads as "gone"; one that only lost the focus must still
    // store 3.
    for (const auto& [event, value] :
        {std::pair{"refuse", "2"}, {"replace", "Plum"}, {"delete", "gone"}, {"leave", "3"}}) {
        showForm({{"fruit", combo(flagEdit) + "/V (2) /I [1]"}});
        // Inside the listener event is a std::string, so that == compares letters. The loop's own
        // event is a const char*, where it would compare addresses.
        const TestListener listener{FormsNotification::FieldValidateChange,
            [&, event = std::string{event}](FormsNotificationRecord& record) {
                record.result = event == "refuse";
                if (event == "replace") {
                    record.change = FormString::plain("Plum");
                    record.changed = 1;
                } else if (event == "delete") {
                    remove("fruit");
                } else if (event == "leave") {
                    PeluView.clearFocusAnnot(pageView);
                }
            }};
        click("fruit");
        press(downKey);
        press(downKey);
        leave();
        EXPECT_EQ(valueOf("fruit"), value) << event;
        EXPECT_EQ(FindComboDropDownState(pageView), nullptr) << event;
    }
}

TEST_F(ChoiceFieldEditingTest, ARefusedChoiceIsNotStored)
{
    showForm({{"fruit", combo() + "/V (2) /I [1]"}, {"text", "/FT /Tx"}});
    const TestListener noCherries{
        FormsNotification::FieldValidateChange, [](FormsNotificationRecord& record) {
            // Any result other than 0 refuses the change.
            record.result = record.change.toText().utf8() == "Cherry";
        }};
    click("fruit");
    // The first Down opens the list, the second takes Berry and the third is refused at Cherry, so
    // Berry stays in the edit and is what Tab commits.
    for (int i = 0; i < 3; ++i)
        press(downKey);
    EXPECT_EQ(editedText(), "Berry");
    press(tabKey);
    EXPECT_EQ(valueOf("fruit"), "3");

    click("fruit");
    press(downKey);
    press(homeKey);
    leave(); // with the list open
    EXPECT_EQ(valueOf("fruit"), "3") << "a press beside the list takes the choice back";
}

TEST_F(ChoiceFieldEditingTest, AListBoxKeepsWhatIsSelectedWhenItIsLeft)
{
    showForm({{"fruit", listBox() + "/Rect [10 10 110 80] /V (2) /I [1]"}, {"text", "/FT /Tx"}});
    // The focus arrives as if by Tab, since a click would also hit a row and select it.
    const FocusRecord byTab{.origin = FocusRecord::tab};
    const auto select = [&](const std::u16string& keys) {
        PeluView.setFocusAnnot(pageView, widgetOf("fruit"), &byTab);
        type(keys);
        // Until the field is left, the arrow or letter has changed only the selection, and the
        // value is still 2. Keys that end with Escape are exempt from this check.
        EXPECT_TRUE(valueOf("fruit") == "2" || keys.ends_with(escapeKey));
        leave();
        const std::string value = valueOf("fruit");
        // Puts the old value back, so that each call starts from Banana.
        find("fruit")->setValueText(FormString::plain("2"));
        return value;
    };
    EXPECT_EQ(select({downKey}), "3");
    EXPECT_EQ(select({endKey, escapeKey}), "2");
    EXPECT_EQ(select({endKey, escapeKey, upKey}), "1") << "an arrow edits it again";
    EXPECT_EQ(select(u"c"), "4");
    const TestListener veto{FormsNotification::FieldValueWillChange,
        [](FormsNotificationRecord& record) { record.result = 1; }};
    // The earlier commits have modified the document. The flag is cleared so that it shows whether
    // the vetoed one does so too.
    PDModel.clearDocFlags(document, docModified);
    PeluView.setFocusAnnot(pageView, widgetOf("fruit"), &byTab);
    press(downKey);
    leave();
    EXPECT_EQ(valueOf("fruit"), "2");
    EXPECT_FALSE(PDModel.getDocFlags(document) & docModified);
}

TEST_F(ChoiceFieldEditingTest, AFieldMayTakeEachClickAtOnce)
{
    showForm({{"fruit", combo(flagCommitOnSelChange)}});
    clickButton("fruit");
    clickRow("fruit", 2);
    EXPECT_EQ(valueOf("fruit"), "3");

    showForm(
        {{"fruit", listBox(flagCommitOnSelChange) + "/Rect [10 10 110 80] /DA (/Helv 12 Tf 0 g)"}});
    const DeviceRect rect = PeluView.getAnnotRect(pageView, widgetOf("fruit"));
    // At 12 points, 20 pixels below the top edge is in the second row.
    pellumo::view::click(pageView, rect.left + 20, rect.top + 20);
    EXPECT_EQ(valueOf("fruit"), "2");
    EXPECT_TRUE(ListBoxClickWouldChangeSelection(pageView, rect.left + 20, rect.top + 20))
        << "it is not being edited any more";

    showForm({{"fruit", listBox() + "/Rect [10 10 110 80]"}, {"text", "/FT /Tx"}});
    // The field vanishes in the middle of its own commit, and leaving it must still come to an
    // end.
    const TestListener listener{
        FormsNotification::FieldValidateChange, [&](FormsNotificationRecord&) { remove("fruit"); }};
    click("fruit");
    leave();
    EXPECT_EQ(valueOf("fruit"), "gone");
}

}

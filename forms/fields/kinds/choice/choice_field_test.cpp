/*
 * Checks choice fields from both ends: what they make of the `V`, `I` and `Opt` entries of a file,
 * and what they leave in those entries after a change. A test builds a small form around one field
 * "a", acts on it, and compares short strings with the entries, the selected indices or the
 * display text. Most expectations turn on one rule: `I` counts only while the items it points to
 * have the very values in `V`. The last test asks the same of whole files made by other programs.
 */
#include "forms/fields/kinds/choice/choice_field.h"

#include "forms/fields/testing.h"
#include "forms/util/values/cagg.h"

namespace {

class ChoiceFieldTest : public FieldsTest {
protected:
    // A field "a" with these entries too.
    CChoiceBasedField& newField(const std::string& entries)
    {
        // Makes a new form around this one field, so the tests finish with one field before they
        // ask for the next.
        newForm({"<< /T (a) /FT /Ch /Subtype /Widget /Rect [10 10 90 60] /DA (/Helv 10 Tf 0 g) "
            + entries + " >>"});
        // The cast to a reference throws std::bad_cast if the entries don't make a choice field,
        // so a bad setup ends the test here and not in a later check.
        return dynamic_cast<CChoiceBasedField&>(*find("a"));
    }

    // Value, indices and top index as the file has them; nothing for what isn't there.
    static std::string stateOf(CPDField& field)
    {
        // Gives strings such as "V(b) I[1] TI2". An entry that is missing adds nothing, so
        // "V(typed)" also proves that `I` is gone.
        std::string state;
        for (const char* key : {"V", "I", "TI"})
            if (CosObj entry = Cos.getDictEntry(field.getDict(), pellumo::internAtom(key));
                !IsNull(entry))
                state += (state.empty() ? "" : " ") + std::string{key} + pellumo::cos::text(entry);
        return state;
    }

    static std::string selectionOf(CChoiceBasedField& field)
    {
        std::string indices;
        // A space follows each index, the last one too, hence "0 2 " in the expectations.
        for (const std::uint32_t index : field.buildOptionList(FormString::pdfText).selected)
            indices += std::to_string(index) + " ";
        return indices;
    }
};

// Two items have an export value apart from their text: Apple is stored as "a", Banana as "b".
// Cherry is a plain string, so it is its own value. The indices are 0, 1 and 2.
constexpr const char* fruits = "/Opt [[(a) (Apple)] [(b) (Banana)] (Cherry)] ";
// Field flags: 131072 is 1 << 17 and makes a combo box. The next one, 2097152, is 1 << 21 and
// allows several items to be selected.
constexpr const char* combo = "/Ff 131072 ";
constexpr const char* several = "/Ff 2097152 ";

}

TEST_F(ChoiceFieldTest, WhatFilesHoldIsRead)
{
    struct Case {
        std::string entries, selection, display;
    };
    // With `V` (b), an `I` of [0] points to "a" and is ignored, as are indices that are out of
    // range or no integers. [2 9 0 2] holds up against Cherry and "a": without 9 and the second 2
    // it is {0, 2}. The lone `I` [2] needs the list box to have written `V` (Cherry) from it when
    // it was registered.
    for (const auto& [entries, selection, display] : std::initializer_list<Case>{
             {"/V (b)", "1 ", "Banana"},
             {"/V (Cherry)", "2 ", "Cherry"},
             {"/V (b) /I [0]", "1 ", "Banana"},
             {"/V (b) /I []", "1 ", "Banana"},
             {"/V (b) /I [7 -1 (x)]", "1 ", "Banana"},
             {"/V (b) /I 0", "1 ", "Banana"},
             {"/V (typed)", "", "typed"},
             {"/V [(b)]", "1 ", "Banana"},
             {"", "", ""},
             {"/V [(Cherry) (b) (x)] /Ff 2097152", "1 2 ", ""},
             {"/V [(b) (a)]", "1 ", ""},
             {"/V [(Cherry) (a)] /I [2 9 0 2] /Ff 2097152", "0 2 ", "Apple"},
             {"/V (typed) /I [0] /Ff 393216", "", "typed"},
             {"/I [2]", "2 ", "Cherry"},
             {"/V /b", "1 ", "Banana"},
         }) {
        CChoiceBasedField& field = newField(fruits + entries);
        EXPECT_EQ(selectionOf(field), selection) << entries;
        EXPECT_EQ(bytesOf(field.getDisplayText(FormString::pdfText)), display) << entries;
    }
}

TEST_F(ChoiceFieldTest, ValueAndIndicesChangeTogether)
{
    struct Case {
        std::string entries, value, after;
    };
    // An item that is found brings its index with it, and any other value takes `I` away. `V` (b)
    // without `I` stays as it is when (b) is set, because nothing changes and so nothing is
    // written. In a field for several items the result has the order of the items, without
    // duplicates and without the unknown "x".
    for (const auto& [entries, value, after] : std::initializer_list<Case>{
             {"", "(b)", "V(b) I[1]"},
             {"", "/b", "V(b) I[1]"},
             {"/V (b)", "(b)", "V(b)"},
             {"/V (a) /I [0]", "(typed)", "V(typed)"},
             {"/V (a) /I [0]", "null", ""},
             {"/V (a) /I [0]", "[(a) (b)]", "V[(a) (b)]"}, // takes one item
             {several, "[(Cherry) (a) (x) (a)]", "V[(a) (Cherry)] I[0 2]"},
             {several, "[(b)]", "V(b) I[1]"},
             {"/V (b) /I [0]", "(a)", "V(a) I[0]"},
             {"/V (typed) /I [0]", "(typed)", "V(typed)"},
         }) {
        CChoiceBasedField& field = newField(fruits + entries);
        field.setValue(parse(value), "V"_atom);
        EXPECT_EQ(stateOf(field), after) << entries << value;
    }
    // Both items have the value "x", so `V` alone would mean the first one. Choosing the second
    // changes only `I`, which still has to count as a change and decide the text shown.
    CChoiceBasedField& twins = newField("/Opt [[(x) (One)] [(x) (Two)]] /V (x)");
    EXPECT_TRUE(twins.commitSelection({1}));
    EXPECT_EQ(stateOf(twins), "V(x) I[1]");
    EXPECT_EQ(bytesOf(twins.getDisplayText(FormString::pdfText)), "Two");
    // There is no default value, so the reset ends at the empty text. That is the value of item 1
    // here, and the item is selected as any other would be.
    CChoiceBasedField& withEmpty = newField("/Opt [(a) ()] /V (a)");
    EXPECT_TRUE(withEmpty.resetToDefault(false));
    EXPECT_EQ(stateOf(withEmpty), "V() I[1]");
}

TEST_F(ChoiceFieldTest, ListenersHearOfTheItemAndMayRefuseIt)
{
    CChoiceBasedField& field = newField(std::string{fruits} + several + "/V (a) /I [0]");
    std::string heard;
    const TestListener did{FormsNotification::FieldValueDidChange,
        [&](auto& record) { heard += "did " + bytesOf(record.value) + ";"; }};
    {
        const TestListener will{FormsNotification::FieldValueWillChange,
            [&](auto& record) { heard += "will " + bytesOf(record.value) + ";"; }};
        // Neither call reaches a listener: item 0 is selected already, and 7 is beyond the three
        // items.
        EXPECT_FALSE(field.commitSelection({0}));
        EXPECT_FALSE(field.commitSelection({7}));
        EXPECT_TRUE(field.commitSelection({1}));
        EXPECT_EQ(heard, "will Banana;did b;");
        // Before the change listeners get the display text, after it the export value. For several
        // items both are empty.
        EXPECT_TRUE(field.commitSelection({2, 0}));
        EXPECT_EQ(heard, "will Banana;did b;will ;did ;");
    }
    const TestListener refuses{
        FormsNotification::FieldValueWillChange, [](auto& record) { record.result = 1; }};
    // The three values take both ways through setValue: "b" is an item, the other two are not. For
    // those, `I` is taken out before listeners are asked and has to be back after the refusal.
    for (const char* value : {"(b)", "(typed)", "null"}) {
        EXPECT_FALSE(field.setValue(parse(value), "V"_atom));
        EXPECT_EQ(stateOf(field), "V[(a) (Cherry)] I[0 2]") << value;
    }
}

TEST_F(ChoiceFieldTest, AListTakesSeveralLinesAsSeveralItems)
{
    CChoiceBasedField& list = newField(std::string{fruits} + several);
    // The three lines end in different ways, and each still becomes an item of its own. A field
    // for one item keeps the same kind of text as one value with a line break in it.
    list.setValueText(plain("a\r\nb\nCherry"));
    EXPECT_EQ(stateOf(list), "V[(a) (b) (Cherry)] I[0 1 2]");
    list.setValueText(plain("b"));
    EXPECT_EQ(stateOf(list), "V(b) I[1]");
    CChoiceBasedField& single = newField(fruits);
    single.setValueText(plain("a\r\nb"));
    EXPECT_EQ(stateOf(single), "V(a\\rb)");
}

TEST_F(ChoiceFieldTest, NewItemsTakeTheSelectionWithThem)
{
    CChoiceBasedField& field = newField(std::string{fruits} + "/V (a) /I [0]");
    ChoiceOptionList list = field.buildOptionList(FormString::pdfText);
    constexpr const char* kana = "\xFE\xFF\x30\x42";
    // Without Apple, Cherry moves from index 2 to 1, so the old `I` [0] and `V` (a) must both give
    // way to the new selection.
    list.options.erase(list.options.begin());
    list.options.push_back({FormString(std::string_view{kana}, FormString::utf16), plain("jp")});
    list.selected = {1};
    list.defaultIndex = 0;
    field.setOptionList(list);
    EXPECT_EQ(stateOf(field), "V(Cherry) I[1]");
    EXPECT_EQ(bytesOf(field.getDVText(FormString::pdfText)), "b");
    EXPECT_EQ(bytesOf(field.exportValueForDisplay(plain("Banana"), FormString::pdfText)), "b");
    EXPECT_EQ(bytesOf(field.displayValueForExport(plain("jp"), FormString::pdfText)), kana);
    // Cherry has no export value apart from its text, so there is nothing to translate and the
    // result is null.
    EXPECT_FALSE(field.displayValueForExport(plain("Cherry"), FormString::pdfText));

    EXPECT_TRUE(field.resetToDefault(false));
    EXPECT_EQ(stateOf(field), "V(b) I[0]");
    field.setOptionList({});
    EXPECT_EQ(stateOf(field), "");
    EXPECT_FALSE(Cos.dictHasKey(field.getDict(), "Opt"_atom));

    CChoiceBasedField& typedInto = newField(std::string{fruits} + combo + "/V (typed)");
    list = typedInto.buildOptionList(FormString::pdfText);
    // Cherry goes, but the typed text was not an item before either, so a combo box keeps it.
    list.options.pop_back();
    typedInto.setOptionList(list);
    EXPECT_EQ(stateOf(typedInto), "V(typed)");
}

TEST_F(ChoiceFieldTest, TextsSelectItemsOnlyWhenAllOfThemAreThere)
{
    using Match = CChoiceBasedField::TextMatch;
    CChoiceBasedField& field = newField(fruits);
    const auto match = [&](std::initializer_list<const char*> texts) {
        std::vector<CAS::Text> all;
        for (const char* text : texts)
            all.push_back(CAS::Text::fromBytes(text));
        std::vector<std::uint32_t> indices;
        const Match result = field.selectByTexts(all, indices);
        // Only a full match fills the indices. The other results must leave them empty.
        EXPECT_EQ(indices.size(), result == Match::found ? texts.size() : 0);
        return result;
    };
    EXPECT_EQ(match({"a", "b"}), Match::tooMany);
    field.setFlags(CPDField::addFlags, flagMultiSelect);
    EXPECT_EQ(match({"Cherry", "b"}), Match::found);
    // "Banana" is a display text, and only export values are compared.
    EXPECT_EQ(match({"a", "Banana"}), Match::notFound);
    EXPECT_EQ(match({}), Match::notFound);
}

TEST_F(ChoiceFieldTest, PropertiesAndNamesMoveItemsAndSelection)
{
    const std::string state = "V(b) I[1] TI2";
    CChoiceBasedField& field = newField(std::string{fruits} + "/V (b) /I [1] /TI 2");
    CAgg properties;
    field.getProperties(properties);
    properties.removeKey("T"_atom);
    // Clears the items, which drops `I` with them, then the top index and the value, so that
    // setProperties has to bring back all four entries.
    field.setOptArray(Cos.getNullObject());
    static_cast<CLstBxField&>(field).setTopIndex(0);
    field.setValue(Cos.getNullObject(), "V"_atom);
    EXPECT_EQ(field.setProperties(properties, nullptr), &field);
    EXPECT_EQ(stateOf(field), state);

    auto* renamed = dynamic_cast<CChoiceBasedField*>(field.rename(plain("b"), nullptr, false));
    ASSERT_TRUE(renamed);
    EXPECT_EQ(stateOf(*renamed), state);
    EXPECT_EQ(selectionOf(*renamed), "1 ");

    CChoiceBasedField& both = newField(std::string{fruits} + several + "/V [(a) (b)] /I [0 1]");
    CAgg before;
    both.getProperties(before);
    before.makeSelfContained();
    ChoiceOptionList list = both.buildOptionList(FormString::pdfText);
    // Only Apple is left, so the two old indices would no longer fit. The properties taken before
    // must bring back the items as well as both selected ones.
    list.options.pop_back();
    list.options.pop_back();
    list.selected = {0};
    both.setOptionList(list);
    EXPECT_EQ(stateOf(both), "V(a) I[0]");
    EXPECT_EQ(both.setProperties(before, nullptr), &both);
    EXPECT_EQ(stateOf(both), "V[(a) (b)] I[0 1]");
}

TEST_F(ChoiceFieldTest, FormsOfOtherProgramsKeepTheirValues)
{
    for (const auto& [file, name, selection, value] :
        std::initializer_list<std::tuple<const char*, const char*, const char*, const char*>>{
            {"sample.pdf", "country", "0 ", "Australia"},
            {"sample.pdf", "workshops", "0 ", "Sewing a sail"},
            {"test-forms/libreoffice.pdf", "days", "0 2 ", ""},
            {"test-forms/libreoffice.pdf", "month", "1 ", "June"},
            {"test-forms/libreoffice.pdf", "city", "1 ", "Z\xFCrich"},
        }) {
        openFields(file);
        auto* field = dynamic_cast<CChoiceBasedField*>(find(name));
        ASSERT_TRUE(field) << name;
        EXPECT_EQ(selectionOf(*field), selection);
        EXPECT_EQ(valueOf(field), value);
        const std::string before = stateOf(*field);
        // Committing what is selected already must report no change and leave the entries as the
        // other program wrote them.
        EXPECT_FALSE(field->commitSelection(field->buildOptionList(FormString::pdfText).selected));
        EXPECT_EQ(stateOf(*field), before);
        // Selects other items, then relies on the default values in these files being the values
        // they were saved with.
        field->commitSelection({1, 0});
        field->resetToDefault(false);
        EXPECT_EQ(selectionOf(*field), selection);
    }
}

/*
 * Checks how the names of states, the options, the value and the pages stay in agreement when
 * buttons are read, clicked, renamed or removed. Most tests build a small form from PDF source,
 * change it and compare the outcome with one line of text from describe(), which shows the whole
 * field at once. Others look at the entries for the state on the page, at the streams that are
 * drawn, or at what listeners hear. The last one runs the same operations over files that other
 * programs made.
 */
#include "forms/fields/kinds/check_box/check_box_field.h"
#include "forms/fields/testing.h"

#include "forms/fields/kinds/check_box/states_batch.h"
#include "forms/fields/kinds/radio_button/radio_field.h"
#include "forms/fields/support/form_objects.h"
#include "forms/host/values/stream_data.h"
#include "forms/util/values/cagg.h"

namespace {

constexpr const char* checkBox = "/FT /Btn";
constexpr const char* radioButton = "/FT /Btn /Ff 32768";
// The flag for radio buttons, 32768, plus the one for turning on in unison, 33554432.
constexpr const char* radioInUnison = "/FT /Btn /Ff 33587200";

class CheckBoxTest : public FieldsTest {
protected:
    // A field whose widgets have appearances for these states and "Off".
    CChkBxBasedField& newField(
        const std::string& entries, std::initializer_list<const char*> states)
    {
        CPDFieldTree& form = newForm({"<< /T (a) " + entries + " >>"});
        CosObj field = Cos.getArrayItem(Cos.getDictEntry(form.getFormDict(), "Fields"_atom), 0);
        // The appearances are mere numbers, which is enough for entries that have to exist under a
        // name but are never drawn. No widget says which state it shows, so tests that expect an
        // asterisk need something that refreshes this first.
        for (const std::string state : states) {
            const std::string names = "<< /Off 0 /" + state + " 1 >>";
            addKid(field, "<< /Subtype /Widget /AP << /N " + names + " /D " + names + " >> >>");
        }
        return static_cast<CChkBxBasedField&>(*find("a"));
    }

    static std::string textOf(CosObj object)
    {
        return IsNull(object) ? "-" : pellumo::cos::text(object);
    }

    // Value, default and options as the file holds them; then what each widget exports, the state
    // for it, and an asterisk when it is shown on.
    static std::string describe(CChkBxBasedField& field)
    {
        // "/1 /0 [(A) (B) (A)] | A 0 | B 1* | A 2 " reads: the value is 1, the default 0, and
        // three widgets export A, B and A in the states 0, 1 and 2, of which the second is on. A
        // missing entry gives "-".
        std::string text;
        for (const Atom key : {"V"_atom, "DV"_atom, "Opt"_atom})
            text += textOf(Cos.getDictEntry(field.getDict(), key)) + " ";
        for (std::uint32_t i = 0; i < field.getWidgetCount(); ++i) {
            CChkBxBasedWidget* widget = field.getButton(i);
            const Atom state = widget->getOnState();
            text += "| " + bytesOf(widget->getExportValue()) + " " + Core.getAtomString(state);
            text += widget->getAppearanceState() == state ? "* " : " ";
            // Catches a state that was renamed while its appearance, normal or pressed, was left
            // under the old name.
            for (const Atom key : {"N"_atom, "D"_atom})
                if (IsNull(widget->getAppearanceEntry(key, state)))
                    text += "(without appearance) ";
        }
        return text;
    }
};

}

TEST_F(CheckBoxTest, AValueThatNamesAStateCountsAndOtherwiseThePage)
{
    struct Case {
        // Is put into the source as it stands, so a case can add further entries such as flags
        // behind it.
        const char* value;
        std::vector<std::array<const char*, 2>> widgets; // the state of each, and what it shows
        const char* expected; // the value, and what the widgets show then
        // What is expected if the form asks viewers to draw the appearances. It is the same unless
        // a case names it, as two of them do.
        const char* leftToViewers = expected;
    };
    // In the first case the value is "a" and the page shows "Off": the value names a state, so the
    // page is changed to "a". With the value "Off" and a page that shows "a" the page counts, but
    // under `NeedAppearances` the value does, and the page is left alone.
    for (const Case& test : std::initializer_list<Case>{
             {"/a", {{"a", "/Off"}}, "a /a"}, {"/a", {{"a", "/Off"}, {"b", "/b"}}, "a /a /Off"},
             {"/a", {{"a", "null"}}, "a /a"},
             {"/a", {{"a", "/Off"}, {"a", "/a"}}, "a /Off /a"}, // whose states are called the same
             {"/a /Ff 33587200", {{"a", "/Off"}, {"a", "/a"}, {"b", "/Off"}},
                 "a /a /a /Off"}, // in unison
             {"/Off", {{"a", "/a"}}, "a /a", "Off /a"},
             {"null", {{"a", "/Off"}, {"b", "/b"}}, "b /Off /b"},
             {"/x", {{"a", "/x"}}, "a /a"}, // the only state that can be meant
             {"/x", {{"a", "/x"}, {"b", "/x"}}, "x /x /x"},
             {"/Off", {{"a", "/Off /M (D:2027)"}, {"a", "/a"}}, "Off /Off /Off"}, // on two pages
             {"/Off", {{"a", "/Off"}, {"a", "/a /M (D:2027)"}}, "Off /Off /a"},
             {"(/a)", {{"a", "/a"}}, "a /a"}, // the name as a text
             {"(/b)", {{"a", "/Off"}, {"b", "/Off"}}, "Off /Off /Off", "b /Off /Off"},
             {"(/b)", {{"a", "/b"}, {"b", "/b"}}, "b /b /b"}, // to all buttons, whose states differ
         })
        for (const bool needsAppearances : {false, true}) {
            newForm({});
            const CosObj form = tree->getFormDict();
            if (needsAppearances)
                Cos.putDictEntry(form, "NeedAppearances"_atom, parse("true"));
            const CosObj field
                = parse("<< /T (a) /FT /Btn /V " + std::string{test.value} + " /Kids [] >>");
            // The field is put into the file's objects before find() is asked for it, so what is
            // tested is how a form that exists already is read.
            Cos.insertArrayItem(Cos.getDictEntry(form, "Fields"_atom), 0, field);
            for (const auto& [state, shown] : test.widgets)
                addKid(field,
                    "<< /Subtype /Widget /AP << /N << /" + std::string{state} + " 1 >> >> /AS "
                        + shown + " >>");
            std::string found = valueOf(find("a"));
            for (const CosObj widget : GetArrayItems(Cos.getDictEntry(field, "Kids"_atom)))
                found += ' ' + textOf(Cos.getDictEntry(widget, "AS"_atom));
            EXPECT_EQ(found, needsAppearances ? test.leftToViewers : test.expected) << test.value;
            // Even where the value was written as a text, it must not be one after reading.
            EXPECT_NE(Cos.getObjectType(Cos.getDictEntry(field, "V"_atom)), CosKind::string);
        }
}

// LibreOffice calls the state of a box that is ticked at first "Yes", whatever it draws.
TEST_F(CheckBoxTest, ATickThatNoViewerHasShownIsNoAnswer)
{
    // The text field makes the difference. With "Ann" it still has its default, and the tick
    // stays, under the name "yes" that the appearance has; with "Bob" somebody filled in the form
    // without the box being shown ticked, and it is off.
    for (const auto& [name, expected] :
        std::initializer_list<std::array<const char*, 2>>{{"Ann", "yes"}, {"Bob", "Off"}}) {
        newForm({"<< /T (name) /FT /Tx /V (" + std::string{name} + ") /DV (Ann) >>",
            "<< /T (a) /FT /Btn /V /Yes /DV /Yes /AS /Yes /Subtype /Widget "
            "/AP << /N << /yes 1 /Off 1 >> >> >>"});
        EXPECT_EQ(valueOf(find("a")), expected);
        EXPECT_EQ(
            textOf(Cos.getDictEntry(find("a")->getDict(), "AS"_atom)), '/' + std::string{expected});
    }
}

TEST_F(CheckBoxTest, RadioButtonsWithADefaultThatNoneOfThemHasAreOff)
{
    // Value and default are the same in both runs. "none" belongs to no button, so the field is
    // off. "b" belongs to the second, which counts although that widget doesn't say what it shows.
    for (const auto& [own, expected] :
        std::initializer_list<std::array<const char*, 2>>{{"none", "Off"}, {"b", "b"}}) {
        newForm({});
        const CosObj field = parse("<< /T (a) /FT /Btn /Ff 49152 /V /" + std::string{own} + " /DV /"
            + own + " /Kids [] >>");
        Cos.insertArrayItem(Cos.getDictEntry(tree->getFormDict(), "Fields"_atom), 0, field);
        for (const std::string look :
            {"/a 1 >> >> /AS /Off", "/b 1 >> >>"}) // some programs add the first
            addKid(field, "<< /Subtype /Widget /AP << /N << " + look + " >>");
        EXPECT_EQ(valueOf(find("a")), expected);
    }
}

// As other programs tick a box of an XFA form, whose values no page replaces.
TEST_F(CheckBoxTest, ANameThatWasWrittenAsATextIsTheStateThatItNames)
{
    newForm({"<< /T (a) /FT /Btn /Subtype /Widget /AP << /N << /Yes 1 >> >> /AS /Yes >>"});
    CPDField* const field = find("a");
    for (const auto& [text, expected] : std::initializer_list<std::array<const char*, 2>>{
             {"(/Yes)", "Yes"}, {"(/Off)", "Off"}, {"(/No)", "/No"}, {"(/)", "/"}}) {
        // Written past the field, straight into its dictionary, so valueOf() has to cope with a
        // text at any time. "/Yes" and "/Off" lose the slash because they name states of the box;
        // "/No" doesn't, and stays a plain text.
        Cos.putDictEntry(field->getDict(), "V"_atom, parse(text));
        EXPECT_EQ(valueOf(field), expected);
    }
}

// Whose value says "On" all the same. Chrome unticks boxes with texts for their states so.
TEST_F(CheckBoxTest, ABoxThatThePageAloneShowsEmptyIsOff)
{
    // The first case of the first test has the same conflict and lets the value win. Here each run
    // adds an entry, `DA` or `Opt`, and the page has to win.
    for (const std::string other : {"/DA (/F13 0 Tf 0. g)", "/Opt [(Oui)]"}) {
        newForm({"<< /T (a) /FT /Btn " + other
            + " /V /On /AS /Off /Subtype /Widget /AP << /N << /On 1 >> >> >>"});
        EXPECT_EQ(valueOf(find("a")), "Off") << other;
    }
}

// As LaTeX writes them. Firefox changes the look of the pressed one.
TEST_F(CheckBoxTest, OfRadioButtonsThatAreFieldsOfTheirOwnThePressedOneCounts)
{
    // Both fields are called "a", and only the second shows itself on. Its "b" is the answer,
    // whether the common value names no button or the other one.
    for (const auto& [standard, expected] :
        std::initializer_list<std::array<const char*, 2>>{{"none", "b"}, {"a", "b"}}) {
        newForm({});
        const CosObj fields = Cos.getDictEntry(tree->getFormDict(), "Fields"_atom);
        for (const std::string look : {"/a 1 >> >>", "/b 1 >> >> /AS /b"})
            Cos.insertArrayItem(fields, Cos.getArrayLength(fields),
                parse("<< /Subtype /Widget /T (a) /FT /Btn /Ff 49152 /V /" + std::string{standard}
                    + " /DV /" + standard + " /AP << /N << " + look + " >>"));
        EXPECT_EQ(valueOf(find("a")), expected) << standard;
    }
}

TEST_F(CheckBoxTest, StatesAreNamedByWhatTheyExportUnlessThatIsNoName)
{
    struct Case {
        const char* entries;
        std::initializer_list<const char*> states;
        const char* expected;
    };
    // Two radio buttons that export "Yes" can't share the name, so they get options and the states
    // 0 and 1, while check boxes and buttons in unison keep it. In the fourth case value and
    // default follow their buttons from B and A to 1 and 0. In the last two the texts differ and
    // can be names, so the options go; the item 5 is no text, and its widget exports its own name,
    // "1".
    for (const auto& [entries, states, expected] :
        std::initializer_list<Case>{
            {checkBox, {"Yes", "Yes"}, "- - - | Yes Yes | Yes Yes "},
            {radioInUnison, {"Yes", "Yes"}, "- - - | Yes Yes | Yes Yes "},
            {radioButton, {"Yes", "Yes"}, "- - [(Yes) (Yes)] | Yes 0 | Yes 1 "},
            {"/FT /Btn /Ff 32768 /V /B /DV /A", {"A", "B", "A"},
                "/1 /0 [(A) (B) (A)] | A 0 | B 1* | A 2 "},
            // Numbers are for options alone.
            {"/FT /Btn /Ff 32768 /Opt [(a) (b)] /V /1 /DV /0", {"0", "1"}, "/b /a - | a a | b b* "},
            {"/FT /Btn /Ff 32768 /Opt [(a) 5] /V /0", {"0", "1"}, "/a - - | a a* | 1 1 "},
        }) {
        CChkBxBasedField& field = newField(entries, states);
        field.normalizeStates();
        EXPECT_EQ(describe(field), expected) << entries;
    }
}

TEST_F(CheckBoxTest, AnExportValueTakesTheWidgetAlong)
{
    CChkBxBasedField& field = newField("/FT /Btn /Ff 32768 /V /A /DV /B", {"A", "B"});
    const auto set = [&](std::uint32_t index, std::string_view bytes) {
        field.getButton(index)->setExportValue(FormString(bytes, FormString::detect));
        return describe(field);
    };
    // "C" can be a name, so the value just changes from A to C. The next text can't, which gives
    // both buttons numbers and options, and "Off" can't either, as it means that nothing is on.
    // "1st" begins with a digit but is no number, so the names come back and the options go.
    EXPECT_EQ(set(0, "C"), "/C /B - | C C* | B B ");
    EXPECT_EQ(
        set(1, "\xFE\xFF\x04\x16"), "/0 /1 [(C) (\xFE\xFF\x04\x16)] | C 0* | \xFE\xFF\x04\x16 1 ");
    EXPECT_EQ(set(1, "Off"), "/0 /1 [(C) (Off)] | C 0* | Off 1 ");
    EXPECT_EQ(set(1, "1st"), "/C /1st - | C C* | 1st 1st ");
}

TEST_F(CheckBoxTest, StatesAreReadInEitherEncodingAndNamedInASCII)
{
    // The same word, once in UTF-8 and once with one byte for each character. Both must be found
    // by the same value.
    for (const std::string state : {"S\xC3\xBC\xC3\x9F", "S\xFC\xDF"}) {
        CChkBxBasedField& field = newField(radioButton, {"a", state.c_str()});
        field.setValueText(plain("S\xFC\xDF"));
        EXPECT_EQ(valueOf(&field), "S\xFC\xDF");
        field.refreshAppearanceStates();
        // Neither text is ASCII now, so both go into the options and the states become 0 and 1.
        field.getButton(0)->setExportValue(plain("Gr\xFCn"));
        EXPECT_EQ(describe(field), "/1 - [(Gr\xFCn) (S\xFC\xDF)] | Gr\xFCn 0 | S\xFC\xDF 1* ");
        // The button that is on moves from index 1 to 0, and its state and the value have to
        // follow.
        tree->removeWidget(&field, field.getWidget(0)->getAnnot(), false);
        EXPECT_EQ(describe(field), "/0 - [(S\xFC\xDF)] | S\xFC\xDF 0* ");
    }
}

TEST_F(CheckBoxTest, ARemovedWidgetTakesItsOptionAlong)
{
    const char* entries = "/FT /Btn /Ff 32768 /Opt [(a) (b) (a)] /V /1 /DV /0";
    CChkBxBasedField& field = newField(entries, {"0", "1", "2"});
    // The first "a" goes with its widget, and the two texts left no longer clash, so the options
    // go as well. The value 1 becomes "b", whose button it meant; the default 0 meant the removed
    // button and must not pass to the one that is at 0 now.
    tree->removeWidget(&field, field.getWidget(0)->getAnnot(), false);
    EXPECT_EQ(describe(field), "/b - - | b b* | a a ");
}

TEST_F(CheckBoxTest, AValueGoesWithTheLastWidgetThatHasIt)
{
    // Moving button 0 leaves the value "b" behind and takes the default "a" along; moving button 1
    // does the reverse. Neither field may keep an answer that none of its buttons can show.
    for (const auto& [moved, rest, taken] : std::initializer_list<std::array<const char*, 3>>{
             {"0", "/b - - | b b* ", "- /a - | a a "}, {"1", "- /a - | a a ", "/b - - | b b* "}}) {
        auto& field = newField(radioButton + std::string{"/V /b /DV /a"}, {"a", "b"});
        field.refreshAppearanceStates();
        const auto* widget = field.getWidget(*moved - '0');
        auto* renamed = field.rename(plain("new"), widget->getAnnot(), false);
        EXPECT_EQ(describe(static_cast<CChkBxBasedField&>(*find("a"))), rest);
        EXPECT_EQ(describe(static_cast<CChkBxBasedField&>(*renamed)), taken);
    }
    // Two buttons have the state "b". The value survives the removal of one and goes with the
    // other. The field is looked up again each time instead of being held across a removal.
    auto& field = newField(radioButton + std::string{"/V /b"}, {"a", "b", "b"});
    tree->removeWidgetAnnot(field.getWidget(2)->getAnnot(), true);
    EXPECT_EQ(valueOf(find("a")), "b");
    tree->removeWidgetAnnot(find("a")->getWidget(1)->getAnnot(), true);
    EXPECT_EQ(valueOf(find("a")), "Off");
}

TEST_F(CheckBoxTest, TheValueIsWhatIsExported)
{
    struct Case {
        const char* entries;
        const char* value;
        const char* byDefault;
    };
    // With three options 2 means the third, "c", but 7 is beyond them and is taken as it is, like
    // 2 in a form without options. "2nd" isn't a number even when there are options.
    for (const auto& [entries, value, byDefault] : std::initializer_list<Case>{
             {"/V /Yes", "Yes", "Off"},
             {"/V /Off /DV /No", "Off", "No"},
             {"/V /2 /DV /7 /Opt [(a) (b) (c)]", "c", "7"},
             {"/V /2 /DV /2nd", "2", "2nd"},
             {"/V /2nd /Opt [(a) (b) (c)]", "2nd", "Off"},
             {"/V (Yes) /DV 5", "Yes", "5"},
         }) {
        CChkBxBasedField& field = newField("/FT /Btn " + std::string{entries}, {"Yes"});
        // Building the form sets the flag, so it is cleared here to show that mere reading doesn't
        // change the document.
        PDModel.clearDocFlags(document, docModified);
        EXPECT_EQ(valueOf(&field), value) << entries;
        EXPECT_EQ(bytesOf(field.getDVText(FormString::pdfText)), byDefault) << entries;
        EXPECT_FALSE(PDModel.getDocFlags(document) & docModified) << entries;
    }
}

TEST_F(CheckBoxTest, AValueTurnsOnTheFirstWidgetThatExportsIt)
{
    CChkBxBasedField& field = newField("/FT /Btn /Ff 32768 /Opt [(a) (b) (a)]", {"0", "1", "2"});
    // The first three characters are enough to tell the values apart: "/0 " is a state, "/no" the
    // start of "/none", and "- -" means that both value and default are missing.
    const auto set = [&](const char* text) {
        const std::string changed = field.setValueText(plain(text)) ? "changed " : "same ";
        field.refreshAppearanceStates();
        return changed + describe(field).substr(0, 3);
    };
    EXPECT_EQ(set("a"), "changed /0 ");
    EXPECT_EQ(set("b"), "changed /1 ");
    EXPECT_EQ(set("none"), "changed /no");
    EXPECT_EQ(set("Off"), "changed - -");
    EXPECT_EQ(set(""), "same - -");
    // The third button exports "a" too. As the field has that value already, setting "a" again
    // must not move the choice to the first button.
    field.getButton(2)->toggle();
    EXPECT_EQ(set("a"), "same /2 ");

    // The listener replaces the value before it is set, so asking for "none" turns on the button
    // that exports "b".
    const TestListener before{
        FormsNotification::FieldValueWillChange, [](auto& record) { record.value = plain("b"); }};
    EXPECT_EQ(set("none"), "changed /1 ");
}

TEST_F(CheckBoxTest, AnExportValueTurnsOnAStateOfAnotherName)
{
    // The state keeps its foreign name "Yes", so the value "OK" has to be led to it through the
    // options.
    CChkBxBasedField& field = newField("/FT /Btn /Opt [(OK)]", {"Yes"});
    field.setValueText(plain("OK"));
    EXPECT_TRUE(IsWidgetStateCurrentValue(*field.getButton(0)));
}

TEST_F(CheckBoxTest, AChoiceGoesWithItsLastButtonAlsoInABatch)
{
    for (const int removed : {0, 1}) {
        CChkBxBasedField& field = newField("/FT /Btn /Ff 32768 /V /b /DV /b", {"a", "b", "c"});
        {
            // The batch holds the renaming of states back until the end of this block, so the
            // checks have to come after it.
            const ButtonStatesBatch batch;
            tree->removeWidgetAnnot(field.getButton(removed)->getAnnot(), true);
        }
        // Value and default both mean button 1. They outlast the removal of button 0 and go when
        // button 1 does.
        EXPECT_EQ(valueOf(find("a")), removed == 0 ? "b" : "Off");
        EXPECT_EQ(bytesOf(find("a")->getDVText(FormString::pdfText)), removed == 0 ? "b" : "Off");
    }
}

TEST_F(CheckBoxTest, ARenamedFieldKeepsWhatItExports)
{
    const char* entries = "/FT /Btn /Ff 32768 /Opt [(a) (b) (a)] /V /2 /DV /1";
    const std::string all = "/2 /1 [(a) (b) (a)] | a 0 | b 1 | a 2* ";
    CChkBxBasedField& field = newField(entries, {"0", "1", "2"});
    field.refreshAppearanceStates();
    EXPECT_EQ(describe(field), all);
    // A new name for the whole field leaves everything in place, including which of the two
    // buttons that export "a" is on.
    auto* renamed = static_cast<CChkBxBasedField*>(field.rename(plain("b"), nullptr, false));
    EXPECT_EQ(describe(*renamed), all);

    // The button that is on leaves alone. One text needs no options, so its state is called "a",
    // and it takes the value along. The two left behind have different texts, drop their options
    // too and keep the default, now called "b".
    auto* single = static_cast<CChkBxBasedField*>(
        renamed->rename(plain("c"), renamed->getWidget(2)->getAnnot(), false));
    EXPECT_EQ(describe(*single), "/a - - | a a* ");
    EXPECT_EQ(describe(*renamed), "- /b - | a a | b b ");
    // Back together, two buttons export "a" again, which brings the options and numbers back. The
    // value is gone because rename() hands the answer to a field without one only if the move is
    // undoable.
    auto* joined = static_cast<CChkBxBasedField*>(single->rename(plain("b"), nullptr, false));
    EXPECT_EQ(describe(*joined), "- /1 [(a) (b) (a)] | a 0 | b 1 | a 2 ");

    // Others know the states by the names that they gave them.
    CChkBxBasedField& foreign = newField("/FT /Btn /Ff 32768 /Opt [(Ja) (Nein)] /V /n", {"j", "n"});
    // "j" and "n" with the options (Ja) and (Nein) are foreign names, so a rename must change
    // neither them nor the options.
    const std::string before = describe(foreign);
    EXPECT_EQ(describe(static_cast<CChkBxBasedField&>(*foreign.rename(plain("b"), nullptr, true))),
        before);
}

TEST_F(CheckBoxTest, PropertiesAreThoseThatTheFieldHad)
{
    // Value and default mean the third button, which exports the same as the first. If the
    // properties held the text alone, they would come back as 0 instead of 2.
    const char* entries = "/FT /Btn /Ff 32768 /Opt [(a) (b) (a)] /V /2 /DV /2";
    CChkBxBasedField& field = newField(entries, {"0", "1", "2"});
    const std::string before = describe(field);
    CAgg properties;
    field.getProperties(properties);
    EXPECT_EQ(field.setProperties(properties, nullptr), &field);
    EXPECT_EQ(describe(field), before);
}

TEST_F(CheckBoxTest, AClickIsAnnouncedAndMayBeRefused)
{
    // Both are captured by reference, so the test can empty the record before a click and start or
    // stop refusing between clicks.
    std::string heard;
    bool refuses = false;
    const TestListener before{FormsNotification::FieldValueWillChange, [&](auto& record) {
                                  heard += "will '" + bytesOf(record.value) + "' ";
                                  record.result = refuses;
                              }};
    const TestListener after{FormsNotification::FieldValueDidChange,
        [&](auto& record) { heard += "did '" + bytesOf(record.value) + "' "; }};
    CChkBxBasedField* field = nullptr;
    const auto click = [&](std::uint32_t index) {
        heard.clear();
        field->getButton(index)->toggle();
        return heard + describe(*field);
    };

    field = &newField(checkBox, {"Yes", "Yes", "No"});
    // The two boxes that export "Yes" turn on together although one was clicked, and this is
    // announced once.
    EXPECT_EQ(click(1), "will 'Yes' did 'Yes' /Yes - - | Yes Yes* | Yes Yes* | No No ");
    refuses = true;
    // Turning a box off is announced with an empty value. After a refusal there is no second
    // notice, and the value and both boxes stay.
    EXPECT_EQ(click(0), "will '' /Yes - - | Yes Yes* | Yes Yes* | No No ");
    EXPECT_EQ(click(2), "will 'No' /Yes - - | Yes Yes* | Yes Yes* | No No ");
    refuses = false;
    EXPECT_EQ(click(0), "will '' did '' - - - | Yes Yes | Yes Yes | No No ");

    field = &newField("/FT /Btn /Ff 32768 /Opt [(a) (b)]", {"0", "1"});
    EXPECT_EQ(click(1), "will 'b' did 'b' /1 - [(a) (b)] | a 0 | b 1* ");
    // A radio button that is on stays so when it is clicked, and nobody is told.
    EXPECT_EQ(click(1), "/1 - [(a) (b)] | a 0 | b 1* ");
}

TEST_F(CheckBoxTest, TheMarkIsShownAloneWhileTheBoxIsOn)
{
    newForm({"<< /T (a) /FT /Btn /Subtype /Widget /Rect [0 0 20 20] /AP << /N << /Off 1 >> >> "
             "/MK << /CA <FEFF0075> /BC [0] >> >>"});
    auto& field = static_cast<CChkBxField&>(*find("a"));
    CChkBxBasedWidget& widget = *field.getButton(0);
    // The sole appearance is for "Off", which can't name the state that is on.
    EXPECT_EQ(widget.getOnState(), "On"_atom);
    EXPECT_EQ(widget.getStyleIndex(), 3);
    field.setStyleIndex(6);
    EXPECT_EQ(widget.getStyleChar(), '4');

    field.regenerateAppearances({}, false);
    constexpr std::uint16_t highlighted = 2;
    // The box is still off, so there is no mark to highlight.
    EXPECT_TRUE(IsNull(widget.getStateAppearance(highlighted)));
    widget.toggle();
    // The click changed the document. From here on the flag shows whether asking for the mark
    // does.
    PDModel.clearDocFlags(document, docModified);
    const CosObj mark = widget.getStateAppearance(highlighted);
    EXPECT_EQ(Cos.getObjectType(mark), CosKind::stream);
    EXPECT_NE(ReadStreamData(mark), ReadStreamData(widget.getStateAppearance(1)));
    // The same object comes back, so the mark isn't drawn anew each time it is asked for.
    EXPECT_EQ(widget.getStateAppearance(highlighted), mark);
    EXPECT_FALSE(PDModel.getDocFlags(document) & docModified);
}

// There are no appearances to take a name from, so the state on the page has to supply it. Drawing
// them must keep "Yes" and not fall back on "On".
TEST_F(CheckBoxTest, WithoutAppearancesTheStateThatAWidgetIsInNamesIt)
{
    newForm(
        {"<< /T (a) /FT /Btn /Subtype /Widget /Rect [0 0 20 20] /V /Yes /AS /Yes /MK << >> >>"});
    CPDField* field = find("a");
    field->regenerateAppearances({}, false);
    const auto& button = dynamic_cast<CChkBxBasedWidget&>(*field->getWidget(0));
    EXPECT_EQ(button.getOnState(), "Yes"_atom);
    EXPECT_EQ(textOf(Cos.getDictEntry(field->getDict(), "AS"_atom)), "/Yes");
}

TEST_F(CheckBoxTest, AClickDrawsWhatTheAuthorDidNot)
{
    // Covers a border without appearances, the same with one for "Off" alone, and no look at all.
    // A click has to draw whatever is missing for the state it leads to.
    for (const std::string drawn :
        {"/MK << /BC [0] >>", "/MK << /BC [0] >> /AP << /N << /Off 1 >> >>", ""}) {
        newForm({"<< /T (a) /FT /Btn /Subtype /Widget /Rect [0 0 20 20] /DA (/ZaDb 0 Tf 0 g) "
            + drawn + " >>"});
        auto& button = dynamic_cast<CChkBxBasedWidget&>(*find("a")->getWidget(0));
        for (const char* state : {"/On", "/Off"}) {
            button.toggle();
            EXPECT_EQ(textOf(Cos.getDictEntry(button.getAnnotDict(), "AS"_atom)), state);
            // A box without border or background has nothing to draw while it is off. The view
            // makes this a comparison of texts, not of pointers.
            const bool isEmpty = drawn.empty() && state == std::string_view{"/Off"};
            EXPECT_EQ(Cos.getObjectType(button.getCurrentAppearance()),
                isEmpty ? CosKind::null : CosKind::stream)
                << drawn;
        }
    }
}

TEST_F(CheckBoxTest, FormsOfOtherProgramsStayConsistent)
{
    // What is on has an appearance for it, and the value says so.
    const auto expectConsistent = [](CChkBxBasedField& field, const std::string& when) {
        int shown = 0;
        for (std::uint32_t i = 0; i < field.getWidgetCount(); ++i) {
            CChkBxBasedWidget* widget = field.getButton(i);
            const Atom state = widget->getAppearanceState();
            // Off on the page and being the current value exclude each other, so a widget that
            // fails here disagrees with its field.
            EXPECT_EQ(state == "Off"_atom, !IsWidgetStateCurrentValue(*widget)) << when;
            if (state != "Off"_atom) {
                EXPECT_TRUE(widget->hasAppearance("N"_atom, state)) << when;
                ++shown;
            }
        }
        const std::string value = textOf(Cos.getDictEntry(field.getDict(), "V"_atom));
        // Checked for the whole field: a value other than "Off" needs a widget that shows it, and
        // a shown widget needs a value.
        EXPECT_EQ(shown > 0, value != "-" && value != "/Off") << when << value;
    };
    for (const std::string file : {"libreoffice", "reportlab-buttons", "numbered-radio-buttons"}) {
        openFields("test-forms/" + file + ".pdf");
        for (std::uint32_t i = 0; CPDField* each = tree->getTerminalField(i); ++i) {
            // Fields of other kinds in these files are passed over.
            auto* field = dynamic_cast<CChkBxBasedField*>(each);
            if (!field)
                continue;
            const std::string name = file + " " + bytesOf(field->getFullName()) + " ";
            // The clicks build on each other without a reset, so buttons are also turned on while
            // another one is.
            for (std::uint32_t clicked = 0; clicked < field->getWidgetCount(); ++clicked) {
                field->getButton(clicked)->toggle();
                expectConsistent(*field, name + "clicked ");
            }
            field->resetToDefault(false);
            expectConsistent(*field, name + "reset ");
            // Drawn after the reset, so new appearances have to fit the names and the default that
            // the file came with.
            field->regenerateAppearances({}, false);
            expectConsistent(*field, name + "drawn ");
        }
    }
}

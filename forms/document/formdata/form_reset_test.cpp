/*
 * Resets one small form by script and by ResetForm action and compares the values that its fields
 * have afterwards. Each test first calls showFields or opens a damaged file. Most then set values
 * with the script function fill(), reset, and read them back with values(), which lists a, g.x,
 * g.y and gx in that order. The later tests reset while text is being typed, look into the saved
 * file, and delete fields from a script that the reset itself sets off.
 */
#include "forms/document/formdata/testing.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/view/input.h"

namespace {

class FormReset : public FormDataTest {
protected:
    void showFields()
    {
        // gx shares the first letter of g without being its child, so a reset of 'g' that went by
        // prefix would show. The script of sum counts its own runs.
        showScriptedForm({textField("a", "/DV (1)"), textField("g.x", "/DV (2)"), textField("g.y"),
            textField("gx"),
            textField("sum", actions({{"C", "++runs; event.value = getField('a').value + 10"}}))});
        // fill() sets runs back to 0 last, because setting the values makes sum calculate as well.
        // What runs holds afterwards comes from the reset alone.
        run("var runs = 0, names = ['a', 'g.x', 'g.y', 'gx'];"
            "function fill() { for (const name of names) getField(name).value = 9; runs = 0 }"
            "function values() { return names.map(name => getField(name).value) }");
    }
    void perform(CosObj action) { PeluView.performAction(view, PDModel.actionFromCosObj(action)); }
};

TEST_F(FormReset, ScriptsResetTheNamedFieldsOrAllAndCalculateOnce)
{
    showFields();
    // An argument without usable names, such as 5 or an empty list, resets everything. 'g' stands
    // for its children: g.x returns to 2 and g.y to nothing, while a and gx keep their 9. Unknown
    // and repeated names do no harm, and sum still runs once.
    for (const auto& [argument, values] : Cases{{"", "1,2,,"}, {"''", "1,2,,"}, {"[]", "1,2,,"},
             {"5", "1,2,,"}, {"'g'", "9,2,,9"}, {"{aFields: ['none', 'a', 'g.y', 'a']}", "1,9,,9"}})
        expect({{"fill(); resetForm(" + argument + "); values() + ' ' + runs", values + " 1"}});
    // After a reset a is 1, so sum is 1 + 10 = 11.
    expect({
        {"getField('sum').value", "11"},
        {"fill(); calculate = false; resetForm(); [calculate, runs]", "false,0"},
    });
}

TEST_F(FormReset, ActionsIncludeOrExcludeByNameOrDictionary)
{
    showFields();
    // Unlike in scripts, an empty Fields array resets nothing, while a missing one resets
    // everything. The lowest bit of Flags turns the list into exceptions: [(g)] with 1 leaves g.x
    // and g.y at 9 and resets a and gx.
    for (const auto& [entries, values] : Cases{{"", "1,2,,"}, {"/Flags 1", "1,2,,"},
             {"/Fields []", "9,9,9,9"}, {"/Fields [(g) 5 null << >> (none)]", "9,2,,9"},
             {"/Fields [(g)] /Flags 1", "1,9,9,"}, {"/Fields [(g.x) (a)] /Flags 3", "9,9,,"}}) {
        run("fill()");
        perform(parse("<</S /ResetForm " + entries + ">>"));
        EXPECT_EQ(run("values()"), values) << entries;
    }
    run("fill()");
    const CosObj action = parse("<</S /ResetForm /Fields []>>");
    // Fields may hold the dictionary of a field in place of its name. It stands for the children
    // just the same.
    Cos.insertArrayItem(Cos.getDictEntry(action, "Fields"_atom), 0, find("g")->getDict());
    perform(action);
    EXPECT_EQ(run("values()"), "9,2,,9");
}

TEST_F(FormReset, WhatIsBeingTypedDoesNotComeBack)
{
    showFields();
    run("getField('gx').setAction('Keystroke', 'if (event.change == \"!\") resetForm()')");
    const PageView pageView = PeluView.getPageView(view);
    const DeviceRect rect = PeluView.getAnnotRect(pageView, find("gx")->getWidget(0)->getAnnot());
    const auto type = [&](std::u16string_view keys) {
        pellumo::view::click(pageView, rect.left + 5, (rect.top + rect.bottom) / 2);
        pellumo::view::typeText(pageView, keys);
    };
    type(u"abc");
    PeluView.clearFocusAnnot(pageView);
    ASSERT_EQ(valueOf("gx"), "abc");
    // The d is still uncommitted when the reset comes. Losing the focus afterwards must not write
    // it into the field.
    type(u"d");
    perform(parse("<</S /ResetForm>>"));
    PeluView.clearFocusAnnot(pageView);
    EXPECT_EQ(valueOf("gx"), "");

    run("fill()");
    type(u"e!"); // an edit survives the reset that its own key asks for
    PeluView.clearFocusAnnot(pageView);
    EXPECT_EQ(valueOf("a"), "1");
}

TEST_F(FormReset, WhatIsClearedLeavesTheFileWithTheNextSave)
{
    showFields();
    const CAS::Path file = pathOf("form.pdf");
    PDModel.saveDoc(document, SaveParams::full, file.handle(), file.fileSystem());
    // Searches the bytes of the file itself, so that an old value left behind in it would be found
    // too.
    const auto isSaved = [&](const char* text) {
        PeluView.saveDoc(view);
        return bench.read("form.pdf").find(text) != std::string::npos;
    };
    run("getField('gx').value = 'secret'");
    EXPECT_TRUE(isSaved("secret"));
    run("resetForm()");
    EXPECT_FALSE(isSaved("secret"));
}

TEST_F(FormReset, TheSoundFieldsOfADamagedFormAreReset)
{
    openForm("no-type.pdf");
    perform(parse("<</S /ResetForm>>"));
    EXPECT_EQ(valueOf("typed"), "");
}

TEST_F(FormReset, ScriptsMayDeleteFieldsMeanwhile)
{
    for (const std::string argument : {"", "['a', 'g', 'gx']"}) {
        showFields();
        // The reset of a sets off its Validate script, which removes g in the middle of the work.
        // The fields that remain must still be reset, whether they were named or not.
        expect({{"fill(); getField('a').setAction('Validate', 'removeField(\"g\")'); resetForm("
                + argument + "); [getField('g'), getField('a').value, getField('gx').value]",
            ",1,"}});
    }
}

}

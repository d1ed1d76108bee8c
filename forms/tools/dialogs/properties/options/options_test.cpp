/*
 * Drives the Options tab for text fields, combo and list boxes, check boxes and radio buttons, and
 * compares what the panel shows with what the PDF then holds. Tests build a form from PDF
 * dictionary source or open a sample, select fields with openTab, edit through set and click, and
 * read back with shown, entry and valueOf. In the strings from shown, items are joined by a bar
 * and a disabled item stands in parentheses. Expectations build on the edits before them, so the
 * order of steps within a test matters.
 */
#include "forms/tools/dialogs/properties/testing.h"

#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/host/preferences/preferences.h"
#include "forms/tools/dialogs/properties/options/default_values.h"
#include "forms/tools/dialogs/properties/options/field_options.h"

using namespace pellumo::ui;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

TEST_F(PropertiesTest, TextOptionsThatExcludeEachOtherInAFileCanBeTurnedOff)
{
    // 12288 is 8192 (password) plus 4096 (multiline), a pair that the panel itself keeps apart.
    showForm({textField("pin", "/Ff 12288"),
        textField("sum", "/Ff 4096 " + actions({{"K", "AFPercent_Keystroke(2, 0)"}}))});
    openTab("Options", {"pin"});
    EXPECT_EQ(shown({"pass", "mult", "spel", "rich", "comb"}), "on|on|on|(off)|(off)");
    set({{"mult", "off"}});
    // Once off, multiline is ruled out by the password flag, so it comes back disabled and 8192 is
    // left.
    EXPECT_EQ(shown({"pass", "mult", "spel"}) + entry("pin", {"Ff"}), "on|(off)|on8192");

    openTab("Options", {"sum"});
    // The percent format blocks multiline and rich text, but multiline is already on and so can
    // still be turned off.
    EXPECT_EQ(shown({"mult", "rich"}), "on|(off)");
    set({{"mult", "off"}});
    EXPECT_EQ(shown({"mult"}), "(off)");
}

TEST_F(PropertiesTest, TextOptionsRuleOthersOut)
{
    showForm({textField("a", "/DV (abc) /V (abc)"), textField("b", "/Ff 4096")});
    openTab("Options", {"a", "b"});
    EXPECT_EQ(shown({"dflt", "mult"}), "|mixed");
    set({{"spel", "off"}, {"scrl", "off"}});
    EXPECT_EQ(shown({"mult", "pass", "comb"}), "mixed|(off)|(off)");
    // 12582912 is 8388608 (do not scroll) plus 4194304 (do not spell check); b has its untouched
    // 4096 on top.
    EXPECT_EQ(entry("a", {"Ff"}) + " " + entry("b", {"Ff"}), "12582912 12587008");

    openTab("Options", {"a"});
    set({{"comb", "on"}});
    // Comb takes its 3 cells from the length of the default abc, and its exclusions disable the
    // limit and scrolling.
    EXPECT_EQ(shown({"clen", "limi", "scrl", "mlen"}), "3|(off)|(off)|(0)");
    set({{"comb", "off"}, {"scrl", "on"}, {"file", "on"}});
    // File selection needs scrolling on, hence the order in the set; it then freezes scrolling and
    // disables the default.
    EXPECT_EQ(shown({"dflt", "scrl", "pass"}) + entry("a", {"MaxLen"}), "()|(on)|(off)null");
    EXPECT_TRUE(undo());
    EXPECT_EQ(shown({"dflt", "file"}) + valueOf("a"), "abc|offabc");
}

TEST_F(PropertiesTest, ALimitLeavesWhatIsThere)
{
    showForm({textField("a", "/V (more than ten letters)")});
    openTab("Options", {"a"});
    set({{"limi", "on"}, {"mlen", "12a"}});
    // The limit starts at 21, the length of the value, rather than at 10; 12a is no number, so the
    // panel goes back to 21.
    EXPECT_EQ(shown({"mlen"}) + valueOf("a"), "21more than ten letters");
    set({{"mlen", "4"}, {"dflt", "abcdef"}});
    // A limit of 4 cuts the default to abcd, while the longer value stays and is reported by the
    // field's name.
    EXPECT_EQ(
        entry("a", {"MaxLen"}) + entry("a", {"DV"}) + valueOf("a"), "4(abcd)more than ten letters");
    EXPECT_THAT(alerts, ElementsAre(HasSubstr("\na")));
    EXPECT_TRUE(undo() && undo());
    EXPECT_EQ(valueOf("a"), "more than ten letters");
    set({{"limi", "off"}});
    EXPECT_EQ(entry("a", {"MaxLen"}), "null");
}

TEST_F(PropertiesTest, ADefaultIsCheckedAndFollowedWhereNobodyHasAnswered)
{
    showForm({textField("a"), textField("own", "/V (7) /DV (7)"),
        textField("n",
            actions({{"K", "AFNumber_Keystroke(0, 0, 0, 0, '', true)"},
                {"V", "AFRange_Validate(true, 0, true, 9)"}})),
        textField("gone", actions({{"K", "removeField('gone')"}})),
        widget("preselected", "/FT /Btn /V /Yes /AS /Yes /AP <</N <</Yes <<>> >> >>")});
    openTab("Options", {"a", "own", "n"});
    set({{"dflt", "x"}, {"dflt", "10"}});
    // Both refusals come from n: x fails its number format and 10 its range of 0 to 9. Nothing is
    // written to the other fields either.
    EXPECT_THAT(alerts, ElementsAre(HasSubstr("\"Number\""), HasSubstr("validation")));
    EXPECT_FALSE(undo());
    run("getField('own').value = '8'");
    set({{"dflt", "4"}});
    EXPECT_EQ(valueOf("own"), "8");
    // The answer 8 was not overwritten by the default 4. Once the value equals the default again,
    // 5 and 6 are both followed.
    run("getField('own').value = getField('own').defaultValue");
    set({{"dflt", "5"}, {"dflt", "6"}});
    EXPECT_EQ(valueOf("a") + valueOf("own") + valueOf("n") + entry("own", {"DV"}), "666(6)");
    run("getField('own').value = '8'");

    openTab("Options", {"a"});
    set({{"dflt", "x\r\ny\nz"}});
    // Both kinds of line break are stored as one break each. A single-line field shows them as
    // spaces, and turning multiline on brings them back.
    EXPECT_EQ(valueOf("a"), "x y z");
    set({{"mult", "on"}, {"algn", "Center"}});
    EXPECT_EQ(valueOf("a") + entry("a", {"Q"}), "x\ry\rz1");

    StoreTextFieldDefaults(*ReadTextFieldOptions(find("a")->getWidget(0)->getAnnot(), view));
    EXPECT_THAT(ReadPref("Tx Properties", "Tx", "bdbbbbb"),
        ElementsAre(true, 1, false, true, true, false, false));

    // The keystroke script deletes the field while its new default is being checked, and the panel
    // has to cope with that.
    openTab("Options", {"gone"});
    set({{"dflt", "x"}});
    EXPECT_FALSE(find("gone"));
}

TEST_F(PropertiesTest, ItemsAreAddedMovedAndDeletedWithTheirDefault)
{
    showForm({widget("c", "/FT /Ch /Ff 131072 /Opt [(b) [(x) (d)] (c)] /DV (x)")});
    const auto state = [&] { return entry("c", {"Opt"}) + entry("c", {"DV"}); };
    openTab("Options", {"c"});
    // An option pair is export value, then shown text: d is what the user sees and x what the
    // field stores.
    EXPECT_EQ(shown({"item", "valu", "add", "del"}), "d|x|()|");
    set({{"item", "b"}});
    click("del");
    EXPECT_EQ(state(), "[[(x) (d)] (c)](x)");
    set({{"item", "a"}});
    // No item is called a yet, so it can be added but not deleted.
    EXPECT_EQ(shown({"valu", "add", "del"}), "||()");
    click("add");
    EXPECT_EQ(state() + shown({"item", "add", "up"}), "[[(x) (d)] (c) (a)](x)d|()|()");
    set({{"list", "a"}});
    click("up");
    set({{"valu", "y"}});
    // Picking a in the list made it the default, and changing its export value to y takes the
    // default along.
    EXPECT_EQ(state() + valueOf("c"), "[[(x) (d)] [(y) (a)] (c)](y)");
    set({{"sort", "on"}, {"item", "b"}});
    click("add");
    // Sorting goes by the shown text, so the pair that exports x comes last, as d.
    EXPECT_EQ(state() + shown({"up"}), "[[(y) (a)] (b) (c) [(x) (d)]](y)()");
    set({{"list", "d"}});
    click("del");
    // Deleting the default item removes DV too. The undo brings back both, with x as the default
    // because d had been picked.
    EXPECT_EQ(state(), "[[(y) (a)] (b) (c)]null");
    EXPECT_TRUE(undo());
    EXPECT_EQ(state() + valueOf("c"), "[[(y) (a)] (b) (c) [(x) (d)]](x)");
}

TEST_F(PropertiesTest, ListsThatDifferAreSortedEachByItself)
{
    showForm({widget("a", "/FT /Ch /Opt [(z) (y)] /DV (z)"),
        widget(
            "b", "/FT /Ch /Ff 69206016 /Opt [(2) (1)] " + actions({{"V", "event.rc = false"}}))});
    openTab("Options", {"a", "b"});
    EXPECT_EQ(shown({"mult", "comt"}) + entry("b", {"Ff"}), "off|mixed67108864");
    set({{"sort", "on"}, {"item", "new"}});
    click("add");
    // The validation script of b refuses, and a does not get the item either. The one undo below
    // takes back the sorting of both lists, so the refused item left no step.
    EXPECT_THAT(alerts, ElementsAre(HasSubstr("was not added")));
    EXPECT_EQ(
        entry("a", {"Opt"}) + entry("a", {"DV"}) + entry("b", {"Opt"}), "[(y) (z)](z)[(1) (2)]");
    EXPECT_TRUE(undo());
    EXPECT_EQ(entry("a", {"Opt"}) + entry("b", {"Opt"}), "[(z) (y)][(2) (1)]");
}

TEST_F(PropertiesTest, AnAnswerStaysWhenTheItemsChange)
{
    showForm({widget("c", "/FT /Ch /Ff 131072 /Opt [(c) (a) (b)] /V (a)"),
        widget("m", "/FT /Ch /Ff 2097152 /Opt [(z) (y) (x)] /V [(z) (x)] /I [0 2]"),
        widget("typed", "/FT /Ch /Ff 393216 /Opt [(b) (a)] /V (own)")});
    openTab("Options", {"c"});
    set({{"list", "c"}});
    // Picking c makes it the default but leaves the answer a alone.
    EXPECT_EQ(entry("c", {"DV"}) + valueOf("c"), "(c)a");
    click("down");
    set({{"item", "d"}});
    click("add");
    set({{"item", "b"}});
    click("del");
    set({{"item", "a"}, {"valu", "1"}, {"sort", "on"}, {"spel", "off"}});
    // The item a now exports 1, and the answer follows its item.
    EXPECT_EQ(entry("c", {"Opt"}) + valueOf("c"), "[[(1) (a)] (c) (d)]1");
    set({{"item", "a"}});
    click("del");
    EXPECT_EQ(valueOf("c"), "c");

    openTab("Options", {"m"});
    set({{"sort", "on"}});
    // The stored selection takes the new order of the list; without multiple selection its first
    // entry, x, is what remains.
    EXPECT_EQ(entry("m", {"V"}), "[(x) (z)]");
    set({{"mult", "off"}});
    EXPECT_EQ(entry("m", {"V"}), "(x)");
    EXPECT_THAT(alerts, ElementsAre(HasSubstr("\nc"), HasSubstr("\nm")));
    EXPECT_TRUE(undo());
    set({{"item", "z"}});
    click("del");
    EXPECT_TRUE(undo());
    // In the sorted list x, y, z the selected items are at 0 and 2.
    EXPECT_EQ(entry("m", {"V"}) + entry("m", {"I"}), "[(x) (z)][0 2]");

    openTab("Options", {"typed"});
    set({{"sort", "on"}, {"item", "c"}});
    click("add");
    EXPECT_EQ(valueOf("typed"), "own");
}

TEST_F(PropertiesTest, OfItemsThatExportTheSameTheSelectedOneIsDeleted)
{
    showForm({widget("c", "/FT /Ch /Ff 131072 /Opt [[(1) (one)] [(1) (uno)] [(2) (two)]]")});
    openTab("Options", {"c"});
    set({{"list", "uno"}});
    // one and uno both export 1, so the item to delete cannot be found by its export value.
    click("del");
    EXPECT_EQ(entry("c", {"Opt"}), "[[(1) (one)] [(2) (two)]]");
}

TEST_F(PropertiesTest, AnAnswerThatIsTheDefaultStaysAndAnEmptyFieldStaysEmpty)
{
    const std::string items = "/FT /Ch /Ff 131072 /Opt [(a) (b) (c)]";
    showForm({textField("text", "/V (own)"), textField("same", "/V (x) /DV (x)"),
        textField("blank"), widget("chosen", items + " /V (b) /DV (b)"), widget("open", items),
        widget("box", "/FT /Btn /MK <</CA (4)>>")});
    for (const std::string name : {"chosen", "open"}) {
        openTab("Options", {name});
        set({{"item", "d"}});
        click("add");
        set({{"list", "c"}});
        click("up");
        set({{"list", "a"}});
        click("del");
    }
    // The items go from a, b, c to a, b, c, d, then a, c, b, d, and last c, b, d. The answer b
    // outlives this, and the empty field gets no value from the picks.
    EXPECT_EQ(entry("chosen", {"Opt"}) + valueOf("chosen") + valueOf("open"), "[(c) (b) (d)]b");
    openTab("Options", {"chosen"});
    set({{"list", "b"}});
    click("del");
    EXPECT_EQ(entry("chosen", {"V"}), "null") << "and not what took the place of the answer";
    EXPECT_THAT(alerts, ElementsAre(HasSubstr("\nchosen")));
    DefaultTakers::given(*find("open")); // as of a new field
    openTab("Options", {"open"});
    set({{"list", "c"}, {"valu", "3"}});
    // After given, the value goes along with the default, so picking c and changing its export
    // value to 3 fills the field.
    EXPECT_EQ(valueOf("open"), "3");
    click("del");
    EXPECT_EQ(valueOf("open"), "");

    openTab("Options", {"same", "blank"});
    set({{"dflt", "y"}});
    openTab("Options", {"box"});
    set({{"chec", "on"}});
    // The new defaults reach none of the three: the values read x, empty and Off.
    EXPECT_EQ(valueOf("same") + valueOf("blank") + valueOf("box"), "xOff");
    set({{"expt", "Off"}});
    // Off is the name PDF reserves for an unchecked box, so it cannot serve as an export value.
    EXPECT_THAT(alerts, ElementsAre(testing::_, HasSubstr("\"Off\"")));
}

TEST_F(PropertiesTest, AnotherDefaultButtonLeavesTheAnswer)
{
    openForm("../sample.pdf");
    run("getField('colour').value = 'green'");
    CPDField* field = find("colour");
    for (std::uint32_t index = 0; index < 3; ++index)
        static_cast<CChkBxBasedWidget*>(field->getWidget(index))->setDefaultChecked(false);
    openTab("Options", {"colour"});
    set({{"chec", "on"}});
    // The buttons start without a default, and giving them one must not replace the chosen green.
    EXPECT_EQ(run("getField('colour').value"), "green");
}

TEST_F(PropertiesTest, ABoxFollowsItsDefault)
{
    showForm({widget("box", "/FT /Btn /MK <</CA (?)>>")});
    openTab("Options", {"box"});
    EXPECT_EQ(shown({"styl"}), "");
    set({{"expt", "J\\ra"}, {"chec", "on"}});
    EXPECT_EQ(entry("box", {"DV"}) + valueOf("box") + entry("box", {"MK", "CA"}), "/JaJa(?)");
    set({{"chec", "off"}});
    EXPECT_EQ(valueOf("box"), "Off");
    set({{"chec", "on"}});
    run("getField('box').value = 'Off'");
    set({{"chec", "off"}, {"styl", "Star"}});
    // CA holds the character of the mark. The ? fits no offered style and stays until Star writes
    // H.
    EXPECT_EQ(entry("box", {"DV"}) + valueOf("box") + entry("box", {"MK", "CA"}), "nullOff(H)");
    EXPECT_TRUE(undo() && undo());
    EXPECT_EQ(shown({"styl", "chec", "expt"}), "|on|Ja");
}

TEST_F(PropertiesTest, ABoxThatLeavesTheOthersOfItsNameTellsOfItsTick)
{
    const std::string box = "/FT /Btn /V /Yes /AS /Yes /AP <</N <</Yes <<>> >> >>";
    showForm({widget("a", box), widget("b", box)});
    find("b")->rename(FormString::plain("a"), nullptr, true);
    // Whatever came up before is dropped, so that the checks below see the panel's alerts alone.
    alerts.clear();
    openTab("Options", {"a"});
    set({{"expt", "J"}});
    EXPECT_THAT(alerts, testing::IsEmpty()) << "they stay together";
    // With one of the two widgets selected, N separates it from the other, and the field keeps the
    // value J.
    openTabOn("Options", {find("a")->getWidget(0)->getAnnot()});
    set({{"expt", "N"}});
    EXPECT_THAT(alerts, ElementsAre(HasSubstr("\na")));
    EXPECT_EQ(valueOf("a"), "J");
}

TEST_F(PropertiesTest, RadiosOfOneValueTurnOnTogetherOnlyInUnison)
{
    openForm("../sample.pdf");
    // Checks the first button, then reports whether the second went on with it and what the
    // field's value is.
    const auto checked = [&] {
        return run("var f = getField('colour'); f.checkThisBox(0); [f.isBoxChecked(1), f.value]");
    };
    openTab("Options", {"colour"});
    EXPECT_EQ(shown({"expt"}), "");
    set({{"expt", "any"}});
    EXPECT_EQ(checked(), "0,any");
    set({{"inun", "on"}});
    EXPECT_EQ(checked(), "1,any");
    EXPECT_TRUE(undo() && undo());
    EXPECT_EQ(run("getField('colour').exportValues"), "red,green,blue");
}

}

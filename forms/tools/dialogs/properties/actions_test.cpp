/*
 * Works the properties dialog and the dialogs it opens on forms made from short dictionaries, and
 * compares the entries and scripts written to the document. The cases cover chains of actions,
 * renaming and what refers to a field by name, actions shared between widgets, lists of fields,
 * and the flags and addresses for submitting. Many of them go through Undo and Redo, since one
 * command may change several widgets and scripts that must come back together.
 */
#include "forms/tools/dialogs/properties/testing.h"

#include "forms/document/actions/submit/submit_dialog.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/dialogs/select_fields_dialog.h"
#include "forms/fields/templates/template_names.h"
#include "forms/host/preferences/preferences.h"

using namespace pellumo::ui;
using testing::HasSubstr;

namespace {

TEST_F(PropertiesTest, ActionsAreChainedForEachWidgetAndUndoneAtOnce)
{
    showForm({textField("a"), textField("b", actions({{"K", "k"}}))});
    openTab("Actions", {"a", "b"});
    markUnmodified();
    set({{"type", "Reset a form"}});
    // No steps are queued for the dialog that picks the fields, so it ends cancelled. The document
    // must be unmodified and have nothing to undo.
    click("add");
    EXPECT_FALSE(isModified() || undo()) << "after cancelling";

    tickInNextDialog({"b"});
    click("add");
    set({{"type", "Run a JavaScript"}});
    edit("add", "console.println('ж')");
    set({{"trig", "On Blur"}, {"type", "Show/hide a field"}});
    // Queued before the click on "add", which opens the dialog for this kind of action.
    inNextDialog([] {
        setItem("list", "b");
        setItem("show", "on");
        clickItem("OK");
    });
    click("add");
    // For Mouse Up the reset is the first action and the script its Next. The one for On Blur goes
    // under Bl in AA. Both widgets get the same, though the commands were given once.
    for (const char* name : {"a", "b"})
        EXPECT_EQ(entry(name, {"A", "Fields"}) + entry(name, {"A", "Next", "S"})
                + entry(name, {"AA", "Bl", "T"}) + entry(name, {"AA", "Bl", "H"}),
            "[(b)]/JavaScript(b)false");
    // The script that b had before is not lost when other triggers are added to the same
    // dictionary.
    EXPECT_EQ(script("b", "K"), "k");

    set({{"trig", "Mouse Up"}});
    // Removes the reset at the head of the chain, so the script moves up to its place and has no
    // Next.
    click("del");
    edit("edit", "new");
    EXPECT_EQ(proposal, "console.println('ж')");
    EXPECT_EQ(script("b", "U") + entry("b", {"A", "Next"}), "newnull");
    // Takes back the edit, the removal and the adding of the On Blur action, in that order. The
    // reset is the first action again and AA is gone.
    EXPECT_TRUE(undo() && undo() && undo());
    EXPECT_EQ(entry("a", {"A", "S"}) + entry("a", {"AA"}), "/ResetFormnull");
    EXPECT_TRUE(redo());
    EXPECT_EQ(entry("a", {"AA", "Bl", "S"}), "/Hide");

    chooseCommand("Clear");
    EXPECT_FALSE(find("a"));
    // The first Undo brings the widgets back, the second takes the On Blur action from them. An
    // earlier step has to find the widgets that came back.
    EXPECT_TRUE(undo() && undo());
    EXPECT_EQ(entry("a", {"AA", "Bl"}) + script("b", "K"), "nullk") << "of widgets brought back";
}

TEST_F(PropertiesTest, WhatNamesAFieldFollowsItsNewName)
{
    showForm({textField("a"), textField("x"),
        textField(
            "sum", actions({{"C", "AFSimple_Calculate(\"SUM\", new Array (\"x\", \"a\"));"}})),
        textField("tax",
            actions({{"C",
                "/** BVCALC a*2 EVCALC **/event.value=AFMakeNumber(getField(\"a\").value)*2"}})),
        textField("own", actions({{"C", "getField(\"a\").value"}})),
        widget("send", "/FT /Btn /Ff 65536 /A <</S /SubmitForm /Fields [(a) (x)]>>"),
        widget("hide", "/FT /Btn /Ff 65536 /A <</S /Hide /T (a)>>")});
    // Puts all that refers to a field by name into one text: two actions, a sum, a simplified
    // calculation and a script of the person's own.
    const auto named = [&] {
        return entry("send", {"A", "Fields"}) + entry("hide", {"A", "T"}) + script("sum", "C")
            + script("tax", "C") + script("own", "C");
    };
    const std::string before = named();
    const auto rename = [&](const char* from, const char* to) {
        find(from)->rename(FormString::plain(to), nullptr, true);
    };
    openTab("General", {"x"});
    // The lists that hold both names show the difference: Fields drops the double and becomes
    // [(x)], while the sum keeps its text. The other references change from a to x.
    rename("a", "x"); // which has its own place in the lists
    const std::string joined
        = "[(x)](x)AFSimple_Calculate(\"SUM\", new Array (\"x\", \"a\"));"
          "/** BVCALC x*2 EVCALC **/event.value=AFMakeNumber(getField(\"x\").value)*2"
          "getField(\"a\").value";
    EXPECT_EQ(named(), joined);
    EXPECT_TRUE(undo());
    EXPECT_EQ(named(), before);
    EXPECT_TRUE(redo());
    EXPECT_EQ(named(), joined);
    EXPECT_TRUE(undo());
    EXPECT_EQ(named(), before);

    alerts.clear();
    rename("a", "b 1");
    // Only "own" is reported, because a free script is not rewritten and still reads the old name.
    EXPECT_THAT(alerts, testing::ElementsAre(testing::EndsWith(":\nown")));
    const std::string after
        = "[(b 1) (x)](b 1)AFSimple_Calculate(\"SUM\", new Array (\"x\", \"b 1\"));"
          "/** BVCALC b\\ 1*2 EVCALC **/event.value=AFMakeNumber(getField(\"b 1\").value)*2"
          "getField(\"a\").value";
    EXPECT_EQ(named(), after);
    EXPECT_TRUE(undo());
    EXPECT_EQ(named(), before);
    EXPECT_TRUE(redo());
    EXPECT_EQ(named(), after);

    // A page kept as a hidden template has widgets too, and their actions name fields. It is
    // copied into the document so that its list can be looked at after the renaming.
    const CosObj hidden = CopyCosObject(PDModel.getCosDoc(document),
        parse("<</Annots [<</A <</S /ResetForm /Fields [(x) null]>> >>]>>"), false, true);
    PutTemplateName(document, TemplateTree::hidden, FormString::plain("page"), hidden);
    const CosObj list = Cos.getDictEntry(
        Cos.getDictEntry(Cos.getArrayItem(Cos.getDictEntry(hidden, "Annots"_atom), 0), "A"_atom),
        "Fields"_atom);
    // Refers to the field by its dictionary and not by name, which the parsed text could not do.
    Cos.putArrayItem(list, 1, find("b 1")->getDict());
    rename("x", "y");
    rename("b 1", "z");
    // The name follows its field, and the reference has become the new name of the field it
    // pointed to.
    EXPECT_EQ(pellumo::cos::text(list), "[(y) (z)]");
}

TEST_F(PropertiesTest, AnAnswerGoesAlongIntoAnEmptyFieldOfTheNewName)
{
    const std::string list = "/FT /Ch /Ff 2097152 /Opt [(x) (y) (z)]";
    const std::string box = "/FT /Btn /MK <</CA (4)>> ";
    showForm({textField("a", "/V (own)"), textField("b"), textField("c", "/V (other)"),
        widget("l", list + " /V [(x) (z)] /I [0 2]"), widget("m", list), widget("on", box),
        widget("off", box)});
    // Ticked by script, so the value of the box is whatever its appearance calls the ticked state,
    // and is read back instead of being written here.
    run("getField('on').checkThisBox(0)");
    const std::string on = valueOf("on");
    openTab("General", {"a"});
    // An empty field takes the answer along: b gets (own). The field c has an answer and keeps it,
    // so that of a is lost and one alert says so.
    for (const auto& [from, to, value] : {std::tuple{"a", "b", "(own)"}, {"a", "c", "(other)"},
             {"l", "m", "[(x) (z)]"}, {"on", "off", on.c_str()}}) {
        const std::string before = entry(to, {"V"});
        alerts.clear();
        find(from)->rename(FormString::plain(to), nullptr, true);
        EXPECT_EQ(alerts.size(), to == std::string{"c"} ? 1u : 0u) << "an answer is lost";
        // The check box is read through valueOf, like the value expected of it; the others by
        // their V entry.
        EXPECT_EQ(to == std::string{"off"} ? valueOf(to) : entry(to, {"V"}), value) << from << to;
        EXPECT_TRUE(undo());
        // Undo must give each field its own answer back: the target what it had, the source what
        // went along.
        EXPECT_EQ(entry(to, {"V"}), before) << from << to;
        EXPECT_NE(entry(from, {"V"}), "null") << from << to;
    }
}

TEST_F(PropertiesTest, ActionsThatOthersShareOrThatLoopStayAsTheyAre)
{
    showForm({textField("a"), textField("b")});
    const CosObj shared
        = parse("<</S /URI /URI (u) /Next [<</S /Odd>> 7 " + scriptAction("x") + "]>>");
    // Puts the action into its own Next, so following the chain without care would not end.
    Cos.insertArrayItem(Cos.getDictEntry(shared, "Next"_atom), 3, shared);
    // Both fields hold the very same object, so a change in place would reach b as well.
    for (const char* name : {"a", "b"})
        Cos.putDictEntry(find(name)->getDict(), "A"_atom, shared);
    openTab("Actions", {"a"});
    // The list leaves out the number 7, which is no action, and the step that leads back to the
    // start.
    EXPECT_THAT(describeWindows(), HasSubstr("*Open a web link\n  Odd\n  Run a JavaScript\n"));
    EXPECT_FALSE(findControl("edit").isEnabled());
    set({{"list", "Odd"}});
    click("del");
    EXPECT_EQ(entry("a", {"A", "URI"}) + entry("a", {"A", "Next", "JS"}), "(u)(x)");
    // The array still has its four elements. The change was made to a copy for a, where the script
    // is the one action left after the link.
    EXPECT_EQ(Cos.getArrayLength(Cos.getDictEntry(shared, "Next"_atom)), 4);
}

TEST_F(PropertiesTest, ActionsCannotBeChangedWhileLockedOrWithoutWidgets)
{
    showForm({textField("a", "/A " + scriptAction("x"))});
    openTab("Actions", {"a"});
    set({{"lock", "on"}});
    // Brackets mark a disabled control, so both buttons are disabled by the lock and enabled again
    // without it.
    EXPECT_EQ(shown({"add", "del"}), "()|()");
    set({{"lock", "off"}});
    EXPECT_EQ(shown({"add", "del"}), "|");
    PeluViewUserInterface.clearAuthoringSelection(view);
    // The dialog takes notice of the cleared selection in idle time.
    pellumo::view::runIdle();
    EXPECT_THROW(clickItem("del"), Refused);
    openTab("Actions", {"a"});
    // The dialog outlives the document here, and its button must refuse as it does without a
    // selection.
    pellumo::view::closeDoc(view);
    EXPECT_THROW(clickItem("del"), Refused);
}

TEST_F(PropertiesTest, AListOfFieldsMayHaveReferencesAndParents)
{
    using Dialog = CPropsSelFieldsDialog;
    showForm({textField("g.a"), textField("g.b"), textField("c"), textField("d"),
        textField("secret", "/Ff 4"), widget("go", "/FT /Btn /Ff 65536")});
    // Starts from a list with the name of a parent, a number that names nothing, and a reference
    // to c. Gives back the list and the flags as one text, since the dialog may change both.
    const auto chosen = [&](Dialog::Mode mode, std::uint32_t flags, std::function<void()> steps) {
        CosObj fields = parse("[(g) 1]");
        Cos.insertArrayItem(fields, 2, find("c")->getDict());
        inNextDialog([&] {
            steps();
            clickItem("OK");
        });
        EXPECT_TRUE(Dialog::run(view, mode, fields, flags, 0, 0, mode != Dialog::calculate));
        return pellumo::cos::text(fields) + std::to_string(flags);
    };
    // The parent g is written as its fields g.a and g.b, and the 1 is dropped.
    EXPECT_EQ(chosen(Dialog::submit, 1, [] {}), "[(c) (g.a) (g.b)]1");
    EXPECT_EQ(chosen(Dialog::calculate, 0, [] {}), "[(c) (g)]0") << "or a sum would count twice";
    // The choice stays, but with "excl" the list names the fields left out: of those offered, d
    // and go. "excl" adds 1 and "empt" 2 to the flags. The field secret is not offered for
    // submitting.
    EXPECT_EQ(chosen(Dialog::submit, 0,
                  [] {
                      setItem("excl", "on");
                      setItem("empt", "on");
                  }),
        "[(d) (go)]3");
    // Here secret is offered and the button go is not. Select All ticks all that are offered, and
    // then the space bar unticks d.
    EXPECT_EQ(chosen(Dialog::reset, 0,
                  [] {
                      clickItem("Select All");
                      EXPECT_EQ(shown({"bUt1", "bUt2"}), "()|");
                      setItem("fild", "c"); // beside its box
                      setItem("fild", "d");
                      pressKeyIn("fild", u' ');
                  }),
        "[(c) (g.a) (g.b) (secret)]0");
}

TEST_F(PropertiesTest, SubmittingWritesTheFlagsOfItsFormat)
{
    showForm({textField("a"), textField("b")});
    // Expected is the number of the flags followed by the list. 193 is 128 + 64 + 1, and 160 is
    // 128 + 32.
    for (const auto& [flags, fields, steps, expected] : std::initializer_list<
             std::tuple<std::uint32_t, const char*, std::vector<Step>, const char*>>{
             {1, "[(a)]", {}, "1[(a)]"},
             {1, "[(a)]", {{"rad2", "on"}, {"box7", "on"}}, "517[(a)]"},
             {0, "[(a)]", {{"rad6", "on"}, {"box2", "on"}, {"box3", "on"}}, "193null"},
             {512 + 128, "[(a)]", {{"rad4", "on"}}, "256null"},
             {1, "null", {{"rad3", "on"}, {"box5", "on"}, {"box4", "off"}}, "160[]"},
             {128, "[]", {{"box1", "on"}}, "129null"},
             {256 + 1, "null", {{"rad1", "on"}}, "1null"},
         }) {
        std::string url;
        // The dialog changes both of these in place, so each round starts with its own copies.
        std::uint32_t written = flags;
        // The word null stands for having no list, which is not the same as the empty list [].
        CosObj list = fields == std::string{"null"} ? Cos.getNullObject() : parse(fields);
        inNextDialog([&, &steps = steps] {
            for (const auto& [item, value] : steps)
                setItem(item, value);
            clickItem("OK");
        });
        EXPECT_TRUE(CPropsSubmitDialog::run(view, url, written, list));
        EXPECT_EQ(std::to_string(written) + pellumo::cos::text(list), expected) << flags;
    }
}

TEST_F(PropertiesTest, RecentAddressesAreKeptOnceUpToTheirLimit)
{
    showForm({textField("a")});
    WritePref("OpenURL", "URLLimit", {2});
    std::string url, windows;
    // With a limit of two, "one" is kept once and does not move up when typed again, so "ü" pushes
    // it out and "two" stays. The blanks around an address go, those within it stay.
    for (const char* typed : {"http://one", " http://two?a,b c ", "http://one", "http://ü", ""}) {
        std::uint32_t flags = 1;
        CosObj fields = Cos.getNullObject();
        inNextDialog([&] {
            // Taken before anything is typed, so the last round shows the list as the fourth
            // address left it.
            windows = describeWindows();
            setItem("eURL", typed);
            clickItem("OK");
        });
        CPropsSubmitDialog::run(view, url, flags, fields);
    }
    EXPECT_EQ(url, "");
    EXPECT_THAT(windows, HasSubstr("http://ü\n  http://two?a,b c\nclu1"));
}

}

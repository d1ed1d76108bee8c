/*
 * Drives the script tabs of the properties dialog as a person would and compares what ends up in
 * the document. A test builds a form from field descriptions, opens a tab for a field, sets or
 * clicks items, and then reads the field's scripts, its dictionary entries or the items shown.
 * Many expectations build on the steps before them, so the order within a test matters. Undo is
 * checked along the way, both that a change is one step and that a change without effect is none.
 */
#include "forms/tools/dialogs/properties/testing.h"

using namespace pellumo::ui;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

struct FormatTest : PropertiesTest {
    // The arguments are appended as they stand, so they bring their own parentheses; "Ex( 'd.m.yy'
    // )" turns the calls into AFDate_KeystrokeEx and AFDate_FormatEx.
    std::string formatted(const std::string& name, const std::string& kind,
        const std::string& arguments, const std::string& validation = "0")
    {
        return textField(name,
            actions({{"K", "AF" + kind + "_Keystroke" + arguments},
                {"F", "AF" + kind + "_Format" + arguments}, {"V", validation}}));
    }
};

TEST_F(FormatTest, EachCategoryWritesItsCalls)
{
    showForm({textField("a")});
    openTab("Format", {"a"});
    // The rows work on the same field one after another, so a setting lasts into later rows: the
    // euro sign chosen in the second is still there in the fourth. Choosing Custom or #5 in a list
    // leaves the script alone until a pattern is typed, and a typed mask such as AA-99 has no
    // Format script.
    for (const auto& [item, value, format] : std::initializer_list<std::array<const char*, 3>>{
             {"type", "Number", R"(AFNumber_Format(2, 0, 0, 0, "", true);)"},
             {"c0p3", "€", R"(AFNumber_Format(2, 0, 0, 0, "\u20AC ", true);)"},
             {"c0p4", "After with space", R"(AFNumber_Format(2, 0, 0, 0, " \u20AC", false);)"},
             {"c0b1", "on", R"(AFNumber_Format(2, 0, 2, 0, " \u20AC", false);)"},
             {"type", "Percentage", "AFPercent_Format(2, 0);"},
             {"c0p2", "1234,56", "AFPercent_Format(2, 3);"},
             {"type", "Date", R"(AFDate_FormatEx("mm/dd/yyyy");)"},
             {"c1l1", "Custom", R"(AFDate_FormatEx("mm/dd/yyyy");)"},
             {"c1e1", "d.m.", R"(AFDate_FormatEx("d.m.");)"},
             {"type", "Time", "AFTime_Format(1);"},
             {"type", "Special", "AFSpecial_Format(0);"},
             {"c1l1", "#5", "AFSpecial_Format(0);"},
             {"c1e1", "AA-99", ""},
             {"c1l1", "#3", "AFSpecial_Format(2);"},
             {"type", "Custom", "AFSpecial_Format(2);"},
             {"type", "None", ""},
         }) {
        set({{item, value}});
        EXPECT_EQ(script("a", "F"), format) << value;
    }
    // These take back None and then #3. Choosing Custom in between changed no text and so made no
    // step, which is why the mask is back after two.
    EXPECT_TRUE(undo() && undo());
    EXPECT_EQ(shown({"type", "c1e1"}), "Special|AA-99");
}

TEST_F(FormatTest, ChangingOneSettingOfANumberKeepsTheOthers)
{
    // Each case has the arguments in the field, the start of what the items show, and the call
    // after the decimals are set to 3. Values that no item offers survive: separator style 9 is
    // written again, while 12 decimals show as an empty item. Words are normalised, so "ParensRed"
    // becomes 3 and null becomes 0.
    const std::initializer_list<std::array<const char*, 3>> cases = {
        {R"((0, 1, 2, 0, " \u20ac", false))", "0|€|After with space|(4123 €)",
            R"((3, 1, 2, 0, " \u20ac", false);)"},
        {R"((2,1,"ParensRed",null,'$',true))", "2|$|Before without space|($4123.03)",
            R"((3, 1, 3, 0, "$", true);)"},
        {R"((12, 9, 0, 0, "\u0164x", false))", "|Ťx|After without space|",
            R"((3, 9, 0, 0, "\u0164x", false);)"},
        {R"((1, 1, 0, 0, "", true))", "1|None|(Before with space)|-4123.0",
            R"((3, 1, 0, 0, "", true);)"},
    };
    for (const auto& [arguments, items, written] : cases) {
        showForm({formatted("a", "Number", arguments)});
        openTab("Format", {"a"});
        EXPECT_THAT(shown({"c0p1", "c0p3", "c0p4", "stex"}), testing::StartsWith(items));
        set({{"c0p1", "3"}});
        EXPECT_EQ(script("a", "F"), std::string{"AFNumber_Format"} + written);
    }
}

TEST_F(FormatTest, APatternWithAQuoteStillRuns)
{
    showForm({formatted("a", "Date", "Ex( 'd.m.yy' )")});
    openTab("Format", {"a"});
    EXPECT_EQ(shown({"c1e1"}), "d.m.yy");
    set({{"c1e1", R"(d"m\\"yy\)"}});
    // A quote gains a backslash, the typed pair of backslashes stays a pair, and the lone one at
    // the end becomes a pair, or it would escape the closing quote.
    EXPECT_EQ(script("a", "F"), R"(AFDate_FormatEx("d\"m\\\"yy\\");)");
    set({{"type", "Special"}, {"c1l1", "#5"}, {"c1e1", "99\""}});
    // Leaving the tab and coming back makes it read the mask from the script again. One escape in
    // the result shows that reading undoes what writing added.
    openTab("General", {"a"});
    click("Format");
    set({{"c1e1", shown({"c1e1"}) + "9"}});
    EXPECT_EQ(script("a", "K"), R"(AFSpecial_KeystrokeEx("99\"9");)");
}

TEST_F(FormatTest, TurningRedOffMakesTheTextBlackInTheSameStep)
{
    showForm({formatted("a", "Number", "(0, 0, 1, 0, '', true)")});
    // With negative style 1 this value turns the text red, which gives the tab a colour to take
    // back.
    run("getField('a').value = -1");
    openTab("Format", {"a"});
    set({{"c0b2", "off"}});
    EXPECT_EQ(run("getField('a').textColor"), "G,0");
    EXPECT_TRUE(undo());
    // A single undo has to restore both the setting and the red; two steps would leave one of them
    // behind.
    EXPECT_EQ(shown({"c0b2"}) + run("getField('a').textColor"), "onRGB,1,0,0");
}

TEST_F(FormatTest, ARefusedCategoryLeavesNoTrace)
{
    // Each of the first three fields has something a number format cannot take: several lines, a
    // default value that is no number, or the option "two". The options of `phones` do fit a
    // Special format.
    showForm({textField("lines", "/Ff 4096"),
        textField("own", "/DV (a\\rb) " + actions({{"K", "AFMergeChange(event)"}})),
        widget("words", "/FT /Ch /Ff 131072 /Opt [(1) (two)]"),
        widget("phones", "/FT /Ch /Ff 131072 /Opt [(555-123-4567)]")});
    for (const auto& [name, category, alert] :
        std::initializer_list<std::array<const char*, 3>>{{"lines", "None", "Multi-line"},
            {"own", "Custom", "\"a b\""}, {"words", "None", "items"}}) {
        openTab("Format", {name});
        markUnmodified();
        set({{"type", "Number"}});
        // Taking the alerts out leaves the list empty for the next round.
        EXPECT_THAT(std::exchange(alerts, {}), ElementsAre(HasSubstr(alert)));
        EXPECT_EQ(shown({"type"}), category);
        EXPECT_FALSE(isModified() || undo());
    }
    openTab("Format", {"phones"});
    set({{"type", "Special"}});
    // A text field gets AFSpecial_Format(0) from the same choice; here the kind that fits the
    // option 555-123-4567 is taken.
    EXPECT_EQ(script("phones", "F"), "AFSpecial_Format(2);");
}

TEST_F(FormatTest, ARangeGoesWithItsOwnFieldsNumberFormat)
{
    const std::string range = "AFRange_Validate(true,-1.5,false,0)";
    showForm({formatted("a", "Percent", "(1, 0)", range),
        formatted("b", "Percent", "(1, 0)", range), textField("plain", actions({{"V", range}}))});
    openTab("Validate", {"a"});
    // The missing upper limit shows as an empty item, not as the 0 in the call.
    EXPECT_EQ(shown({"rad2", "tex1", "tex2"}), "on|-1.5|");
    set({{"tex2", "-2"}, {"tex2", std::string(101, '9')}});
    // Both entries are refused, -2 because it lies below the lower limit of -1.5 and the other for
    // its 101 digits, and neither makes a step of undo.
    EXPECT_EQ(alerts.size(), 2);
    EXPECT_FALSE(undo());
    set({{"tex2", "7"}});

    openTab("Format", {"b"});
    set({{"type", "Number"}});
    // Going from Percent to Number keeps the range to the letter, without even new spaces.
    EXPECT_EQ(script("b", "V"), range);
    set({{"type", "Date"}});
    // The text of `a` alone is expected, so the range of `b` is gone with its number format while
    // that of the other field stays.
    EXPECT_EQ(script("a", "V") + script("b", "V"), "AFRange_Validate(true, -1.5, true, 7);");
    EXPECT_TRUE(undo());
    EXPECT_EQ(script("b", "V"), range);

    openTab("Validate", {"plain"});
    // Parentheses mark a disabled item. Without a number format the range option is not available,
    // and the call is shown as a custom script instead.
    EXPECT_EQ(shown({"rad2", "rad3", "java"}), "(off)|on|" + range);
    click("edit");
    EXPECT_EQ(script("plain", "V"), range);
}

TEST_F(FormatTest, ARangeIsWrittenAsTheFieldsNumbersAre)
{
    // Style 3 has a decimal comma, so 1,5 is stored as 1.5. Style 2 also groups with points:
    // -1.000,5 is stored as -1000.5 and comes back as -1000,5, without the group. In style 0 the
    // comma groups, so 1,000 is accepted and 1,5 refused.
    for (const auto& [style, typed, shownAgain, expected] :
        std::initializer_list<std::array<const char*, 4>>{
            {"(2, 3, 0, 0, \"\", true)", "1,5", "1,5", "AFRange_Validate(true, 1.5, false, 0);"},
            {"(2, 2, 0, 0, \"\", true)", "-1.000,5", "-1000,5",
                "AFRange_Validate(true, -1000.5, false, 0);"},
            {"(2, 0, 0, 0, \"\", true)", "1,000", "1000",
                "AFRange_Validate(true, 1000, false, 0);"},
            {"(2, 0, 0, 0, \"\", true)", "1,5", "", ""},
            {"(2, 2, 0, 0, \"\", true)", "x", "", ""}}) {
        showForm({formatted("a", "Number", style, "")});
        openTab("Validate", {"a"});
        set({{"rad2", "on"}, {"tex1", typed}});
        if (*expected) {
            EXPECT_EQ(script("a", "V"), expected);
            openTab("General", {"a"});
            click("Validate");
            EXPECT_EQ(shown({"tex1"}), shownAgain);
        } else {
            EXPECT_EQ(std::exchange(alerts, {}).size(), 1) << typed;
        }
    }
}

TEST_F(FormatTest, CustomScriptsCrossTheEditorWhole)
{
    showForm({textField("a", "/V (x)"), widget("list", "/FT /Ch")});
    openTab("Format", {"a"});
    set({{"type", "Custom"}});
    edit("c2b1", "event.value += 'Ж'");
    click("c2b1");
    // The editor is offered the stored script with its Cyrillic letter intact. Confirming it
    // unchanged adds no step, so a single undo uses up the history.
    EXPECT_EQ(proposal, "event.value += 'Ж'");
    EXPECT_TRUE(undo());
    EXPECT_FALSE(undo());

    openTab("Selection Change", {"list"});
    set({{"rad3", "on"}});
    // Choosing the script option before there is a script stores nothing.
    EXPECT_FALSE(undo());
    edit("edit", "k");
    EXPECT_EQ(script("list", "K"), "k");
    set({{"rad1", "on"}});
    EXPECT_EQ(script("list", "K") + shown({"java"}), "()");
}

TEST_F(FormatTest, AMaskedNumberIsShownThoughNotOffered)
{
    showForm({textField("a", actions({{"F", "// AFSecureMasked_Format"}}))});
    openTab("Format", {"a"});
    set({{"c3e2", "2"}});
    // The type is empty because its list has no entry for this category. With 2 in c3e2 the sample
    // keeps two leading digits and the last four.
    EXPECT_EQ(shown({"type", "c3e1", "stex"}), "|*|12**********3456");
}

TEST_F(FormatTest, AScriptMayDeleteItsFieldDuringTheSampleOrACheck)
{
    // The script acts on the sample's value alone, so it is making the sample that removes the
    // field while the tab is opening.
    showForm({formatted("a", "Percent", "(1, 0); if (event.value == '6,732.3%') removeField('a')"),
        textField("b", "/DV (1)")});
    openTab("General", {"b"});
    openTab("Format", {"a"});
    EXPECT_FALSE(find("a"));
    // The replaced function runs when the default value is checked against the new category, and
    // deletes the field in the middle of that check.
    run("AFNumber_Keystroke = function () { removeField('b') }");
    openTab("Format", {"b"});
    set({{"type", "Number"}});
    EXPECT_FALSE(find("b"));
}

TEST_F(PropertiesTest, SumsAreReadInEveryFormAndWrittenAsLiterals)
{
    // Reading is lenient: an unknown word such as XYZ counts as a sum, an empty name is dropped,
    // and a string that is cut off ends the list. A name the document lacks is still shown.
    for (const auto& [call, items] : std::initializer_list<Step>{
             {R"(("PRD", new Array ("a", "", "gone"));)", "product (x)|a, gone"},
             {R"(('MAX',['a','x,")\\]']))", R"(maximum|a, x,")\])"},
             {R"(("XYZ", "a, gone"))", "sum (+)|a, gone"},
             {R"(("MIN", new Array("a", "cu)", "minimum|a"},
             {"", "sum (+)|"},
         }) {
        showForm({textField("sum", actions({{"C", "AFSimple_Calculate" + call}}))});
        openTab("Calculate", {"sum"});
        EXPECT_EQ(shown({"pop1", "flds"}), items);
    }

    // The second name reads ");\] once the PDF escapes are resolved, so it has the characters that
    // could end a literal or a call too early.
    showForm({textField("a", "/V (2)"), textField(R"("\);\\])", "/V (3)"),
        textField("sum", actions({{"C", R"(AFSimple_Calculate("SUM", ["a", "gone"]))"}}))});
    openTab("Calculate", {"sum"});
    set({{"pop1", "product (x)"}});
    EXPECT_THAT(alerts, ElementsAre(HasSubstr("\"gone\"")));
    tickInNextDialog({R"(");\])"});
    click("pick");
    EXPECT_EQ(script("sum", "C"), R"(AFSimple_Calculate("PRD", new Array ("\");\\]", "a"));)");
    // The fields hold 3 and 2, so the product shows that the written call finds the oddly named
    // field.
    EXPECT_EQ(valueOf("sum"), "6");
    EXPECT_TRUE(undo());
    markUnmodified();
    click("pick");
    EXPECT_FALSE(isModified()) << "after cancelling";
    set({{"rad1", "on"}});
    EXPECT_EQ(script("sum", "C"), "");
}

TEST_F(PropertiesTest, TheNotationNamesFieldsByItsWords)
{
    showForm({textField("sum")});
    openTab("Calculate", {"sum"});
    set({{"rad4", "on"}});
    const auto term
        = [](const std::string& name) { return "AFMakeNumber(getField(\"" + name + "\").value)"; };
    // A backslash makes the next character part of a name, so a\.b is the field a.b. A comma
    // before three digits groups and otherwise marks decimals: 1,500 becomes 1500 and 1,5 becomes
    // 1.5.
    for (const auto& [notation, expression] : std::initializer_list<Step>{
             {"2 * (x2 + ä1)", "2 * (" + term("x2") + " + " + term("ä1") + ")"},
             {"a\\.b+_a1", term("a.b") + "+" + term("_a") + "1"},
             {"a.b2.c*.5", term("a.b2.c") + "*.5"},
             {"a\"b\\\\ \\", term("a\\\"b\\\\") + " "},
             {"1,5*a + 1,500 + 1.234,5", "1.5*" + term("a") + " + 1500 + 1234.5"},
         }) {
        edit("edi1", notation);
        EXPECT_EQ(
            script("sum", "C"), "/** BVCALC " + notation + " EVCALC **/event.value=" + expression);
        openTab("General", {"sum"});
        click("Calculate");
        // The notation is kept in the comment before the expression and is read back from there.
        EXPECT_EQ(shown({"jav2"}), notation);
    }
}

TEST_F(PropertiesTest, ASignatureLocksFieldsOrRunsAScript)
{
    showForm(
        {textField("a"), textField("b,c"), widget("sig", "/FT /Sig"), widget("twin", "/FT /Sig")});
    // Both signature fields get the same lock, to show that changing one leaves the other as it
    // was.
    const CosObj shared = parse("<</Action /Include /Fields [(b,c)] /P 2>>");
    for (const char* name : {"sig", "twin"})
        Cos.putDictEntry(find(name)->getDict(), "Lock"_atom, shared);
    const auto lock = [&] {
        return entry("sig", {"Lock", "Action"}) + entry("sig", {"Lock", "Fields"});
    };
    openTab("Signed", {"sig"});
    set({{"pop1", "All fields except these"}});
    EXPECT_EQ(lock() + entry("sig", {"Lock", "P"}), "/Exclude[(b,c)]2");
    EXPECT_EQ(entry("twin", {"Lock", "Action"}), "/Include");
    tickInNextDialog({"b,c"});
    click("pick");
    // Ticking the one chosen field again clears it, and all fields except none is stored as All,
    // without a Fields entry.
    EXPECT_EQ(lock(), "/Allnull");
    set({{"rad3", "on"}});
    edit("edit", "f");
    EXPECT_EQ(lock() + script("sig", "F"), "nullnullf");
    // The three steps are the script, the removal of the lock and the change of fields.
    EXPECT_TRUE(undo() && undo() && undo());
    EXPECT_EQ(lock() + shown({"rad2", "flds"}), "/Exclude[(b,c)]on|b,c");
}

TEST_F(PropertiesTest, AnOldLockIsConvertedAndAnOddOneLeftAlone)
{
    showForm({textField("a"),
        widget("old",
            "/FT /Sig " + actions({{"F", R"(AFSignature_Format("THESE", new Array ("a"));)"}})),
        widget("number", "/FT /Sig /Lock 7"),
        widget("type", "/FT /Sig /Lock <</Type /X /Action /All>>"),
        widget("fields", "/FT /Sig /Lock <</Action /Include /Fields 7>>"),
        widget("cut", "/FT /Sig " + actions({{"F", "AFSignature_Format(\"TH"}})),
        widget("later", "/FT /Sig " + actions({{"F", R"(AFSignature_Format("EXCEPT", ["a", "b)"}})),
        widget("signed",
            "/FT /Sig /V <</Contents (x)>> "
                + actions({{"F", R"(AFSignature_Format("ALL", []))"}}))});
    openTab("Signed", {"old"});
    // Opening the tab is enough to turn the script into a lock and to empty it.
    EXPECT_EQ(entry("old", {"Lock", "Fields"}) + script("old", "F") + shown({"flds"}), "[(a)]a");
    EXPECT_FALSE(undo()) << "or the steps before it would be out of reach";
    markUnmodified();
    // A lock that is no dictionary or has another Type leaves the choice empty, as does a script
    // that breaks off. The signed field shows its old setting but is not converted, so the
    // document stays unmodified.
    for (const auto& [name, items] :
        {Step{"number", "|"}, {"type", "|"}, {"fields", "Just these fields|"}, {"cut", "|"},
            {"later", "|"}, {"signed", "(All fields)|()"}}) {
        openTab("Signed", {name});
        EXPECT_EQ(shown({"pop1", "flds"}), items);
    }
    EXPECT_FALSE(isModified());
}

}

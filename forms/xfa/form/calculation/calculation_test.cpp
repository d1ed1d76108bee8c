/*
 * Builds small forms with calculations and validations, changes their values, rows or presence,
 * and checks both the results and which scripts ran. Many of the scripts come from logged(), which
 * leaves the field's name in the log, so that the log lists the runs in their order. takeLog()
 * hands over what has gathered since it was last called, so an expectation covers the steps since
 * the one before. Expected values are often texts joined from several fields, not sums.
 */
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/form/calculation/script_dispatchers.h"
#include "forms/xfa/form/testing.h"
#include "pellumo/testing/plugin_test.h"

#include <gmock/gmock.h>

using namespace XFATesting;
using XFACalculation = pellumo::PluginTest;
using XFAValidation = pellumo::PluginTest;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

std::string logged(const std::string& name, const std::string& script)
{
    // The message box logs the name whenever the calculation runs; the script after it gives the
    // field its value.
    return fieldOf(name, calculation("xfa.host.messageBox($.name) " + script));
}

}

TEST_F(XFACalculation, OnlyWhatHasReadAChangeRunsAgain)
{
    Form form("<variables><text name='rate'>2</text></variables>"
            + logged("total", "Sum(T.Row[*].cost)")
            + subformOf(
                "T", "<subform>" + rowsOf(fieldOf("n") + logged("cost", "n * rate")) + "</subform>")
            + fieldOf("other") + logged("either", "if (other) then total else $record.raw endif"),
        "<T><Row><n>1</n></Row><Row><n>2</n></Row></T><raw>R</raw>");
    // The costs are 1 * 2 and 2 * 2, so total is 6. As other is empty, either takes the raw R and
    // hasn't read total.
    EXPECT_EQ(form.value("total") + form.value("either"), "6R");
    form.takeLog();
    form.type("T.Row[1].n", "5");
    // The other row hasn't read this n, and either hasn't read total, so neither runs.
    EXPECT_THAT(form.takeLog(), ElementsAre("cost", "total"));
    form.run("rate = 3");
    // Both costs have read rate. The total has read both costs, yet runs once, after them.
    EXPECT_THAT(form.takeLog(), ElementsAre("cost", "cost", "total"));
    // From here on either reads total in place of raw, so the change of raw that follows runs
    // nothing.
    form.type("other", "1");
    form.run("$record.raw = 7");
    EXPECT_THAT(form.takeLog(), ElementsAre("either"));
    form.run("T._Row.removeInstance(0)");
    // The row that is left costs 5 * 3, and its sum reaches either through total.
    EXPECT_EQ(form.value("either"), "15");

    // A typed value holds only where it overrides.
    form.type("total", "1");
    EXPECT_EQ(form.value("total"), "15");
    form.run("total.value.override = \"1\" total = 1");
    EXPECT_EQ(form.value("either"), "1");

    // While calculations are off, the cost stays at 15. recalculateAndValidate() runs them
    // nevertheless and gets 1 * 3.
    form.run("xfa.host.calculationsEnabled = 0 T.Row.n = 1");
    EXPECT_EQ(form.value("T.Row.cost"), "15");
    EXPECT_TRUE(form.model().recalculateAndValidate());
    EXPECT_EQ(form.value("T.Row.cost"), "3");
    EXPECT_THAT(form.takeErrors(), IsEmpty());
}

TEST_F(XFACalculation, ATableWithoutRowsHasNoValuesToAddUp)
{
    Form form(
        rowsOf(fieldOf("n"), "min='0' max='-1'") + fieldOf("total", calculation("Sum(Row[*].n)")),
        "<Row><n>1</n></Row><Row><n>2</n></Row>");
    EXPECT_EQ(form.value("total"), "3");
    form.run("_Row.setInstances(0)");
    // Without rows Sum gives null and Count gives 0, and neither is an error, unlike the names
    // below.
    EXPECT_EQ(form.value("total"), "null");
    EXPECT_EQ(form.run("Count(Row[*].n)"), "0");
    EXPECT_THAT(form.takeErrors(), IsEmpty());
    // Row.n is spelt correctly, but without [*] it asks for one row, and there is none.
    for (const char* misspelt : {"Sum(Row[*].m)", "Sum(Rows[*].n)", "Row.n"})
        EXPECT_THAT(form.run(misspelt), HasSubstr("cannot be found")) << misspelt;
    form.run("_Row.addInstance(1) Row.n = 5");
    // At its last run the total found no row to read, and still it must hear of the new one.
    EXPECT_EQ(form.value("total"), "5");
}

// The sums reach the same inner rows by name, from the record, with a wildcard, by class and
// through the data. Rows are made step by step, so a sum has to notice outer rows, inner rows and
// values that weren't there when it last ran.
TEST_F(XFACalculation, HoweverASumNamesItsRowsItFollowsThemFromTheFirstOn)
{
    const std::string row
        = rowsOf(rowsOf(fieldOf("n") + subformOf("D", "<occur min='0' max='1'/>" + fieldOf("d"))));
    for (const char* sum :
        {"Sum(Row[*].Row[*].n)", "Sum($record.Row[*].Row[*].n)", "Sum(Row[*].*.n)",
            "Sum(Row[*].#subform[*].n)", "Sum(xfa.datasets.data.form.Row[*].Row[*].n)"}) {
        SCOPED_TRACE(sum);
        const Form form(row + fieldOf("total", calculation(sum))
            + fieldOf("d", calculation("Sum(Row[*].Row[*].D.d)")));
        EXPECT_EQ(form.value("total"), "null");
        form.run("_Row.setInstances(2) 1");
        form.run("Row[0]._Row.addInstance(1) 1");
        form.type("Row[0].Row.n", "1");
        form.run("Row[1]._Row.addInstance(1) 1");
        form.type("Row[1].Row.n", "100");
        // 1 + 100 for the total. No D exists yet, so the other sum has nothing to add.
        EXPECT_EQ(form.value("total") + " " + form.value("d"), "101 null");
        form.run("Row[1].Row._D.addInstance(1) 1");
        form.type("Row[1].Row.D.d", "7");
        EXPECT_EQ(form.value("d"), "7");
        form.run("_Row.setInstances(0) 1");
        EXPECT_EQ(form.value("total") + " " + form.value("d"), "null null");
        EXPECT_THAT(form.takeErrors(), IsEmpty());
    }
}

TEST_F(XFACalculation, EachSetThatASumNamesHasItsOwnRows)
{
    // The data makes two sets, with c = 2 in the first and 5 in the second. The sums over both
    // give 7, with or without S in the path, and S[1] alone gives 5.
    const Form form("<subformSet name='S'><occur min='0' max='-1'/>" + subformOf("T", fieldOf("t"))
            + subformOf("C", fieldOf("c")) + "</subformSet>",
        "<T/><C><c>2</c></C><T/><C><c>5</c></C>");
    EXPECT_EQ(
        form.run("Concat(Sum(S[*].C[*].c), Sum(S[1].C[*].c), Sum(C[*].c), S[1].C.c)"), "7575");
}

TEST_F(XFACalculation, RowsKeepTheirNumbersInOrder)
{
    const std::string row = "<Row><n/></Row>";
    Form form(rowsOf(fieldOf("n", calculation("$.parent.index + 1"))), row + row + row);
    EXPECT_EQ(form.value("Row[2].n"), "3");
    form.run("_Row.removeInstance(0)");
    // These are the texts 1 and 2 joined: the two rows left have moved up and read their index
    // anew.
    EXPECT_EQ(form.value("Row[0].n") + form.value("Row[1].n"), "12");
}

// A savings plan, whose columns stand in another order than that of their calculation.
TEST_F(XFACalculation, ATableThatReadsTheRowAboveIsSettledToItsEnd)
{
    // With a factor of 0, each row adds its saved 1 to the end of the row above, so a change at
    // the top has to pass through 400 rows.
    constexpr int months = 400;
    std::string rows;
    for (int i = 0; i < months; ++i)
        rows += "<Row><saved>1</saved></Row>";
    Form form(fieldOf("factor")
            + fieldOf("last", calculation("Row[" + std::to_string(months - 1) + "].end"))
            + rowsOf(logged("end", "start + interest + saved")
                + logged("interest", "start * factor") + fieldOf("saved")
                + logged("start",
                    "if ($.parent.index == 0) then 0 else Row[$.parent.index - 1].end endif")),
        "<factor>0</factor>" + rows);
    EXPECT_EQ(form.value("last"), "400");
    // Three logged columns in 400 rows, with fewer than three runs each on average, make the bound
    // 3600.
    EXPECT_LT(form.takeLog().size(), 3 * 3 * months);
    form.type("Row[0].saved", "11");
    EXPECT_EQ(form.value("last"), "410");
    form.type("Row[200].saved", "2");
    EXPECT_EQ(form.value("last"), "411");
    // Twice the bound, as the log holds the runs of both changes, which added 10 and 1.
    EXPECT_LT(form.takeLog().size(), 2 * 3 * 3 * months);
    form.run("_Row.removeInstance(0)");
    // Of the 399 rows left one saves 2, so the end is 398 + 2. It is read directly, as last still
    // names Row[399].
    EXPECT_EQ(form.value("Row[398].end"), "400");
}

TEST_F(XFACalculation, RunsEndWhateverScriptsDo)
{
    Form circle(logged("a", "b + 1") + logged("b", "a + 1"));
    // Both get 11 turns: a goes 1, 3, 5 and on to 21, b goes 2, 4, 6 and on to 22.
    EXPECT_EQ(circle.takeLog().size(), 22);
    EXPECT_EQ(circle.value("a") + circle.value("b"), "2122");

    Form failing(logged("a", "nowhere") + fieldOf("b", calculation("2")));
    // A failing calculation is tried until its 11 turns are used up, is reported once, and doesn't
    // keep b from its value.
    EXPECT_EQ(failing.takeLog().size(), 11);
    EXPECT_THAT(failing.takeErrors(), ElementsAre(XFAError::scriptFailed));
    EXPECT_EQ(failing.value("b"), "2");

    // The first needs a row that the second makes.
    const Form late(fieldOf("a", calculation("Row.index + 4")) + rowsOf("")
        + fieldOf("b", calculation("_Row.setInstances(1) 1")));
    // The first try finds no Row. Once b has made one, the next try gives 0 + 4, and the early
    // failure isn't reported.
    EXPECT_EQ(late.value("a"), "4");
    EXPECT_THAT(late.takeErrors(), IsEmpty());

    Form merging(logged("a", "$form.remerge()"));
    // Merging anew discards the count of turns, so here the limit on merges in a run has to end
    // it.
    EXPECT_LE(merging.takeLog().size(), 11);

    const Form leaving(rowsOf(
        fieldOf("a", calculation("_Row.removeInstance(0) 1")) + fieldOf("b", calculation("2")),
        "min='0' initial='2' max='2'"));
    // Each a removes the row that is first at that moment, which is its own, while b in that row
    // is still due.
    EXPECT_EQ(leaving.outline(), "()");

    const Form closed(fieldOf("a") + fieldOf("b", calculation("a")));
    closed.at("b").setAccessDenied(true);
    closed.type("a", "1");
    EXPECT_EQ(closed.value("b"), "null");
    EXPECT_THAT(closed.takeErrors(), ElementsAre(XFAError::notApplicable));
}

TEST_F(XFACalculation, AScriptThatRunsAnotherGoesOnBeingTracked)
{
    const Form form(fieldOf("a") + fieldOf("inner", "<validate><script>1</script></validate>")
        + fieldOf("outer", calculation("inner.execValidate() a")));
    // outer reads a after inner's script has run in between, and that reading must still be
    // counted as outer's.
    form.type("a", "5");
    EXPECT_EQ(form.value("outer"), "5");
}

TEST_F(XFACalculation, AnInactiveContainerWaits)
{
    const Form form("<field name='a' presence='inactive'>" + calculation("1") + "</field>");
    EXPECT_EQ(form.value("a"), "null");
    form.run("a.presence = \"visible\"");
    EXPECT_EQ(form.value("a"), "1");

    // A section has no script of its own, and may stand in another.
    Form sections(fieldOf("n")
            + "<subform name='A' presence='inactive'><subform name='B' "
              "presence='inactive'>"
            + logged("twice", "n * 2") + fieldOf("needed", "<validate nullTest='error'/>")
            + "</subform></subform>",
        "<n>1</n>");
    sections.run("A.B.presence = \"visible\"");
    // A is still inactive, so what stands in B goes on waiting, now for A.
    EXPECT_THAT(sections.takeLog(), IsEmpty());
    sections.run("A.presence = \"visible\"");
    sections.run("A.presence = \"hidden\"");
    // Runs once as A appears. Hidden isn't inactive, so that step runs nothing, and the empty
    // field isn't complained about.
    EXPECT_THAT(sections.takeLog(), ElementsAre("twice"));
    sections.run("A.presence = \"inactive\" n = 4");
    sections.run("A.presence = \"visible\"");
    // n changed while A was inactive; 4 * 2 is worked out when A comes back.
    EXPECT_EQ(sections.value("A.B.twice"), "8");
    sections.type("A.B.needed", "x");
    sections.type("A.B.needed", "");
    EXPECT_THAT(sections.takeLog(), ElementsAre("twice", "null needed"));
}

TEST_F(XFACalculation, AGroupsScriptRunsWithoutThoseOfItsMembers)
{
    Form form(fieldOf("n") + "<exclGroup name='G'><validate><script>n</script></validate>"
        + logged("x", "null") + "</exclGroup>");
    EXPECT_THAT(form.takeLog(), ElementsAre("x"));
    form.type("n", "1");
    // The group has read n and runs again, but its member x hasn't and must stay out of it.
    EXPECT_THAT(form.takeLog(), IsEmpty());
}

TEST_F(XFACalculation, PropertiesAreCalculatedEachFromItsOwnSources)
{
    Form form(Form::packetsOf(fieldOf("a") + fieldOf("b") + fieldOf("f", calculation("a"))));
    auto& design = static_cast<XFANodeImpl&>(*form.xfa->resolveNode("$template.form.f"));
    // These are added to the template before the form is opened. The first target works; a.name
    // doesn't and causes the error looked for below, without stopping f's own calculation.
    for (const char* target : {"assist.toolTip", "a.name"}) {
        XFAModelImpl& model = design.requireModel();
        const auto property = makeRef<XFAProtoableNodeImpl>(XFANodeInit{&design, &model,
            model.createXMLNode(model.getNS(), "calcProperty"_xa, &design).get(),
            XFATag::calcProperty});
        property->setXMLAttribute("target"_xa, InternAtom(target));
        const XFANode script = model.createNode(XFATag::script);
        SetXFANodeText(*script, "b");
        property->appendChild(*script, XFAValidate::no);
    }
    form.open();
    form.takeErrors();
    form.type("b", "tip");
    EXPECT_EQ(form.run("f.assist.toolTip.value"), "tip");
    ASSERT_THAT(form.xfa->getErrorList(), Not(IsEmpty()));
    EXPECT_THAT(
        form.xfa->getErrorList().back().getMessageText().c_str(), HasSubstr("calcProperty"));
    form.type("a", "5");
    EXPECT_EQ(form.value("f"), "5");
}

TEST_F(XFAValidation, TestsRunInTheirOrderAndLeaveTheirState)
{
    Form form(fieldOf("limit")
            + fieldOf("f",
                logs("validationState")
                    + "<validate nullTest='error'><picture>999</picture>"
                      "<message><text name='nullTest'>needed</text></message><script>$ &lt; "
                      "limit</script></validate>")
            + fieldOf("code", "<ui><barcode type='code128C'/></ui>"),
        "<limit>500</limit>");
    // Opening the form sets the state, but the null test doesn't report the empty f yet.
    EXPECT_THAT(form.takeLog(), ElementsAre("validationState f"));
    struct Case {
        const char *field, *text;
        Log log;
        XFAValidationState state;
    };
    using enum XFAValidationState;
    // Empty text fails the null test, x the picture, and 600 fits the picture but not the limit of
    // 500. With a limit of 550 the script fails again, but the state stays the same and no state
    // event follows; 700 makes f valid and fires one.
    for (const Case& c : std::initializer_list<Case>{
             {"f", "123", {}, valid},
             {"f", "", {"null f: needed", "validationState f"}, null},
             {"f", "x", {"format f", "validationState f"}, format},
             {"f", "600", {"script f", "validationState f"}, script},
             {"limit", "550", {"script f"}, script},
             {"limit", "700", {"validationState f"}, valid},
             {"code", "x", {"barcode code"}, valid},
         }) {
        form.type(c.field, c.text);
        EXPECT_EQ(form.takeLog(), c.log) << c.text;
        EXPECT_EQ(XFAValidationState{form.field("f").validationState}, c.state) << c.text;
        EXPECT_EQ(form.field("f").errorText.isEmpty(), c.state == valid);
    }
    EXPECT_TRUE(form.at("f.validate").getFlag(XFATag::disableAll));
    EXPECT_THAT(form.field("code").errorText.c_str(), HasSubstr("code128C"));
    // The form gives 0 because the barcode of code still fails, f alone gives 1.
    EXPECT_EQ(form.run("Concat($form.execValidate(), f.execValidate())"), "01");
}

TEST_F(XFAValidation, WhatIsNewIsNotMissedAtOnce)
{
    Form form(rowsOf(fieldOf("a", "<validate nullTest='error'/>")) + fieldOf("b"));
    form.run("_Row.addInstance(1)");
    form.run("b.mandatory = \"error\"");
    // Neither the new row nor the field that has just become mandatory is reported as empty, until
    // the full validation below asks for it.
    EXPECT_THAT(form.takeLog(), IsEmpty());
    EXPECT_FALSE(form.model().recalculateAndValidate());
    EXPECT_THAT(form.takeLog(), ElementsAre("null a", "null b"));
}
